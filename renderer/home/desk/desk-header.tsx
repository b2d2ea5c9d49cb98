/*
 * Lays out the desk's top row: an optional back button, a slot for the title, and controls that
 * usePlatform supplies as components, so their content is decided outside this header. Without
 * onBack no button is drawn; without a title its box stays empty. The button's word is hidden when
 * the header itself is narrow.
 */
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import { usePlatform } from "../../platform/platform";

/** The desk's own top bar: the way back from a chat, its name, and the way to ask from anywhere. */
export function DeskHeader({ title, onBack }: { title?: ReactNode; onBack?: () => void }) {
  const { AskButton, HeaderAsk, TalkToTolvo } = usePlatform();
  return (
    <header className="@container flex h-14 flex-none items-center gap-3 pr-5 pl-6">
      {onBack && (
        <button
          type="button"
          aria-label="Research"
          data-tip="All chats"
          onClick={onBack}
          className="-ml-2.5 flex h-8 flex-none items-center gap-1.5 rounded-control px-1.5 text-ui text-soft hover:bg-sunken hover:text-ink"
        >
          <ChevronLeft aria-hidden="true" className="icon icon-sm" />
          <span className="hidden @lg:inline">Research</span>
        </button>
      )}
      <div className="min-w-0">{title}</div>
      <HeaderAsk />
      <span className="-ml-3 flex-1" />
      <AskButton />
      <TalkToTolvo />
    </header>
  );
}
