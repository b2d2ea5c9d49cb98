/**
 * Which window a turn belongs to. The window shows the turn and stores its reply, and it is asked the assistant's
 * questions; so a turn whose window is gone has nobody left to work for.
 */
type ClosingWindow = { isDestroyed(): boolean; once(event: "closed", listener: () => void): unknown };

export function createTurnWindows<Window extends ClosingWindow>(stopTurn: (chatId: string) => void) {
  /** The window that last started a turn on a matter, or on a firm's Desk. */
  const lastByPlace = new Map<string, Window>();
  const chatsOf = new Map<Window, Map<string, number>>();

  function watch(window: Window): Map<string, number> {
    const known = chatsOf.get(window);
    if (known) return known;
    const chats = new Map<string, number>();
    chatsOf.set(window, chats);
    window.once("closed", () => {
      chatsOf.delete(window);
      for (const [place, last] of Array.from(lastByPlace)) if (last === window) lastByPlace.delete(place);
      for (const chatId of chats.keys()) stopTurn(chatId);
    });
    return chats;
  }

  return {
    /** Returns what to call when the turn has ended. */
    begin(window: Window, place: string, chatId: string): () => void {
      const chats = watch(window);
      lastByPlace.set(place, window);
      chats.set(chatId, (chats.get(chatId) ?? 0) + 1);
      return () => {
        const left = (chats.get(chatId) ?? 1) - 1;
        if (left > 0) chats.set(chatId, left);
        else chats.delete(chatId);
      };
    },

    windowFor(place: string): Window | undefined {
      const window = lastByPlace.get(place);
      return window?.isDestroyed() ? undefined : window;
    },
  };
}
