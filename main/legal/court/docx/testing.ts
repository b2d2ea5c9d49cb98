/** A small court paper in Word's form, in which a test changes what it is about. */
import { documentXml, makeDocx, W } from "../../word/testing";

const R = 'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"';
const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const FOOTER = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/footer";

/**
 * Measured in twentieths of a point: 12240 by 15840 is 8.5 by 11 inches, and 1440 is a margin of
 * one inch. `rId1` has to match the relationship that `courtPaper` writes, or the footer with the
 * page number isn't found.
 */
export const PAGE =
  '<w:sectPr><w:footerReference w:type="default" r:id="rId1"/><w:pgSz w:w="12240" w:h="15840"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr>';

/**
 * The defaults give Times New Roman at 12 points (24 half-points), double spaced (480 of 240 to a
 * line). The styles cover the cases a test needs: Deep is a heading only by way of Heading1, Quote
 * changes the line but names no rule, and Small sets 8 points for characters.
 */
const STYLES = `<w:styles ${W}><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Times New Roman" w:hAnsi="Times New Roman"/><w:sz w:val="24"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:line="480" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style><w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/><w:basedOn w:val="Normal"/></w:style><w:style w:type="paragraph" w:styleId="Deep"><w:basedOn w:val="Heading1"/></w:style><w:style w:type="paragraph" w:styleId="Quote"><w:name w:val="Quote"/><w:pPr><w:spacing w:line="240"/></w:pPr></w:style><w:style w:type="character" w:styleId="Small"><w:rPr><w:sz w:val="16"/></w:rPr></w:style></w:styles>`;

const NUMBER = '<w:p><w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r></w:fldSimple></w:p>';

/** Follows the rules of `courtRecord()` as it stands. */
export function courtPaper(body: string, parts: Record<string, string | undefined> = {}): Buffer {
  // `parts` is spread last, so a test replaces a part by giving its name and removes one by giving
  // undefined. `PAGE` is added only when the body brings no section of its own.
  const all: Record<string, string | undefined> = {
    "[Content_Types].xml": `<Types xmlns="${PACKAGE}/content-types"><Default Extension="xml" ContentType="application/xml"/></Types>`,
    "word/document.xml": documentXml(body.includes("<w:sectPr") ? body : body + PAGE),
    "word/_rels/document.xml.rels": `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${FOOTER}" Target="footer1.xml"/></Relationships>`,
    "word/footer1.xml": `<w:ftr ${W} ${R}>${NUMBER}</w:ftr>`,
    "word/styles.xml": STYLES,
    ...parts,
  };
  // Parts with undefined or empty text are dropped here, so they are missing from the file rather
  // than present and empty.
  return makeDocx(Object.fromEntries(Object.entries(all).flatMap(([name, text]) => (text ? [[name, text]] : []))));
}

export function run(text: string, properties = ""): string {
  // The text goes in unescaped, so a caller has to write `&` and `<` as entities. `xml:space`
  // keeps a space at the end, as in "word ".
  return `<w:r>${properties && `<w:rPr>${properties}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`;
}

export function paragraph(content: string, properties = ""): string {
  // Content that starts with `<` is taken for finished runs and goes in as it is; plain text is
  // wrapped in a run without properties.
  return `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content.startsWith("<") ? content : run(content)}</w:p>`;
}
