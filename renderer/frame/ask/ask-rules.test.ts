/*
 * Pins down how the ask palette scores names, drops filler words, finds the one place a text names
 * and picks the matter for a question. The tables call the rules directly, except that the cases
 * for Return run suggest first, because namedPlace gives an index into the list that suggest
 * returned.
 */
import { expect, test } from "vitest";
import { askedMatter, matchScore, namedPlace, stripFiller, suggest } from "./ask-rules";

const named = (...names: string[]) => names.map((name) => ({ _id: name, name }));

// A typed word adds 3 at the start of the name, 2 at the start of a later word and 1 elsewhere, so
// "smi jon" on "Smith v. Jones" gives 3 + 2. One word that is not found makes the total 0. "(eur"
// gets 1, since the bracket and the space before it are both non-word characters.
test.each([
  ["Smith v. Jones", "smi jon", 5],
  ["Jonas Smithers", "smi jon", 5],
  ["Blacksmith LLC", "smi jon", 0],
  ["Blacksmith LLC", "smi", 1],
  ["C++ (Europe) v. Lee", "(eur", 1],
  ["anything", "  ", 0],
])("%s for %s scores %d", (candidate, query, score) => expect(matchScore(candidate, query)).toBe(score));

// With nothing but filler the query comes back as typed, capitals included, so the search is not
// left empty.
test.each([
  ["find the smith case", "smith"],
  ["Open Smith?!", "smith"],
  ["Open the matter", "Open the matter"],
])("%s searches %s", (query, words) => expect(stripFiller(query)).toBe(words));

test("a matter comes before a client that fits as well", () => {
  // Both names score 5; the extra point for matters makes it 6 against 5.
  const items = suggest("smi jon", named("Smith v. Jones"), named("Jonas Smithers", "Blacksmith LLC"));
  expect(items.map((item) => item.label)).toEqual(["Smith v. Jones", "Jonas Smithers"]);
  expect(suggest("sm", named("Smith v. Jones"), [])).toEqual([]);
});

// For "reed" the list starts with "Reeder v. Poe" (3 + 1) ahead of "Estate of Reed" (2 + 1), yet
// only the latter has it as a whole word.
test.each([
  ["reyes", "Reyes v. Capital Couriers"], // its client bears the name too
  ["open the Reyes case", "Reyes v. Capital Couriers"],
  ["capital", "Reyes v. Capital Couriers"],
  ["hartwell", undefined], // two matters
  ["rey", undefined],
  ["Reyes v. Cap", undefined],
  ["reed", "Estate of Reed"], // and not Reeder's matter
  ["what did Reyes say", undefined],
])("Return after %s opens %s", (text, opened) => {
  const items = suggest(
    text,
    named("Reyes v. Capital Couriers", "Hartwell: lease", "Hartwell: wages", "Reeder v. Poe", "Estate of Reed"),
    named("Elena Reyes"),
  );
  // namedPlace gives -1 when nothing fits, and items[-1] is undefined, which is what those rows
  // expect.
  expect(items[namedPlace(text, items)]?.label).toBe(opened);
});

const matter = (id: string) => ({ kind: "matter", id, label: id }) as const;

// Help is ruled out first, then come the selection, a single found matter at the head of the list,
// and the path. "how does it end" is no help question because the pattern wants "do" as a whole
// word.
test.each([
  ["the selected matter", "notice?", [matter("a"), matter("b")], matter("b"), "/today", "b"],
  ["the only matter found", "smith notice", [matter("a")], undefined, "/matters/c", "a"],
  ["the open matter", "Where's the file", [], undefined, "/matters/c?section=chats", "c"],
  ["nothing, with two found", "smith", [matter("a"), matter("b")], undefined, "/today", undefined],
  ["nothing, for help", "How do I add a client?", [matter("a")], matter("a"), "/today", undefined],
  ["nothing, for how it is done, also in a matter", "How do I add a client?", [], undefined, "/matters/c", undefined],
  ["nothing, for help in a matter", "How do I make Tolvo read aloud?", [], undefined, "/matters/c", undefined],
  ["the open matter, for its papers", "What does the police report say?", [], undefined, "/matters/c", "c"],
  ["the open matter, for other questions with how", "how does it end", [], undefined, "/matters/c", "c"],
] as const)("a question goes to %s", (_, text, items, selected, path, id) => {
  expect(askedMatter({ text, items: [...items], selected, path })).toBe(id);
});
