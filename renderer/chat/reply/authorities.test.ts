/*
 * Runs whole replies through linkReply and compares both of its results: the text with its links,
 * and the list of cases that those links point into. The number in a case link is the place of its
 * case in that list, so a changed expectation on one side usually needs the other changed too.
 * Further tests follow the numbering across blocks, feed in very long input, and cut an opinion
 * into paragraphs and page marks around a cited page.
 */
import { expect, test } from "vitest";
import { pageMarksOf, paragraphsOf } from "./opinion-text";
import { linkReply } from "./reply-blocks";
import { linkedText, written } from "./written.fixture";

// Each row holds a title, the reply, the linked text and the expected cases as citation, name,
// pinpoint and court with year. In the row with several reporters, ", 93" after "410 U.S. 113" is
// no pinpoint, as it runs into the next citation; that one names another reporter after a mere
// comma, so it joins the same link. "1 F.3d 2" comes after "(1973)" and starts a case of its own.
test.each([
  [
    "a case in full, and later by its first party",
    "See *Maxton, Inc. v. Lo Galbo*, 68 N.Y.2d 373, 378 (1986). [verified: courtlistener] As *Maxton, Inc.* holds, Maxton, Inc. wins.",
    "See [*Maxton, Inc. v. Lo Galbo*, 68 N.Y.2d 373, 378 (1986)](0). As [*Maxton, Inc.*](0) holds, Maxton, Inc. wins.",
    [["68 N.Y.2d 373", "Maxton, Inc. v. Lo Galbo", 378, "(1986)"]],
  ],
  [
    "the same case twice is one, with the first pinpoint",
    "In re Gault, 387 U.S. 1, 27–28 (1967); again 387 U.S. 1, 30.",
    "[In re Gault, 387 U.S. 1, 27–28 (1967)](0); again [387 U.S. 1, 30](0).",
    [["387 U.S. 1", "In re Gault", 27, "(1967)"]],
  ],
  [
    "a case in several reporters is one case",
    "Roe v. Wade, 410 U.S. 113, 93 S. Ct. 705, 726–27, 35 L. Ed. 2d 147 (1973), 1 F.3d 2",
    "[Roe v. Wade, 410 U.S. 113, 93 S. Ct. 705, 726–27, 35 L. Ed. 2d 147 (1973)](0), [1 F.3d 2](1)",
    [
      ["410 U.S. 113", "Roe v. Wade", undefined, "(1973)"],
      ["1 F.3d 2", undefined, undefined, undefined],
    ],
  ],
  [
    "an emphasised name has any form, and emphasis around it all stays whole",
    "**Poe v. Doe, 1 F.3d 2 (1993)** *eBay Inc. v. Poe*, No. 5-cv-1, 2019 WL 12, at *3 (D.D.C. May 4, 2019); *The Paquete Habana*, 175 U.S. 677; *Id.*, 3 F.3d 4",
    "[**Poe v. Doe, 1 F.3d 2 (1993)**](0) [*eBay Inc. v. Poe*, No. 5-cv-1, 2019 WL 12, at *3 (D.D.C. May 4, 2019)](1); [*The Paquete Habana*, 175 U.S. 677](2); *Id.*, [3 F.3d 4](3)",
    [
      ["1 F.3d 2", "Poe v. Doe", undefined, "(1993)"],
      ["2019 WL 12", "eBay Inc. v. Poe", undefined, "(D.D.C. May 4, 2019)"],
      ["175 U.S. 677", "The Paquete Habana", undefined, undefined],
      ["3 F.3d 4", undefined, undefined, undefined],
    ],
  ],
  [
    "a name without emphasis begins after its signal word, or after a statute",
    "We agree. See Roe v. Wade, 410 U.S. 113 (1973). The Court of Appeals in Smith & Sons, Inc. v. Poe, 1 F.3d 2, erred under 42 U.S.C. § 1983 and Poe v. Doe, 3 F.3d 4.",
    "We agree. See [Roe v. Wade, 410 U.S. 113 (1973)](0). The Court of Appeals in [Smith & Sons, Inc. v. Poe, 1 F.3d 2](1), erred under 42 U.S.C. § 1983 and [Poe v. Doe, 3 F.3d 4](2).",
    [
      ["410 U.S. 113", "Roe v. Wade", undefined, "(1973)"],
      ["1 F.3d 2", "Smith & Sons, Inc. v. Poe", undefined, undefined],
      ["3 F.3d 4", "Poe v. Doe", undefined, undefined],
    ],
  ],
  [
    "everybody's name and what is a link already stay as they are",
    "*State v. Poe*, 1 F.3d 2 (11th Cir. 1993), *State*, [Roe v. Wade, 410 U.S. 113 (1973)](https://law.test)",
    "[*State v. Poe*, 1 F.3d 2 (11th Cir. 1993)](0), *State*, [Roe v. Wade, 410 U.S. 113 (1973)](https://law.test)",
    [["1 F.3d 2", "State v. Poe", undefined, "(11th Cir. 1993)"]],
  ],
  [
    "a name and its citation are one link only inside one passage, and emphasis may begin or end anywhere",
    "| Case | Cite |\n|---|---|\n| Poe v. Doe | 1 F.3d 2 |\n\n- *Poe v. Doe*\n- **Citation:** 1 F.3d 2\n\n**Leading case: *Poe v. Doe*, 1** F.3d 2\n\n[*Roe v. Wade*](https://law.test), 410 U.S. 113",
    "|Case|Cite|Poe v. Doe|[1 F.3d 2](0)\n\n*Poe v. Doe*\n**Citation:** [1 F.3d 2](0)\n\n**Leading case: **[***Poe v. Doe*, 1** F.3d 2](0)\n\n[*Roe v. Wade*](https://law.test), [410 U.S. 113](1)",
    [
      ["1 F.3d 2", "Poe v. Doe", undefined, undefined],
      ["410 U.S. 113", "Roe v. Wade", undefined, undefined],
    ],
  ],
])("%s", (_, reply, linked, cases) => {
  // The map of documents is empty, so no filename can become a link and the links added are those
  // of cases.
  const { authorities } = linkReply(reply, new Map());
  // Without the prefix, a link to the first case reads "(0)", while a link that the reply brought
  // along keeps its full address.
  expect(linkedText(reply).replaceAll("tolvo-cite:case?i=", "")).toBe(linked);
  expect(authorities.map((each) => [each.citation, each.caseName, each.pinpoint, each.courtYear])).toEqual(cases);
});

