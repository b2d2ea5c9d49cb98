import { useEffect, useState } from "react";
import { readDraft, storeDraft } from "./stored-drafts";

/** Text that outlives a look at another screen for as long as it differs from what it began with. */
export function useKeptText(key: string, first = "") {
  const [start] = useState(first);
  const [text, setText] = useState(() => readDraft(key) || start);
  useEffect(() => storeDraft(key, text === start ? "" : text), [key, text, start]);
  return [text, setText] as const;
}
