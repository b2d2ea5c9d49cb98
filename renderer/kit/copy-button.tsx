import { Check, Copy } from "lucide-react";
import { usePassing } from "./held-values";

const COPIED_MS = 1500;

/** Puts a text on the clipboard, which the page may not always do, and knows for a moment that it has. */
export function useCopied() {
  const [isCopied = false, setIsCopied] = usePassing<boolean>(COPIED_MS);
  const copy = async (text: string) => {
    await navigator.clipboard.writeText(text);
    setIsCopied(true);
  };
  return { isCopied, copy };
}

/** Puts a text on the clipboard and says so for a moment. */
export function CopyButton({ text, label = "Copy" }: { text: string; label?: string }) {
  const { isCopied, copy } = useCopied();
  const name = isCopied ? "Copied" : label;
  const Glyph = isCopied ? Check : Copy;
  return (
    <button
      type="button"
      aria-label={name}
      data-tip={name}
      // Without leave to write on the clipboard the glyph stays as it is; the text can still be marked.
      onClick={() => copy(text).catch(() => {})}
      className="inline-grid size-7 flex-none place-items-center rounded-control text-muted transition-colors duration-(--fast) hover:bg-sunken hover:text-ink"
    >
      <Glyph aria-hidden="true" className={`icon icon-sm ${isCopied ? "text-success" : ""}`} />
    </button>
  );
}
