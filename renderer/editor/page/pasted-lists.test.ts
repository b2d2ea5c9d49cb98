// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { withLists } from "./pasted-lists";

/**
 * The level is read from the paragraph's style, and the sign from the span marked Ignore, which is
 * removed. The conditional marks around it become comments when parsed, which is why the tests
 * strip comments before comparing.
 */
const line = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='mso-list:l0 level${level} lfo1'><![if !supportLists]><span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span><![endif]>${text}</p>`;

test("lines that Word has numbered are pasted as a list, with its levels and first number", () => {
  const pasted = `<p>Before</p>${line(1, "3.", "one")}${line(2, "·", "deep")}${line(1, "4.", "two")}<p>After</p>${line(1, "o", "bullet")}`;
  const lists = withLists(pasted)
    .replace(/<!--.*?-->/g, "")
    .replace(/<p [^>]*>/g, "<p>");
  // The 4. continues the outer list because that starts at 3 and holds one item; the nested bullet
  // isn't counted. The paragraph "After" closes the list, so the last bullet opens a new one.
  expect(lists).toBe(
    '<p>Before</p><ol start="3"><li><p>one</p><ul><li><p>deep</p></li></ul></li><li><p>two</p></li></ol><p>After</p><ul><li><p>bullet</p></li></ul>',
  );
  expect(withLists("<p>1. typed</p>")).toBe("<p>1. typed</p>");
});

test("marks that the editor can't count are pasted as they are written, and lists of another kind begin anew", () => {
  const pasted = [
    line(2, "1.", "deep"),
    line(2, "2.", "deep too"),
    line(1, "(a)", "first"),
    line(1, "(b)", "second"),
    line(1, "·", "dot"),
    line(1, "1.", "one"),
    line(2, "(i)", "inner"),
    line(1, "2.", "two"),
    line(1, "7.", "seven"),
  ];
  const lists = withLists(pasted.join(""))
    .replace(/<!--.*?-->/g, "")
    .replace(/<p [^>]*>/g, "<p>");
  // A level 2 without an outer item makes a list at the top. The (i) goes into the item before it
  // without ending the list, so 2. still follows, but 7. isn't the expected 3 and begins a list
  // with its own start.
  expect(lists).toBe(
    '<ol><li><p>deep</p></li><li><p>deep too</p></li></ol><p>(a) first</p><p>(b) second</p><ul><li><p>dot</p></li></ul><ol><li><p>one</p><p>(i) inner</p></li><li><p>two</p></li></ol><ol start="7"><li><p>seven</p></li></ol>',
  );
});
