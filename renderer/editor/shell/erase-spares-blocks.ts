import { Extension, isMacOS } from "@tiptap/core";
import { GapCursor } from "@tiptap/pm/gapcursor";
import type { Node, ResolvedPos } from "@tiptap/pm/model";
import { type EditorState, Selection, TextSelection, type Transaction } from "@tiptap/pm/state";

/** Blocks that hold many words behind one place in the text. A page break is no more than a letter. */
const isWhole = ({ isAtom, type }: Node) => (isAtom && type.name !== "pageBreak") || Boolean(type.spec.isolating);

/**
 * Backspace and Delete beside a caption, a signature or a table would take it away whole, as if it were one letter, or
 * select it for the next press of a held key. It goes only when somebody has selected it.
 */
export const EraseSparesBlocks = Extension.create({
  name: "eraseSparesBlocks",
  // After lists, whose number Backspace takes off first.
  priority: 120,
  addKeyboardShortcuts() {
    const erase = (direction: -1 | 1) => () =>
      this.editor.commands.command(({ state, tr }) => eraseBeside(state, tr, direction));
    const keys = (names: string[], direction: -1 | 1) =>
      Object.fromEntries(names.map((name) => [name, erase(direction)]));
    return {
      ...keys(["Backspace", "Mod-Backspace", "Shift-Backspace"], -1),
      ...keys(["Delete", "Mod-Delete"], 1),
      ...(isMacOS() && {
        ...keys(["Alt-Backspace", "Ctrl-h"], -1),
        ...keys(["Alt-Delete", "Ctrl-Alt-Backspace", "Ctrl-d", "Alt-d"], 1),
      }),
    };
  },
});

/** True when the key has been dealt with, also by leaving everything as it is. */
function eraseBeside({ selection }: EditorState, tr: Transaction, direction: -1 | 1): boolean {
  const { $from, empty } = selection;
  const isBetween = selection instanceof GapCursor;
  if (!empty || !(isBetween || selection instanceof TextSelection)) return false;
  if (!isBetween && $from.parentOffset !== (direction < 0 ? 0 : $from.parent.content.size)) return false;
  const beside = isBetween ? besideGap($from, direction) : besideText($from, direction);
  if (!beside || !isWhole(beside)) return false;
  if (!isBetween && $from.parent.content.size === 0) removeLine(tr, $from, direction);
  return true;
}

const besideGap = ($place: ResolvedPos, direction: -1 | 1) => (direction < 0 ? $place.nodeBefore : $place.nodeAfter);

function besideText($from: ResolvedPos, direction: -1 | 1): Node | null {
  // A list or a quotation is first left by its first line.
  if (direction < 0) return $from.doc.resolve($from.before()).nodeBefore;
  for (let depth = $from.depth; depth > 0 && !$from.node(depth).type.spec.isolating; depth--) {
    const next = $from.doc.resolve($from.after(depth)).nodeAfter;
    if (next) return next;
  }
  return null;
}

/** An empty line goes, and the caret stays in its place: in the text there, or between two blocks, where a letter begins a new line. */
function removeLine(tr: Transaction, $from: ResolvedPos, direction: -1 | 1): void {
  const [start, index] = [$from.before(), $from.index(-1)];
  if (!$from.node(-1).canReplace(index, index + 1)) return;
  tr.delete(start, $from.after());
  const $place = tr.doc.resolve(start);
  const other = besideGap($place, direction < 0 ? 1 : -1);
  const text = other && !other.isAtom && !isWhole(other) && Selection.findFrom($place, direction < 0 ? 1 : -1, true);
  tr.setSelection(text || new GapCursor($place)).scrollIntoView();
}
