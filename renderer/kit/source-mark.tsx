/*
 * Shows where a value came from as one shortened line, which becomes a button that opens and
 * closes the quoted words when there is a quote.
 */
import { useId, useState } from "react";

/** The file and page that a value was read from; pressed, it shows the words. */
export function SourceMark({ name, page, quote }: { name: string; page?: number; quote?: string }) {
  const [isOpen, setIsOpen] = useState(false);
  const id = useId();
  const place = (
    <>
      <span className="truncate">{name}</span>
      {page !== undefined && <span className="flex-none">{` · p. ${page}`}</span>}
    </>
  );
  // An empty quote counts as none, so that no button opens onto nothing. The hooks stand above
  // this return because React needs them called in the same order at each render.
  if (!quote) {
    return (
      <p title={name} className="flex min-w-0 text-small whitespace-pre text-muted">
        {place}
      </p>
    );
  }
  return (
    <div className="grid min-w-0 justify-items-start gap-1.5">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        title={name}
        onClick={() => setIsOpen(!isOpen)}
        className="relative flex max-w-full border-b border-line-strong text-small whitespace-pre text-muted after:absolute after:-inset-y-1 after:inset-x-0 hover:border-current hover:text-ink"
      >
        {place}
      </button>
      {isOpen && (
        <blockquote id={id} className="w-full rounded-control bg-sunken px-2.5 py-1.5 font-serif text-ui wrap-anywhere">
          “{quote}”
        </blockquote>
      )}
    </div>
  );
}
