import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";

const COPIED_MS = 1500;

/** Puts a text on the clipboard and says so for a moment. */
export function CopyButton({ text, label = "Copy" }: { text: string; label?: string }) {
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const name = isCopied ? "Copied" : label;
  const Glyph = isCopied ? Check : Copy;
  return (
    <button
      type="button"
      aria-label={name}
      data-tip={name}
      // Without leave to write on the clipboard the glyph stays as it is; the text can still be marked.
      onClick={() =>
        navigator.clipboard.writeText(text).then(
          () => setIsCopied(true),
          () => {},
        )
      }
      className="inline-grid size-7 flex-none place-items-center rounded-control text-muted transition-colors duration-(--fast) hover:bg-sunken hover:text-ink"
    >
      <Glyph aria-hidden="true" className={`icon icon-sm ${isCopied ? "text-success" : ""}`} />
    </button>
  );
}
