/** Has what a turn delivers reviewed by a second model, which must not be of the family that drafted it. */
import type { Effort } from "../../../bridge/records";
import { NEUTRAL_FROM_IN_MATTER, SIGNER_PLACEHOLDER } from "../../../shared/chats/draft-phrases";
import { firstSignal } from "../../../shared/first-signal";
import type { ReportCaught, ReportError } from "../../../shared/reports";
import { completeOnce } from "../../agent/complete-once";
import type { MatterSources } from "../../legal/paper-checks/record/cited-sources";
import type { Complete, DeliverableChecks } from "../../legal/paper-checks/types";
import { fillText } from "../prompts/fill-text";
import type { HostModels } from "../talking-and-reviewing-models";
import CRITIC_PROMPT from "./critic-prompt.txt?raw";
import { type CriticOutcome, type NotReviewedReason, parseCriticReply } from "./critic-reply";
import { appendAudit } from "./review-log";
import { startReviewDeadline } from "./review-time-limit";

export type Deliverable = { /** Its path below the generated documents. */ name: string; text: string };

export type CriticOptions = {
  root: string;
  matterId: string;
  effort: Effort;
  /** What the user asked for. */
  request: string;
  deliverables: readonly Deliverable[];
  /** What the assistant has told the user of them. */
  replies: readonly string[];
  /** The matter's documents that the assistant has read for them. */
  read: readonly string[];
  /**
   * A function, so that the models to exclude can be worked out when the reviewer is chosen and
   * not when the options are put together.
   */
  reviewExclude: () => string[];
  stop: AbortSignal;
};

export type ReviewServices = {
  models: Pick<HostModels, "reviewModel">;
  checks: Pick<DeliverableChecks, "readCitedSources">;
  reportCaught: ReportCaught;
  reportError: ReportError;
};

const CRITIC_TIMEOUT_MS = 3 * 60_000;
/** The model's reasoning spends from it too. */
const MAX_OUTPUT_TOKENS = 16_000;
/**
 * In characters. The limits per text and in total work together in clipAll: one long text cannot
 * take the whole share, and many short ones cannot exceed it by more than their cut marks.
 */
const CRITIC_CAPS = {
  perDeliverable: 60_000,
  deliverablesTotal: 100_000,
  perSource: 20_000,
  sourcesTotal: 80_000,
  wholeMatter: 40_000,
  replies: 8_000,
};
/** Of a matter with many thousands of documents the names alone would fill the model's memory. */
const MAX_NAMES_CHARS = 200_000;
const CUT_MARK = "\n[…truncated…]";
const AUDIT_FILE = "critic-passes.jsonl";

const CRITIC_SYSTEM_PROMPT = fillText(CRITIC_PROMPT, { NEUTRAL_FROM_IN_MATTER, SIGNER_PLACEHOLDER });

/** Nothing when the user stopped the turn. */
export async function runCriticPass(
  { root, matterId, effort, request, deliverables, replies, read, reviewExclude, stop }: CriticOptions,
  { models, checks, reportCaught, reportError }: ReviewServices,
): Promise<CriticOutcome | undefined> {
  // Joins the user's stop and the time limit in one signal, and can tell afterwards which of them
  // ended the call. The two have different results: nothing after a stop, a reason after a
  // timeout.
  const deadline = startReviewDeadline(stop, CRITIC_TIMEOUT_MS);
  const names = deliverables.map((deliverable) => deliverable.name);
  // Unlike the helper of this name in the reply parser, this one also reports the reason.
  const notReviewed = (reason: NotReviewedReason): CriticOutcome => {
    reportCaught("deliverable-critic", reason);
    return { reviewed: false, reason, findings: [] };
  };
  // A failed write is reported and not thrown, so it cannot change the outcome of the review.
  const audit = async (record: object) => {
    const line = JSON.stringify({ at: new Date().toISOString(), ...record });
    console.log(`[critic] ${line}`);
    await appendAudit(root, AUDIT_FILE, line).catch((error) => reportError("critic-audit", error));
  };
  const timedOut = async () => {
    console.warn(`[critic] stopped at the ${CRITIC_TIMEOUT_MS / 60_000}-minute limit`);
    await audit({ deliverables: names, outcome: "timed-out" });
    return notReviewed("timed-out");
  };

  try {
    // Asks for one character more per source than the prompt will show. A longer source then
    // arrives with 20,001 characters, and clipAll sees that it is over 20,000 and marks the cut;
    // with exactly 20,000 it would look complete.
    const sources = await checks.readCitedSources(
      root,
      deliverables.map(({ text }) => text),
      {
        charsPerText: CRITIC_CAPS.perSource + 1,
        charsOfNames: MAX_NAMES_CHARS,
        first: read,
        charsOfWhole: CRITIC_CAPS.wholeMatter,
      },
    );
    const { cited, withoutText } = sources;
    if (withoutText > 0) {
      console.log(`[critic] ${withoutText} of ${withoutText + cited.length} cited document(s) have no extracted text`);
    }
    const answer = await completeOnce(
      models.reviewModel({ role: "deliverable_critic", matterId, effort, reviewExclude }),
      {
        system: CRITIC_SYSTEM_PROMPT,
        prompt: buildCriticPrompt({ request, deliverables, replies, sources }),
        maxOutputTokens: MAX_OUTPUT_TOKENS,
        abortSignal: deadline.signal,
      },
    );
    // Asked even though an answer has come back: after a stop or past the limit it is no longer
    // used.
    const ended = deadline.ended();
    if (ended) return ended === "stopped" ? undefined : await timedOut();
    const outcome = parseCriticReply(answer);
    await audit({
      deliverables: names,
      citedSources: cited.map((source) => source.name),
      findings: outcome.findings,
      outcome: outcome.reviewed ? "reviewed" : outcome.reason,
    });
    // A reply that could not be read goes through the local helper, so that its reason is reported
    // as well as written to the audit.
    return outcome.reviewed ? outcome : notReviewed(outcome.reason);
  } catch (error) {
    // Asked before the error is looked at, because an aborted call can end up here too and would
    // otherwise be counted as a model that could not be reached.
    const ended = deadline.ended();
    if (ended === "stopped") {
      reportCaught("critic-pass", "stopped");
      return undefined;
    }
    if (ended === "timed-out") return timedOut();
    // Kept apart from other failures because here no suitable reviewer exists: the audit and the
    // user's message give that reason and not a failed call.
    if (isReviewUnavailable(error)) {
      console.warn("[critic] review unavailable — no reviewer independent of the drafter");
      reportCaught("critic-pass", "review_unavailable");
      await audit({ deliverables: names, reviewUnavailable: true });
      return notReviewed("no-independent-model");
    }
    console.warn("[critic] pass failed:", error);
    reportError("critic-pass", error);
    return notReviewed("call-failed");
  } finally {
    // Runs on every way out, so no time limit is left pending after the review.
    deadline.clear();
  }
}

