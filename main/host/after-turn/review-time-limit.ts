/** Cuts a review when its time is up or when the user stops the turn, and tells which of the two it was. */
export type ReviewDeadline = {
  signal: AbortSignal;
  /** The user's stop counts before the time. */
  ended: () => "stopped" | "timed-out" | undefined;
  clear: () => void;
};

export function startReviewDeadline(stop: AbortSignal | undefined, timeoutMs: number): ReviewDeadline {
  const cut = new AbortController();
  const onStop = () => cut.abort();
  const timer = setTimeout(onStop, timeoutMs);
  stop?.addEventListener("abort", onStop);
  if (stop?.aborted) onStop();
  return {
    signal: cut.signal,
    ended: () => {
      if (stop?.aborted) return "stopped";
      return cut.signal.aborted ? "timed-out" : undefined;
    },
    clear: () => {
      clearTimeout(timer);
      stop?.removeEventListener("abort", onStop);
    },
  };
}
