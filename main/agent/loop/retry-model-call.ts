/**
 * What follows a failed model call: how often and how soon it is tried again, when with a smaller request, and when
 * the run ends.
 */
import { linkSignals } from "../calls/signals";
import { compactState } from "../history/compaction";
import { classifySizeRejection, SIZE_REJECTION_MESSAGES } from "../history/conversation-too-long";
import { describeError, errorText, isTransientError, logModelError, statusOf } from "../run-rules/classify-model-error";
import { type Attempt, isCutByMessage, textSoFar } from "./attempt";
import { deliverNotesMidReply } from "./deliver-interjections";
import { learnWindow, shrinkAfterRejection } from "./fit-history";
import { isStopped, NEXT_STEP, type Turn, type Updates, type Verdict, warn } from "./turn";

const MAX_MODEL_RETRIES = 7;
const FIRST_DELAY_MS = 2000;
const MAX_DELAY_MS = 20_000;
const MID_STREAM_DROPS_BEFORE_FALLBACK = 2;
const RETRIES_BEFORE_COMPACTION = 3;
const QUICK_FAILURE_MS = 30_000;

export async function* recoverOrFail(turn: Turn, attempt: Attempt, error: unknown): Updates<Verdict> {
  const text = textSoFar(attempt);
  if (isStopped(turn)) return { stopReason: "User aborted", text };
  if (isCutByMessage(turn, attempt)) return yield* deliverNotesMidReply(turn, attempt);

  // The user has read it: whatever follows goes on from there.
  turn.resumeText = text;
  logModelError(error, turn.run.turnCount);
  const rejection = classifySizeRejection(statusOf(error), errorText(error));
  if (rejection === "context_too_long") learnWindow(turn, errorText(error));
  if (!rejection && isTransientError(error) && turn.modelRetries < MAX_MODEL_RETRIES) {
    yield* waitForRetry(turn, attempt, error);
  } else if (rejection && !turn.oversizeRetried) {
    turn.oversizeRetried = true;
    warn(turn, `refused for its size (${rejection}), trying once more with less`);
    yield* shrinkAfterRejection(turn, rejection);
  } else if (rejection) {
    return { stopReason: rejection, error: SIZE_REJECTION_MESSAGES[rejection] };
  } else {
    return { stopReason: "model_error", error: describeError(error) };
  }
  turn.run.turnCount--;
  return NEXT_STEP;
}

async function* waitForRetry(turn: Turn, attempt: Attempt, error: unknown): Updates {
  const { state } = turn;
  turn.modelRetries++;
  const delayMs = Math.min(FIRST_DELAY_MS * 2 ** (turn.modelRetries - 1), MAX_DELAY_MS);
  warn(turn, `retry ${turn.modelRetries}/${MAX_MODEL_RETRIES} in ${delayMs} ms: ${describeError(error)}`);

  if (attempt.streamed !== "" || attempt.begunCalls.size > 0) {
    turn.midStreamDrops++;
    turn.preferFallbackNextCall = turn.midStreamDrops >= MID_STREAM_DROPS_BEFORE_FALLBACK;
    if (turn.preferFallbackNextCall) warn(turn, "the stream broke again, asking for the fallback model");
  }
  if (turn.resumeText) warn(turn, `going on from ${turn.resumeText.length} characters that had arrived`);

  // Failing again and again before the first byte points to a request too large for its route.
  const failedQuickly = state.clock.now() - attempt.startedAt < QUICK_FAILURE_MS;
  if (turn.modelRetries >= RETRIES_BEFORE_COMPACTION && turn.resumeText === "" && failedQuickly) {
    const compaction = compactState(state);
    warn(turn, `compacted before the retry, ${compaction.tokensFreed} tokens freed`);
    yield compaction;
  }
  yield { type: "model_activity", isRetrying: true };
  await abortableDelay(turn, delayMs);
}

/** Ends early when the user stops the turn or sends a message, and never fails: the next step sees to both. */
async function abortableDelay({ state }: Turn, delayMs: number): Promise<void> {
  state.interrupt = new AbortController();
  const cut = linkSignals(state.abortController.signal, state.interrupt.signal);
  try {
    await new Promise<void>((resolve) => {
      if (cut.signal.aborted) return resolve();
      const stopTimer = state.clock.after(delayMs, resolve);
      cut.signal.addEventListener("abort", () => {
        stopTimer();
        resolve();
      });
    });
  } finally {
    cut.release();
    state.interrupt = undefined;
  }
}
