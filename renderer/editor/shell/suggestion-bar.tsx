/*
 * Shows who suggested how many changes, with buttons to decide on all of them and, from two
 * suggestions on, a list with a pair of buttons for each. All these buttons go through one
 * wrapper, which looks up the button to focus next, applies the decision and then places the
 * focus, by different ways for mouse and keyboard. Pointing at a list entry, or focusing a button
 * in it, marks the parts of that suggestion in the paper.
 */
import type { Editor } from "@tiptap/core";
import { type MouseEvent, useRef } from "react";
import { counted } from "../../../shared/text/counted";
import { shorten } from "../../../shared/text/cut-text";
import { acceptAll, acceptSuggestion, rejectAll, rejectSuggestion } from "../suggestions/decide";
import type { SuggestionSpan } from "../suggestions/find";

/**
 * The limit holds for the old and the new words separately, so a name that shows both can be about
 * twice as long.
 */
const TIP_CHARS = 80;
const SHOWN_CHARS = 18;

type Props = { editor: Editor; suggestions: SuggestionSpan[]; author: string; onAcceptedAll: () => void };

/** What the assistant proposes, or somebody has changed in the Word file, to be decided on one by one or all at once. */
export function SuggestionBar({ editor, suggestions, author, onAcceptedAll }: Props) {
  const count = suggestions.length;
  // A suggestion without an author of its own counts as the given author's, and the Set names each
  // author once.
  const authors = [...new Set(suggestions.map((suggestion) => suggestion.author ?? author))].join(" and ");
  // The old marks go first, so that one suggestion at most is pointed at; undefined just clears
  // them.
  const point = (id: string | undefined) => {
    for (const marked of editor.view.dom.querySelectorAll(".tde-pointed")) marked.classList.remove("tde-pointed");
    if (id === undefined) return;
    const names = ["data-suggestion-insert", "data-suggestion-delete", "data-suggestion-id"];
    // Escaping keeps quotes or backslashes in an id from breaking the selector, and join() without
    // an argument puts the commas between the three alternatives.
    const parts = editor.view.dom.querySelectorAll(names.map((name) => `[${name}="${CSS.escape(id)}"]`).join());
    for (const part of parts) part.classList.add("tde-pointed");
  };
  const bar = useRef<HTMLElement>(null);
  /** The button goes with its proposal. Whoever works by keyboard goes on with the next one, and then in the text. */
  const decide = (run: () => void) => (event: MouseEvent<HTMLButtonElement>) => {
    const buttons = [...(bar.current?.querySelectorAll("button") ?? [])];
    // The buttons stand as Accept all, Reject all, then Accept and Reject in turn, so two further
    // on is the same choice for the next entry: from index 2, the first Accept, to index 4. This
    // has to be read before run(), which may take the pressed button away.
    const next = buttons[buttons.indexOf(event.currentTarget) + 2];
    run();
    // A click from the keyboard has detail 0, one from the mouse 1 or more.
    if (event.detail > 0) {
      passOverSecondPress();
      // The keys go to the text, where Ctrl Z takes the decision back.
      editor.commands.focus(null, { scrollIntoView: false });
      return;
    }
    // The frame's wait gives React time to remove the decided entry. If the button found is gone,
    // or there was none, the focus falls to the bar's first button, and to the text once the bar
    // itself is gone.
    requestAnimationFrame(() => {
      const left = next?.isConnected ? next : bar.current?.querySelector("button");
      if (left) left.focus();
      else editor.commands.focus();
    });
  };
  return (
    <section
      ref={bar}
      aria-label="Suggested changes"
      className="flex flex-none flex-wrap items-center gap-x-4 gap-y-1 border-b border-accent-line bg-accent-soft px-5 py-1.5"
    >
      <p className="min-w-0 flex-1 basis-60 text-ui">
        <strong className="font-semibold">{`${authors} suggested ${counted(count, "change")}`}</strong>
        <span className="block text-small text-muted">
          — accept to ink them in, reject to strike them. Until then, the file you save keeps the old words.
        </span>
      </p>
      <button
        type="button"
        className="h-7 flex-none rounded-control border border-line-strong bg-surface px-2.5 text-small font-semibold hover:border-action"
        onClick={decide(() => {
          acceptAll(editor);
          onAcceptedAll();
        })}
      >
        Accept all
      </button>
      <button
        type="button"
        className="h-7 flex-none rounded-control px-1.5 text-small font-semibold text-soft hover:text-ink"
        onClick={decide(() => rejectAll(editor))}
      >
        Reject all
      </button>
      {count > 1 && (
        <div className="flex max-h-16 basis-full flex-wrap gap-x-5 gap-y-0.5 overflow-y-auto text-ui whitespace-nowrap">
          {suggestions.map((suggestion) => {
            const { suggestionId } = suggestion;
            const name = nameOf(suggestion);
            // In React focus and blur bubble, so these handlers on the span also hear the two
            // buttons inside it.
            const attrs = {
              onPointerEnter: () => point(suggestionId),
              onPointerLeave: () => point(undefined),
              onFocus: () => point(suggestionId),
              onBlur: () => point(undefined),
            };
            return (
              <span key={suggestionId} {...attrs} className="flex-none" data-tip={name}>
                <span aria-hidden="true" className="mr-2 text-muted">
                  {nameOf(suggestion, SHOWN_CHARS)}
                </span>
                <Decide
                  label="Accept"
                  of={name}
                  strong
                  onClick={decide(() => acceptSuggestion(editor, suggestionId))}
                />
                <span aria-hidden="true" className="text-faint">
                  {" / "}
                </span>
                <Decide label="Reject" of={name} onClick={decide(() => rejectSuggestion(editor, suggestionId))} />
              </span>
            );
          })}
        </div>
      )}
    </section>
  );
}

