import { findQuote } from "../../../shared/documents/quote-place";
import { headerFooterLines } from "../page/geometry";

/** The header or footer that says these words. They are none of the draft's own. */
export function findPageBand(editor: Element, quote: string): Element | undefined {
  const bands = editor.closest(".tde-sheet")?.querySelectorAll(".tde-page-header, .tde-page-footer") ?? [];
  return [...bands].find(({ textContent }) => findQuote(textContent ?? "", quote));
}

/** The header or footer of a page in the firm's own style; a court's page draws its own. */
export function PageBand({ kind, text }: { kind: "header" | "footer"; text: string }) {
  const name = `Page ${kind}`;
  const space = kind === "header" ? { marginBottom: "1.5em" } : { marginTop: "1.5em" };
  return (
    <div
      role="note"
      aria-label={name}
      title={name}
      contentEditable={false}
      suppressContentEditableWarning
      className={`tde-page-${kind} select-none`}
      style={{ color: "var(--tde-page-band, #6b7280)", fontSize: "0.85em", ...space }}
    >
      {headerFooterLines(text.replaceAll(/\{page(?:Number|Count)\}/g, "#")).map(({ left, center, right }, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
          key={index}
          // Alone on its line, a text has all of it.
          className={`grid gap-[1em] whitespace-pre-wrap ${[left, center, right].filter(Boolean).length > 1 ? "grid-cols-[1fr_auto_1fr]" : "[&>:empty]:hidden"}`}
          style={{ minHeight: "1lh" }}
        >
          <span>{left}</span>
          <span className="text-center">{center}</span>
          <span className="text-right">{right}</span>
        </div>
      ))}
    </div>
  );
}
