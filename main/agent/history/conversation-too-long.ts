/** A request refused for its size: which of its two limits it broke, and what the user reads when nothing helped. */
export type SizeRejection = "request_too_large" | "context_too_long";

export const SIZE_REJECTION_MESSAGES: Record<SizeRejection, string> = {
  request_too_large:
    "This conversation is carrying more page images than one request can hold, so Tolvo couldn't send it. Ask again — older page images are now set aside — or start a new chat for the next task. [code:request_too_large]",
  context_too_long:
    "This conversation has grown past what the model can read in one request, even after Tolvo compacted its notes. Start a new chat for the next task — the matter's files and memory carry over. [code:context_too_long]",
};

const REQUEST_TOO_LARGE =
  /request body exceeds|payload too large|request entity too large|request_too_large|body.{0,20}too large/i;

const CONTEXT_TOO_LONG = [
  /\[code:context_too_long\]/i,
  /"code"\s*:\s*"context_too_long"/i,
  /context[_\s-]?length[_\s-]?exceeded/i,
  /\b(?:prompt|input) is too long\b/i,
  /maximum (?:context|prompt) length/i,
  /exceeds? (?:the )?(?:model'?s )?(?:maximum )?context (?:window|limit|length)/i,
];

export function classifySizeRejection(status: number | undefined, text: string): SizeRejection | undefined {
  if (isRequestTooLarge(status, text)) return "request_too_large";
  return isContextTooLong(text) ? "context_too_long" : undefined;
}

export const isRequestTooLarge = (status: number | undefined, message: string): boolean =>
  status === 413 || REQUEST_TOO_LARGE.test(message);

export const isContextTooLong = (message: string): boolean => CONTEXT_TOO_LONG.some((pattern) => pattern.test(message));

/** "213462 tokens > 200000 maximum", or else "maximum context length is 128000 tokens". */
const STATED_LIMITS = [/> ?(\d[\d,]{3,8})\b/, /\b(?:maximum|limit|window)\D{0,40}?(\d[\d,]{3,8})\b/i];
/** No model that can call tools has a smaller window: such a number says something else. */
const SMALLEST_WINDOW_TOKENS = 8000;

/** How many tokens the model reads, where its provider says so as it refuses more. */
export function statedWindow(message: string): number | undefined {
  const stated = STATED_LIMITS.map((pattern) => pattern.exec(message)?.[1]).find((limit) => limit !== undefined);
  const tokens = Number(stated?.replaceAll(",", ""));
  return tokens >= SMALLEST_WINDOW_TOKENS ? tokens : undefined;
}
