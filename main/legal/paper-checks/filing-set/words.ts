/** Small pieces of text that the checks of a filing set compare and show. */
import { shorten } from "../../../../shared/text/cut-text";

export function collapse(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

/** The words alone, so that case, punctuation and a possessive make no difference. */
export function normWords(text: string): string {
  return text
    .toLowerCase()
    .replace(/(?<=\w)['’]s\b/g, "")
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

/** The share of capitals among the letters. */
export function upperRatio(text: string): number {
  const letters = text.match(/[A-Za-z]/g) ?? [];
  return letters.length === 0 ? 0 : letters.filter((letter) => letter <= "Z").length / letters.length;
}

export function clip(text: string, cap: number): string {
  const whole = collapse(text);
  return shorten(whole, cap - 1);
}

/** A place in a text with what stands on either side. */
export function around(text: string, index: number, length: number, pad = 70): string {
  const from = Math.max(0, index - pad);
  const to = Math.min(text.length, index + length + pad);
  return `${from > 0 ? "…" : ""}${collapse(text.slice(from, to))}${to < text.length ? "…" : ""}`;
}

/** Names in double quotes. */
export function quoted(names: readonly string[]): string {
  return names.map((name) => `"${name}"`).join(names.length === 2 ? " and " : ", ");
}
