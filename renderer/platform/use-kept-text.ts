import { useEffect, useState } from "react";
import { putBelow } from "./newer-text";
import { readDraft, storeDraft } from "./unsent-text";

/**
 * Text that outlives a look at another screen for as long as it differs from what it began with. `stored` is the text
 * that it will replace; where somebody else has changed that in the meantime, it comes back as `newer`, with a way to put
 * the typed words below it.
 */
export function useKeptText(key: string, stored = "") {
  const [{ start, text: first }, setBegan] = useState(() => readKeptText(key) ?? { start: stored, text: stored });
  const [text, setText] = useState(first);
  useEffect(() => (text === start ? forgetText(key) : keepText(key, text, start)), [key, text, start]);
  // One's own text is stored a moment before its editor closes.
  const newer = stored === start || stored.trim() === text.trim() ? undefined : stored;
  const putBelowNewer = () => {
    setText(putBelow(stored, { text, from: start }));
    setBegan({ start: stored, text: first });
  };
  return [text, setText, newer, putBelowNewer] as const;
}

/** What was typed and not saved, and the stored text that it began with. */
export function readKeptText(key: string): { text: string; start: string } | undefined {
  const text = readDraft(key);
  return text ? { text, start: readDraft(startOf(key)) } : undefined;
}

export const forgetText = (key: string): void => keepText(key, "", "");

const startOf = (key: string) => `${key}.start`;

export function keepText(key: string, text: string, start: string): void {
  storeDraft(key, text);
  storeDraft(startOf(key), start);
}
