/*
 * Tests the rules for a matter's notes on plain objects, without rendering: searching them,
 * wording the count, telling the latest one and keeping open editors in the list.
 */
import { expect, test } from "vitest";
import { countText, findNotes, latestNote, type MatterNote, withOpenEditors } from "./note-rules";

/**
 * Newest first, which is why the first one is expected as the latest. Its line breaks test the
 * shortening to one line.
 */
const notes = [
  { content: "The notice came by courier.\n\n  With a copy.", author: "Tolvo" },
  { content: "Prefers calls after 3 p.m.", author: "Priya Raman" },
];

// A blank search finds everything; case doesn't matter, and "priya" matches by the author alone.
test.each([
  ["", 2],
  ["  ", 2],
  ["COURIER", 1],
  ["priya", 1],
  ["zebra", 0],
])("a search for %j finds %i notes", (query, count) => expect(findNotes(notes, query)).toHaveLength(count));

test("the count says what is shown", () => {
  expect(countText(1, 1, " ")).toBe("1 note · newest first");
  expect(countText(0, 7, "zebra")).toBe("0 of 7 notes match");
});

test("the newest note is told on one line", () => {
  expect(latestNote(notes)).toBe("Latest: The notice came by courier. With a copy.");
  // A note of nothing but white space reads the same as no note.
  expect(latestNote([{ content: " \n " }])).toBe("No notes yet");
  expect(latestNote()).toBe("No notes yet");
});

test("an open editor stays in its place when its note was deleted or isn't found", () => {
  const note = (id: string, createdAt: number) => ({ _id: id as MatterNote["_id"], createdAt });
  const [newest, open, old] = [note("new", 3), note("open", 2), note("old", 1)];
  // The open note was made at 2, so it goes back between 3 and 1.
  expect(withOpenEditors([newest, old], [open])).toEqual([newest, open, old]);
  expect(withOpenEditors([], [open])).toEqual([open]);
  // What the list says of a note is newer than what its editor began with.
  expect(withOpenEditors([open], [{ ...open, createdAt: 0 }])).toEqual([open]);
});
