/**
 * The notes that the checks of a delivered document leave in the chat: what was found becomes a link to its place. Nobody
 * sees the numbers of paragraphs, so they aren't shown.
 */
import { CITE_SCHEME } from "../../../shared/chats/cite-link";
import { REVIEW_ITEM_LABELS } from "../../../shared/documents/review-items";

const HEADER = /^[⚠✓]\ufe0f?\s+\*\*(.+?)\*\*\s+(?:was delivered with|— the follow-up citation check)/u;
const ITEM = /^- (paragraph|line) \d+(?: · (.*)|: (.*))$/;
const LINE = /line \d+/;
const PARAGRAPH = /^- paragraph \d+(?: · |: )/;
const REPEAT = /\s\(×\d+\)$/;

/** `documentOf` finds the document of a file name. */
export function linkReviewNotePlaces(text: string, documentOf: (name: string) => string | undefined): string {
  if (!text.includes("needing attorney review")) return text;
  const output: string[] = [];
  let documentId: string | undefined;
  let previous: { line: string; count: number } | undefined;
  for (const line of text.split("\n")) {
    const name = HEADER.exec(line)?.[1];
    if (name) documentId = documentOf(name);
    else if (line.trim() === "") documentId = undefined;

    const item = line.includes(`](${CITE_SCHEME}`) ? null : ITEM.exec(line);
    if (item && previous?.line === line) {
      previous.count += 1;
      output.push(`${output.pop()?.replace(REPEAT, "")} (×${previous.count})`);
      continue;
    }
    previous = item ? { line, count: 1 } : undefined;
    const words = item && documentId ? wordsOf(item[2], item[3]) : undefined;
    const link = (text: string) => `[${text}](${CITE_SCHEME}${documentId}?as=place&q=${hrefPart(words ?? "")})`;
    if (item?.[1] === "paragraph") {
      const shown = line.replace(PARAGRAPH, "- ");
      const start = words ? shown.lastIndexOf(words) : -1;
      output.push(start < 0 ? shown : shown.slice(0, start) + link(asText(shown.slice(start))));
    } else output.push(words ? line.replace(LINE, link) : line);
  }
  return output.join("\n");
}

/** The words of an item that stand in the document; what only describes a fault has none. */
export function wordsOf(afterDot: string | undefined, afterColon: string | undefined): string | undefined {
  if (afterColon !== undefined) return tidy(afterColon);
  const label = REVIEW_ITEM_LABELS.find((known) => afterDot?.startsWith(`${known}: `));
  return label && tidy(afterDot?.slice(label.length + 2) ?? "");
}

const asText = (words: string): string => words.replace(/[\\[\]*_`]/g, "\\$&");

const tidy = (text: string): string | undefined => text.replace(REPEAT, "").replace(/\s*…$/, "").trim() || undefined;

/** Encoded so that the words can stand inside the target of a markdown link. */
export const hrefPart = (text: string): string =>
  encodeURIComponent(text).replace(/[()'!*]/g, (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`);
