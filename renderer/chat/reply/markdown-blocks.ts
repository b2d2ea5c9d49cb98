/**
 * Cuts a reply into blocks that are drawn one by one, so that of a growing text only the last block is drawn again.
 * A blank line ends a block, except inside a fence.
 */
export function splitMarkdownBlocks(markdown: string): string[] {
  const blocks: string[] = [];
  let lines: string[] = [];
  let fence: string | undefined;
  const close = () => {
    if (lines.length > 0) blocks.push(lines.join("\n"));
    lines = [];
  };
  for (const line of markdown.split("\n")) {
    const marker = /^\s*(```|~~~)/.exec(line)?.[1];
    if (fence) {
      if (marker === fence) fence = undefined;
    } else if (marker) {
      fence = marker;
    } else if (line.trim() === "") {
      close();
      continue;
    }
    lines.push(line);
  }
  close();
  return blocks;
}
