/** The checks that every finished paper passes. */
import { reportError } from "../../shell/report";
import { citationReviewItems } from "./citations-to-review";
import { createFilingSetCheck, filingSetGateForRun } from "./filing-set/filing-set";
import { aside } from "./hand-to-thread";
import { absenceClaimReviewItems, proseQuoteReviewItems } from "./record/checks-not-run";
import { type CourtFormatPlaces, createCourtFormatChecks } from "./repair-court-format";
import type { DeliverableChecks } from "./types";

export function createDeliverableChecks({
  turnSiblingsOf,
  ...places
}: CourtFormatPlaces & {
  /** The files that were written in the same turn; null when none is known to have written the file. */
  turnSiblingsOf: (matterId: string, relPath: string) => Promise<string[] | null>;
}): DeliverableChecks {
  return {
    scanDeliverableFile: (path) =>
      aside.scanFile(path).catch((error) => {
        reportError("deliverable-scan", error);
        return { scanned: false, hits: [] };
      }),
    evaluateRequirements: aside.findMissedRequirements,
    readCitedSources: aside.readCitedSources,
    citationReviewItems,
    proseQuoteReviewItems,
    absenceClaimReviewItems,
    filingSetGateForRun,
    filingSetCheckForFile: createFilingSetCheck(places.matterRoot, turnSiblingsOf),
    ...createCourtFormatChecks(places),
  };
}
