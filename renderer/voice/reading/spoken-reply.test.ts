/*
 * Checks what a written reply becomes when it is heard. Markdown turns into plain words, a long
 * reply is cut to its first sentences, and a text is split into pieces for speech without losing
 * any of it.
 */
import { expect, test } from "vitest";
import { speechChunks } from "./speech-chunks";
import { shortVersion, speakable } from "./spoken-reply";

// Line breaks matter here: a paragraph or heading is set off by an empty line, while a list, table
// or code block follows on the next line.
test.each([
  ["```js\nx\n```", "(See the code on screen.)"],
  ["Rents:\n| a | b |\n|---|---|\n| 1 | 2 |", "Rents:\n(See the table on screen.)"],
  ["# Rent\n\nIt is **due** [Lease, p. 4] .\n- *first*\n- [second](x)", "Rent\n\nIt is due.\nfirst\nsecond"],
  ["I saved `Motion_to_Dismiss.docx`.", "I saved the Word document Motion to Dismiss."],
  ["Rent is due [Lease p. 4](Lease.pdf).", "Rent is due."],
  ["Rent is due (see [Lease.pdf, p. 4; Notice.pdf, p. 1]).", "Rent is due."],
  [
    'He left [sources/call.mp3 @ 01:12], and so did she [lease.pdf p.4: "the ["Tenant"] shall"].',
    "He left, and so did she.",
  ],
  [
    "To <Client Name>, who pays [lease.pdf]:\n- [sources/Notice to Quit.docx]\n- [Deed.pdf]",
    "To <Client Name>, who pays:\nthe Word document Notice to Quit\nthe PDF Deed",
  ],
  ["It costs $1.5 million.", "It costs $1.5 million."],
  ["*Hale v. Ortiz*, 12 F.3d 4 [verified: courtlistener], holds.", "Hale v. Ortiz, 12 F.3d 4, holds."],
  [
    "$10,000 * 8% * 2 = $1,600; see `rent_roll` and RENT_ROLL_A.",
    "$10,000 * 8% * 2 = $1,600; see rent_roll and RENT_ROLL_A.",
  ],
  ["1. Pay.\n2. ~~Wait~~\n\n> Soon\n\n\\*Net.", "Pay.\nWait\nSoon\n\n*Net."],
])("%j is heard as %j", (markdown, heard) => expect(speakable(markdown)).toBe(heard));

test("a long reply is heard in its first sentences, a table only seen", () => {
  expect(shortVersion("| a | b |\n|---|---|")).toEqual({ text: "", more: true });
  // The first sentence is taken whole even beyond the 900 characters, so nothing is left over.
  expect(shortVersion("x".repeat(1500))).toMatchObject({ more: false });
  expect(shortVersion(`## Head\n\nIt is $1.5 million. ${"Words. ".repeat(200)}`).text).toMatch(
    /^It is \$1\.5 million\. Words\./,
  );
});

test("nothing of a text is left out of its pieces", () => {
  expect(speechChunks(["a", "b"].map((letter) => letter.repeat(1000)).join("\n\n"))).toHaveLength(1);
  // Three paragraphs make 3 × 501 + 4 = 1507 characters, which passes 60% of 2400 (1440) and
  // closes the piece; the fourth stands alone.
  expect(
    speechChunks(["a", "b", "c", "d"].map((letter) => letter.repeat(501)).join("\n\n")).map(({ length }) => length),
  ).toEqual([1507, 501]);
  // Without a blank to cut at, the text is cut at the limit itself: 2400, 2400 and 200.
  expect(speechChunks("x".repeat(5000)).join("")).toHaveLength(5000);
  expect(speechChunks(" \n\n ")).toEqual([]);
});
