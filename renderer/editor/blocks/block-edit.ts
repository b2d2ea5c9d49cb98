/** Reads and changes the record of one court block, and leads the caret through its fields. */
import type { Editor } from "@tiptap/core";
import { GapCursor } from "@tiptap/pm/gapcursor";
import type { Node } from "@tiptap/pm/model";
import { NodeSelection, Selection } from "@tiptap/pm/state";
import { useRef } from "react";
import { recordStep } from "../../../shared/editor/record-step";
import { isRecord } from "../../../shared/is-record";
import { enterBlock } from "./field-steps";
import { keyOf, type Path } from "./paths";

type BlockRecord = Record<string, unknown>;

export type BlockEdit = {
  editable: boolean;
  read: () => BlockRecord;
  /** `burst` names changes that are taken back together, such as the letters of a word. */
  update: (change: (record: BlockRecord) => BlockRecord, burst?: string) => void;
  /** Asks the field of that value to take the caret after the next drawing. */
  focusLater: (path: Path, offset: number) => void;
  pending: { current: { key: string; offset: number } | undefined };
  undo: () => void;
  redo: () => void;
  exit: (where: "select" | "before" | "after") => void;
};

type BlockProps = { node: Node; editor: Editor; getPos: () => number | undefined };

/**
 * Changes one list or text of a form block, and leaves alone what a colleague changes in it at the same moment. `typed`
 * is what stands in the field now, and `field` its number: a word is taken back whole.
 */
export function changeAttribute(
  { node, editor, getPos }: BlockProps,
  attribute: string,
  after: unknown,
  typed?: { field: number; text: string },
): void {
  const position = getPos();
  if (position === undefined || editor.state.doc.nodeAt(position)?.type !== node.type) return;
  const step = recordStep(position, node.attrs[attribute], after, attribute);
  if (!step) return;
  const transaction = editor.state.tr.step(step);
  const burst = typed && [position, attribute, typed.field, typed.text.split(/\s+/).length].join("/");
  editor.view.dispatch(burst ? transaction.setMeta("composition", burst) : transaction);
}

export function useBlockEdit({ node, editor, getPos }: BlockProps): BlockEdit {
  const pending = useRef<{ key: string; offset: number }>(undefined);
  const find = (): { position: number; block: Node } | undefined => {
    const position = getPos();
    const block = position === undefined ? undefined : editor.state.doc.nodeAt(position);
    return position !== undefined && block?.type === node.type ? { position, block } : undefined;
  };
  const recordOf = (block: Node | undefined): BlockRecord | undefined =>
    isRecord(block?.attrs.data) ? block.attrs.data : undefined;
  return {
    editable: editor.isEditable,
    pending,
    read: () => recordOf(find()?.block) ?? recordOf(node) ?? {},
    update(change, burst) {
      const found = find();
      if (!found) return;
      const before = recordOf(found.block) ?? {};
      const step = recordStep(found.position, before, change(before));
      if (!step) return;
      const transaction = editor.state.tr.step(step);
      // The history groups by what is composed together; a record has no places of its own to group by.
      if (burst) transaction.setMeta("composition", `${found.position}/${burst}`);
      editor.view.dispatch(transaction);
    },
    focusLater(path, offset) {
      pending.current = { key: keyOf(path), offset };
    },
    undo: () => void editor.commands.undo(),
    redo: () => void editor.commands.redo(),
    exit(where) {
      const found = find();
      if (!found) return;
      const { doc, tr } = editor.state;
      const { position, block } = found;
      const selection =
        where === "select"
          ? NodeSelection.create(doc, position)
          : where === "before"
            ? stepOut(editor, position, -1)
            : stepOut(editor, position + block.nodeSize, 1);
      if (!selection) return;
      editor.view.dispatch(tr.setSelection(selection));
      editor.view.focus();
    },
  };
}

/** Leads on into the next block's fields, or tells what to select instead. */
function stepOut({ state: { doc }, view }: Editor, place: number, direction: -1 | 1): Selection | undefined {
  const $place = doc.resolve(place);
  const next = direction < 0 ? $place.nodeBefore : $place.nodeAfter;
  const element = next?.isAtom ? view.nodeDOM(direction < 0 ? place - next.nodeSize : place) : null;
  if (element instanceof Element && enterBlock(element, direction < 0 ? "end" : "start")) return undefined;
  // Below the last block a letter begins a new line; with the block selected it would land among its first words.
  return next || direction < 0 ? Selection.near($place, direction) : new GapCursor($place);
}
