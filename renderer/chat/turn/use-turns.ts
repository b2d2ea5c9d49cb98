/**
 * The door to the assistant's turns, for every screen that talks with it: matters, the research desk, voice.
 *
 *   const { start, stop, interject } = useTurns();
 *   await start({ chatId, organizationId, message }); // or matterId and matterName
 *   await stop(chatId, showError);
 *
 * `start` stores the question and runs the turn; a refusal of the backend (`refusalCode`) comes back to the caller. The
 * answer is written into the chat's stored messages, also when the screen is left or the window is loaded anew. So a
 * screen shows the chat's messages, and follows no turn itself. The assistant's questions come by `usePendingQuestion`.
 */
import { useMutation } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Effort } from "../../../bridge/records";
import { guardAction, reportOnly } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { cancelLocalTurn, interjectLocalTurn, runLocalTurn } from "./running-turns";
import { type ChatId, type MessageId, useTurnWriters } from "./turn-writers";
import { useInThisPlace } from "./work-place-host";

export type TurnRequest = {
  chatId: ChatId;
  /** Trimmed and not empty. */
  message: string;
  /** The matter that the turn works in; without one it works in the firm's own folder of its user. */
  matterId?: string;
  matterName?: string;
  organizationId?: string;
  model?: string;
  effort?: Effort;
  /** The question is stored already, as one that waited. */
  existingUserMessageId?: MessageId;
};

export function useTurns() {
  const { agent } = usePlatform();
  const startTurn = useMutation(backend.chats.startLocalTurn);
  const cancelStreaming = useMutation(backend.chats.cancelStreamingTurn);
  const inThisPlace = useInThisPlace();
  const writers = useTurnWriters();
  return useMemo(
    () => ({
      /** Resolves when the question stands in the chat; the answer comes by itself. */
      async start({ existingUserMessageId, ...turn }: TurnRequest): Promise<void> {
        const { chatId, message, model } = turn;
        const { assistantMessageId, order } = await inThisPlace((place) =>
          startTurn({ chatId, content: message, model, existingUserMessageId, place }),
        );
        // Not before: a chat that is free for a moment goes to a colleague who waits, and what was cut off here is lost.
        cancelLocalTurn(chatId, "interrupted")?.catch(reportOnly("turn-cancel", { chatId }));
        runLocalTurn({ agent, ...writers, assistantMessageId, order, ...turn });
      },

      /** Ends the chat's turn, wherever it runs. What was said stays. Calls `onFailed` when it may still be running. */
      async stop(chatId: ChatId, onFailed: (message: string | undefined) => void): Promise<void> {
        const stopAll = () =>
          cancelLocalTurn(chatId) ?? Promise.all([agent.cancel(chatId), cancelStreaming({ chatId })]);
        await guardAction(stopAll, {
          area: "turn-cancel",
          ids: { chatId },
          fallback: "Tolvo could not be stopped and may still be working. Try again.",
          onStart: () => onFailed(undefined),
          onError: onFailed,
        });
      },

      /** Hands a note into the chat's running turn; false when none could take it. `from` names a colleague. */
      interject: (chatId: ChatId, text: string, from?: string): Promise<boolean> =>
        interjectLocalTurn(agent, chatId, text, from),
    }),
    [agent, startTurn, cancelStreaming, inThisPlace, writers],
  );
}
