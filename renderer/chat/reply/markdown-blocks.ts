import { citationBrackets } from "../../../shared/documents/document-citations";
import type { ReadMarkdown } from "../../kit";

const LIST_POINT = /^\s*(?:[-*+]|\d+[.)])\s/;

/**
 * Cuts a reply into blocks that are drawn one by one, so that of a growing text only the last block is drawn again.
 * A blank line ends a block, except inside a fence and before what an indentation makes part of a list's point: drawn
 * alone, that would be a piece of code. Each block stands in the text exactly as it is returned.
 */
export function splitMarkdownBlocks(markdown: string): string[] {
  const blocks: string[] = [];
  let lines: string[] = [];
  let fence: string | undefined;
  let gap: string[] = [];
  const close = () => {
    if (lines.length > 0) blocks.push(lines.join("\n"));
    lines = [];
  };
  for (const line of markdown.split("\n")) {
    if (!fence && line.trim() === "") {
      gap.push(line);
      continue;
    }
    if (gap.length > 0) {
      if (/^(?: {2}|\t)/.test(line) && LIST_POINT.test(lines[0] ?? "")) lines.push(...gap);
      else close();
      gap = [];
    }
    const marker = /^\s*(```|~~~)/.exec(line)?.[1];
    if (fence) {
      if (marker === fence) fence = undefined;
    } else if (marker) {
      fence = marker;
    }
    lines.push(line);
  }
  close();
  return blocks;
}

/**
 * Writes out the marks that drawing would lose: the boxes of a task list are form fields, which no text from outside
 * may bring along, and a footnote has its number in one block and its words in another.
 */
export const keepMarks = (block: string): string =>
  withWholeCitations(block)
    .replace(/[\u202d\u202e]/g, "") // They turn words round: a program could look like a PDF.
    .replace(/^(\s*(?:[-*+]|\d+[.)])\s+)\[ \](?=\s)/gm, "$1☐")
    .replace(/^(\s*(?:[-*+]|\d+[.)])\s+)\[x\](?=\s)/gim, "$1☑")
    .replace(/\[\^([^[\]\s]+)\]/g, "\\[$1\\]");

/** A row of a spreadsheet is quoted with the lines between its cells: in a table each would end the citation's own cell. */
function withWholeCitations(block: string): string {
  if (!block.includes("|")) return block;
  let whole = "";
  let from = 0;
  for (const { start, end } of citationBrackets(block)) {
    whole += block.slice(from, start) + block.slice(start, end).replace(/(?<!\\)\|/g, "\\|");
    from = end;
  }
  return whole + block.slice(from);
}

/** A message's own heading stands above those in its text. */
export const TOP_LEVEL = 3;

/** The level of each block's heading when none is left out, whatever levels the writer has used. */
export function headingLevels(blocks: readonly ReadMarkdown[]): (number | undefined)[] {
  const above: number[] = [];
  return blocks.map(
    ({
      root: {
        children: [first],
      },
    }) => {
      if (first?.type !== "heading") return undefined;
      while ((above.at(-1) ?? 0) >= first.depth) above.pop();
      above.push(first.depth);
      return TOP_LEVEL - 1 + above.length;
    },
  );
}
