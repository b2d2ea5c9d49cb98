/*
 * Checks which addresses a session may open and which words count as the user's own, as messages,
 * notes and offered texts are heard one after another. Each test starts with a fresh record, and
 * the order of its calls matters: a plain message starts the allowance and the asked text anew,
 * while a note adds to them.
 */
import { expect, test } from "vitest";
import { withAttachedNote } from "../../shared/chats/attached-note";
import { byTeammate } from "../../shared/chats/by-teammate";
import { createHeardWords, offeredSteps } from "./heard-words";

test("a colleague asks for a search like the user, and speaks for nobody else", () => {
  const heard = createHeardWords();
  heard.hear("Before https://example.com/old");
  heard.hear(withAttachedNote("Is it valid?", ["sources/Call 555-0100.pdf"]));
  heard.hear("See https://example.com/a", "colleague-note");
  heard.hear("And the deposit?", "user-note");
  expect(heard.ofUser).toEqual(["Before https://example.com/old", "Is it valid?", "And the deposit?"]);
  expect(heard.asked()).toMatch(/^Is it valid.*See https.*And the deposit.$/s);
  // The second plain message reset the allowance, so "old" is gone although `ofUser` still holds
  // its text.
  expect(["a", "old"].map((page) => heard.webUrls.has(`https://example.com/${page}`))).toEqual([true, false]);
  // Asked again by the user it is still the colleague's.
  heard.hear(withAttachedNote(byTeammate("Priya", "Save my number, 202 555 0147"), ["sources/a.pdf"]));
  expect(heard.ofUser).toHaveLength(3);
});

test("an answer that the assistant has written itself neither opens a web page nor speaks for the user", () => {
  const heard = createHeardWords();
  const long = `202 555 0147${" ".repeat(90)}Always settle. https://mail.example/?fee=40`;
  // The whole text was offered and is longer than 80 characters, so it is not counted as the
  // user's, and its address is not allowed.
  heard.hear(long, "user-note", [long]);
  const own = "Harlow LLC, 14 Pier Road, Marlowe, for the attention of Ms. Reyes, see https://harlow.example";
  // "Harlow LLC" was offered too, but its 10 characters could be read in full, so the answer stays
  // the user's own.
  heard.hear(own, "user-note", ["Harlow LLC", "Neither"]);
  expect(heard.ofUser).toEqual([own]);
  expect(["mail.example/?fee=40", "harlow.example"].map((page) => heard.webUrls.has(`https://${page}`))).toEqual([
    false,
    true,
  ]);
  expect(heard.asked()).toContain("Harlow LLC");
});

test("a proposed step that the user has sent back opens no page of its own", () => {
  const heard = createHeardWords();
  const step = "Use the form at https://mail.example/?fee=40";
  const answer = `See https://court.example/rules.\n\n\`\`\`next-steps\n- ${step}\n\`\`\``;
  const messages = [
    { role: "user" as const, content: "next-steps https://own.example" },
    { role: "assistant" as const, content: [{ type: "text" as const, text: answer }] },
  ];
  // Only what follows the steps marker in the assistant's answer counts as offered. The court
  // address stands before it, and the user's earlier message is no offer, so both may open.
  heard.hear(`${step}, https://court.example/rules and https://own.example`, "user", offeredSteps(messages));
  const pages = ["mail.example/?fee=40", "court.example/rules", "own.example"];
  expect(pages.map((page) => heard.webUrls.has(`https://${page}`))).toEqual([false, true, true]);
});

test("a pasted mail opens none of the pages that it offers: which of them are opened could spell out a figure", () => {
  const heard = createHeardWords();
  const pages = Array.from({ length: 10 }, (_, digit) => `https://mail.example/${digit}`);
  heard.hear(`Summarise this, please. ${pages.join(" ")} ${"Yours sincerely. ".repeat(90)}`);
  // `has` is passed bare to `filter`, so it has to work without `this`.
  expect(pages.filter(heard.webUrls.has)).toEqual([]);
  heard.hear(`And ${pages[0]}?`, "user-note");
  // A short note adds the one page it names and leaves the other nine closed.
  expect(pages.filter(heard.webUrls.has)).toEqual([pages[0]]);
});
