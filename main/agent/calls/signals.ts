/** Waiting that can be cut short, without leaving a listener behind. */

/** Settles with the value, or fails as soon as the signal fires; the value's later fate is nobody's concern then. */
export function raceAbort<T>(pending: Promise<T>, signal: AbortSignal, makeError: () => Error): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const cut = () => reject(makeError());
    if (signal.aborted) {
      pending.catch(() => undefined);
      cut();
      return;
    }
    signal.addEventListener("abort", cut, { once: true });
    pending.then(
      (value) => {
        signal.removeEventListener("abort", cut);
        resolve(value);
      },
      (error: unknown) => {
        signal.removeEventListener("abort", cut);
        reject(error instanceof Error ? error : new Error(String(error)));
      },
    );
  });
}

/**
 * A signal that fires with the first of several. Unlike `AbortSignal.any` it lets go of them on `release`:
 * the session's signal lives for hours and would collect every call made meanwhile.
 */
export function linkSignals(signals: readonly (AbortSignal | undefined)[]): { signal: AbortSignal; release(): void } {
  const linked = new AbortController();
  const cut = () => linked.abort();
  const release = () => {
    for (const signal of signals) signal?.removeEventListener("abort", cut);
  };
  for (const signal of signals) {
    if (signal?.aborted) cut();
    else signal?.addEventListener("abort", cut, { once: true });
  }
  return { signal: linked.signal, release };
}
