/*
 * Checks how the Markdown of a reply becomes text with citations, and how that text appears while
 * it streams. The citation tests mostly send a reply through linkedText, which links it with
 * linkReply and writes the tree back as Markdown, so that an expectation is a plain string. The
 * others call the splitting into blocks, the numbering of sources, the step of the reveal and the
 * closing of marks directly. They share only the map of documents, which no test changes, so their
 * order doesn't matter.
 */
import { describe, expect, test } from "vitest";
import { parseCiteHref } from "../../../shared/chats/cite-link";
import { splitMarkdownBlocks } from "./markdown-blocks";
import { revealStep } from "./smooth-stream";
import { buildCiteFootnotes } from "./source-numbers";
import { withClosedMarks } from "./streaming-text";
import { linkedText } from "./written.fixture";

/**
 * The keys are in lower case and without spaces, so "Lease Pier 9.pdf" must be brought to
 * "leasepier9.pdf" before it can be found here.
 */
const documents = new Map([
  ["leasepier9.pdf", "lease1"],
  ["hearing.mp4", "tape1"],
  ["договор.pdf", "kyr1"],
]);

describe("citations", () => {
  // Left is what was written, right what must come out. A range such as "pp. 12–14" opens at its
  // first page, and a time becomes hours, minutes and seconds, so 5:00 gives 00:05:00. What can't
  // be resolved stays as written: an unknown file, the time 61:00, a bracket that never closes.
  // Word joiners (U+2060) are turned into spaces before the comparison.
  test.each([
    ["Yes [Lease Pier 9.pdf pp. 12–14].", "Yes [Lease Pier 9.pdf p.12](tolvo-cite:lease1?page=12)."],
    [
      'On [sources/a/Lease Pier 9.pdf: "not (mailed)"] it',
      "On [a/Lease Pier 9.pdf](tolvo-cite:lease1?q=not+%28mailed%29) it",
    ],
    [
      "He wrote “upon actual receipt”, [Lease Pier 9.pdf p. 4] so",
      "He wrote “upon actual receipt”, [Lease Pier 9.pdf p.4](tolvo-cite:lease1?page=4&q=upon+actual+receipt) so",
    ],
    ["1. **[Lease Pier 9.pdf]**,", "[Lease Pier 9.pdf](tolvo-cite:lease1?as=named),"],
    [
      'Small slips: [**Lease Pier 9.pdf**, p. 4 "50 days"], [Lease [Pier] 9.pdf — “rent”], [.tolvo/text/sources/Lease Pier 9.pdf.txt p. 2]',
      "Small slips: [Lease Pier 9.pdf p.4](tolvo-cite:lease1?page=4&q=50+days), [Lease [Pier] 9.pdf](tolvo-cite:lease1?q=rent), [Lease Pier 9.pdf p.2](tolvo-cite:lease1?page=2)",
    ],
    [
      "Odd links: [Lease Pier 9.pdf p. 1](Exhibit A) and [the rule](https://law.test/a b)",
      "Odd links: [Lease Pier 9.pdf p.1](tolvo-cite:lease1?page=1)(Exhibit A) and [the rule](https://law.test/a%20b)",
    ],
    [
      "A place inside: [sources/Other.pdf p. 1], [it](sources/Lease Pier 9.pdf)",
      "A place inside: [Other.pdf p. 1], [it](tolvo-cite:lease1?as=named)",
    ],
    [
      "At [Hearing.mp4 @ 1:02], later [@05:00], [@ 61:00]",
      "At [Hearing.mp4 @ 00:01:02](tolvo-cite:tape1?page=1&q=00%3A01%3A02), later [@ 00:05:00](tolvo-cite:tape1?page=2&q=00%3A05%3A00), [@ 61:00]",
    ],
    [
      "[Unknown.pdf p. 1] [Lease Pier 9.pdf](https://x.test) [Lease Pier 9.pdf p. 1",
      "[Unknown.pdf p. 1] [Lease Pier 9.pdf](https://x.test) [Lease Pier 9.pdf p. 1",
    ],
    [
      "the [lease](<sources/Lease%20Pier 9.pdf>) and [notes](notes.md)",
      "the [lease](tolvo-cite:lease1?as=named) and notes",
    ],
    [
      'It ends [Lease Pier 9.pdf p. 2: "Acme ("Landlord"), and B ("Tenant")"] then',
      "It ends [Lease Pier 9.pdf p.2](tolvo-cite:lease1?page=2&q=Acme+%28%22Landlord%22%29%2C+and+B+%28%22Tenant%22%29) then",
    ],
    [
      "Due [sources/Lease Pier 9.pdf, p. 2: “upon [the] notice”; Hearing.mp4 @ 5:00; Договор.pdf pp. 3, 5] now",
      "Due [Lease Pier 9.pdf p.2](tolvo-cite:lease1?page=2&q=upon+%5Bthe%5D+notice) [Hearing.mp4 @ 00:05:00](tolvo-cite:tape1?page=2&q=00%3A05%3A00) [Договор.pdf p.3](tolvo-cite:kyr1?page=3) now",
    ],
    [
      'A [Lease Pier 9.pdf p. 2: "rent" … "late"; p. 7: "the ["Tenant"] pays", Other.pdf p. 1] b',
      "A [Lease Pier 9.pdf p.2](tolvo-cite:lease1?page=2&q=rent) [Lease Pier 9.pdf p.7](tolvo-cite:lease1?page=7&q=the+%5B%22Tenant%22%5D+pays) [Other.pdf p.1] b",
    ],
    [
      '| Item | Source | Paid |\n|---|---|---|\n| Rent | **[Lease Pier 9.pdf p. 2: "May | 900 \\| late"]** | no |',
      "|Item|Source|Paid|Rent|[Lease Pier 9.pdf p.2](tolvo-cite:lease1?page=2&q=May+%7C+900+%7C+late)|no",
    ],
    ["see [Договор.pdf] there", "see [Договор.pdf](tolvo-cite:kyr1) there"],
  ])("%s", (text, linked) => expect(linkedText(text, documents).replaceAll("\u2060", " ")).toBe(linked));

  test("marks that can't be drawn are written out", () => {
    const text = "- [x] File\n- [ ] Serve[^a]\n\n[^a]: By courier.\n\n`[^a]`";
    expect(linkedText(text, documents)).toBe("☑ File\n☐ Serve[a]\n\n[a]: By courier.\n\n`[^a]`");
  });

  test("a link gives back the page and the words it was made from", () => {
    // The pattern takes what lies between the first and the last parenthesis, so the text may hold
    // one link only. "%" and "&" are in the quote because either would spoil the query if it
    // weren't encoded.
    const href = /\((.*)\)/.exec(linkedText('as [Lease Pier 9.pdf p. 4: "50% & more"] says', documents))?.[1] ?? "";
    expect(parseCiteHref(href)).toEqual({
      documentId: "lease1",
      page: 4,
      quote: "50% & more",
      isPlace: false,
      isNamed: false,
    });
  });

  test("each document has one number, however often it is cited", () => {
    const { numbers, entries } = buildCiteFootnotes(
      "a [Hearing.mp4 @ 1:00] b [Lease Pier 9.pdf p. 1] c [Lease Pier 9.pdf p. 2]",
      documents,
    );
    // A Map spreads in the order of insertion, so this checks the order too: the second citation
    // of lease1 is skipped and uses up no number.
    expect([...numbers]).toEqual([
      ["tape1", 1],
      ["lease1", 2],
    ]);
    expect(entries.map((entry) => entry.title)).toEqual(["Hearing", "Lease Pier 9"]);
  });
});

