/** Why a turn ended, in the words of its reader. */
import { SUPPORT_EMAIL, siteName } from "../../platform/web";
import { type ChatMessage, replyText } from "./message-text";

/**
 * The kind tells apart the causes within honestStop and failure; a normal ending only says whether
 * another message cut in.
 */
export type StopReasonClass =
  { bucket: "normal"; interrupted: boolean } | { bucket: "tag" } | { bucket: "honestStop" | "failure"; kind: string };

/**
 * Compared as whole strings. Normal does not mean silent: stopNote still has a line for each of
 * these except "end_turn".
 */
const NORMAL = ["end_turn", "waiting_for_input", "User aborted", "Stopped by user", "late_completion"];
/** Notes that checks add to a chat after a turn; they are no endings of their own. */
const TAGS = ["delivery_gate_note", "coverage_gap_note", "citation_resolution_note", "doc_quality_heal_receipt"];
/**
 * Turns that ran into a limit, matched by the whole reason. Reasons with a changing tail are
 * caught by the pattern in classifyStopReason.
 */
const HONEST: Record<string, string> = {
  budget_steps: "budgetSteps",
  budget_wall_clock: "budgetWallClock",
  budget_tokens: "budgetTokens",
  output_truncated: "outputTruncated",
  loop_detected: "loopDetected",
  "Diminishing returns detected": "engineLimit",
};
/**
 * Need not be complete: a reason without an entry is still a failure, of kind "other".
 */
const FAILURES: Record<string, string> = {
  empty_reply: "emptyReply",
  announced_work_unexecuted: "announcedWorkUnexecuted",
  contract_incomplete: "contractIncomplete",
  stream_died: "streamDied",
  model_error: "modelError",
  model_refused: "modelRefused",
};

/**
 * Goes from exact lists to beginnings and ends with failure, so an unknown reason is never taken
 * for a normal end. "budget_tokens" gives honestStop with "budgetTokens", "Stopped: " with
 * anything after it gives honestStop with "engineLimit", and "runaway_step" gives failure with
 * "other".
 */
export function classifyStopReason(reason: string | undefined): StopReasonClass {
  // A missing or empty reason counts as a plain finish.
  if (!reason || NORMAL.includes(reason)) return { bucket: "normal", interrupted: false };
  if (reason === "interrupted") return { bucket: "normal", interrupted: true };
  if (TAGS.includes(reason)) return { bucket: "tag" };
  // Asks for the table's own keys, because a reason such as "constructor" would otherwise find
  // what every object inherits.
  if (Object.hasOwn(HONEST, reason)) return { bucket: "honestStop", kind: HONEST[reason] ?? "" };
  // Only the beginning is compared, so details may follow. The colon and the blank belong to the
  // match.
  if (/^(Reached maximum turns|Context window full|Stopped: )/.test(reason)) {
    return { bucket: "honestStop", kind: "engineLimit" };
  }
  return { bucket: "failure", kind: (Object.hasOwn(FAILURES, reason) && FAILURES[reason]) || "other" };
}

/**
 * Read by stopNote with the whole reason as key. Entries that TOLD_IN_REPLY also names, such as
 * empty_reply, show only when the reply has no words. The one for model_refused speaks of "what
 * stands above" and so needs a reply with words; REFUSED_OUTRIGHT takes its place when there are
 * none.
 */
