/** Taking up and turning down what the assistant proposes. Each decision is one change of the document. */
import type { Editor } from "@tiptap/core";
import type { Transaction } from "@tiptap/pm/state";
import { hits, isSuggestionMark, type SuggestionHit, type SuggestionKind } from "./find";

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

function settle(tr: Transaction, { from, to, node, mark }: SuggestionHit, decision: Decision): void {
  const kind: SuggestionKind = node
    ? node.attrs.suggestion
    : mark?.type.name === "suggestionInsert"
      ? "insert"
      : "delete";
  const goes = (kind === "delete") === (decision === "accept");
  if (!goes) {
    if (mark) tr.removeMark(from, to, mark);
    else tr.setNodeAttribute(from, "suggestion", null).setNodeAttribute(from, "suggestionId", null);
    return;
  }
  const next = node?.attrs.section ? tr.doc.nodeAt(to) : null;
  tr.delete(from, to);
  // What takes the place of a section's first block begins the section.
  if (next?.attrs.section === null && tr.doc.nodeAt(from)?.type === next.type) {
    tr.setNodeAttribute(from, "section", node?.attrs.section);
  }
}
