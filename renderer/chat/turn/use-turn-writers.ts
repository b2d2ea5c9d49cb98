import { useMutation } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { TurnWriters } from "./turn-driver";

/** The backend's side of a running turn. The same object for as long as the screen lives. */
export function useTurnWriters(): Required<TurnWriters> {
  const patchAssistant = useMutation(backend.chats.patchAssistantMessage);
  const markAlive = useMutation(backend.chats.markLocalTurnAlive);
  const appendLateCompletion = useMutation(backend.chats.appendLateCompletion);
  const continueTurn = useMutation(backend.chats.continueLocalTurn);
  return useMemo(
    () => ({ patchAssistant, markAlive, appendLateCompletion, continueTurn }),
    [patchAssistant, markAlive, appendLateCompletion, continueTurn],
  );
}
