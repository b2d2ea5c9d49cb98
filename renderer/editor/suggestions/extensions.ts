import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { isSuggestionMark } from "../../../shared/editor/text-marks";
import { controlTargets, type SuggestionKind } from "./find";

export const SUGGESTION_EVENT = "tde-suggestion";
export type SuggestionEventDetail = { fn: "accept" | "reject"; pos: number };

const TITLES: Record<SuggestionKind, Record<SuggestionEventDetail["fn"], string>> = {
  insert: { accept: "Accept — keep this", reject: "Reject — discard this" },
  delete: { accept: "Accept — remove it", reject: "Reject — keep the original" },
};

/** A small pair of buttons above the first word of each proposal. */
export const SuggestionControls = Extension.create({
  name: "suggestionControls",
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key: new PluginKey("suggestionControls"),
      state: {
        init: (_config, { doc }) => controlsFor(doc),
        apply: (transaction, before) => (transaction.docChanged ? controlsFor(transaction.doc) : before),
      },
      props: {
        decorations(state) {
          return this.getState(state);
        },
      },
    }),
  ],
});

function controlsFor(doc: Parameters<typeof controlTargets>[0]): DecorationSet {
  const counts = new Map<string, number>();
  const widgets = controlTargets(doc).map(({ pos, id, kind }) => {
    const count = counts.get(id) ?? 0;
    counts.set(id, count + 1);
    // Without its place in the name it stays as it is while people type before it.
    const options = { side: -1, key: `sc-${id}-${kind}-${count}`, ignoreSelection: true };
    return Decoration.widget(pos, (_view, getPos) => drawControls(id, kind, getPos), options);
  });
  return widgets.length > 0 ? DecorationSet.create(doc, widgets) : DecorationSet.empty;
}

function drawControls(id: string, kind: SuggestionKind, getPos: () => number | undefined): HTMLElement {
  const controls = document.createElement("span");
  controls.className = `tde-sugg-controls tde-sugg-${kind}`;
  controls.contentEditable = "false";
  controls.dataset.for = id;
  // Joined to the word behind it, so that the buttons never stay behind at the end of a line.
  controls.append("\u2060");
  for (const fn of ["accept", "reject"] as const) {
    const button = document.createElement("button");
    button.type = "button";
    button.tabIndex = -1;
    button.className = `tde-sugg-${fn}`;
    button.textContent = fn === "accept" ? "✓" : "✗";
    button.title = TITLES[kind][fn];
    button.setAttribute("aria-label", TITLES[kind][fn]);
    button.addEventListener("mousedown", (event) => {
      event.preventDefault();
      event.stopPropagation();
      const pos = getPos();
      if (pos === undefined) return;
      const detail: SuggestionEventDetail = { fn, pos };
      button.dispatchEvent(new CustomEvent(SUGGESTION_EVENT, { bubbles: true, detail }));
    });
    controls.append(button);
  }
  return controls;
}

const LETTER = /[\p{L}\p{N}]/u;

/** Letters that go on with a proposed word correct it, and belong to it. */
function isCorrection(doc: Node, from: number, typed: string): boolean {
  const { nodeBefore } = doc.resolve(from);
  const isProposed = nodeBefore?.marks.some(({ type }) => type.name === "suggestionInsert");
  return Boolean(isProposed && LETTER.test(nodeBefore?.text?.at(-1) ?? "") && LETTER.test(typed.charAt(0)));
}

/** What people write into a proposal is their own: it neither waits for a decision nor goes with one. */
export function keepOwn(typed: Transaction, from: number, text: string): Transaction {
  if (isCorrection(typed.before, from, text)) return typed;
  const to = from + text.length;
  const { suggestionInsert, suggestionDelete } = typed.doc.type.schema.marks;
  for (const mark of [suggestionInsert, suggestionDelete]) typed.removeMark(from, to, mark);
  const place = typed.doc.resolve(from);
  for (let depth = place.depth; depth > 0; depth--) releaseBlock(typed, place.before(depth), from, to);
  return typed;
}

/** A proposed block in which somebody writes is there to stay; the other words in it are still proposed. */
function releaseBlock(typed: Transaction, position: number, from: number, to: number): void {
  const block = typed.doc.nodeAt(position);
  const { suggestion, suggestionId } = block?.attrs ?? {};
  const mark = typed.doc.type.schema.marks.suggestionInsert;
  if (!block || !suggestion || !mark) return;
  let isWordByWord = false;
  block.descendants(({ marks }) => {
    isWordByWord ||= mark.isInSet(marks) !== undefined;
    return !isWordByWord;
  });
  // Without a marked word, all that was in it before is proposed.
  if (suggestion === "insert" && !isWordByWord) {
    for (const [start, end] of [
      [position + 1, from],
      [to, position + block.nodeSize - 1],
    ] as const)
      typed.addMark(start, end, mark.create({ suggestionId }));
  }
  typed.setNodeAttribute(position, "suggestion", null).setNodeAttribute(position, "suggestionId", null);
}

export const OwnWords = Extension.create({
  name: "ownWords",
  // After the others that answer typed text.
  priority: 1,
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("ownWords"),
      props: {
        handleTextInput({ state, dispatch }, from, to, text, insert) {
          const start = state.doc.resolve(from);
          const marks = state.storedMarks ?? (from === to ? start.marks() : start.marksAcross(state.doc.resolve(to)));
          const isInBlock = Array.from({ length: start.depth }, (_, depth) => start.node(depth + 1)).some(
            ({ attrs }) => attrs.suggestion,
          );
          if (!isInBlock && !marks?.some(isSuggestionMark)) return false;
          dispatch(keepOwn(insert(), from, text));
          return true;
        },
      },
    }),
  ],
});

export type PinnedRange = { from: number; to: number } | null;

declare module "@tiptap/core" {
  interface Commands<ReturnType> {
    pinnedHighlight: { setPinnedHighlight: (range: PinnedRange) => ReturnType };
  }
}

export const pinnedKey = new PluginKey<PinnedRange>("pinnedHighlight");

/** A passage marked in this window only: what the user has chosen, or what the assistant pointed at. */
export const PinnedHighlight = Extension.create({
  name: "pinnedHighlight",
  addCommands: () => ({
    setPinnedHighlight:
      (range) =>
      ({ tr, dispatch }) => {
        if (dispatch) tr.setMeta(pinnedKey, { range });
        return true;
      },
  }),
  addProseMirrorPlugins: () => [
    new Plugin<PinnedRange>({
      key: pinnedKey,
      state: {
        init: () => null,
        apply(transaction, before) {
          const given: { range: PinnedRange } | undefined = transaction.getMeta(pinnedKey);
          if (given) return given.range;
          if (!before) return null;
          const [from, to] = [transaction.mapping.map(before.from), transaction.mapping.map(before.to)];
          return to > from ? { from, to } : null;
        },
      },
      props: {
        decorations(state) {
          const range = this.getState(state);
          return (
            range && DecorationSet.create(state.doc, [Decoration.inline(range.from, range.to, { class: "tde-pinned" })])
          );
        },
      },
    }),
  ],
});
