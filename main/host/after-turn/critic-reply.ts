/** What the reviewing model answered, and what the drafting model is told when it did not. */

const MAX_FINDINGS = 8;

/** Why a delivery got no second review, in the words that the user may hear. */
const NOT_REVIEWED = {
  "no-independent-model": "no model independent of the one that drafted was available",
  "empty-reply": "the reviewing model returned no answer",
  "no-json": "the reviewing model's answer could not be read",
  "no-findings-array": "the reviewing model's answer could not be read",
  unparseable: "the reviewing model's answer was cut off or could not be read",
  "call-failed": "the reviewing model could not be reached",
  "timed-out": "the reviewing model took too long and was stopped",
} as const;

/**
 * Taken from the keys of the table, so a new reason cannot be used without also giving it words
 * for the user.
 */
export type NotReviewedReason = keyof typeof NOT_REVIEWED;
export type CriticOutcome =
  { reviewed: true; findings: string[] } | { reviewed: false; reason: NotReviewedReason; findings: [] };

const notReviewed = (reason: NotReviewedReason): CriticOutcome => ({ reviewed: false, reason, findings: [] });

/**
 * Reads from the first opening brace to the last closing one, so words or a code fence around the
 * JSON do no harm. `Result: {"findings":[]} Done.` counts as reviewed, with no findings.
 */
export function parseCriticReply(answer: string): CriticOutcome {
  const start = answer.indexOf("{");
  const end = answer.lastIndexOf("}");
  if (start < 0 || end < start) return notReviewed(answer.trim() === "" ? "empty-reply" : "no-json");
  let reply: unknown;
  try {
    reply = JSON.parse(answer.slice(start, end + 1));
  } catch {
    return notReviewed("unparseable");
  }
  const items = (reply as { findings?: unknown } | null)?.findings;
  if (!Array.isArray(items)) return notReviewed("no-findings-array");
  const findings = items.flatMap(findingText);
  // An empty list is a true result, but a list in which no entry can be read is not: it would pass
  // for a review that found nothing.
  if (items.length > 0 && findings.length === 0) return notReviewed("unparseable");
  return { reviewed: true, findings: findings.slice(0, MAX_FINDINGS) };
}

/**
 * Gives one text or none, for `flatMap`. Entries that are null or have no text under `issue` are
 * dropped; without a named deliverable the issue stands alone.
 */
function findingText(item: { issue?: unknown; deliverable?: unknown } | null): string[] {
  const { issue, deliverable } = item ?? {};
  if (typeof issue !== "string" || issue.trim() === "") return [];
  const isNamed = typeof deliverable === "string" && deliverable.trim() !== "";
  return [isNamed ? `${deliverable}: ${issue.trim()}` : issue.trim()];
}

/**
 * Nothing when the review took place, even if it has findings: those are not this message's
 * concern.
 */
export function criticNotReviewedMessage(outcome: CriticOutcome): string | undefined {
  if (outcome.reviewed) return undefined;
  return `[Pre-delivery review did not run] The independent reviewing-model pass did not complete this time (${NOT_REVIEWED[outcome.reason]}). Finish normally, and tell the user in one plain sentence that this delivery did not get its independent second-model review, so it deserves an extra-careful read.`;
}