/** Compares the papers of one filing with each other, for the check of filing sets. */
export const filingFactCheck =
  (
    call: { matterId: string; effort: Effort; reviewExclude: () => string[]; stop: AbortSignal },
    models: Pick<HostModels, "reviewModel">,
  ): Complete =>
  ({ abortSignal, ...request }) => {
    // `stop` is taken out because it belongs to the signal and not to the choice of the model. The
    // call then ends on the request's own signal or on the user's stop, whichever comes first.
    const { stop, ...options } = call;
    return completeOnce(models.reviewModel({ role: "deliverable_critic", ...options }), {
      ...request,
      abortSignal: firstSignal(abortSignal, stop),
    });
  };

/**
 * Accepts whatever was thrown, even null. It looks in the message and in the response body, since
 * the code may stand in either; fields that are absent become the word "undefined", which does not
 * match.
 */
export function isReviewUnavailable(error: unknown): boolean {
  const { message, responseBody } = (error ?? {}) as { message?: unknown; responseBody?: unknown };
  return `${message} ${responseBody}`.includes("review_unavailable");
}

/**
 * Every section keeps its heading and says so when it is empty, so the model can tell absent
 * material from a section left out. Of the replies the end is kept, which holds the latest ones.
 */
export function buildCriticPrompt({
  request,
  deliverables,
  replies,
  sources: { cited, names, areNamesCut },
}: {
  request: string;
  deliverables: readonly Deliverable[];
  replies: readonly string[];
  sources: MatterSources;
}): string {
  const { perDeliverable, deliverablesTotal, perSource, sourcesTotal } = CRITIC_CAPS;
  return [
    "## THE REQUEST",
    request.trim() || "(no request text available)",
    "\n## DELIVERABLES WRITTEN THIS RUN",
    ...clipAll("DELIVERABLE", deliverables, perDeliverable, deliverablesTotal),
    "\n## WHAT THE DRAFTER HAS TOLD THE USER",
    replies.join("\n\n").slice(-CRITIC_CAPS.replies) || "(nothing yet)",
    "\n## SOURCE DOCUMENTS THE DELIVERABLES ENGAGE WITH (extracted text)",
    ...(cited.length > 0 ? clipAll("SOURCE", cited, perSource, sourcesTotal) : ["(none matched)"]),
    "\n## ALL DOCUMENTS IN THE MATTER (names only)",
    ...(names.length > 0 ? names : ["(none)"]),
    ...(areNamesCut ? [CUT_MARK.trim()] : []),
  ].join("\n");
}

/** Each text up to its own limit, and all of them up to a common one. */
function clipAll(label: string, texts: readonly Deliverable[], perText: number, total: number): string[] {
  // What remains of the common limit, used up in the order of the list, so earlier texts have
  // precedence. Of three deliverables with 70,000 characters each, the first gets 60,000 and the
  // second 39,986; the third keeps only its heading and the cut mark.
  let left = total;
  return texts.flatMap(({ name, text }) => {
    const limit = Math.max(0, Math.min(perText, left));
    const clipped = text.length > limit ? text.slice(0, limit) + CUT_MARK : text;
    // Counts the cut mark too, so this can fall slightly below zero; the limit above is therefore
    // held at zero or more, since `slice` would read a negative end as counted from the back.
    left -= clipped.length;
    return [`### ${label}: ${name}`, clipped];
  });
}
