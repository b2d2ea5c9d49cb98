const LONGEST_LINE = 10_000;
const DEEPLY_NESTED = /^(?:[ \t]*(?:>|[-*+][ \t]|\d{1,9}[.)][ \t])){40}/m;

/**
 * Which texts are shown as they are, without formatting, because reading them as Markdown would take too long or fail.
 */
export const isUnreadableMarkdown = (text: string): boolean =>
  DEEPLY_NESTED.test(text) ||
  (text.length > LONGEST_LINE && text.split("\n").some((line) => line.length > LONGEST_LINE));
