import type { Editor } from "@tiptap/core";
import { acceptAll, acceptSuggestion, rejectAll, rejectSuggestion } from "../suggestions/decide";
import type { SuggestionSpan } from "../suggestions/find";

const TIP_CHARS = 80;

type Props = { editor: Editor; suggestions: SuggestionSpan[]; author: string; onAcceptedAll: () => void };

/** What the assistant proposes, to be decided on one by one or all at once. */
export function SuggestionBar({ editor, suggestions, author, onAcceptedAll }: Props) {
  const count = suggestions.length;
  const point = (id: string | undefined) => {
    for (const marked of editor.view.dom.querySelectorAll(".tde-pointed")) marked.classList.remove("tde-pointed");
    if (id === undefined) return;
    const names = ["data-suggestion-insert", "data-suggestion-delete", "data-suggestion-id"];
    const parts = editor.view.dom.querySelectorAll(names.map((name) => `[${name}="${CSS.escape(id)}"]`).join());
    for (const part of parts) part.classList.add("tde-pointed");
  };
  return (
    <section
      aria-label="Suggested changes"
      className="flex flex-none flex-wrap items-center gap-x-4 gap-y-1 border-b border-accent-line bg-accent-soft px-5 py-1.5"
    >
      <p className="min-w-0 flex-1 basis-60 text-ui">
        <strong className="font-semibold">{`${author} suggested ${count} change${count === 1 ? "" : "s"}`}</strong>
        <span className="block text-small text-muted">— accept to ink them in, reject to strike them.</span>
      </p>
      {count > 1 && (
        <div className="flex min-w-0 gap-4 overflow-x-auto py-1 text-ui whitespace-nowrap">
          {suggestions.map((suggestion) => {
            const { suggestionId } = suggestion;
            const name = nameOf(suggestion);
            const attrs = {
              onPointerEnter: () => point(suggestionId),
              onPointerLeave: () => point(undefined),
              onFocus: () => point(suggestionId),
              onBlur: () => point(undefined),
            };
            return (
              <span key={suggestionId} {...attrs} data-tip={name}>
                <Decide label="Accept" of={name} strong run={() => acceptSuggestion(editor, suggestionId)} />
                <span aria-hidden="true" className="text-faint">
                  {" / "}
                </span>
                <Decide label="Reject" of={name} run={() => rejectSuggestion(editor, suggestionId)} />
              </span>
            );
          })}
        </div>
      )}
      <button
        type="button"
        className="h-7 flex-none rounded-control border border-line-strong bg-surface px-2.5 text-small font-semibold hover:border-action"
        onClick={() => {
          acceptAll(editor);
          onAcceptedAll();
        }}
      >
        Accept all
      </button>
      <button
        type="button"
        className="h-7 flex-none rounded-control px-1.5 text-small font-semibold text-soft hover:text-ink"
        onClick={() => rejectAll(editor)}
      >
        Reject all
      </button>
    </section>
  );
}

/** "“the” → “that”", or only what goes or comes. */
function nameOf({ removed, added }: SuggestionSpan): string {
  const [old, wanted] = [removed, added].map((text) => {
    const words = text.trim().replace(/\s+/g, " ");
    return words.length > TIP_CHARS ? `${words.slice(0, TIP_CHARS)}…` : words;
  });
  if (old && wanted) return `“${old}” → “${wanted}”`;
  return old ? `Remove “${old}”` : wanted ? `Add “${wanted}”` : "A block without words";
}

const Decide = (props: { label: string; of: string; strong?: boolean; run: () => void }) => (
  <button
    type="button"
    aria-label={`${props.label}: ${props.of}`}
    className={`font-semibold hover:underline ${props.strong ? "text-action" : "text-soft"}`}
    onClick={props.run}
  >
    {props.label}
  </button>
);
