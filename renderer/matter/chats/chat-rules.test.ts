/*
 * Checks the list rules on plain data, with no rendering: how a search and a limit split the
 * chats, and what a chat's line says of its work and its results.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { type ChatRow, groupChats, outcome, workLine } from "./chat-rules";

/**
 * Eight chats, of which only the last, "Costs", is a favourite, leaving seven others.
 */
const chats = ["Lease", "Roof", "Rent", "Deposit", "Repairs", "Notice", "Parking", "Costs"].map(
  (title, place) => ({ _id: title, title, favorite: place === 7, updatedAt: 0 }) as unknown as ChatRow,
);

// "  re " is trimmed and finds Rent and Repairs. A limit of 10 exceeds the seven others, so
// nothing more is offered.
test.each([
  ["", 1, 5, true],
  ["  re ", 0, 2, false],
  ["", 1, 7, false, 10],
  ["nothing", 0, 0, false],
])("the search %j shows %i favourites and %i others", (search, favorites, recent, hasMore, most = 5) => {
  const groups = groupChats(chats, { search, most });
  expect([groups.favorites.length, groups.recent.length, groups.hasMore]).toEqual([favorites, recent, hasMore]);
});

test("a chat's line tells of work first, else of what came out", () => {
  const chatId = "x" as Id<"chats">;
  expect(workLine({ chatId, state: "working", part: 2 })).toBe("Working — part 2");
  expect(workLine({ chatId, state: "idle", part: undefined })).toBeUndefined();
  // "Rent.v2.xlsx" loses only its last ending.
  const summary = { chatId, drafts: ["Memo.docx", "Rent.v2.xlsx", "Letter.docx"], draftCount: 3, filesReadCount: 1 };
  expect(outcome(summary)).toEqual({
    drafts: [
      { filename: "Memo.docx", name: "Memo" },
      { filename: "Rent.v2.xlsx", name: "Rent.v2" },
    ],
    facts: ["+1 more", "1 file read"],
  });
});
