/**
 * How often a broken upload or download is tried again, and how long one may stand still before it counts as broken.
 */
import { setTimeout as pause } from "node:timers/promises";
import { messageOf } from "../../shared/reports";
import { jitter, type Retry } from "../account/network";
import {
  isFinal,
  isRetryable,
  StalledTransferError,
  TransferAttemptsExhaustedError,
  TransferCancelledError,
} from "./transfer-errors";

export type TransferOptions = {
  attempts?: number;
  backoffMs?: number;
  sleep?: (ms: number) => Promise<unknown>;
  onRetry?: (retry: Retry) => void;
  /** The longest time without progress. */
  stallMs?: number;
  signal?: AbortSignal;
  /** Calls `send` once a connection is free for the upload; the file is open by then. */
  connect?: <Result>(send: () => Promise<Result>) => Promise<Result>;
  /** What a download may deliver at most. */
  maxBytes?: number;
  onProgress?: (bytes: number) => void;
  /** Throws to refuse the address that a download is redirected to. Without it redirects lead anywhere. */
  checkRedirect?: (address: string) => void;
  /** Throws to refuse the destination; asked before each step that writes. */
  verifyDest?: () => void | Promise<void>;
  /** Dates the downloaded file, in milliseconds; without it the file is of now. */
  modified?: number;
  /** Called once with the finished download, just before it takes its place. */
  beforeCommit?: (part: string) => void | Promise<void>;
};

export const DEFAULT_STALL_MS = 60_000;
export const DEFAULT_ATTEMPTS = 4;
export const DEFAULT_BACKOFF_MS = 500;
const WATCHDOG_TICK_MS = 2_000;
export type Watchdog = { signal: AbortSignal; bump: () => void };
export async function withRetries<T>(options: TransferOptions, attempt: (n: number) => Promise<T>): Promise<T> {
  const attempts = Math.max(1, options.attempts ?? DEFAULT_ATTEMPTS);
  const sleep = options.sleep ?? pause;
  for (let n = 1; ; n++) {
    try {
      return await attempt(n);
    } catch (error) {
      if (isFinal(error)) throw error;
      if (n === attempts || !isRetryable(error)) throw new TransferAttemptsExhaustedError(attempts, error);
      const delayMs = jitter((options.backoffMs ?? DEFAULT_BACKOFF_MS) * 2 ** (n - 1));
      options.onRetry?.({ attempt: n, reason: messageOf(error), delayMs });
      await sleep(delayMs);
    }
  }
}

/** Ends the work when it stops moving or its caller gives up. */
export async function withWatchdog<T>(
  stallMs: number | undefined = DEFAULT_STALL_MS,
  direction: "Download" | "Upload",
  signal: AbortSignal | undefined,
  work: (watchdog: Watchdog) => Promise<T>,
): Promise<T> {
  if (signal?.aborted) throw new TransferCancelledError();
  const exchange = new AbortController();
  const cancel = () => exchange.abort(new TransferCancelledError());
  signal?.addEventListener("abort", cancel, { once: true });

  // Counted in ticks, not read from a clock: a computer that slept has not stalled.
  const tickMs = Math.min(WATCHDOG_TICK_MS, stallMs);
  let idleMs = 0;
  const timer = setInterval(() => {
    idleMs += tickMs;
    if (idleMs > stallMs) exchange.abort(new StalledTransferError(stallMs, direction));
  }, tickMs);

  try {
    const bump = () => {
      idleMs = 0;
    };
    return await work({ signal: exchange.signal, bump });
  } catch (error) {
    // The exchange fails in many ways when it is aborted; the reason for the abort is what happened.
    throw exchange.signal.aborted ? exchange.signal.reason : error;
  } finally {
    clearInterval(timer);
    signal?.removeEventListener("abort", cancel);
  }
}
