/**
 * The one HTTP client of the desktop process. Only requests that change nothing are ever repeated,
 * each attempt has its own time limit, and the last failure names the host and says what to do.
 */
import { setTimeout as pause } from "node:timers/promises";
import { firstSignal } from "../../shared/first-signal";
import { messageOf } from "../../shared/reports";
import { counted } from "../../shared/text/counted";

export type Retry = { attempt: number; reason: string; delayMs: number };
export type ResilientOptions = {
  attempts?: number;
  backoffMs?: number;
  /** 0 means no limit. */
  attemptTimeoutMs?: number;
  /** May the request be repeated? By default what its method says. */
  idempotent?: boolean;
  onRetry?: (retry: Retry) => void;
  sleep?: (ms: number, signal?: AbortSignal) => Promise<unknown>;
  fetch?: typeof globalThis.fetch;
};

const IDEMPOTENT_METHODS = new Set(["GET", "HEAD", "OPTIONS"]);
export const RETRYABLE_STATUSES: ReadonlySet<number> = new Set([429, 502, 503, 504]);
const MAX_RETRY_AFTER_MS = 30_000;
const TRANSIENT =
  /fetch failed|network|ECONNRESET|ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EPIPE|EHOSTUNREACH|ENETDOWN|ENETUNREACH|socket hang up|other side closed|premature close|und_err|terminated|timeout|aborted/i;

export async function resilientFetch(
  address: string | URL,
  init: RequestInit = {},
  options: ResilientOptions = {},
): Promise<Response> {
  const { backoffMs = 500, attemptTimeoutMs = 60_000, sleep = wait, fetch = globalThis.fetch } = options;
  const attempts = Math.max(1, options.attempts ?? 4);
  const idempotent = options.idempotent ?? IDEMPOTENT_METHODS.has((init.method ?? "GET").toUpperCase());
  const caller = init.signal ?? undefined;
  let lastError: unknown;

  for (let attempt = 1; attempt <= attempts; attempt++) {
    const mayRepeat = idempotent && attempt < attempts;
    let delayMs = jitter(backoffMs * 2 ** (attempt - 1));
    try {
      const response = await fetch(address, { ...init, signal: withTimeLimit(caller, attemptTimeoutMs) });
      if (!mayRepeat || !RETRYABLE_STATUSES.has(response.status)) return response;
      delayMs = retryAfterMs(response.headers.get("retry-after")) ?? delayMs;
      lastError = new Error(`HTTP ${response.status} from ${hostOf(address)}`);
      options.onRetry?.({ attempt, reason: `HTTP ${response.status}`, delayMs });
      // An unread body would keep its connection busy.
      await response.arrayBuffer().catch(() => undefined);
    } catch (error) {
      if (caller?.aborted) throw error;
      lastError = error;
      if (!mayRepeat || !isTransientNetworkError(error)) break;
      options.onRetry?.({ attempt, reason: messageOf(error), delayMs });
    }
    await sleep(delayMs, caller);
    caller?.throwIfAborted();
  }
  throw networkFailure(address, attempts, lastError);
}

export function networkFailure(address: string | URL, attempts: number, cause: unknown): Error {
  const count = counted(attempts, "attempt");
  return new Error(
    `Network request to ${hostOf(address)} failed after ${count} — check your connection and try again. (${messageOf(cause)})`,
    { cause },
  );
}

/** The fetch of the backend's HTTP client: reads are repeated, whatever changes something is sent once. */
export function backendResilientFetch(options: ResilientOptions = {}): typeof globalThis.fetch {
  return (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    const reads = /\/api\/(?:query|sync)/.test(address);
    return resilientFetch(address, init, { ...options, attempts: reads ? 4 : 1, idempotent: reads });
  };
}

export function isTransientNetworkError(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const cause = (error.cause ?? {}) as { message?: unknown; name?: unknown; code?: unknown };
  return [error.message, error.name, cause.message, cause.name, cause.code].some((text) =>
    TRANSIENT.test(String(text)),
  );
}

/** Ordinary network trouble, which is no fault of the application and is not reported as one. */
export function isExpectedNetworkFailure(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  return (
    error instanceof TypeError ||
    error.name === "AbortError" ||
    error.name === "TimeoutError" ||
    /^Network request to .+ failed after \d+ attempt/.test(error.message)
  );
}

/** Spreads a delay by a quarter both ways, so that many computers do not come back at the same moment. */
export function jitter(ms: number): number {
  return Math.round(ms * (0.75 + Math.random() * 0.5));
}

async function wait(ms: number, signal?: AbortSignal): Promise<void> {
  // An abort ends the wait early; the caller of this function then throws the caller's own reason.
  await pause(ms, undefined, { signal }).catch(() => undefined);
}

function withTimeLimit(caller: AbortSignal | undefined, limitMs: number): AbortSignal | undefined {
  if (limitMs <= 0) return caller;
  const limit = AbortSignal.timeout(limitMs);
  return caller ? firstSignal(caller, limit) : limit;
}

/** The header is a number of seconds or a date; anything else is as good as none. */
function retryAfterMs(header: string | null): number | undefined {
  if (!header?.trim()) return undefined;
  const seconds = Number(header);
  const ms = Number.isNaN(seconds) ? Date.parse(header) - Date.now() : seconds * 1000;
  return Number.isNaN(ms) ? undefined : Math.min(Math.max(ms, 0), MAX_RETRY_AFTER_MS);
}

function hostOf(address: string | URL): string {
  return URL.canParse(String(address)) ? new URL(address).host : "unknown host";
}
