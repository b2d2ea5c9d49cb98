// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { withLists } from "./pasted-lists";

const line = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='mso-list:l0 level${level} lfo1'><![if !supportLists]><span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span><![endif]>${text}</p>`;

test("lines that Word has numbered are pasted as a list, with its levels and first number", () => {
  const pasted = `<p>Before</p>${line(1, "3.", "one")}${line(2, "·", "deep")}${line(1, "4.", "two")}<p>After</p>${line(1, "o", "bullet")}`;
  const lists = withLists(pasted)
    .replace(/<!--.*?-->/g, "")
    .replace(/<p [^>]*>/g, "<p>");
  expect(lists).toBe(
    '<p>Before</p><ol start="3"><li><p>one</p><ul><li><p>deep</p></li></ul></li><li><p>two</p></li></ol><p>After</p><ul><li><p>bullet</p></li></ul>',
  );
  expect(withLists("<p>1. typed</p>")).toBe("<p>1. typed</p>");
});
