/**
 * The later pages of a letter repeat at their head to whom it goes, and when. The editor shows no such head: it has to
 * follow what is written on the first page.
 */
import type { Node } from "@tiptap/pm/model";
import { AS_PRINTED, piecesOf, readParagraphs } from "../../../../shared/word/paragraphs";
import { spliceWords, textXml } from "../../../../shared/word/splice-words";
import { applyEdits } from "../../../../shared/xml-edits";

/** The header with the first page's new words. What says something else than the page did is somebody's own. */
export function followFirstPage(header: string, before: Node, after: Node): string {
  const changes = changedLines(openingOf(before), openingOf(after));
  if (changes.size === 0) return header;
  const edits = readParagraphs(header).flatMap((paragraph) => {
    const pieces = piecesOf(header, paragraph, AS_PRINTED);
    const words = pieces.map(({ text }) => text).join("");
    const splices = [...words.matchAll(ENTRY)].flatMap(({ index: start, 0: entry }) => {
      const now = changes.get(comparable(entry));
      return now === undefined ? [] : [{ start, end: start + entry.length, write: () => textXml(now) }];
    });
    return spliceWords(pieces, splices);
  });
  return applyEdits(header, edits);
}

/** Some letterheads have them beside each other. */
const ENTRY = /[^\s|](?:[^\t\n|]*[^\s|])?/g;

/** The builder prints quotation marks in the text only. */
const comparable = (text: string) =>
  text
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/\u00a0/g, " ");

const OPENING_PARAGRAPHS = 12;
/** Behind it stand names, too, such as that of whoever signs: the firm's own letterhead may list them. */
const GREETING = /^(?:dear|to whom)\b/i;

/** How the paragraphs begin that a letter begins with: the date, the recipient's name. */
function openingOf(letter: Node): string[] {
  const lines = letter.children
    .map((block) => block.textBetween(0, block.content.size, "\n", "\n").trim().split("\n", 1)[0] ?? "")
    .filter(Boolean);
  const greeting = lines.findIndex((line) => GREETING.test(line));
  return lines.slice(0, greeting === -1 ? OPENING_PARAGRAPHS : greeting);
}

const DATE = /^\p{L}+ \d{1,2}, \d{4}$/u;

/** Between lines that stayed, as many new ones as old ones are the same in other words. A date is known by its look. */
function changedLines(before: readonly string[], after: readonly string[]): Map<string, string> {
  const changes = new Map<string, string>();
  let [from, to] = [0, 0];
  for (let at = 0; at <= before.length; at++) {
    const same = at < before.length ? after.indexOf(before[at] ?? "", to) : after.length;
    if (same === -1) continue;
    const [old, now] = [before.slice(from, at), after.slice(to, same)];
    for (const [index, line] of old.entries()) {
      const found = DATE.test(line) ? now.find((each) => DATE.test(each)) : undefined;
      const changed = found ?? (old.length === now.length ? now[index] : undefined);
      if (changed) changes.set(comparable(line), changed);
    }
    [from, to] = [at + 1, same + 1];
  }
  return changes;
}
