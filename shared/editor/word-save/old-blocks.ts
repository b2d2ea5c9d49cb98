/** The blocks of the Word file as it was, each beside the node that the editor showed of it. */
import type { Node } from "@tiptap/pm/model";
import { isLine, isTable, type WordBlock, type WordLine } from "../word-blocks";

export type OldBlock = { block: WordBlock; node: Node };
export type OldText = { block: WordLine; node: Node };

/** What has become of a block; one that is new has no old one. */
export type Item = { old?: OldBlock | undefined; now?: Node | undefined };

export const isOldText = (old: OldBlock): old is OldText => isLine(old.block);

/** Its paragraphs, also those in its cells. */
export function textsIn({ block, node }: OldBlock): OldText[] {
  if (isLine(block)) return [{ block, node }];
  if (!isTable(block)) return [];
  return block.rows.flatMap(({ cells }, row) =>
    cells.flatMap(({ lines }, column) =>
      lines.map((line, index) => ({ block: line, node: node.child(row).child(column).child(index) })),
    ),
  );
}
