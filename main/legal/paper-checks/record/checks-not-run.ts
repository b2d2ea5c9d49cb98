/** The checks against the matter's own documents. They never fail: an attorney is told of one that could not run. */
import type { ReviewHit } from "../../../../bridge/records";
import { reportCaught } from "../../../shell/report";
import { aside } from "../hand-to-thread";
import type { Audience, DeliverableChecks, UnitKind } from "../types";
import { RecordTooLargeError } from "./record-texts";

/**
 * Runs the two checks that read the matter's documents and turns a failed one into an ordinary
 * result. Both exports start their check through aside and hand the promise to orNotRun, which
 * passes the hits on or, when the promise rejects, reports the error and builds one hit from the
 * texts kept for that check.
 */
export const proseQuoteReviewItems: DeliverableChecks["proseQuoteReviewItems"] = (units, unitKind, options) =>
  orNotRun(QUOTE_CHECK, unitKind, options.audience, aside.findMisquotations(units, unitKind, options));

export const absenceClaimReviewItems: DeliverableChecks["absenceClaimReviewItems"] = (units, unitKind, options) =>
  orNotRun(ABSENCE_CHECK, unitKind, options.audience, aside.findContradictedAbsences(units, unitKind, options));

type RecordCheck = { area: string; pattern: string; match: string; snippet: (reason: string) => string };

const QUOTE_CHECK: RecordCheck = {
  area: "prose-quotes",
  pattern: "quote_check_not_run",
  match: "quote check did not run",
  snippet: (reason) =>
    `The check that quoted words appear in the matter's documents did not run on this file (${reason}). Compare each quotation with its source by hand.`,
};
const ABSENCE_CHECK: RecordCheck = {
  area: "absence-claims",
  pattern: "absence_check_not_run",
  match: "record search did not run",
  snippet: (reason) =>
    `This file says a record is not in the file, and the search of the matter's documents for it did not run (${reason}). Confirm by hand that the record is missing.`,
};

async function orNotRun(
  { area, pattern, match, snippet }: RecordCheck,
  unitKind: UnitKind,
  audience: Audience = "attorney",
  check: Promise<ReviewHit[]>,
): Promise<ReviewHit[]> {
  try {
    return await check;
  } catch (error) {
    const name = (error instanceof Error && error.name) || "unknown";
    // The error is known by its name, not by its class, so one that is no longer an instance of
    // RecordTooLargeError still gets its own reason.
    const isTooLarge = name === RecordTooLargeError.name;
    reportCaught(area, isTooLarge ? "corpus-over-budget" : name);
    // The model gets an empty list, just as for a paper without hits.
    if (audience === "model") return [];
    const reason = isTooLarge ? "the matter's documents are too large to search in full" : "the check failed";
    // The checks count units from 1, so 0 points at no single unit: the note concerns the whole
    // file.
    return [{ pattern, match, unit: 0, unitKind, snippet: snippet(reason) }];
  }
}
