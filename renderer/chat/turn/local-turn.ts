/** Starts turns of the assistant, and takes up those that outlived the window that started them. */
import type { AgentStartParams } from "../../../bridge/records";
import type { ContentBlock, TokenUsage, ToolEvent } from "../../../shared/chat";
import { reportOnly } from "../../kit/errors";
import { isLeftByEarlierPage } from "./orphaned-reply";
import { type LocalTurnHandle, resumers, runningTurns, type TurnAgent } from "./running-turns";
import { type ChatId, driveTurn, type MessageId, type TurnWriters } from "./turn-driver";

export type LocalTurnRequest = TurnWriters & {
  agent: TurnAgent;
  chatId: ChatId;
  assistantMessageId: MessageId;
  flushIntervalMs?: number;
} & Omit<AgentStartParams, "conversationId" | "turnId">;

export type LocalTurnResume = TurnWriters & {
  agent: TurnAgent;
  chatId: ChatId;
  assistantMessageId: MessageId;
  blocks: ContentBlock[];
  toolEvents: ToolEvent[];
  usage?: TokenUsage;
};

export const newTurnId = (): string => crypto.randomUUID();

export function runLocalTurn(request: LocalTurnRequest): LocalTurnHandle {
  const { agent, chatId, matterId, matterName, organizationId, message, model, effort } = request;
  // One that still waits for an earlier turn would take this turn's first words for its own.
  resumers.get(chatId)?.leave();
  const turnId = newTurnId();
  const driver = driveTurn({ ...request, turnId });
  const turn = { conversationId: chatId, matterId, matterName, organizationId, message, model, effort, turnId };
  agent.start(turn).catch((error: unknown) => driver.fail(error instanceof Error ? error.message : String(error)));
  return driver.handle;
}

/**
 * Writes on in a row that still streams, if its turn still speaks. The result lets go of it again, unless the driver
 * has heard from the turn by then: it is now the only one that writes the answer down.
 */
export function resumeLocalTurn(resume: LocalTurnResume): () => void {
  const { agent, chatId, assistantMessageId, blocks, toolEvents, usage } = resume;
  if (runningTurns.has(chatId)) return () => {};
  const waiting = resumers.get(chatId);
  if (waiting) return waiting.leave;
  const seed = { blocks: [...blocks], toolEvents: [...toolEvents], ...(usage ? { usage } : {}) };
  const driver = driveTurn({ ...resume, seed, registerOnFirstEvent: true });
  const leave = () => {
    if (runningTurns.get(chatId)?.detach !== driver.detach) driver.detach();
  };
  resumers.set(chatId, { detach: driver.detach, leave });
  if (agent.turnEnding && isLeftByEarlierPage(assistantMessageId)) {
    // The turn may have ended while nobody listened.
    agent.turnEnding(chatId).then((events) => events.forEach(driver.hear), reportOnly("local-turn", { chatId }));
  }
  return leave;
}
