// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { afterEach, expect, test } from "vitest";
import { paperToDoc } from "../../../shared/editor/paper";
import { documentExtensions, paperSchema } from "../../../shared/editor/schema";
import { suggestChanges } from "../../../shared/editor/suggest-changes";
import { docToSections, type EditorNode } from "../../../shared/editor/to-sections";
import { createChance } from "../../../shared/testing/chance";
import { acceptAll, acceptAt, acceptSuggestion, rejectAll, rejectAt, rejectSuggestion } from "./decide";
import { controlTargets, findQuoteRange, findSuggestions } from "./find";
import { keepOwn, OwnWords } from "./own-words";
import { PinnedHighlight, pinnedKey } from "./pinned-highlight";

/**
 * Each call of `open` overwrites this variable, and only the last editor is destroyed here. A test
 * that opens several destroys the earlier ones itself.
 */
let editor: Editor;
afterEach(() => editor.destroy());

/**
 * `type` completes the mark's name, so "Insert" gives `suggestionInsert`. A null id is read by
 * `find.ts` as "unlabeled".
 */
const text = (words: string, type?: "Insert" | "Delete", suggestionId: string | null = null) => ({
  type: "text",
  text: words,
  ...(type && { marks: [{ type: `suggestion${type}`, attrs: { suggestionId } }] }),
});
const p = (content: JSONContent[], attrs = {}) => ({ type: "paragraph", attrs, content });
function open(...content: JSONContent[]) {
  editor = new Editor({
    extensions: documentExtensions({ extra: [PinnedHighlight, OwnWords] }),
    content: { type: "doc", content },
  });
  return editor;
}
/**
 * One string for each top-level block, so a list would come out as a single entry.
 */
const words = () => editor.state.doc.children.map((block) => block.textContent);

/**
 * Positions that the tests count on: "a " begins at 1, "old" at 3, "new" at 6, " b " at 9 and
 * "more" at 12; the text ends at 16.
 */
const paragraph = p([
  text("a "),
  text("old", "Delete", "1"),
  text("new", "Insert", "1"),
  text(" b "),
  text("more", "Insert", "2"),
]);

test("a proposal is decided on as a whole, and no other with it", () => {
  open(paragraph);
  expect(findSuggestions(editor.state.doc)).toMatchObject([
    { suggestionId: "1", text: "oldnew" },
    { suggestionId: "2" },
  ]);
  // "old" and "new" share the one target at 3, because they follow each other under the same id.
  // The range 3 to 6 covers "old" alone, yet "new" has to be decided on with it.
  const [first] = controlTargets(editor.state.doc);
  acceptAt(editor, first?.pos ?? 0, (first?.pos ?? 0) + 3);
  expect(words()).toEqual(["a new b more"]);
  expect(findSuggestions(editor.state.doc)).toMatchObject([{ suggestionId: "2" }]);
  // Undoing brings the positions back, so the same target serves for the rejection.
  editor.commands.undo();
  rejectAt(editor, first?.pos ?? 0, (first?.pos ?? 0) + 3);
  expect(words()).toEqual(["a old b more"]);
  acceptSuggestion(editor, "2");
  expect(findSuggestions(editor.state.doc)).toEqual([]);
});

test("words typed beside a proposal, into a removal or below a proposed paragraph wait for no decision", () => {
  // Goes the way of real typing: the plugins' `handleTextInput` is asked first, and the plain
  // insertion is dispatched only if none of them takes the text.
  const type = (place: number, typed: string) => {
    const { view } = editor;
    const insert = () => view.state.tr.insertText(typed, place);
    if (!view.someProp("handleTextInput", (handle) => handle(view, place, place, typed, insert)))
      view.dispatch(insert());
  };
  const added = p([text("Added.")], { suggestion: "insert", suggestionId: "3" });
  // The size of the document less one is the end of the text in "Added.", inside its paragraph.
  // Splitting there puts "Below." into a new paragraph that must not inherit the proposal.
  const end = open(paragraph, added).state.doc.content.size - 1;
  // These edits come from the back to the front, so that none moves a place still to be typed at.
  editor.chain().setTextSelection(end).splitBlock().insertContent("Below.").run();
  // After "more", after "new", and in the middle of "old".
  for (const [place, typed] of [
    [16, "Y"],
    [9, "X"],
    [4, "Z"],
  ] as const)
    type(place, typed);
  // What is filed is the draft as if nothing were accepted: "old" is in, while "new", "more" and
  // "Added." are left out. The typed X, Y and Z are all there, even Z, which splits a removed
  // word.
  const kept = docToSections(editor.getJSON() as EditorNode)[0]?.content;
  expect(kept).toEqual(["a oZldX b Y", "Below."]);
  acceptAll(editor);
  expect(words()).toEqual(["a ZnewX b moreY", "Added.", "Below."]);
});

