/*
 * Puts a pair of accept and reject buttons into the text as widget decorations, at the places
 * controlTargets finds. The set lives in the plugin's state: it is built at the start and again
 * after a change of the document, and kept through other transactions. A press decides nothing
 * here but sends a bubbling DOM event with the choice and the position, for a listener further up.
 */
import { Extension } from "@tiptap/core";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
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
        // ProseMirror calls this with the plugin as `this`, so it can't be an arrow function.
        decorations(state) {
          return this.getState(state);
        },
      },
    }),
  ],
});

function controlsFor(doc: Parameters<typeof controlTargets>[0]): DecorationSet {
  // Counts the places of one id over both kinds: a deletion and then an insertion under id "a" get
  // the keys sc-a-delete-0 and sc-a-insert-1. Equal keys let ProseMirror keep the drawn buttons.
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
    // Preventing the default keeps the caret and the focus where they are.
    button.addEventListener("mousedown", (event) => {
      event.preventDefault();
      event.stopPropagation();
      // Asked at the press, since the kept buttons may have moved with the text since they were
      // drawn.
      const pos = getPos();
      if (pos === undefined) return;
      const detail: SuggestionEventDetail = { fn, pos };
      button.dispatchEvent(new CustomEvent(SUGGESTION_EVENT, { bubbles: true, detail }));
    });
    controls.append(button);
  }
  return controls;
}
