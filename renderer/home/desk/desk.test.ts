/*
 * Pins down the desk's small text and date rules: naming a chat, renaming it after an edit,
 * grouping by day, and carrying file names inside a question.
 */
import { expect, test } from "vitest";
import { deskChatTitle, titleAfterEdit } from "../../../shared/chats/chat-title";
import { DAY_MS } from "../../../shared/day-ms";
import { splitAttachedTail } from "../../chat/message/attached-files";
import { researchGroupOf } from "./chat-groups";
import { questionWithFiles } from "./question-with-files";

test("a long question is cut for the chat's name, also within a word", () => {
  // The full text has 64 characters and its first 60 end in "and the l". Exactly 60 stay whole; 64
  // are cut and gain the ellipsis.
  const question = `${"x".repeat(50)} and the lease`;
  expect([question.slice(0, 60), question].map(deskChatTitle)).toEqual([
    `${"x".repeat(50)} and the l`,
    `${"x".repeat(50)} and the l…`,
  ]);
});

test("a chat follows the correction of the question that it is named after, and keeps a name of its own", () => {
  // The last title already equals the corrected question, so there is nothing to rename.
  const titles = ["Elena Navaro", "Opening Chat", "Elena Navarro"];
  expect(titles.map((title) => titleAfterEdit(title, "Elena Navaro ", "Elena Navarro"))).toEqual([
    "Elena Navarro",
    undefined,
    undefined,
  ]);
});

test("yesterday evening is no longer today, and a week ago is earlier", () => {
  // Half past midnight: one hour earlier is 23:30 of the day before, hence "week".
  const night = new Date(2026, 2, 9, 0, 30).getTime();
  expect([0, 3_600_000, 7 * DAY_MS].map((ago) => researchGroupOf(night - ago, night))).toEqual([
    "today",
    "week",
    "earlier",
  ]);
});

// Brackets, commas and parentheses in names must survive the round trip.
test.each([
  ["", ["Lease.pdf"], "Please review the attached file and tell me what matters."],
  ["", ["Lease.pdf", "Notice, March (2).pdf"], "Please review the attached files and tell me what matters."],
  ["Compare these.", ["Exhibit [A].pdf", "Notice, March (2).pdf"], "Compare these."],
])("a question %j with its files reads as it was asked", (words, names, body) => {
  const files = names.map((name) => ({ name, relPath: `sources/${name}` }));
  expect(splitAttachedTail(questionWithFiles(words, files))).toEqual({ body, files: names });
});
