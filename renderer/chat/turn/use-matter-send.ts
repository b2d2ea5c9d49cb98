/** Sends every question in a matter to the assistant, and begins a chat for it where there is none. */
import { useMutation, useQuery } from "convex/react";
import { useCallback, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { chatTitle } from "../../../shared/chats/chat-title";
import { reportOnly, useLatest } from "../../kit";
import type { Effort } from "./effort";
import type { ChatId, MessageId } from "./turn-writers";
import { useTurns } from "./use-turns";

export type MatterId = Id<"projects">;

export type MatterSendRequest = {
  /** Trimmed and not empty. */
  content: string;
  model?: string;
  effort: Effort;
  /** Without one, the question begins a chat. */
  activeChatId?: ChatId;
  onActiveChat: (chatId: ChatId) => void;
  /** The question is stored already, as one that waited. */
  existingUserMessageId?: MessageId;
};

/** The longest that a question waits for the matter's record. */
const GATE_WAIT_MS = 8000;

export function useMatterSend(matterId: MatterId) {
  const matter = useQuery(backend.projects.get, { matterId });
  const latestMatter = useLatest(matter);
  const [gate] = useState(createGate);
  const isLoaded = matter !== undefined;
  useEffect(() => gate.set(isLoaded), [gate, isLoaded]);

  const createChat = useMutation(backend.chats.createChat);
  const discardIfBlank = useMutation(backend.chats.discardIfBlank);
  const turns = useTurns();

  const send = useCallback(
    async (request: MatterSendRequest): Promise<{ sent: true }> => {
      const { content, model, effort, activeChatId, existingUserMessageId } = request;
      await gate.wait(GATE_WAIT_MS);
      const chatId = activeChatId ?? (await createChat({ matterId, title: chatTitle(content) }));
      const matterName = latestMatter.current?.name || "this matter";
      try {
        await turns.start({ chatId, message: content, matterId, matterName, model, effort, existingUserMessageId });
      } catch (error) {
        // A chat that bears the question's name and holds nothing would read as a lost question.
        if (chatId !== activeChatId) discardIfBlank({ chatId }).catch(reportOnly("chat-discard-blank", { matterId }));
        throw error;
      }
      if (chatId !== activeChatId) request.onActiveChat(chatId);
      return { sent: true };
    },
    [matterId, gate, createChat, discardIfBlank, turns, latestMatter],
  );
  return { send };
}

/** Holds callers back until it opens, but none for longer than it can bear. */
function createGate() {
  let isOpen = false;
  const waiting = new Set<() => void>();
  return {
    set(open: boolean) {
      isOpen = open;
      if (open) for (const go of Array.from(waiting)) go();
    },
    wait(longestMs: number): Promise<void> {
      if (isOpen) return Promise.resolve();
      return new Promise((resolve) => {
        const go = () => {
          clearTimeout(timer);
          waiting.delete(go);
          resolve();
        };
        const timer = setTimeout(go, longestMs);
        waiting.add(go);
      });
    },
  };
}
