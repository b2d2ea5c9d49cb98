/** Text as court papers have it: no line ends between a letter, its hyphen and the digit behind it. */
import { type InlineMark, parseInlineRuns } from "../../../shared/editor/inline-runs";
import { unbreakableRanges } from "../page/line-breaks";

type Piece = { text: string; isWhole: boolean };

function piecesOf(text: string): Piece[] {
  const pieces: Piece[] = [];
  let at = 0;
  for (const [start, end] of unbreakableRanges(text)) {
    if (start > at) pieces.push({ text: text.slice(at, start), isWhole: false });
    pieces.push({ text: text.slice(Math.max(at, start), end), isWhole: true });
    at = end;
  }
  if (at < text.length) pieces.push({ text: text.slice(at), isWhole: false });
  return pieces;
}

/** A text that is drawn and not edited. */
export const Inline = ({ text }: { text: string }) => (
  <span
    ref={(element) => {
      if (element) drawInline(element, text);
    }}
  />
);

const TAGS: Record<InlineMark, string> = { bold: "strong", italic: "em", underline: "u", strikethrough: "s" };

/** Draws a text with its markup into an element, in the place of what stood there. */
export function drawInline(element: HTMLElement, markup: string): void {
  element.replaceChildren(
    ...parseInlineRuns(markup).map(({ text, marks }) => {
      const run = document.createElement("span");
      let inner: HTMLElement = run;
      for (const { type } of marks) {
        const tag = document.createElement(TAGS[type]);
        inner.append(tag);
        inner = tag;
      }
      text.split("\n").forEach((line, index) => {
        if (index > 0) inner.append(document.createElement("br"));
        inner.append(
          ...piecesOf(line).map(({ text: words, isWhole }) => {
            if (!isWhole) return words;
            const whole = document.createElement("span");
            whole.className = "whitespace-nowrap";
            whole.textContent = words;
            return whole;
          }),
        );
      });
      return run;
    }),
  );
}