test("a time without a name means the recording named before, also in an earlier block", () => {
  // One link comes from the first block and two from the second, so the recording is carried over
  // the blank line. Where none was named before, both times stay as written.
  const text = "At [Hearing.mp4 @ 1:02] he agrees.\n\nLater [@ 5:00], and [@ 6:00].";
  expect(linkedText(text, documents).match(/tolvo-cite:tape1/g)).toHaveLength(3);
  expect(linkedText("Later [@ 5:00], and [@ 6:00].", documents)).toBe("Later [@ 5:00], and [@ 6:00].");
});

test("blank lines part blocks, except inside a fence and a point of a list", () => {
  // The "~~~" stands inside a fence opened with backticks and must not close it. The indented
  // "more" belongs to point 1 despite the blank lines, while the indented "code" after "end" is a
  // block of its own and keeps its spaces.
  const text = "# A\ntext\n\n\n```next-steps\none\n\n~~~\ntwo\n```\n\n1. a\n\n\n    more\n\n2. b\n\nend\n\n    code";
  expect(splitMarkdownBlocks(text)).toEqual([
    "# A\ntext",
    "```next-steps\none\n\n~~~\ntwo\n```",
    "1. a\n\n\n    more",
    "2. b",
    "end",
    "    code",
  ]);
});

// Even 0 ms reveals one character, which endOfWord extends to "The". In the fourth case 2000 ms
// count as 100 and the long backlog gives the highest pace, 45 × 5 × 0.1 = 22.5, rounded to 23;
// the 24 characters of lookahead then end inside the second word, at 47. Text that no longer
// begins with what is shown replaces it at once.
test.each([
  ["", "The lease renews", 0, "The"],
  ["The", "The lease renews", 17, "The lease"],
  ["The ", "Rewritten", 17, "Rewritten"],
  ["", `${"x".repeat(22)} ${"y".repeat(978)}`, 2000, `${"x".repeat(22)} ${"y".repeat(24)}`],
  ["", "x".repeat(60), 0, "x".repeat(25)],
])("after %j of %j and %i ms", (shown, target, elapsed, next) => {
  expect(revealStep(shown, target, elapsed).next).toBe(next);
});

// The star of "* It" is a bullet, since a space follows it, and "*3" names a page, so neither is
// closed. A table is held back until the line of dashes has ended with a line break; after that
// even a half-written row shows.
test.each([
  ["See [the rule](https://law.te", "See the rule"],
  ["It is **due", "It is **due**"],
  ["* It is *due on ", "* It is *due on*"],
  ["It is **due** on", "It is **due** on"],
  ["It is **", "It is "],
  ["2019 WL 12, at *3 (D.D.C.", "2019 WL 12, at *3 (D.D.C."],
  ["Due:\n\n| Item |", "Due:\n\n"],
  ["Due:\n| Item | Day |\n| --- |", "Due:\n"],
  ["| Item |\n| --- |\n", "| Item |\n| --- |\n"],
  ["| Item |\n| --- |\n| Sur", "| Item |\n| --- |\n| Sur"],
])("half-written marks: %j", (revealed, shown) => expect(withClosedMarks(revealed)).toBe(shown));
