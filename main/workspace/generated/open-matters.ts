/** Knows which windows have a matter open. */
import type { BrowserWindow } from "electron";

/** `onLeft` hears when the last window has left a matter, be it by closing. */
export function createViewers(onLeft: (matterId: string) => Promise<void>) {
  const viewers = new Map<string, Set<BrowserWindow>>();
  const followed = new WeakSet<BrowserWindow>();

  async function leave(window: BrowserWindow, matterId: string): Promise<void> {
    const windows = viewers.get(matterId);
    if (!windows?.delete(window) || windows.size > 0) return;
    viewers.delete(matterId);
    await onLeft(matterId);
  }

  return {
    leave,
    enter(window: BrowserWindow, matterId: string): void {
      viewers.set(matterId, (viewers.get(matterId) ?? new Set()).add(window));
      if (followed.has(window)) return;
      followed.add(window);
      window.once("closed", () => {
        for (const id of Array.from(viewers.keys())) void leave(window, id);
      });
    },
  };
}
