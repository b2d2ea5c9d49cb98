import { type Node, Slice } from "@tiptap/pm/model";
import { ReplaceStep, type Step } from "@tiptap/pm/transform";
import { alignBlocks } from "./align-blocks";

/**
 * The steps that turn one document into another. They touch only what differs, so that what somebody types elsewhere
 * at the same moment stays.
 */
export function replaceDocument(doc: Node, wanted: Node): Step[] {
  const steps: Step[] = [];
  let position = 0;
  for (const { before, after } of alignBlocks(doc.children, wanted.children)) {
    const end = position + (before?.nodeSize ?? 0);
    if (before && after?.sameMarkup(before) && before.isTextblock)
      steps.push(...replaceText(before, after, position + 1));
    else if (!(before && after?.eq(before))) {
      const slice = after ? new Slice(wanted.content.cut(0, 0).addToEnd(after), 0, 0) : Slice.empty;
      steps.push(new ReplaceStep(position, end, slice));
    }
    position += after?.nodeSize ?? 0;
  }
  // A document always holds a block, also between two steps: what comes is put in before anything goes.
  return isApplicable(doc, steps)
    ? steps
    : [new ReplaceStep(0, doc.content.size, wanted.slice(0, wanted.content.size))];
}

function replaceText(before: Node, after: Node, start: number): Step[] {
  const from = before.content.findDiffStart(after.content);
  const end = before.content.findDiffEnd(after.content);
  if (from === null || !end) return [];
  // Where a letter is doubled, both searches may count it.
  const overlap = Math.max(0, from - Math.min(end.a, end.b));
  const slice = after.slice(from, end.b + overlap);
  return [new ReplaceStep(start + from, start + end.a + overlap, slice)];
}

function isApplicable(doc: Node, steps: readonly Step[]): boolean {
  let current: Node | null = doc;
  for (const step of steps) current = current && step.apply(current).doc;
  return current !== null;
}
