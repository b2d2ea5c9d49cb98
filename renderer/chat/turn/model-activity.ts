/** Whether the model is thinking or doesn't answer, and what it thinks: kept per chat in this window, never stored. */
import { useSyncExternalStore } from "react";

const ACTIVE_WINDOW_MS = 8000;
const REASONING_MAX_CHARS = 40_000;
const REASONING_MAX_AGE_MS = 15 * 60_000;

type Chunk = { at: number; text: string };

const lastActivity = new Map<string, number>();
const lastRetry = new Map<string, number>();
const reasoningByChat = new Map<string, Chunk[]>();
const listeners = new Set<() => void>();

export function markModelActivity(
  chatId: string,
  { reasoning, isRetrying }: { reasoning?: string; isRetrying?: true },
): void {
  const now = Date.now();
  (isRetrying ? lastRetry : lastActivity).set(chatId, now);
  if (reasoning) reasoningByChat.set(chatId, appendReasoning(reasoningByChat.get(chatId) ?? [], reasoning, now));
  for (const listener of Array.from(listeners)) listener();
}

export const reasoningSince = (chatId: string, since: number): string =>
  (reasoningByChat.get(chatId) ?? [])
    .filter((chunk) => chunk.at >= since)
    .map((chunk) => chunk.text)
    .join("");

/** True for a few seconds after each sign of the model. */
export const useModelActivity = (chatId: string): boolean => useSyncExternalStore(listen, () => isActiveNow(chatId));

export const useModelReasoning = (chatId: string, since: number): string =>
  useSyncExternalStore(listen, () => reasoningSince(chatId, since));

/** True while the model is asked again and again, and has given no sign since. */
export const useModelRetry = (chatId: string, since: number): boolean =>
  useSyncExternalStore(listen, () => (lastRetry.get(chatId) ?? 0) > Math.max(since, lastActivity.get(chatId) ?? 0));

function listen(listener: () => void): () => void {
  listeners.add(listener);
  const timer = setInterval(listener, 1000);
  return () => {
    listeners.delete(listener);
    clearInterval(timer);
  };
}

const isActiveNow = (chatId: string): boolean => Date.now() - (lastActivity.get(chatId) ?? 0) < ACTIVE_WINDOW_MS;

function appendReasoning(chunks: Chunk[], text: string, now: number): Chunk[] {
  const kept = [...chunks.filter((chunk) => now - chunk.at < REASONING_MAX_AGE_MS), { at: now, text }];
  let size = kept.reduce((sum, chunk) => sum + chunk.text.length, 0);
  while (size > REASONING_MAX_CHARS && kept.length > 1) size -= kept.shift()?.text.length ?? 0;
  return kept;
}
