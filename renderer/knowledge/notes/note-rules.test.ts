import { expect, test } from "vitest";
import { countText, findNotes, latestNote } from "./note-rules";

const notes = [
  { content: "The notice came by courier.\n\n  With a copy.", author: "Tolvo" },
  { content: "Prefers calls after 3 p.m.", author: "Priya Raman" },
];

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
  expect(latestNote([{ content: " \n " }])).toBe("No notes yet");
  expect(latestNote()).toBe("No notes yet");
});
