/** A request refused for its size: which of its two limits it broke, and what the user reads when nothing helped. */
export type SizeRejection = "request_too_large" | "context_too_long";

/**
 * Each text ends in its own code in brackets, and each code matches a pattern below: a message
 * that carries one of these texts is classified the same way when it is read again.
 */
export const SIZE_REJECTION_MESSAGES: Record<SizeRejection, string> = {
  request_too_large:
    "This conversation is carrying more page images than one request can hold, so Tolvo couldn't send it. Ask again — older page images are now set aside — or start a new chat for the next task. [code:request_too_large]",
  context_too_long:
    "This conversation has grown past what the model can read in one request, even after Tolvo compacted its notes. Start a new chat for the next task — the matter's files and memory carry over. [code:context_too_long]",
};

const REQUEST_TOO_LARGE =
  /request body exceeds|payload too large|request entity too large|request_too_large|body.{0,20}too large/i;

/**
 * One match is enough. The first two patterns find our own code, the others the wordings of
 * providers: "exceed context limit" passes the last one, since all the words between the verb and
 * "context" are optional.
 */
const CONTEXT_TOO_LONG = [
  /\[code:context_too_long\]/i,
  /"code"\s*:\s*"context_too_long"/i,
  /context[_\s-]?length[_\s-]?exceeded/i,
  /\b(?:prompt|input) is too long\b/i,
  /maximum (?:context|prompt) length/i,
  /exceeds? (?:the )?(?:model'?s )?(?:maximum )?context (?:window|limit|length)/i,
];

/**
 * The request limit is tested first, so status 413 with the text "prompt is too long" gives
 * request_too_large. A text that fits neither limit gives undefined.
 */
export function classifySizeRejection(status: number | undefined, text: string): SizeRejection | undefined {
  if (isRequestTooLarge(status, text)) return "request_too_large";
  return isContextTooLong(text) ? "context_too_long" : undefined;
}

export const isRequestTooLarge = (status: number | undefined, message: string): boolean =>
  status === 413 || REQUEST_TOO_LARGE.test(message);

export const isContextTooLong = (message: string): boolean => CONTEXT_TOO_LONG.some((pattern) => pattern.test(message));
