/** How wide the open document would like to be: whoever else takes room in the window goes by it. */
import { useEffect, useSyncExternalStore } from "react";

const wishes = new Map<object, number>();
const listeners = new Set<() => void>();

/** Told by the document's own pane while it is open. */
export function useTellWidth(px: number | undefined): void {
  useEffect(() => {
    if (px === undefined) return;
    const holder = {};
    wishes.set(holder, px);
    tell();
    return () => {
      wishes.delete(holder);
      tell();
    };
  }, [px]);
}

export const useDocumentWidth = (): number => useSyncExternalStore(subscribe, () => Math.max(0, ...wishes.values()));

function tell(): void {
  for (const listen of listeners) listen();
}

function subscribe(listen: () => void): () => void {
  listeners.add(listen);
  return () => listeners.delete(listen);
}
