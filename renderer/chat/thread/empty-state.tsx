/** What a matter without a chat shows: four questions that can be asked with a click. */
import { List, type LucideIcon, Scale, Search, Sparkles, TextAlignStart } from "lucide-react";

/**
 * Each text is the label, the React key and the question that is sent, so the texts must stay
 * distinct, and a change of wording changes what is asked.
 */
const STARTER_PROMPTS: { Glyph: LucideIcon; text: string }[] = [
  { Glyph: TextAlignStart, text: "Build a timeline of the key events in this matter" },
  { Glyph: Search, text: "Summarize the evidence on the central dispute" },
  { Glyph: List, text: "List the parties and their roles" },
  { Glyph: Scale, text: "What are the key disputes in this matter?" },
];

/**
 * Keeps no state: a click hands the text straight to `onSendPrompt`, with no step here for editing
 * it first.
 */
export function ChatEmptyState({ onSendPrompt }: { onSendPrompt: (text: string) => void }) {
  // The outer block is a container, so the questions go from one column to two by the width of
  // this block and not by that of the window.
  return (
    <div className="@container mx-auto grid thread-width justify-items-center pt-12 pb-8 text-center">
      <span className="grid size-10 place-items-center rounded-control bg-sunken text-muted">
        <Sparkles aria-hidden="true" className="icon" />
      </span>
      <h2 className="mt-3 text-head font-semibold">Ask Tolvo about this matter</h2>
      <p className="mt-1 max-w-[52ch] text-muted">
        Tolvo reads every document in this matter and answers with citations that open straight into the viewer.
      </p>
      <div className="mt-6 grid w-full gap-2 @lg:grid-cols-2">
        {STARTER_PROMPTS.map(({ Glyph, text }) => (
          <button
            key={text}
            type="button"
            onClick={() => onSendPrompt(text)}
            className="flex items-center gap-3 rounded-card border border-line bg-surface px-3.5 py-3 text-left transition-colors duration-(--fast) hover:border-line-strong"
          >
            <Glyph aria-hidden="true" className="icon text-muted" />
            {text}
          </button>
        ))}
      </div>
    </div>
  );
}
