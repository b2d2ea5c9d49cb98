/** What a failed model call says, whether another try may help, and its line in the log. */
import { shorten } from "../../../shared/text/cut-text";

/** Fields that model clients put on their errors, each as far as the client knows it. */
type Failure = {
  name?: unknown;
  message?: unknown;
  cause?: unknown;
  code?: unknown;
  status?: unknown;
  statusCode?: unknown;
  responseBody?: unknown;
  isRetryable?: unknown;
  type?: unknown;
  data?: unknown;
  url?: unknown;
};

const DETERMINISTIC_ERROR_TYPES = new Set([
  "invalid_request_error",
  "authentication_error",
  "permission_error",
  "not_found_error",
  "request_too_large",
  // The account at the provider is empty.
  "billing_error",
  "insufficient_quota",
]);
const TRANSIENT_STATUSES = new Set([408, 409, 425, 429, 500, 502, 503, 504, 529]);
const TRANSIENT_TEXT =
  /overload|rate.?limit|timed?.?out|timeout|econnreset|etimedout|epipe|socket hang up|network|fetch failed|service unavailable|too many requests|terminated|other side closed|und_err|premature close/;
const BARE_REASON = /^(?:forbidden|unauthorized|payment required|bad request|too many requests)\.?$/i;
const BODY_MESSAGE = /"message"\s*:\s*"([^"]{1,300})"/;
const BODY_CODE = /"code"\s*:\s*"(model|matter|client_update_required|deep_analysis_limit)"/;
const LOGGED_BODY_CHARS = 500;

/** One sentence, with the gateway's reason code at its end as " [code:…]" for the screens to recognise. */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return nonEmptyText(fieldsOf(error).message) ?? String(error);
  const { cause, responseBody } = error as Failure;
  const reason = nonEmptyText(cause instanceof Error ? cause.message : cause);
  let message = reason !== undefined && reason !== error.message ? `${error.message} — ${reason}` : error.message;
  if (typeof responseBody === "string") message = explainByBody(message, responseBody);
  return /no output generated/i.test(message) ? (describeMissingOutput(error) ?? message) : message;
}

/** The whole text of an error, with the body of the answer: the rules for overlong requests look there as well. */
export function errorText(error: unknown): string {
  const { responseBody } = fieldsOf(error);
  return `${describeError(error)} ${typeof responseBody === "string" ? responseBody : ""}`;
}

export function statusOf(error: unknown): number | undefined {
  for (const { statusCode, status } of [fieldsOf(error), fieldsOf(fieldsOf(error).cause)]) {
    const value = statusCode ?? status;
    if (typeof value === "number") return value;
  }
  return undefined;
}

/** The same request will be refused again, whatever the status says. */
export function isDeterministicRejection(error: unknown): boolean {
  const { type, responseBody } = fieldsOf(error);
  if (DETERMINISTIC_ERROR_TYPES.has(String(type))) return true;
  if (typeof responseBody !== "string") return false;
  const body = fieldsOf(parseJson(responseBody));
  return DETERMINISTIC_ERROR_TYPES.has(String(fieldsOf((body as { error?: unknown }).error).type ?? body.type));
}

export function isTransientError(error: unknown): boolean {
  if (isDeterministicRejection(error)) return false;
  const status = statusOf(error);
  if (status !== undefined) return TRANSIENT_STATUSES.has(status);
  const failure = fieldsOf(error);
  if (failure.isRetryable === true) return true;
  const words = [failure, fieldsOf(failure.cause)].flatMap(({ name, message, code }) => [name, message, code]);
  return TRANSIENT_TEXT.test(
    words
      .map((word) => String(word ?? ""))
      .join(" ")
      .toLowerCase(),
  );
}

export function logModelError(error: unknown, turn: number): void {
  const { name, message, isRetryable, responseBody, data, url, cause } = fieldsOf(error);
  const inner = fieldsOf(cause);
  const entry = {
    name,
    message: message ?? String(error),
    status: statusOf(error),
    isRetryable,
    responseBody: excerpt(responseBody ?? data),
    url,
    ...(cause !== undefined && {
      cause: {
        name: inner.name,
        message: inner.message,
        status: inner.statusCode ?? inner.status,
        body: excerpt(inner.responseBody),
      },
    }),
  };
  console.error(`[chat] MODEL CALL FAILED on turn ${turn}:`, JSON.stringify(entry));
}

/** A bare phrase like "Forbidden" tells the user nothing when the body says why. */
function explainByBody(message: string, body: string): string {
  const explained = BARE_REASON.test(message.trim()) ? (BODY_MESSAGE.exec(body)?.[1] ?? message) : message;
  const code = BODY_CODE.exec(body)?.[1];
  return code && !explained.includes(`[code:${code}]`) ? `${explained} [code:${code}]` : explained;
}

function describeMissingOutput(error: Failure): string | undefined {
  const { statusCode, data, responseBody } = error;
  const detail =
    nonEmptyText(fieldsOf((fieldsOf(data) as { error?: unknown }).error).message) ??
    (typeof responseBody === "string" ? responseBody.slice(0, 200) : "");
  if (statusCode === undefined && detail === "") return undefined;
  return `Model request failed${statusCode === undefined ? "" : ` (${statusCode})`}${detail && `: ${detail}`}.`;
}

function excerpt(body: unknown): string {
  const text = typeof body === "object" && body !== null ? JSON.stringify(body) : String(body ?? "");
  return shorten(text, LOGGED_BODY_CHARS);
}

const fieldsOf = (value: unknown): Failure => (typeof value === "object" && value !== null ? value : {});

const nonEmptyText = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
