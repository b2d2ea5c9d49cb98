import type { ContentBlock } from "../../../shared/chat";

/** Enough letters to find the place where a text broke off in a longer one. */
const TAIL_LETTERS = 60;
const LEAST_TAIL_LETTERS = 20;

/**
 * While a window reloads, nobody listens, and what the assistant says meanwhile is missing between the stored blocks
 * and those that came after. The closing report of the turn holds the whole text, so the missing piece is taken from it.
 */
export function fillGap(blocks: ContentBlock[], stored: ContentBlock[], wholeText: string): ContentBlock[] {
  const last = stored.at(-1);
  const continued = blocks[stored.length - 1];
  const sameBlock = last?.type === "text" && continued?.type === "text" ? continued.text.slice(last.text.length) : "";
  const missing = findMissing(textOf(stored), sameBlock + textOf(blocks.slice(stored.length)), wholeText);
  if (!missing) return blocks;
  if (last?.type !== "text") return [...stored, { type: "text", text: missing }, ...blocks.slice(stored.length)];
  const mended: ContentBlock = { type: "text", text: last.text + missing + sameBlock };
  return [...stored.slice(0, -1), mended, ...blocks.slice(stored.length)];
}

function findMissing(textBefore: string, textAfter: string, wholeText: string): string {
  const whole = letters(wholeText);
  const before = letters(textBefore).text;
  const after = letters(textAfter).text;
  if (!whole.text.endsWith(after)) return "";
  const end = whole.text.length - after.length;
  const start = whole.text.startsWith(before) ? before.length : endOfTail(before, whole.text.slice(0, end));
  if (start === undefined || start >= end) return "";
  const from = start === 0 ? 0 : (whole.places[start - 1] ?? 0) + 1;
  const missing = wholeText.slice(from, whole.places[end] ?? wholeText.length);
  return withoutEnds(missing, /\s*$/.exec(textBefore)?.[0] ?? "", /^\s*/.exec(textAfter)?.[0] ?? "");
}

/** The white space at the seams is there already. */
function withoutEnds(text: string, head: string, tail: string): string {
  const rest = text.startsWith(head) ? text.slice(head.length) : text;
  return rest.endsWith(tail) ? rest.slice(0, rest.length - tail.length) : rest;
}

function endOfTail(before: string, text: string): number | undefined {
  const tail = before.slice(-TAIL_LETTERS);
  const start = tail.length < LEAST_TAIL_LETTERS ? -1 : text.lastIndexOf(tail);
  return start < 0 ? undefined : start + tail.length;
}

/** White space differs between the pieces and the whole, so texts are compared without it. */
function letters(text: string): { text: string; places: number[] } {
  const found = [...text.matchAll(/\S/g)];
  return { text: found.join(""), places: found.map((match) => match.index) };
}

const textOf = (blocks: ContentBlock[]): string =>
  blocks.map((block) => (block.type === "text" ? block.text : "")).join("");
