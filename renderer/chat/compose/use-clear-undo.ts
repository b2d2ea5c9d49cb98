/** Clears a draft, and lets the user take that back: by Ctrl Z, and for three seconds by Escape. */
import { useEffect } from "react";
import { useStateOf } from "./use-state-of";

const UNDO_CLEAR_MS = 3000;

export function useClearUndo(draft: string, change: (text: string) => void, chatId?: string) {
  const [cleared, setCleared] = useStateOf<string>(chatId);
  useEffect(() => {
    if (!cleared) return;
    const timer = setTimeout(() => setCleared(undefined), UNDO_CLEAR_MS);
    return () => clearTimeout(timer);
  }, [cleared, setCleared]);
  const canUndo = cleared !== undefined && draft.trim() === "";
  return {
    canUndo,
    clear(field: HTMLTextAreaElement | null) {
      if (draft.trim()) setCleared(draft);
      field?.focus();
      field?.select();
      // Deleted as if by a key, or Ctrl Z would not bring it back.
      if (!field || !document.execCommand("delete")) change("");
    },
    /** False when there is nothing to bring back. */
    undo(): boolean {
      if (!canUndo) return false;
      setCleared(undefined);
      change(cleared);
      return true;
    },
  };
}
