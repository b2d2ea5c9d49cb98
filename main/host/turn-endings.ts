/**
 * How the last turn of each chat ended. A page that was loading at that moment heard nothing of it, and asks when it
 * finds the chat's reply unfinished.
 */
import type { AgentEvent } from "../../shared/chat";

const KEPT_CHATS = 50;

export function createTurnEndings() {
  const endings = new Map<string, AgentEvent[]>();
  return {
    /** A turn begins; how the one before it ended matters to nobody any more. */
    begin: (chatId: string): void => void endings.delete(chatId),

    note(event: AgentEvent): void {
      if (!["completed", "error", "done"].includes(event.update.type)) return;
      const { conversationId } = event;
      const earlier = endings.get(conversationId) ?? [];
      endings.delete(conversationId);
      endings.set(conversationId, [...earlier, event]);
      const [oldest] = endings.keys();
      if (endings.size > KEPT_CHATS && oldest !== undefined) endings.delete(oldest);
    },

    /** Nothing while the turn still runs. */
    of(chatId: string): AgentEvent[] {
      const ending = endings.get(chatId) ?? [];
      return ending.some(({ update }) => update.type !== "completed") ? ending : [];
    },
  };
}
