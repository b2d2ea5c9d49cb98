/**
 * A signal that fires with the first of several. `AbortSignal.any` forgets a time limit among them as soon as memory is
 * cleared, and whoever waits for it then waits for ever.
 */
export const firstSignal = (...signals: (AbortSignal | undefined)[]): AbortSignal => joinSignals(signals).signal;

/** With a release for those who outlive their wait: a signal that lives for hours would collect each one. */
export function joinSignals(signals: readonly (AbortSignal | undefined)[]): {
  signal: AbortSignal;
  release: () => void;
} {
  const first = new AbortController();
  const released = new AbortController();
  for (const signal of signals) {
    const fire = () => {
      released.abort();
      first.abort(signal?.reason);
    };
    if (signal?.aborted) fire();
    signal?.addEventListener("abort", fire, { once: true, signal: released.signal });
  }
  return { signal: first.signal, release: () => released.abort() };
}