const STOP_REASON_COPY: Record<string, string> = {
  "User aborted": "Stopped.",
  "Stopped by user": "Stopped.",
  // Whoever reads it: the note may be a colleague's.
  interrupted: "Paused here for the next message — continued below it.",
  waiting_for_input: "Paused for your answer — send a follow-up to continue.",
  late_completion: "Finished after this window lost contact — the result above is complete.",
  budget_steps: 'Reached the step budget for this turn — say "continue" to keep going.',
  budget_wall_clock: 'Ran out of time for this turn — say "continue" to keep going.',
  budget_tokens: 'Reached the context budget for this turn — say "continue" to pick up from here.',
  output_truncated: 'Hit an output limit partway through — say "continue" to pick up from here.',
  loop_detected: "Stopped after repeating a step without progress — try rephrasing the request.",
  runaway_step: "Tolvo began too many steps at once, so none of them was run. Ask again to go on.",
  empty_reply: 'The model stalled on this step — say "continue" to pick up from here.',
  announced_work_unexecuted: 'A described step wasn\'t actually run — say "continue" to have it done.',
  contract_incomplete: "Some of the documents that were asked for are still missing. They are named above.",
  model_refused:
    "The model's provider declined to write more on this — what stands above is not a finished answer. Ask in other words, or leave out the part that it may object to.",
  stream_died: 'The connection dropped partway through, or Tolvo was closed — say "continue" to pick up from here.',
};

/**
 * Tried after the exact table, for reasons that may go on after these words. "Diminishing returns
 * detected" has no exact entry and finds its line here.
 */
const COPY_BY_BEGINNING = [
  ["Reached maximum turns", "Reached the step limit for this turn — send a follow-up to continue."],
  ["Context window full", "Reached the context limit for this turn — send a follow-up to continue."],
  ["Diminishing returns", "Wrapped up early once new steps stopped adding progress — send a follow-up to continue."],
] as const;

/** Of these the reply itself tells, in more words than there is room for here. */
const TOLD_IN_REPLY =
  /^(?:late_completion|output_truncated|empty_reply|runaway_step|contract_incomplete|Reached maximum turns|Context window full)/;

const REFUSED_OUTRIGHT =
  "The model's provider declined to answer this. Ask in other words, or leave out the part that it may object to.";

/**
 * The content matters only for whether it holds any words; autoContinued puts its own line in
 * place of the reason's.
 */
type Ended = { status: string; stopReason?: string; autoContinued?: boolean; content: ChatMessage["content"] };

/** The line under a finished reply, when it ended for any reason but a plain finish. */
export function stopNote({ status, stopReason: reason, autoContinued, content }: Ended): string | undefined {
  // A reply that is still growing or has failed gets no line here, whatever its reason.
  if (status !== "complete" || !reason || reason === "end_turn") return undefined;
  // Must come before the wording: a tag has no entry there and would end up as "This turn ended
  // early".
  if (classifyStopReason(reason).bucket === "tag") return undefined;
  // Stands before the look at the reply's words, so a turn cut by output_truncated and then
  // continued says so even if it wrote something.
  if (autoContinued) return "Continued automatically below.";
  // replyText trims, so a reply of blanks alone counts as having no words.
  const hasWords = replyText(content) !== "";
  // With words, "output_truncated" gets no line, since the reply tells of it; without words, it
  // goes on to its entry in the table.
  if (hasWords && TOLD_IN_REPLY.test(reason)) return undefined;
  // Has to precede the table, which would answer the same reason with the words for a half-written
  // reply.
  if (reason === "model_refused" && !hasWords) return REFUSED_OUTRIGHT;
  if (Object.hasOwn(STOP_REASON_COPY, reason)) return STOP_REASON_COPY[reason];
  const known = COPY_BY_BEGINNING.find(([beginning]) => reason.startsWith(beginning));
  // Reasons that neither table knows, "model_error" among them, get this general sentence.
  return known?.[1] ?? "This turn ended early — send a follow-up to continue.";
}

/**
 * In the table below, retryable is false for three cases that asking again the same way does not
 * mend: an outdated client, a used-up monthly allowance and a chat that has grown too long.
 */
export type ErrorCopy = { title: string; body: string; retryable: boolean };

