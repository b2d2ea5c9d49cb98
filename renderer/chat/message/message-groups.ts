/** Cuts a reply into the pieces that are drawn: text, documents, questions, folded steps, notes for the firm. */
import type { ContentBlock } from "../../../shared/chat";
import type { StepBlock } from "../turn/turn-state";

type Block<Type extends ContentBlock["type"]> = Extract<ContentBlock, { type: Type }>;

/** What of an assistant message is drawn as one piece. The key stays the same while the message grows. */
export type BlockGroup =
  | { kind: "text"; key: string; texts: { text: string; at: number }[] }
  | { kind: "document"; key: string; block: Block<"document"> }
  | { kind: "question"; key: string; block: StepBlock }
  | { kind: "steps"; key: string; blocks: StepBlock[] }
  | { kind: "memory"; key: string; memoryId: string };

export function groupBlocks(blocks: ContentBlock[]): BlockGroup[] {
  const groups: BlockGroup[] = [];
  blocks.forEach((block, at) => {
    const last = groups.at(-1);
    if (block.type === "text") {
      if (last?.kind === "text") last.texts.push({ text: block.text, at });
      else groups.push({ kind: "text", key: `text:${at}`, texts: [{ text: block.text, at }] });
    } else if (block.type === "document") {
      groups.push({ kind: "document", key: `document:${block.path}`, block });
    } else if (block.toolName === "askUser") {
      groups.push({ kind: "question", key: `question:${block.id}`, block });
    } else {
      if (last?.kind === "steps") last.blocks.push(block);
      else groups.push({ kind: "steps", key: `steps:${block.id || groups.length}`, blocks: [block] });
      const memoryId = block.memoryProposalId;
      if (memoryId) groups.push({ kind: "memory", key: `memory:${memoryId}`, memoryId });
    }
  });
  return groups;
}

/** Changes with every block, every character of the last text and every turn of the last step. */
export function progressFingerprint(blocks: ContentBlock[]): string {
  const last = blocks.at(-1);
  const detail = last?.type === "text" ? last.text.length : last?.type === "tool_call" ? last.status : last?.type;
  return `${blocks.length}|${detail ?? ""}`;
}
