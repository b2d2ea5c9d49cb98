/** Paragraphs of Word files, and what they say. Every program that reads Word files is held to them. */

type Example = {
  /**
   * Only the inside of the body; documentOf puts the rest around it.
   */
  xml: string;
  /** Every word that is printed. */
  printed: string[];
  /** Once its redline is accepted, where that says something else. */
  accepted?: string[];
  /** Once its tracked changes are rejected. */
  rejected?: string[];
};

/**
 * The text goes in as XML, so a caller writes an ampersand already escaped. The look is the inside
 * of the run's properties, and the preserve attribute keeps blanks at either end.
 */
export const run = (text: string, look = "") =>
  `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
/**
 * The tab in the properties only sets a stop. A reader that took it for a sign would begin these
 * lines with "\t".
 */
const p = (...content: string[]) =>
  `<w:p><w:pPr><w:tabs><w:tab w:val="left"/></w:tabs></w:pPr>${content.join("")}</w:p>`;
const boxed = `<w:drawing><w:txbxContent>${p(run("Box"))}</w:txbxContent></w:drawing>`;
/**
 * Both forms hold the same box, so a reader that visits the fallback as well would report "Box"
 * twice.
 */
const twice = `<mc:AlternateContent><mc:Choice>${boxed}</mc:Choice><mc:Fallback>${boxed}</mc:Fallback></mc:AlternateContent>`;

/**
 * The keys become test names. A strike with the value 0 is switched off, which is why "ten"
 * survives in the accepted reading while "ninety" and "sixty" go.
 */
export const EXAMPLES: Record<string, Example> = {
  "a hyphen that doesn't break": {
    xml: p(run("§ 2000e"), "<w:r><w:noBreakHyphen/></w:r>", run("2(a)")),
    printed: ["§ 2000e-2(a)"],
  },
  "tabs, lines and pages": {
    xml: p('<w:r><w:t>a</w:t><w:tab/><w:t>b</w:t><w:br/><w:t>c</w:t><w:br w:type="page"/><w:t>d</w:t><w:cr/></w:r>'),
    printed: ["a\tb\nc\fd\n"],
  },
  "a text box and what stands behind it": {
    xml: p(run("Before "), `<w:r>${twice}</w:r>`, run("$50,000")),
    printed: ["Before $50,000", "Box"],
  },
  "struck words": {
    xml: p(
      run("Pay "),
      run("ninety ", "<w:strike/>"),
      run("sixty ", "<w:dstrike/>"),
      run("ten", '<w:strike w:val="0"/>'),
    ),
    printed: ["Pay ninety sixty ten"],
    accepted: ["Pay ten"],
  },
  "tracked changes": {
    xml: p(`<w:del><w:r><w:delText>old</w:delText></w:r></w:del><w:ins>${run("new")}</w:ins>`),
    printed: ["new"],
    rejected: ["old"],
  },
  "cells, links and an empty line": {
    xml: `<w:tbl><w:tr><w:tc>${p(`<w:hyperlink>${run("&amp;")}</w:hyperlink>`)}<w:p/></w:tc></w:tr></w:tbl>`,
    printed: ["&", ""],
  },
  "what a field shows, not what it computes": {
    xml: p("<w:r><w:instrText> PAGE </w:instrText></w:r>", run("1")),
    printed: ["1"],
  },
  references: { xml: p(run("A &amp; B &#167;&#xA7;")), printed: ["A & B §§"] },
};

/**
 * Parsers that know namespaces reject a prefix that isn't declared.
 */
const NAMESPACES = [
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"',
  'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"',
].join(" ");

export const documentOf = (xml: string) => `<w:document ${NAMESPACES}><w:body>${xml}</w:body></w:document>`;
