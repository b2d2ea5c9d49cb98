/**
 * Marks words of a caption or a signature. They stand in fields of its own, which are drawn anew at any time and where
 * the editor can't draw: the browser marks them without changing anything there.
 */
import type { EditorState, PluginView } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { fold } from "./find";

/** As the style sheet calls it. */
const NAME = "tde-pinned";

type Pinned = { from: number; words?: string } | null | undefined;

export function markPinnedWords(view: EditorView, pinnedIn: (state: EditorState) => Pinned): PluginView {
  let marks: Range[] = [];
  let block: Node | null = null;
  const clear = () => {
    for (const mark of marks) CSS.highlights.get(NAME)?.delete(mark);
    marks = [];
  };
  const draw = () => {
    clear();
    const words = pinnedIn(view.state)?.words;
    if (!block || !words) return;
    marks = findWords(block, words);
    const highlight = CSS.highlights.get(NAME) ?? new Highlight();
    CSS.highlights.set(NAME, highlight);
    for (const mark of marks) highlight.add(mark);
  };
  const observer = new MutationObserver(draw);
  return {
    update(_view, before) {
      const pinned = pinnedIn(view.state);
      const isInBlock = pinned?.words !== undefined && view.state.doc.nodeAt(pinned.from)?.isAtom;
      const next = isInBlock ? view.nodeDOM(pinned.from) : null;
      if (next === block && pinned?.words === pinnedIn(before)?.words) return;
      block = next;
      observer.disconnect();
      if (block) observer.observe(block, { childList: true, characterData: true, subtree: true });
      draw();
    },
    destroy() {
      observer.disconnect();
      clear();
    },
  };
}

/** Everywhere in the block, and however its lines part them: blanks don't count. */
export function findWords(block: Node, words: string): Range[] {
  const places: { text: Node; offset: number }[] = [];
  let all = "";
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const content = text.textContent ?? "";
    for (let offset = 0; offset < content.length; offset++) {
      const letter = fold(content.charAt(offset)).trim();
      all += letter;
      for (const _ of letter) places.push({ text, offset });
    }
  }
  const needle = fold(words).replace(/\s+/g, "");
  const found: Range[] = [];
  for (let at = all.indexOf(needle); needle && at >= 0; at = all.indexOf(needle, at + needle.length)) {
    const [first, last] = [places[at], places[at + needle.length - 1]];
    if (!first || !last) break;
    const range = document.createRange();
    range.setStart(first.text, first.offset);
    range.setEnd(last.text, last.offset + 1);
    found.push(range);
  }
  return found;
}
