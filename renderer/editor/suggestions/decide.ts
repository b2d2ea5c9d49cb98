/** Taking up and turning down what the assistant proposes. Each decision is one change of the document. */
import type { Editor } from "@tiptap/core";
import type { Mark, Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { TakeOutStep } from "../../../shared/editor/take-out-step";
import { isSuggestionMark } from "../../../shared/editor/text-marks";
import { hits, type SuggestionHit, type SuggestionKind } from "./find";

type Decision = "accept" | "reject";

export const acceptAt = (editor: Editor, from: number, to: number) => decideAt(editor, from, to, "accept");
export const rejectAt = (editor: Editor, from: number, to: number) => decideAt(editor, from, to, "reject");
export const acceptSuggestion = (editor: Editor, id: string) => decide(editor, "accept", hits(editor.state.doc, id));
export const rejectSuggestion = (editor: Editor, id: string) => decide(editor, "reject", hits(editor.state.doc, id));
export const acceptAll = (editor: Editor) => decide(editor, "accept", hits(editor.state.doc));
export const rejectAll = (editor: Editor) => decide(editor, "reject", hits(editor.state.doc));

/** Only the proposal at `from` is decided on; another one in the same paragraph waits for its own decision. */
function decideAt(editor: Editor, from: number, to: number, decision: Decision): void {
  const { doc } = editor.state;
  const node = doc.nodeAt(from);
  if (!node) return;
  if (node.attrs.suggestion) {
    decide(editor, decision, [{ from, to: from + node.nodeSize, node }]);
    return;
  }
  const mark = node.marks.find(isSuggestionMark);
  const end = Math.max(to, doc.resolve(from).end());
  const parts = hits(doc).filter((hit) => hit.from >= from && hit.from < end);
  decide(
    editor,
    decision,
    parts.filter((hit) => hit.mark && hit.mark.attrs.suggestionId === mark?.attrs.suggestionId),
  );
}

function decide(editor: Editor, decision: Decision, parts: SuggestionHit[]): void {
  if (!editor.isEditable) return;
  const { tr } = editor.state;
  for (const part of parts) settle(tr, part, decision);
  if (tr.docChanged) editor.view.dispatch(tr);
}

/** The words that a proposed block or removal consists of, and whether people have written others between them. */
function proposedWords(block: Node, position: number, doc: Node) {
  const type = MARKS[block.attrs.suggestion as SuggestionKind];
  const parts: { from: number; to: number; mark: Mark }[] = [];
  let hasOwnWords = false;
  block.descendants((node, offset) => {
    const from = position + 1 + offset;
    const mark = node.marks.find((each) => each.type.name === type);
    if (mark) parts.push({ from, to: from + node.nodeSize, mark });
    else if (node.text?.trim()) hasOwnWords ||= !node.marks.some(isSuggestionMark);
  });
  // Without a marked word anywhere, the proposal means the block with all that is in it.
  let isWordByWord = parts.length > 0;
  doc.descendants(({ marks }) => {
    isWordByWord ||= marks.some((mark) => mark.type.name === type && isSameProposal(mark.attrs, block));
    return !isWordByWord;
  });
  return { parts: parts.reverse(), hasOwnWords: hasOwnWords && isWordByWord };
}

const MARKS: Record<SuggestionKind, string> = { insert: "suggestionInsert", delete: "suggestionDelete" };

const isSameProposal = ({ suggestionId }: Mark["attrs"], { attrs }: Node) =>
  suggestionId !== null && suggestionId === attrs.suggestionId;

function settle(tr: Transaction, { from, to, node, mark }: SuggestionHit, decision: Decision): void {
  const kind: SuggestionKind = node ? node.attrs.suggestion : mark?.type.name === MARKS.insert ? "insert" : "delete";
  const goes = (kind === "delete") === (decision === "accept");
  const words = node && proposedWords(node, from, tr.before);
  if (!goes || words?.hasOwnWords) {
    if (mark) tr.removeMark(from, to, mark);
    else tr.setNodeAttribute(from, "suggestion", null).setNodeAttribute(from, "suggestionId", null);
    for (const part of words?.parts ?? []) {
      if (goes) tr.step(new TakeOutStep(part.from, part.to));
      else tr.removeMark(part.from, part.to, part.mark);
    }
    return;
  }
  const next = node?.attrs.section ? tr.doc.nodeAt(to) : null;
  const frame = node ? emptiedFrame(tr.doc, from) : undefined;
  tr.step(frame ? new TakeOutStep(frame.from, frame.to) : new TakeOutStep(from, to));
  // What takes the place of a section's first block begins the section.
  if (next?.attrs.section === null && tr.doc.nodeAt(from)?.type === next.type) {
    tr.setNodeAttribute(from, "section", node?.attrs.section);
  }
}

/** A list or quotation goes with its only line: it can't stand there without one. */
function emptiedFrame(doc: Node, position: number): { from: number; to: number } | undefined {
  const place = doc.resolve(position);
  let depth = place.depth;
  while (depth > 0 && place.node(depth).childCount === 1 && !place.node(depth).type.spec.tableRole) depth--;
  return depth < place.depth ? { from: place.before(depth + 1), to: place.after(depth + 1) } : undefined;
}
