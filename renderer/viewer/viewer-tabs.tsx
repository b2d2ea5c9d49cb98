/** The tabs “Original” and “Extracted text” of an open document, for those who run the service. */

export type ViewerTab = "original" | "text";

export const ViewerTabs = ({ tab, onTab }: { tab: ViewerTab; onTab: (tab: ViewerTab) => void }) => (
  <div className="flex flex-none gap-5 border-b border-line px-5 text-ui">
    {(
      [
        ["original", "Original"],
        ["text", "Extracted text"],
      ] as const
    ).map(([id, label]) => (
      <button
        key={id}
        type="button"
        aria-pressed={tab === id}
        onClick={() => onTab(id)}
        className="h-9 border-b-2 border-transparent text-soft aria-pressed:border-accent aria-pressed:font-semibold aria-pressed:text-ink"
      >
        {label}
      </button>
    ))}
  </div>
);
