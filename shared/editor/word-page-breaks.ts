/**
 * A Word file has its page breaks inside paragraphs or as one of their properties, the editor as blocks between them.
 * Both ways, so that a file keeps a break where it has it.
 */
import type { EditorNode } from "./to-sections";
import type { BreakPlace, ParagraphLook } from "./word-look";

export const PAGE_SIGN = "\f";

const isText = (block: EditorNode | undefined): block is EditorNode =>
  block?.type === "paragraph" || block?.type === "heading";
const lookOf = (block: EditorNode) => block.attrs?.look as ParagraphLook | undefined;
const breakAt = (place: BreakPlace | undefined): EditorNode => ({
  type: "pageBreak",
  ...(place && { attrs: { place } }),
});

/** The blocks that the editor shows for one paragraph. */
export function showBreaks(block: EditorNode): EditorNode[] {
  const shown = isText(block) && lookOf(block)?.newPage ? [breakAt("before")] : [];
  if (!isText(block) || !block.content?.some(({ text }) => text?.includes(PAGE_SIGN))) return [...shown, block];
  const parts: EditorNode[][] = [[]];
  for (const node of block.content) {
    (node.text?.split(PAGE_SIGN) ?? [undefined]).forEach((text, index) => {
      if (index > 0) parts.push([]);
      if (text === undefined) parts.at(-1)?.push(node);
      else if (text !== "") parts.at(-1)?.push({ ...node, text });
    });
  }
  const isFilled = (index: number) => (parts[index]?.length ?? 0) > 0;
  parts.forEach((content, index) => {
    if (index > 0) {
      const [above, below] = [isFilled(index - 1), isFilled(index)];
      shown.push(breakAt(above && below ? "both" : above ? "above" : below ? "below" : undefined));
    }
    if (isFilled(index)) shown.push({ ...block, content });
  });
  return shown;
}

/** The same paragraphs again. A break that somebody has put in stands in one of its own. */
export function hideBreaks(blocks: readonly EditorNode[]): EditorNode[] {
  const found: EditorNode[] = [];
  /** What the break before the next block means for it. */
  let open: { place: BreakPlace; sign?: EditorNode } | undefined;
  for (const [index, block] of blocks.entries()) {
    if (block.type !== "pageBreak") {
      found.push(isText(block) ? begun(block) : block);
      open = undefined;
      continue;
    }
    const place = block.attrs?.place as BreakPlace | null | undefined;
    const sign: EditorNode = { type: "text", text: PAGE_SIGN };
    const [last, next] = [found.at(-1), blocks[index + 1]];
    open = undefined;
    if (place === "section") {
      const isFree = isText(last) && !lookOf(last)?.endsSection;
      const end = isFree ? last : { type: "paragraph" };
      const look = { ...(lookOf(end) ?? { of: 0 }), endsSection: true };
      found.splice(isFree ? -1 : found.length, 1, { ...end, attrs: { ...end.attrs, look } });
      continue;
    }
    if (place === "before" && isText(next) && lookOf(next)?.newPage) open = { place };
    else if (
      (place === "both" || place === "above") &&
      isText(last) &&
      blocks[index - 1] !== undefined &&
      isText(blocks[index - 1])
    ) {
      found[found.length - 1] = { ...last, content: [...(last.content ?? []), sign] };
      if (place === "both" && isText(next)) open = { place };
    } else if (place === "below" && isText(next)) open = { place, sign };
    else found.push({ type: "paragraph", content: [sign] });
  }
  return found;

  function begun(block: EditorNode): EditorNode {
    const { newPage, ...look } = lookOf(block) ?? {};
    const whole = newPage && open?.place !== "before" ? { ...block, attrs: { ...block.attrs, look } } : block;
    if (open?.place === "both") {
      const last = found.pop();
      return { ...last, ...whole, content: [...(last?.content ?? []), ...(whole.content ?? [])] };
    }
    return open?.sign ? { ...whole, content: [open.sign, ...(whole.content ?? [])] } : whole;
  }
}
