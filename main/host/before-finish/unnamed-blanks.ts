/** Finds the blanks that a paper leaves to its user, such as "[BAR NUMBER]", and that no reply has named. */
import { blanksIn } from "../../legal/paper-checks/scan/placeholders";

export type Blank = { blank: string; around: string };

const AROUND_CHARS = 40;

export function unnamedBlanks(text: string, replies: readonly string[]): Blank[] {
  const said = new Set(
    replies
      .join("\n")
      .toUpperCase()
      .match(/[A-Z]+/g),
  );
  const isNamed = (words: string) => words.split(/[^A-Z]+/).some((word) => word.length > 2 && said.has(word));
  const blanks = new Map<string, Blank>();
  for (const { blank, words, index } of blanksIn(text)) {
    if (blanks.has(blank) || isNamed(words)) continue;
    const around = text.slice(Math.max(0, index - AROUND_CHARS), index + blank.length + AROUND_CHARS);
    blanks.set(blank, { blank, around: around.replace(/\s+/g, " ").trim() });
  }
  return [...blanks.values()];
}
