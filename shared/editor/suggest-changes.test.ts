/*
 * Checks how a new version of a paper becomes proposals in a draft that people may have edited
 * meanwhile. Each request names the draft as it stands, the version the change started from and
 * the version wanted; what differs between the last two is proposed in the first. Later revisions
 * feed the resulting draft back in while its proposals are still undecided. The outcome is read as
 * a list of short strings, or by taking up or turning down everything. The random test near the
 * end does both over many chains of revisions.
 */
import { Fragment, type Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { decided } from "./open-proposals";
import { paperToDoc } from "./paper";
import { trimCaptionRows } from "./records";
import { paperSchema } from "./schema";
import { saysOnceAccepted, suggestChanges } from "./suggest-changes";
import type { SpecSection } from "./to-sections";

/**
 * Fills in the two fields that a section must have, so that a test names only what matters to it.
 */
const docOf = (...sections: Partial<SpecSection>[]) =>
  paperToDoc({ sections: sections.map((section) => ({ heading: "", content: [], ...section })) }) as Node;

/** Each proposal with its words, and how the block is set where that is proposed. */
function proposalsOf(doc: Node): string[] {
  const found: string[] = [];
  doc.descendants((node) => {
    const { suggestion, textAlign, level, section } = node.attrs;
    // Unset values drop out, so a plain paragraph has an empty setting and leaves two blanks in a
    // row, which the replacement below reduces to one.
    const setting = [textAlign, level, section?.tight && "tight"].filter(Boolean).join(" ");
    if (suggestion) {
      found.push(`${suggestion} ${node.type.name} ${setting} ${node.textContent}`.replace("  ", " "));
      // A block that is proposed as a whole counts once; its words are not visited, so marks
      // inside it do not show up in the list.
      return false;
    }
    // Cutting ten letters off "suggestionInsert" leaves "Insert". A capital therefore stands for
    // proposed words, and a small letter for a proposed block.
    for (const { type } of node.marks)
      if (type.name.startsWith("sugg")) found.push(`${type.name.slice(10)} ${node.text}`);
    return true;
  });
  return found;
}

const facts = { heading: "Facts", content: ["One two three.", "Four."], numbered: ["First", "Second"] };
const table = {
  heading: "Sums",
  table: {
    headers: ["A", "B"],
    rows: [
      ["May 1", "two sums of 5"],
      ["May 3", "four sums of 5"],
    ],
  },
};

// Changed words are marked inside their block, but an alignment, a level or a section's setting
// belongs to the block itself, so the old block is struck and a new one put beside it. In the
// table only the last cell changes from 5 to 6, and the 5 in the row above must stay untouched.
test.each<[string, Partial<SpecSection>[], Partial<SpecSection>[], string[]]>([
  [
    "a section in front changes nothing in the others",
    [facts, table],
    [{ content: ["New."] }, facts, table],
    ["insert paragraph New."],
  ],
  [
    "an alignment",
    [facts],
    [{ ...facts, content: ["::center:: One two three.", "Four."] }],
    ["delete paragraph One two three.", "insert paragraph center One two three."],
  ],
  ["a heading's level", [facts], [{ ...facts, headingLevel: 3 }], ["delete heading 2 Facts", "insert heading 3 Facts"]],
  [
    "a section's own settings",
    [facts],
    [{ ...facts, tight: true }],
    ["delete heading 2 Facts", "insert heading 2 tight Facts"],
  ],
  ["an item of a list", [facts], [{ ...facts, numbered: ["First", "Next", "Second"] }], ["insert listItem Next"]],
  [
    "a cell of a table",
    [table],
    [
      {
        ...table,
        table: {
          headers: ["A", "B"],
          rows: [
            ["May 1", "two sums of 5"],
            ["May 3", "four sums of 6"],
          ],
        },
      },
    ],
    ["Delete 5", "Insert 6"],
  ],
])("%s", (_name, before, after, proposals) => {
  const doc = docOf(...before);
  // The draft and the old version are the same document here, so nobody's own edits play a part.
  const request = { current: doc, before: doc, after: docOf(...after), suggestionId: "v2" };
  expect(proposalsOf(suggestChanges(request).doc)).toEqual(proposals);
});

/**
 * The day stands both in a sentence and in the signature's date line, so one change has to be
 * proposed in words and in a block.
 */
const dated = (day: number, more: string[] = []): Partial<SpecSection> => ({
  content: [`Heard on June ${day} in court.`, "The end."],
  signature: { kind: "filer", dateLine: `Dated: June ${day}`, lines: ["M. Lane", ...more] },
});
/**
 * A signature keeps its lines in an attribute and not as text, so they are read from there. A
 * block without a proposal starts with an empty entry, hence the leading bar in the expected
 * string.
 */
const signatures = (doc: Node) =>
  doc.children
    .filter(({ type }) => type.name === "courtSignature")
    .map(({ attrs: { suggestion, data } }) => [suggestion, data.dateLine, ...data.lines].join(" | "));

// After June 6 became a proposed June 7, a change to June 8 must strike the 6 and insert the 8,
// with no trace of the 7. Going back to June 6 leaves no proposal at all. In the last row the old
// version still says June 6, although the draft already holds the proposed 7.
test.each([
  [
    "again",
    8,
    dated(7),
    ["Delete 6", "Insert 8"],
    ["delete | Dated: June 6 | M. Lane", "insert | Dated: June 8 | M. Lane"],
  ],
  ["back", 6, dated(7), [], [" | Dated: June 6 | M. Lane"]],
  // It was saved before anybody had decided, and so without what is proposed.
  [
    "again after a save",
    8,
    dated(6),
    ["Delete 6", "Insert 8"],
    ["delete | Dated: June 6 | M. Lane", "insert | Dated: June 8 | M. Lane"],
  ],
])("a date that the assistant changes %s is one proposal", (_name, day, before, words, blocks) => {
  const first = docOf(dated(6));
  const proposed = suggestChanges({ current: first, before: first, after: docOf(dated(7)), suggestionId: "v2" }).doc;
  const request = { current: proposed, before: docOf(before), after: docOf(dated(day)), suggestionId: "v3" };
  const { doc } = suggestChanges(request);
  expect(proposalsOf(doc).filter((each) => !each.includes("courtSignature"))).toEqual(words);
  // Counts the different ids in the sentence: one if anything is proposed, none otherwise. The
  // struck 6 and the new 8 must share an id, so that they can be decided together.
  expect(
    new Set(doc.firstChild?.children.flatMap(({ marks }) => marks.map(({ attrs }) => attrs.suggestionId))).size,
  ).toBe(words.length && 1);
  expect(signatures(doc)).toEqual(blocks);
});

test.each<[string, string[][]]>([
  [
    "words that stand there twice, once struck",
    [
      ["file of counsel 7 7 late a."],
      ["not file of counsel 7 late a."],
      ["not held of counsel file late a."],
      ["not held of that file late a."],
    ],
  ],
  [
    "the rest of a paragraph whose other words are struck",
    [
      ["late papers late that 2026.", "party that party court shall counsel not 6."],
      ["party that party court shall counsel late"],
      [],
    ],
  ],
])("revisions change %s", (_name, texts) => {
  const [first, ...versions] = texts.map((content) => docOf({ heading: "Facts", content })) as [Node, ...Node[]];
  let [current, before] = [first, first];
  // Each round proposes on top of the undecided proposals of the round before, while the old
  // version moves on to the text just proposed. Taking up everything at the end must therefore
  // give the last version.
  for (const [number, after] of versions.entries()) {
    current = suggestChanges({ current, before, after, suggestionId: `v${number}` }).doc;
    before = after;
  }
  const wordsOf = (doc: Node | undefined) => doc?.children.map(({ textContent }) => textContent);
  expect(wordsOf(decided(current, "accepted"))).toEqual(wordsOf(before));
});

test("a paragraph that was turned down takes no other one's place in the next revision", () => {
  const versions = [
    ["and shall the late a and counsel 7."],
    ["shall the late a and 2026 7."],
    ["not serve that June a may late the 6 late 2026 may.", "shall late 6 and 6 2026 7."],
    ["June not of file a may may.", "not serve counsel that June a may late the 6 late 7 2026 may."],
  ].map((content) => docOf({ heading: "Facts", content }));
  let current = versions[0] as Node;
  for (const [number, before] of versions.slice(0, -1).entries()) {
    const after = versions[number + 1] as Node;
    const { doc } = suggestChanges({ current, before, after, suggestionId: `v${number}` });
    // Removes the inserted paragraphs after the second revision, as if somebody had turned them
    // down. The third revision still starts from a version that contains them, so it looks for
    // paragraphs that the draft has no more and must not take the struck original for one of them.
    const kept = doc.children.filter(({ attrs }) => attrs.suggestion !== "insert");
    current = number === 1 ? doc.copy(Fragment.from(kept)) : doc;
  }
  expect(decided(current, "rejected")?.lastChild?.textContent).toBe("and shall the late a and counsel 7.");
});

test("a list goes as a whole, also with words in it that were only proposed", () => {
  // The last entry has no list at all, so the third version removes what the second one had only
  // begun to change.
  const lists = [["First", "Second", "Third"], ["First and more words", "Second", "Third"], undefined];
  const [first, second, third] = lists.map((numbered) => docOf({ ...facts, numbered })) as [Node, Node, Node];
  const { doc } = suggestChanges({ current: first, before: first, after: second, suggestionId: "v2" });
  const { doc: last } = suggestChanges({ current: doc, before: second, after: third, suggestionId: "v3" });
  // The words proposed in the first item vanish with the list, since they were never part of the
  // paper. What is struck is the original list, its items joined without blanks.
  expect(proposalsOf(last)).toEqual(["delete orderedList FirstSecondThird"]);
});

test.each(["numbered", "quote"] as const)(
  "a Word file's lines are found in the %s that people made of them",
  (kind) => {
    const lines = ["The buyer pays.", "The seller delivers."];
    // A quote holds its lines in one string and a list holds them as items, while both versions
    // below have them as plain paragraphs. The change must still reach the matching line inside
    // the list or quote.
    const current = docOf({ content: ["Terms"], [kind]: kind === "quote" ? lines.join("\n") : lines });
    const [before, after] = [lines, ["The buyer pays at once."]].map((content) =>
      docOf({ content: ["Terms", ...content] }),
    );
    const { doc } = suggestChanges({ current, before: before as Node, after: after as Node, suggestionId: "v" });
    // The first of the two blanks comes from the helper and the second belongs to the inserted
    // words.
    expect(proposalsOf(doc)).toEqual(["Insert  at once", "delete paragraph The seller delivers."]);
  },
);

test("a second revision keeps what somebody wrote into the first one's signature block", () => {
  const first = docOf(dated(6));
  const { doc: proposed } = suggestChanges({
    current: first,
    before: first,
    after: docOf(dated(7)),
    suggestionId: "v2",
  });
  const typed = new Transform(proposed);
  // The signature is the last block and takes a single position, so it begins one before the end.
  // Its data now has a line that no version of the assistant contains.
  typed.setNodeAttribute(proposed.content.size - 1, "data", dated(7, ["Bar No. 12"]).signature);
  const { doc } = suggestChanges({
    current: typed.doc,
    before: docOf(dated(7)),
    after: docOf(dated(8)),
    suggestionId: "v3",
  });
  // The new date comes from the version and the added line from the draft: neither may push out
  // the other.
  expect(signatures(doc).at(-1)).toBe("insert | Dated: June 8 | M. Lane | Bar No. 12");
});

test("a caption saved without its blank cells is not proposed anew", () => {
  // The right column ends in an empty cell. Trimming takes it out of the saved caption, so the two
  // captions differ as data but not in what they say.
  const rows = { left: [{ text: "A. Alder," }, { text: "Plaintiff," }], right: [{ text: "Case No. 1" }, { text: "" }] };
  const built = docOf({ content: ["Text."], caption: { court: ["IN THE CIRCUIT COURT"], rows } });
  const saved = docOf({
    content: ["Text."],
    caption: { court: ["IN THE CIRCUIT COURT"], rows: trimCaptionRows(rows) },
  });
  expect(proposalsOf(suggestChanges({ current: saved, before: saved, after: built, suggestionId: "v2" }).doc)).toEqual(
    [],
  );
});

test("a second look of the assistant leaves its undecided proposals, and takes back only its own", () => {
  const first = docOf({ content: ["One two three.", "The end of a paper."] });
  const second = docOf({ content: ["One 2 three.", "Added.", "The end of a paper."] });
  const proposed = suggestChanges({ current: first, before: first, after: second, suggestionId: "v2" }).doc;
  const third = docOf({ content: ["One 2 three.", "The end of this paper."] });
  const { doc } = suggestChanges({ current: proposed, before: second, after: third, suggestionId: "v3" });
  // The change from "two" to "2" stays open, because both later versions agree on it. "Added." was
  // merely proposed and the third version lacks it, so it disappears without being struck.
  expect(proposalsOf(doc)).toEqual(["Delete two", "Insert 2", "Delete a", "Insert this"]);
});

test("what people have written into a removed passage is no part of its removal", () => {
  const before = docOf({ content: ["One two three four five.", "Six seven."] });
  const current = docOf({ content: ["One two three MINE four five.", "Six OWN seven."] });
  const after = docOf({ content: ["One five.", "Another text."] });
  const { doc } = suggestChanges({ current, before, after, suggestionId: "v2" });
  // The removal of "two three four" splits around MINE, which stays unmarked. The second paragraph
  // is struck as a block, and its entry shows OWN because the helper prints the block's whole
  // text.
  expect(proposalsOf(doc)).toEqual([
    "Delete two three ",
    "Delete four ",
    "delete paragraph Six OWN seven.",
    "insert paragraph Another text.",
  ]);
});

test("two new paragraphs in a long paper leave the others alone", () => {
  const texts = Array.from({ length: 2100 }, (_, at) => `The fact numbered ${at} of the many facts.`);
  const before = docOf({ content: texts });
  // The new paragraphs stand behind the first and in front of the last one. Setting aside equal
  // beginnings and ends therefore saves just two of the 2100, and the long middle has to be
  // matched although its texts differ by a number alone.
  const after = docOf({ content: [...texts.slice(0, 1), "New.", ...texts.slice(1, -1), "Newer.", ...texts.slice(-1)] });
  expect(proposalsOf(suggestChanges({ current: before, before, after, suggestionId: "v2" }).doc)).toEqual([
    "insert paragraph New.",
    "insert paragraph Newer.",
  ]);
});

/** Changes a text or two of a list: a word, an alignment, an item more or less. */
function revised(texts: readonly string[], below: (end: number) => number): string[] {
  // With twelve possible words, repeats are frequent, and those make it hard to tell which word
  // was meant.
  const words = () => Array.from({ length: 6 }, () => `word${below(12)}`);
  const place = below(texts.length);
  const text = texts[place] ?? "";
  // All five candidates are built before one is picked, so every call draws ten numbers whatever
  // the choice. Reordering them would change what each seed stands for. Removing a text is left
  // out when it is the only one, so a paper keeps at least one paragraph.
  const changed = [
    [text, words().join(" ")],
    texts.length > 1 ? [] : [text],
    [text.startsWith("::") ? text.slice(12) : `::center:: ${text}`],
    [text.replace(/word\d+/, `word${below(12)}`)],
    [`${text} word${below(12)}`],
  ][below(5)];
  // Returns a new list, because the earlier versions are still needed unchanged.
  return texts.toSpliced(place, 1, ...(changed ?? []));
}

test("a passage that the assistant takes back leaves the words that somebody has written between", () => {
  const first = docOf({ content: ["One."] });
  const second = docOf({ content: ["One.", "Tolvo adds a passage here."] });
  const { doc: proposed } = suggestChanges({ current: first, before: first, after: second, suggestionId: "v2" });
  // Whoever writes in a proposed paragraph makes it one that stays.
  const typed = new Transform(proposed);
  // The proposed paragraph begins where the first paper ended. One position leads into it and six
  // more pass its first word and the blank.
  typed.insert(first.content.size + 7, paperSchema.text("MINE "));
  typed
    .setNodeAttribute(first.content.size, "suggestion", null)
    .setNodeAttribute(first.content.size, "suggestionId", null);
  const { doc } = suggestChanges({ current: typed.doc, before: second, after: first, suggestionId: "v3" });
  // Struck words would still count as text, so this shows that the assistant's words are really
  // gone and the paragraph stays as an ordinary one.
  expect([doc.lastChild?.textContent, doc.lastChild?.attrs.suggestion]).toEqual(["MINE ", null]);
});

test("whatever was revised, taking all up gives the newest paper, and turning all down the first one", () => {
  const textsOf = (doc: Node) => doc.children.map(({ attrs, textContent }) => `${attrs.textAlign} ${textContent}`);
  for (let seed = 1; seed <= 200; seed++) {
    let state = seed;
    // A small generator with a fixed seed, so that a failing run can be repeated from the number
    // in its message. The seeds are above zero and the modulus is prime, so the state never gets
    // stuck at zero. Seed 1 first gives 48271, whose remainder by 3 is 1, and so the second text
    // is changed first.
    const below = (end: number) => {
      state = (state * 48271) % 2147483647;
      return state % end;
    };
    const versions = [["word1 word2 word3 word4", "word5 word6 word7", "word8 word9 word10 word11 word12"]];
    const [first] = versions.map((content) => docOf({ content })) as [Node];
    let [current, before] = [first, first];
    for (const suggestionId of ["v2", "v3", "v4"]) {
      versions.push(revised(versions.at(-1) ?? [], below));
      const after = docOf({ content: versions.at(-1) ?? [] });
      current = suggestChanges({ current, before, after, suggestionId }).doc;
      before = after;
    }
    const outcomes = (["accepted", "rejected"] as const).map((each) => textsOf(decided(current, each) as Node));
    // After the loop the old version is the newest one. Alignment is compared with the words,
    // since the revisions change both.
    expect(outcomes, `Run ${seed}`).toEqual([textsOf(before), textsOf(first)]);
  }
});

test("lists that only call their common count otherwise are no proposal", () => {
  const paper = (count: string, word: string) =>
    docOf(
      { numbered: ["First"], numberedCount: count },
      { content: [word], numbered: ["Second"], numberedCount: count },
    );
  const current = paper("0", "Old");
  // The name of a count serves to tie lists together. Both papers tie the same two lists, so the
  // changed name is passed over and just the paragraph is proposed.
  const { doc } = suggestChanges({ current, before: current, after: paper("clauses", "New"), suggestionId: "a" });
  expect(proposalsOf(doc)).toEqual(["delete paragraph Old", "insert paragraph New"]);
  expect(saysOnceAccepted(doc, paper("clauses", "New"))).toBe(true);
});

test("a list that gets its clauses counted on below the next heading is no proposal itself", () => {
  const clauses = { numbered: ["First", "Second"] };
  const current = docOf(clauses, { heading: "Term" });
  const after = docOf({ ...clauses, numberedCount: "a" }, { heading: "Term", numbered: ["Third"], numberedCount: "a" });
  const { doc } = suggestChanges({ current, before: current, after, suggestionId: "v" });
  // First and Second are numbered 1 and 2 whether or not they share a count, so tying them to the
  // new list needs no decision. The check below makes sure that the tie is nevertheless there once
  // the new list is accepted.
  expect(proposalsOf(doc)).toEqual(["insert orderedList Third"]);
  expect(saysOnceAccepted(doc, after)).toBe(true);
});

test("a clause gets no other number without a word", () => {
  const paper = (more: Partial<SpecSection>) =>
    docOf({ numbered: ["Pay"], ...more }, { heading: "Term", numbered: ["Start"], ...more });
  const [current, after] = [paper({}), paper({ numberedCount: "a" })];
  const { doc } = suggestChanges({ current, before: current, after, suggestionId: "v" });
  // Apart, both clauses are number 1; with a common count, Start becomes number 2. That is a
  // change a reader would see, so the list is struck and proposed anew although its words are the
  // same.
  expect(proposalsOf(doc)).toEqual(["delete orderedList Start", "insert orderedList Start"]);
});

test("what the version calls a count changes no number, whoever has changed all its clauses", () => {
  const paper = (numberedCount: string, ...items: string[]) =>
    docOf(...items.map((item) => ({ heading: "Part", numbered: [item], numberedCount })));
  const before = paper("a", "Pay", "Start");
  const current = paper("a", "Wages are due", "Work begins");
  // Every clause has been reworded in the draft, so the lists cannot be recognised by their text.
  // Renaming the count must still produce no step at all.
  expect(suggestChanges({ current, before, after: paper("b", "Pay", "Start"), suggestionId: "v" }).steps).toEqual([]);
  const after = paper("b", "Pay now", "Start now");
  const { doc } = suggestChanges({ current: before, before, after, suggestionId: "v" });
  // Compares the full JSON and not just the words, so a count that had been renamed on the side
  // would show up here.
  expect(decided(doc, "rejected")?.toJSON()).toEqual(before.toJSON());
});

test("a new count stays apart from the draft's own, though the version calls it as the draft calls that", () => {
  const clauses = (count: string, ...items: string[]) =>
    items.map((item) => ({ numbered: [item], numberedCount: count }));
  const current = docOf(...clauses("1", "First", "Second"));
  // The version calls the old count "2" and gives the name "1" to two new lists. Taken over as it
  // stands, that name would join the new lists to the draft's own, and Exhibit would be counted on
  // from Second.
  const after = docOf(...clauses("2", "First", "Second"), ...clauses("1", "Exhibit", "Photo"));
  const { doc } = suggestChanges({ current, before: current, after, suggestionId: "v" });
  const [first, second, exhibit, photo] = doc.children.map(({ attrs }) => attrs.count);
  // What matters is which lists share a count, not how it is called, so the values are compared
  // with each other and not with fixed names.
  expect([second, photo]).toEqual([first, exhibit]);
  expect(first).not.toBe(exhibit);
});
