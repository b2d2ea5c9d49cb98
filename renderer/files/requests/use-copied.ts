/*
 * Copies text and remembers its key for two seconds, so one hook can serve several copy buttons.
 */
import { useEffect, useState } from "react";

const COPIED_MS = 2000;

/** Which text was put on the clipboard a moment ago. */
export function useCopied<Key extends string>() {
  const [copied, setCopied] = useState<Key>();
  useEffect(() => {
    if (copied === undefined) return;
    const timer = setTimeout(() => setCopied(undefined), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = async (key: Key, text: string) => {
    // Awaited first, so a refused write rejects to the caller and marks nothing.
    await navigator.clipboard.writeText(text);
    setCopied(key);
  };
  return { copied, copy };
}