const DOUBLE_CLICK_MS = 600;

/** Other proposals move up, or the toolbar: the second press of a double click was not meant for them. */
function passOverSecondPress(): void {
  // The first press of a new click has detail 1 and goes through; the second of a double click has
  // 2 and stops here.
  const passOver = (press: UIEvent) => {
    if (press.detail < 2) return;
    press.preventDefault();
    press.stopPropagation();
  };
  const kinds = ["mousedown", "click", "dblclick"] as const;
  // Listening on the window in the capture phase comes before the handlers of React and the
  // editor. Removal needs the same function and the same capture flag, or the listeners would
  // stay.
  for (const kind of kinds) window.addEventListener(kind, passOver, true);
  setTimeout(() => {
    for (const kind of kinds) window.removeEventListener(kind, passOver, true);
  }, DOUBLE_CLICK_MS);
}

/** "“the” → “that”", or only what goes or comes. */
function nameOf({ removed, added, block }: SuggestionSpan, maxChars = TIP_CHARS): string {
  // Text of nothing but blanks becomes empty here, so such a change is named by its block further
  // down.
  const [old, wanted] = [removed, added].map((text) => {
    const words = text.trim().replace(/\s+/g, " ");
    return shorten(words, maxChars);
  });
  if (old && wanted) return `“${old}” → “${wanted}”`;
  if (old || wanted) return old ? `Remove “${old}”` : `Add “${wanted}”`;
  if (!block) return "A block without words";
  // This tests the untrimmed words: a removed blank still gives "Remove", and "Add" also covers a
  // block with neither.
  return `${removed && added ? "Change" : removed ? "Remove" : "Add"} the ${block}`;
}

const Decide = (props: {
  label: string;
  of: string;
  strong?: boolean;
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
}) => (
  <button
    type="button"
    aria-label={`${props.label}: ${props.of}`}
    className={`font-semibold hover:underline ${props.strong ? "text-action" : "text-soft"}`}
    onClick={props.onClick}
  >
    {props.label}
  </button>
);
