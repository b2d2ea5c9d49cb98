/** Which chats this window writes the running reply of: at most one driver each. */
import type { Api } from "../../../bridge/channels";

export type TurnAgent = Pick<Api["agent"], "start" | "cancel" | "onEvent"> &
  Partial<Pick<Api["agent"], "interject" | "turnEnding">>;
export type LocalTurnHandle = { cancel: () => void };
export type RunningTurn = { handle: LocalTurnHandle; detach: () => void };

/** Drivers that write, by chat. */
export const runningTurns = new Map<string, RunningTurn>();
/** Drivers that wait for the first sign of a turn that was running before this window was loaded. */
export const resumers = new Map<string, { detach: () => void; leave: () => void }>();

/** Stops the chat's turn; false when this window drives none. */
export function cancelLocalTurn(chatId: string): boolean {
  const turn = runningTurns.get(chatId);
  turn?.handle.cancel();
  return turn !== undefined;
}

export const hasLocalTurn = (chatId: string): boolean => runningTurns.has(chatId) || resumers.has(chatId);

/** Hands a note into the running turn; true when the assistant took it. `from` names the colleague who wrote it. */
export async function interjectLocalTurn(
  agent: Pick<TurnAgent, "interject">,
  chatId: string,
  text: string,
  from?: string,
): Promise<boolean> {
  if (!agent.interject || !runningTurns.has(chatId)) return false;
  return agent.interject(chatId, text, from);
}

/** Lets go of the chat's turn without a word, so that a fresh driver can write on from what is stored. */
export function takeOverLocalTurn(chatId: string): void {
  runningTurns.get(chatId)?.detach();
  runningTurns.delete(chatId);
  resumers.get(chatId)?.detach();
  resumers.delete(chatId);
}
