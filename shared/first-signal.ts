/**
 * A signal that fires with the first of several. `AbortSignal.any` forgets a time limit among them as soon as memory is
 * cleared, and whoever waits for it then waits for ever.
 */
export function firstSignal(...signals: (AbortSignal | undefined)[]): AbortSignal {
  const first = new AbortController();
  for (const signal of signals) {
    if (signal?.aborted) first.abort(signal.reason);
    signal?.addEventListener("abort", () => first.abort(signal.reason), { once: true, signal: first.signal });
  }
  return first.signal;
}
