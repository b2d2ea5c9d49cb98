/** Waiting that can be cut short, without leaving a listener behind. */
import { joinSignals } from "../../../shared/first-signal";

export type LinkedSignal = {
  readonly signal: AbortSignal;
  /**
   * Settles with the value, or fails as soon as the signal fires; the value's later fate is nobody's concern then.
   * One at a time.
   */
  raceAbort<T>(pending: Promise<T>, makeError: () => Error): Promise<T>;
  release(): void;
};

/** For waits on the first of several signals. */
export function linkSignals(...signals: (AbortSignal | undefined)[]): LinkedSignal {
  const { signal, release } = joinSignals(signals);
  // Not a listener of its own for each wait: a reply comes in thousands of pieces.
  let cutWait: (() => void) | undefined;
  signal.addEventListener("abort", () => cutWait?.(), { once: true });
  return {
    signal,
    release,
    raceAbort: (pending, makeError) =>
      new Promise((resolve, reject) => {
        cutWait = () => reject(makeError());
        if (signal.aborted) cutWait();
        pending.then(resolve, (error: unknown) => reject(error instanceof Error ? error : new Error(String(error))));
      }),
  };
}
