/** How a transfer ends when it does not arrive; told apart by class, never by message. */
import { messageOf } from "../../shared/reports";
import { counted } from "../../shared/text/counted";
import { isTransientNetworkError, RETRYABLE_STATUSES } from "../account/network";

export class StalledTransferError extends Error {
  override name = "StalledTransferError";
  constructor(stallMs: number, direction: "Download" | "Upload") {
    // Rounded to whole seconds: 60,000 ms reads as 60s, and 20 ms as 0s.
    super(`${direction} stalled (no data for ${Math.round(stallMs / 1000)}s)`);
  }
}

export class TransferCancelledError extends Error {
  override name = "TransferCancelledError";
  constructor() {
    super("Transfer canceled");
  }
}

export class HttpTransferError extends Error {
  override name = "HttpTransferError";
  constructor(
    readonly status: number,
    statusText: string,
  ) {
    // An empty status text adds nothing, so the message is then `HTTP 503` without a space at its
    // end.
    super(`HTTP ${status}${statusText && ` ${statusText}`}`);
  }
}

export class TransferTooLargeError extends Error {
  override name = "TransferTooLargeError";
  constructor(bytes: number, cap: number) {
    super(`Response is ${bytes} bytes, over the ${cap}-byte cap`);
  }
}

export class RedirectRefusedError extends Error {
  override name = "RedirectRefusedError";
  constructor(reason: "too many redirects" | "not an address" | "not an allowed address") {
    super(`Redirect refused: ${reason}`);
  }
}

export class TransferAttemptsExhaustedError extends Error {
  override name = "TransferAttemptsExhaustedError";
  constructor(attempts: number, cause: unknown) {
    // The message holds the last failure only as text; `cause` keeps the error itself, so a caller
    // can still tell its class.
    super(`Transfer failed after ${counted(attempts, "attempt")} — ${messageOf(cause)}`, { cause });
  }
}

/** Another attempt would end the same way, and the caller wants to know this very reason. */
export function isFinal(error: unknown): boolean {
  // The status alone decides here: a 404 is final, while a 503 may pass and is left to the
  // retries.
  if (error instanceof HttpTransferError) return !RETRYABLE_STATUSES.has(error.status);
  return [TransferCancelledError, TransferTooLargeError, RedirectRefusedError].some((kind) => error instanceof kind);
}

/**
 * An error can be neither final nor retryable: `withRetries` then stops at once and wraps it in
 * `TransferAttemptsExhaustedError`.
 */
export function isRetryable(error: unknown): boolean {
  // Has to come first, since the next line takes every `HttpTransferError`, a 404 included.
  if (isFinal(error)) return false;
  return error instanceof StalledTransferError || error instanceof HttpTransferError || isTransientNetworkError(error);
}
