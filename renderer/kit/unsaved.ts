/** Whether anything on the screens of this window is written and not saved: whoever closes the window is asked then. */
import { type ComponentType, createContext, useEffect, useState, useSyncExternalStore } from "react";

const holders = new Set<object>();
const listeners = new Set<() => void>();

/** Stands beside a text that is gone with its window. */
export function useUnsaved(isUnsaved: boolean): void {
  const [holder] = useState(() => ({}));
  useEffect(() => {
    if (!isUnsaved) return;
    holders.add(holder);
    tell();
    return () => {
      holders.delete(holder);
      tell();
    };
  }, [isUnsaved, holder]);
}

/** The same for a change on its way, which goes on when its screen has gone. */
export async function unsavedDuring<T>(save: () => Promise<T>): Promise<T> {
  const holder = {};
  holders.add(holder);
  tell();
  try {
    return await save();
  } finally {
    holders.delete(holder);
    tell();
  }
}

/** Stands beside a dialog that was written in, and asks before it is given up; `on` also before its page is left. */
export const FormGuard = createContext<ComponentType<{ on: boolean }> | undefined>(undefined);

/** Where the guard beside a dialog leaves its question, for the key that would close the dialog. */
export const CloseQuestion = createContext<{ ask?: (close: () => void) => void }>({});

export const hasUnsaved = (): boolean => holders.size > 0;

export const useHasUnsaved = (): boolean => useSyncExternalStore(subscribe, hasUnsaved);

function tell(): void {
  for (const listen of listeners) listen();
}

function subscribe(listen: () => void): () => void {
  listeners.add(listen);
  return () => listeners.delete(listen);
}