// The wanted strings are, in order, what is filed while the proposal is open, what stands after
// accepting and what stands after rejecting. "own " carries no mark though its block is proposed,
// so it must be in all three.
test.each([
  ["Insert", "own ", "New own words.", "own "],
  ["Delete", "New own words.", "own ", "New own words."],
] as const)("%s: what people write into a proposed block is filed and outlives every decision", (kind, ...wanted) => {
  const proposed = [text("New ", kind, "4"), text("own "), text("words.", kind, "4")];
  const block = p(proposed, { suggestion: kind.toLowerCase(), suggestionId: "4" });
  const left = [docToSections(open(block).getJSON() as EditorNode)[0]?.content[0]];
  for (const decide of [acceptAll, rejectAll]) {
    editor.destroy();
    decide(open(block));
    expect(findSuggestions(editor.state.doc)).toEqual([]);
    left.push(...words());
  }
  expect(left).toEqual(wanted);
});

// "e" at 2 follows the letter "N" and keeps the mark, making "New words". "my " at 5 follows a
// blank, so it loses the mark and is all that remains after the rejection.
test("letters that correct a proposed word belong to it", () => {
  open(p([text("Nw words", "Insert", "4")]));
  for (const [place, typed] of [
    [2, "e"],
    [5, "my "],
  ] as const) {
    const { state, view } = editor;
    view.dispatch(keepOwn(state.tr.insertText(typed, place), place, typed));
  }
  rejectAll(editor);
  expect(words()).toEqual(["my "]);
});

test("blocks come and go whole, and what replaces a section's first block begins the section", () => {
  const section = { id: "s1" };
  // Only the removed block carries the section, which its replacement has to take over once
  // accepted. The third is an ordinary paragraph with a proposed word in it.
  const blocks = [
    p([text("old")], { suggestion: "delete", suggestionId: "x", section }),
    p([text("new")], { suggestion: "insert", suggestionId: "x" }),
    p([text("loose", "Insert")]),
  ];
  open(...blocks);
  acceptAll(editor);
  expect(words()).toEqual(["new", "loose"]);
  expect(editor.state.doc.child(0).attrs).toMatchObject({ section, suggestion: null });
  editor.destroy();
  open(...blocks);
  rejectAll(editor);
  // Rejecting takes the marked word "loose" but leaves its paragraph, which was never proposed
  // itself; hence the empty string.
  expect(words()).toEqual(["old", ""]);
  expect(editor.state.doc.child(0).attrs).toMatchObject({ section, suggestion: null });
  editor.destroy();
  // An editor that can't be edited must ignore a decision, even one whose id does match the
  // unlabeled word.
  open(...blocks).setEditable(false);
  acceptSuggestion(editor, "unlabeled");
  expect(words()).toEqual(["old", "new", "loose"]);
});

test("a line that is taken out of a list or quotation leaves no empty one behind", () => {
  const line = (words: string, suggestion: string | null) =>
    p([text(words)], { suggestion, suggestionId: suggestion && "x" });
  const item = (...content: JSONContent[]) => ({ type: "listItem", content });
  const list = (...content: JSONContent[]) => ({ type: "orderedList", content });
  // The first list keeps one item. The second list and the quotation lose their only line, so they
  // have to go along with it.
  open(
    list(item(line("one", null)), item(line("two", "delete"))),
    list(item(line("three", "delete"))),
    { type: "blockquote", content: [line("four", "delete")] },
    p([text("end")]),
  );
  acceptAll(editor);
  expect(editor.getHTML()).toBe("<ol><li><p>one</p></li></ol><p>end</p>");
});

