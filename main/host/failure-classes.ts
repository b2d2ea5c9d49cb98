/** Turns the text of a failure into a short fixed class: reports carry the class, never the text. */

type Rule = readonly [test: RegExp, name: string | undefined];

/** Read on the lower-cased text; the first that fits holds. No name: nothing to report. */
const TOOL_RULES: readonly Rule[] = [
  [/permission denied/, undefined],
  [/invalid (tool )?input/, "invalid-input"],
  [/cut off at the per-step output limit/, "output-truncated"],
  [/has not finished syncing/, "workspace-not-materialized"],
  [/path escapes matter workspace/, "path-escape"],
  [/timed out|timeout/, "timeout"],
  [/ not found \((?=.*hydration reported success but the file is absent)/s, "hydrate-absent"],
  [/ not found \((?=.*not signed in or matter not readable)/s, "hydrate-unreadable"],
  [/ not found \(/, undefined],
  [/not found/, "not-found"],
];

const REQUEST_TOO_LARGE =
  /\[code:request_too_large\]|request body exceeds|payload too large|request entity too large|\b(?:http|status)\s*413\b|\(413\)/i;

const TURN_RULES: readonly Rule[] = [
  [/abort|cancel/, "aborted"],
  [/econnreset|econnrefused|enotfound|fetch failed|network/, "network"],
  [/quarantined reader/, "quarantined-reader"],
  [/context(?=.*token)|token(?=.*context)/s, "context-overflow"],
];

export function classifyToolError(error: string): string | undefined {
  const text = error.toLowerCase();
  const rule = TOOL_RULES.find(([test]) => test.test(text));
  return rule ? rule[1] : "failed";
}

export function classifyTurnError(error: string): string {
  if (REQUEST_TOO_LARGE.test(error)) return "request-too-large";
  const code = /\[code:([\w-]{1,40})\]/.exec(error)?.[1];
  if (code) return `code:${code.toLowerCase()}`;
  const status = /\b(?:http|status)\s*(\d{3})\b/i.exec(error)?.[1];
  if (status) return `http-${status}`;
  const text = error.toLowerCase();
  return TURN_RULES.find(([test]) => test.test(text))?.[1] ?? classifyToolError(error) ?? "expected";
}

/** A refusal that the person is told of, and that is nobody's fault. */
export function isExpectedDenial(error: string | undefined): boolean {
  return error !== undefined && /\[code:client_update_required\]|\bForbidden\b/.test(error);
}

const PROBLEMS: readonly Rule[] = [
  [/too small/, "too_small"],
  [/too big/, "too_big"],
  [/received undefined/, "missing"],
  [/expected/, "wrong_type"],
];
const MAX_PROBLEMS = 6;

/** Which fields of a tool's input were wrong and how, without any value that the model wrote. */
export function invalidInputShape(error: string): string | undefined {
  const start = error.indexOf("Invalid input:");
  if (start === -1) return undefined;
  return error
    .slice(start + "Invalid input:".length)
    .split(";")
    .map((piece) => piece.trim())
    .filter(Boolean)
    .slice(0, MAX_PROBLEMS)
    .map((piece) => {
      const colon = piece.indexOf(":");
      const path = colon > 0 ? piece.slice(0, colon).trim() : "";
      const message = piece.slice(colon + 1).toLowerCase();
      const problem = PROBLEMS.find(([test]) => test.test(message))?.[1] ?? "other";
      return `${/^[A-Za-z_$][\w$.[\]]{0,60}$/.test(path) ? path : "(root)"}:${problem}`;
    })
    .join(",");
}

/** The stage and the error class that a failed script leaves in its sentence. */
export function toolErrorTags(error: string): Record<string, string> {
  const stage = /\[stage:([a-z][a-z-]{0,23})\]/.exec(error)?.[1];
  const pyerr = /\[pyerr:([A-Za-z_]\w{0,40})\]/.exec(error)?.[1];
  const exit = /\bexit(?:ed)?(?: code| with)?:? (-?\d{1,5}|none)\b/.exec(error)?.[1];
  return { ...(exit && { exit }), ...(stage && { stage }), ...(pyerr && { pyerr }) };
}

/** The same error for a crash report: its class in place of its words. */
export function sanitizedError(thrown: unknown): Error {
  if (!(thrown instanceof Error)) return new Error(`agent turn threw: opaque:${typeof thrown}`);
  const error = new Error(`agent turn threw: ${classifyTurnError(thrown.message)}`);
  error.name = thrown.name;
  // A stack begins with the message.
  error.stack = thrown.stack?.replace(thrown.message, () => error.message);
  return error;
}
