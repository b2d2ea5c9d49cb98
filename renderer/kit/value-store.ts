import { useSyncExternalStore } from "react";

/** One value for the whole window, and who wants to hear of its changes. */
export function createValueStore<Value>(initial: Value) {
  let value = initial;
  const listeners = new Set<() => void>();
  const get = () => value;
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  return {
    get,
    subscribe,
    set(next: Value): void {
      if (Object.is(next, value)) return;
      value = next;
      for (const listener of Array.from(listeners)) listener();
    },
    use: (): Value => useSyncExternalStore(subscribe, get),
  };
}