/** Tried from the top: an error with a code of its own also holds words that others are known by. */
const ERROR_COPY: [words: string[], copy: ErrorCopy][] = [
  [
    ["[code:client_update_required]"],
    {
      title: "Update Tolvo to continue",
      body: `This version is no longer supported. Relaunch to update, or download the latest from ${siteName()}.`,
      retryable: false,
    },
  ],
  [
    ["desktop process has ended"],
    {
      title: "Tolvo was closed before it had answered",
      body: "Closing stopped this answer. Try again to have it.",
      retryable: true,
    },
  ],
  [
    ["[code:deep_analysis_limit]"],
    {
      title: "Your Deep analysis for this month is used up",
      body: "Standard analysis still works: ask again with it. Your firm's admins can raise the limit on the Team page.",
      retryable: false,
    },
  ],
  [
    ["[code:request_too_large]"],
    {
      title: "This chat is carrying too many page images",
      body: "Ask again — Tolvo now sets older images aside to fit — or start a new chat for a fresh start.",
      retryable: true,
    },
  ],
  [
    ["[code:context_too_long]"],
    {
      title: "This chat has grown too long",
      body: "Tolvo condensed the conversation and tried again, but it still doesn't fit. Start a new chat for the next task — the matter's files and memory carry over.",
      retryable: false,
    },
  ],
  [
    ["refuses the key", "invalid x-api-key", "invalid api key", "incorrect api key"],
    {
      title: "The model's provider refuses Tolvo's key",
      body: "Nothing can be answered until the key is right. Whoever set Tolvo up for your firm can enter a valid one; then try again.",
      retryable: true,
    },
  ],
  [
    ["credit balance", "billing", "insufficient_quota", "current quota", "payment required", "insufficient balance"],
    {
      title: "The account at the model's provider is empty",
      body: "The provider answers again once the account has been topped up. Whoever set Tolvo up for your firm can do that; then try again.",
      retryable: true,
    },
  ],
  [
    ["cannot be reached"],
    {
      title: "Couldn't reach the model",
      body: "The model's provider didn't answer, though Tolvo tried again for a while. Check your network and try again in a few minutes.",
      retryable: true,
    },
  ],
  [
    ["overload", "529", "503", "capacity", "busy", "temporarily", "service unavailable", "all providers", "throttl"],
    {
      title: "The model is busy right now",
      body: "This is usually a brief hiccup on the provider's side. Give it a moment and try again — nothing was lost.",
      retryable: true,
    },
  ],
  [
    ["no output generated"],
    {
      title: "Tolvo didn't finish that response",
      body: "The model stopped before producing an answer. Try again — this usually clears on a retry.",
      retryable: true,
    },
  ],
  [
    ["rate", "429", "too many"],
    {
      title: "Too many requests in a row",
      body: "We hit a rate limit. Wait a few seconds and try again.",
      retryable: true,
    },
  ],
  [
    ["not permitted", "invalid_request", "model not"],
    {
      title: "Tolvo can't run that request right now",
      body: `Try again — if it persists, let us know at ${SUPPORT_EMAIL}.`,
      retryable: true,
    },
  ],
  [
    ["network", "fetch", "connection", "timeout", "econn", "socket", "other side closed"],
    {
      title: "Couldn't reach the model",
      body: "Looks like a connection hiccup. Check your network and try again.",
      retryable: true,
    },
  ],
];

/**
 * Looks for known words anywhere in the error and takes the first entry that has one, so the order
 * of ERROR_COPY decides. "503: connection closed" holds words of two entries and is told as a busy
 * model, because that entry stands above the one for the network.
 */
export function friendlyError(error: string | undefined): ErrorCopy {
  // The error is put in small letters, so the words in the table must be in small letters too. A
  // missing error becomes an empty text, matches nothing and gets the general copy.
  const text = error?.toLowerCase() ?? "";
  const known = ERROR_COPY.find(([words]) => words.some((word) => text.includes(word)));
  if (known) return known[1];
  return {
    title: "Something went wrong on this turn",
    body: `Tolvo couldn't complete that response. Try again — if it keeps happening, contact ${SUPPORT_EMAIL}.`,
    retryable: true,
  };
}
