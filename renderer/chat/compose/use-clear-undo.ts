import { useEffect, useState } from "react";

const UNDO_CLEAR_MS = 3000;

/** Clears a draft, and brings it back for a moment afterwards. */
export function useClearUndo(draft: string, change: (text: string) => void) {
  const [cleared, setCleared] = useState("");
  useEffect(() => {
    if (!cleared) return;
    const timer = setTimeout(() => setCleared(""), UNDO_CLEAR_MS);
    return () => clearTimeout(timer);
  }, [cleared]);
  const canUndo = cleared !== "" && draft.trim() === "";
  return {
    canUndo,
    clear() {
      if (draft.trim()) setCleared(draft);
      change("");
    },
    /** False when there is nothing to bring back. */
    undo(): boolean {
      if (!canUndo) return false;
      setCleared("");
      change(cleared);
      return true;
    },
  };
}
