/** Waiting that can be cut short, without leaving a listener behind. */

export type LinkedSignal = {
  readonly signal: AbortSignal;
  /**
   * Settles with the value, or fails as soon as the signal fires; the value's later fate is nobody's concern then.
   * One at a time.
   */
  raceAbort<T>(pending: Promise<T>, makeError: () => Error): Promise<T>;
  release(): void;
};

/**
 * A signal that fires with the first of several. Unlike `AbortSignal.any` it lets go of them on `release`:
 * the session's signal lives for hours and would collect every call made meanwhile.
 */
export function linkSignals(...signals: (AbortSignal | undefined)[]): LinkedSignal {
  const linked = new AbortController();
  // Not a listener of its own for each wait: a reply comes in thousands of pieces.
  let cutWait: (() => void) | undefined;
  const cut = () => {
    linked.abort();
    cutWait?.();
  };
  for (const signal of signals) {
    if (signal?.aborted) linked.abort();
    else signal?.addEventListener("abort", cut, { once: true });
  }
  return {
    signal: linked.signal,
    raceAbort: (pending, makeError) =>
      new Promise((resolve, reject) => {
        cutWait = () => reject(makeError());
        if (linked.signal.aborted) cutWait();
        pending.then(resolve, (error: unknown) => reject(error instanceof Error ? error : new Error(String(error))));
      }),
    release: () => {
      for (const signal of signals) signal?.removeEventListener("abort", cut);
    },
  };
}