test("whatever is revised and decided, each word that somebody typed meanwhile stands there once", () => {
  // The seed fixes every choice of a run, and the message of the last check names it, so a failing
  // run can be repeated alone.
  for (let seed = 1; seed <= 40; seed++) {
    const chance = createChance(seed);
    // Few words, so that some stand beside the same ones.
    const sentence = () =>
      Array.from({ length: 7 }, () => `${chance.pick(["the", "word"])}${chance.below(9)}`).join(" ");
    const docOf = (content: string[]) => paperToDoc({ sections: [{ heading: "Facts", content }] }) as Node;
    let texts = [sentence(), sentence(), sentence()];
    let before = docOf(texts);
    let current = before;
    const typed = ["one", "two", "three", "four"];
    for (const word of typed) {
      // The inner `slice` keeps the new sentence at 0 and drops it at 1. Together with the number
      // removed, a paragraph is thus added, taken out, replaced or left alone.
      texts = texts.toSpliced(chance.below(texts.length), chance.below(2), ...[sentence()].slice(chance.below(2)));
      if (texts.length === 0) texts = [sentence()];
      const place = chance.below(texts.length);
      texts[place] = texts[place]?.replace(/ \S+$/, ` word${chance.below(9)}`) ?? "";
      const after = docOf(texts);
      // `before` and `after` are two successive revisions, while `current` also holds earlier
      // proposals and typed words. The round's word serves as the id, which keeps the proposals of
      // different rounds apart.
      open(...(suggestChanges({ current, before, after, suggestionId: word }).doc.toJSON().content ?? []));
      const proposals = findSuggestions(editor.state.doc);
      if (proposals.length > 0 && chance.once(2))
        chance.pick([acceptSuggestion, rejectSuggestion])(editor, chance.pick(proposals).suggestionId);
      // Word boundaries only, as places in the document: a text node's position plus the index in
      // its text.
      const places: number[] = [];
      editor.state.doc.descendants((node, position) => {
        for (const { index } of node.text?.matchAll(/\b/g) ?? []) places.push(position + index);
      });
      const at = chance.pick(places);
      // The leading blank means the word never counts as a correction of a proposed one, so it is
      // always the typist's own. The blanks also keep it from running into its neighbours.
      editor.view.dispatch(keepOwn(editor.state.tr.insertText(` ${word} `, at), at, ` ${word} `));
      [current, before] = [paperSchema.nodeFromJSON(editor.getJSON()), after];
      editor.destroy();
    }
    // Both decisions start from the same final document, each in a fresh editor.
    for (const decide of [acceptAll, rejectAll]) {
      open(...current.toJSON().content);
      decide(editor);
      const found = words()
        .join(" ")
        .match(/one|two|three|four/g);
      // Generated sentences hold no number words, so each match was typed. Comparing sorted lists
      // shows a word that was lost as well as one that stands there twice.
      expect(found?.sort(), `Run ${seed}`).toEqual([...typed].sort());
      editor.destroy();
    }
  }
});

test("a quotation is found in other letters and blanks, and stays marked while people type", () => {
  open(p([text("It was  İn "), text("Ten Days.")]));
  // Lowercasing "İ" gives two code units. Both are recorded at the same place, so the words behind
  // it are still located correctly, and the double blank counts as one.
  const range = findQuoteRange(editor.state.doc, "was\n i̇n ten days");
  expect(range && editor.state.doc.textBetween(range.from, range.to)).toBe("was  İn Ten Days");
  // Trimmed, this is two characters long, below the minimum of three.
  expect(findQuoteRange(editor.state.doc, " it ")).toBeUndefined();
  const data = { court: ["IN THE COURT"], caseLines: ["**CASE** NO. 7"] };
  const more = open(p([text("He said “yes”")]), p([text("and left. Yes")]), { type: "courtCaption", attrs: { data } })
    .state.doc;
  // The first quotation runs over two paragraphs and starts at the quotation mark at 9. Words in
  // the caption's data all get the position of their block, 30. The second "yes" is the one at 26.
  const places = ['"yes" and left', "case no. 7", "never said"].map((quote) => findQuoteRange(more, quote)?.from);
  expect([...places, findQuoteRange(more, "yes", 1)?.from]).toEqual([9, 30, undefined, 26]);
  const proposed = open(p([text("Pay "), text("ten ", "Delete"), text("two ", "Insert"), text("dollars")])).state.doc;
  // Text as it stands and text as accepted are both searched. "pay dollars" is in neither, since
  // it would leave out the removed and the added word at once.
  const found = ["pay two dollars", "ten", "pay dollars"].map((quote) => findQuoteRange(proposed, quote)?.from);
  expect(found).toEqual([1, 5, undefined]);
  editor.destroy();
  open(p([text("It was  İn "), text("Ten Days.")]));
  editor.commands.setPinnedHighlight(range ?? null);
  editor.commands.insertContentAt(1, "So ");
  expect(pinnedKey.getState(editor.state)).toEqual({ from: (range?.from ?? 0) + 3, to: (range?.to ?? 0) + 3 });
  const { from = 0, to = 0 } = pinnedKey.getState(editor.state) ?? {};
  // Replacing one letter inside the passage leaves its ends alone. Replacing the whole passage, as
  // below, deletes up to both ends from within, and the highlight is dropped.
  editor.commands.insertContentAt({ from: from + 1, to: from + 2 }, "e");
  expect(pinnedKey.getState(editor.state)).toEqual({ from, to });
  editor.commands.insertContentAt({ from, to }, "is in twenty days");
  expect(pinnedKey.getState(editor.state)).toBeNull();
});
