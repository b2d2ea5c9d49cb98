/** A desktop process for tests: its turns say what the test lets them say, and what it keeps is kept as in the real one. */
import type { Api } from "../../../bridge/channels";
import type { AgentEvent, AgentUpdate } from "../../../shared/chat";
import { createKeptTurns } from "../kept-turns";

export function playDesktop() {
  const kept = createKeptTurns<{ isDestroyed(): boolean }>();
  const window = { isDestroyed: () => false };
  const listeners = new Set<(event: AgentEvent) => void>();
  const chats = new Map<string, string>();
  let latest = "";
  const agent: Pick<Api["agent"], "start" | "cancel" | "interject" | "onEvent" | "keptTurns" | "replyStored"> = {
    async start({ conversationId, turnId = "", replyId = "" }) {
      latest = turnId;
      chats.set(turnId, conversationId);
      kept.begin(window, { chatId: conversationId, turnId, replyId });
    },
    cancel: async () => {},
    interject: async () => true,
    onEvent(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    keptTurns: async () => structuredClone(kept.takeUp(window)),
    replyStored: async (turnId, next) => kept.noteStored(turnId, next ?? undefined),
  };
  return {
    agent,
    listeners,
    latestTurn: () => latest,
    /** Everything that the backend is not known to hold. */
    kept: () => kept.takeUp(window),
    say(turnId: string, ...updates: (AgentUpdate | string)[]): void {
      for (const spoken of updates) {
        const update: AgentUpdate = typeof spoken === "string" ? { type: "token", content: spoken } : spoken;
        const number = kept.note(turnId, update)?.number;
        const event = { conversationId: chats.get(turnId) ?? "", turnId, number, update };
        for (const listener of Array.from(listeners)) listener(event);
      }
    },
  };
}
