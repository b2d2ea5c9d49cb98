/** The one change that waits for the user's yes. Nothing that was only heard changes anything before. */
import { errKind, extractError, isUserFacingBackendError, reportCaught } from "../../kit";
import { createValueStore } from "../../kit/value-store";

export type ConfirmRequest = {
  title: string;
  /** What will happen; lines stand one under another, and empty ones are left out. */
  body: string | readonly string[];
  confirmLabel?: string;
  tone?: "primary" | "danger";
  /** Said once it has happened. */
  doneLine: string;
  /** Fails with a sentence that can be said. */
  run: () => Promise<void>;
};
/** To be shown and said. */
type ConfirmOutcome = { ok: boolean; message: string };
export type PendingConfirm = ConfirmRequest & { id: number };

const pending = createValueStore<PendingConfirm | undefined>(undefined);
/** What has been agreed to and is being done: whoever answers again gets the same outcome. */
const running = new WeakMap<PendingConfirm, Promise<void>>();
const isRunning = createValueStore(false);
/** When each question came into sight. */
const drawnAt = new WeakMap<PendingConfirm, number>();
let count = 0;

export const usePending = pending.use;
export const useVoiceConfirmOpen = (): boolean => pending.use() !== undefined;
export const voiceConfirmOpen = (): boolean => pending.get() !== undefined;
export const useConfirmRunning = isRunning.use;
export const pendingConfirm = pending.get;
export const noteDrawn = (request: PendingConfirm): void => void drawnAt.set(request, Date.now());
/** Words that were begun before anybody could see the question don't answer it, however late they arrive. */
export const isAnswerTo = (request: PendingConfirm, saidAt: number): boolean =>
  saidAt > (drawnAt.get(request) ?? Number.POSITIVE_INFINITY);
/** What the user is asked, in the words that an answer may repeat. */
export const questionOf = ({ title, confirmLabel = "" }: ConfirmRequest): string => `${title} ${confirmLabel}`;

/** Takes the place of a question that still waits. */
export function askVoiceConfirm(request: ConfirmRequest): void {
  pending.set({ ...request, id: ++count });
  isRunning.set(false);
}

export function clearConfirm(request: PendingConfirm): void {
  if (pending.get() === request) pending.set(undefined);
}

/** Does what was agreed to, once; a failure can be tried again. */
export function runConfirmed(request: PendingConfirm): Promise<void> {
  const started = running.get(request);
  if (started) return started;
  const settle = () => {
    if (pending.get() === request) isRunning.set(false);
  };
  isRunning.set(true);
  const run = request.run().finally(settle);
  running.set(request, run);
  run.catch(() => running.delete(request));
  return run;
}

export async function answerVoiceConfirm(isYes: boolean): Promise<ConfirmOutcome> {
  const request = pending.get();
  if (!request) return { ok: false, message: "Nothing is waiting for a yes." };
  if (!isYes && !running.has(request)) {
    clearConfirm(request);
    return { ok: true, message: "Okay, I'll leave it." };
  }
  try {
    await runConfirmed(request);
    return { ok: true, message: request.doneLine };
  } catch (error) {
    if (!isUserFacingBackendError(error)) reportCaught("voice-confirm", errKind(error));
    return { ok: false, message: extractError(error) ?? "That didn't work." };
  } finally {
    clearConfirm(request);
  }
}