test("cases are counted through all blocks of a reply, and code is left alone", () => {
  const documents = new Map([["a.pdf", "doc1"]]);
  // The fenced citation gets neither a link nor a number, so "3 F.3d 4" is case 1 and not 2.
  // "*Poe*" in the last block leads back to case 0, which the first block named in full.
  const { blocks, authorities } = linkReply(
    "*Poe v. Doe*, 1 F.3d 2 (1993)\n\n```\n2 F.3d 3 [a.pdf]\n```\n\nRun `[a.pdf]`, see [a.pdf] and 3 F.3d 4 (1994), unlike *Poe*.",
    documents,
  );
  // The first block is left out of the comparison. Before the document's link the space has become
  // U+2060, a word joiner, which allows no line break there.
  expect(blocks.slice(1).map(written)).toEqual([
    "2 F.3d 3 [a.pdf]",

    "Run `[a.pdf]`, see\u2060[a.pdf](tolvo-cite:doc1) and [3 F.3d 4 (1994)](tolvo-cite:case?i=1), unlike [*Poe*](tolvo-cite:case?i=0).",
  ]);
  // linkCases writes `i` into the link, so it must stay equal to the place in the list.
  expect(authorities.map(({ i }) => i)).toEqual([0, 1]);
});

test("hostile names and marks cost no more than their length", () => {
  // The long run of "A, Inc. " looks like one endless party name, which strains the search
  // backwards from the citation for its beginning. Only completion is checked, not which name is
  // found.
  const text = `${"A, Inc. ".repeat(50_000)}v. B, 1 F.3d 2 (1993)`;
  expect(linkReply(text, new Map())).toBeTruthy();
  // Most of these marks open something that is never closed, so a scan that ran to the end from
  // each one would take quadratic time. No duration is asserted; such a slowdown would show in the
  // test's running time.
  for (const mark of ["[", "![^", " ", '[a.pdf: "', "[b]("]) {
    expect(linkReply(mark.repeat(50_000), new Map([["a.pdf", "doc1"]])).authorities).toEqual([]);
  }
});

test("an opinion opens at the paragraph of the cited page", () => {
  // Blank lines separate paragraphs, even several in a row or one holding a space, and leave no
  // empty paragraph behind. The offset of "*37" lies in the second paragraph, so that one alone is
  // flagged.
  const text = "First.\n\n\nSecond *37 line\nof it.\n\n \n\nThird *123456.";
  expect(paragraphsOf(text, text.indexOf("*37")).map((each) => [each.text, each.isPinpoint])).toEqual([
    ["First.", false],
    ["Second *37 line\nof it.", true],
    ["Third *123456.", false],
  ]);
  // A page mark yields its number without the star, and the text around it keeps its spaces. Six
  // digits are too many for a page, so "*123456" stays plain text.
  expect(pageMarksOf("Second *37 line *123456").map((piece) => piece.page ?? piece.text)).toEqual([
    "Second ",
    "37",
    " line *123456",
  ]);
});
