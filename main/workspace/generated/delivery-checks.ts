/** The checks of a finished paper, in the order in which they look at it and in which their findings are shown. */
import { basename } from "node:path";
import type { ReviewHit } from "../../../bridge/records";
import type { CourtFormatRecord } from "../../../shared/legal/court-rules/record";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import type { CitationVerifierDeps } from "../../../shared/legal/verifier/verify-run";
import { courtRuleReviewItems } from "../../legal/citation-check/unrecognized-court-rules";
import { checkWholeRecord } from "../../legal/paper-checks/record/texts-still-coming";
import type { DeliverableChecks } from "../../legal/paper-checks/types";
import type { DeliveryCheck } from "./delivery-gate";

/**
 * Bounds both the match of a whole-paper hit and the snippet of a failed requirement.
 */
const MATCH_CHARS = 200;

export type CheckSurroundings = {
  citationDeps: (matterId: string) => CitationVerifierDeps;
  publishCiteChecks: (matterId: string, fileName: string, verdicts: readonly CitationVerdict[]) => void;
  courtFormats: () => CourtFormatRecord[];
  /** The documents whose texts are not on this computer, after a short wait for them. */
  findUnread?: (matterId: string) => Promise<readonly string[]>;
};

/** A check that this build lacks is left out. */
export function deliveryChecks(
  checks: Partial<DeliverableChecks>,
  { citationDeps, publishCiteChecks, courtFormats, findUnread = async () => [] }: CheckSurroundings,
): DeliveryCheck[] {
  const { scanDeliverableFile, filingSetCheckForFile, courtFormatCheckForFile, evaluateRequirements } = checks;
  const { proseQuoteReviewItems, absenceClaimReviewItems, citationReviewItems } = checks;
  // The scan has to come first: the gate starts with `scanned: false` and runs no check that needs
  // `sound` or `text` until the scan has set it. Without `scanDeliverableFile` the gate therefore
  // skips the others as well.
  const list: (DeliveryCheck | undefined)[] = [
    scanDeliverableFile && {
      needs: "file",
      async run({ absPath }) {
        const scan = await scanDeliverableFile(absPath);
        const { scanned, hits, emptyBody, renderDefect } = scan;
        // The gate hands `scan` on to the later checks, which take their units from it, and merges
        // the rest into the flags. Either `emptyBody` or `renderDefect` then holds back each later
        // check that needs `sound` or `text`.
        return { scan, scanned, hits, ...(emptyBody && { emptyBody }), ...(renderDefect && { renderDefect }) };
      },
    },
    filingSetCheckForFile && {
      needs: "sound",
      async run({ matterId, path }) {
        // Null and undefined differ for the gate: null makes it drop what it remembered of this
        // paper's set, while undefined would skip that step.
        const filingSet = (await filingSetCheckForFile(matterId, path)) ?? null;
        // The hits of a defective set are withheld, since the gate turns the defect itself into a
        // `renderDefect` flag.
        return { filingSet, hits: filingSet && !filingSet.defect ? filingSet.hits : [] };
      },
    },
    courtFormatCheckForFile && {
      needs: "sound",
      async run({ matterId, absPath, scan }) {
        const { hits, violation, pendingPageLimit } = await courtFormatCheckForFile(matterId, absPath, scan);
        const broken = violation?.violations.map(({ message }) =>
          wholePaperHit("court_format", `${message} (${violation.checkedAgainst})`),
        );
        return {
          hits: [...hits, ...(broken ?? [])],
          ...(violation && { courtFormat: violation }),
          ...(pendingPageLimit && { pendingPageLimit }),
        };
      },
    },
    evaluateRequirements && {
      needs: "text",
      guardedAs: "delivery-gate-requirements",
      async run({ matterRoot, path, scan: { units = [], unitKind = "line", docxFont } }) {
        const failures = await evaluateRequirements(units.join("\n"), {
          fileName: basename(path).toLowerCase(),
          root: matterRoot,
          courtFormats: courtFormats(),
          docxFont,
        });
        // The overrides must follow the spread, because `wholePaperHit` sets the unit kind to
        // "paragraph" and the snippet to an empty string.
        return {
          hits: failures.map(({ id, label, message }) => ({
            ...wholePaperHit(`requirement_${id}`, label),
            unitKind,
            snippet: message.slice(0, MATCH_CHARS),
          })),
        };
      },
    },
    proseQuoteReviewItems && {
      needs: "text",
      // Where the caller gave no `findUnread`, the default reports no document as unread.
      run: async ({ matterId, matterRoot: root, path: deliverableRel, scan: { units = [], unitKind = "line" } }) => ({
        hits: await checkWholeRecord(
          (unread) => proseQuoteReviewItems(units, unitKind, { root, deliverableRel, unread }),
          () => findUnread(matterId),
        ),
      }),
    },
    absenceClaimReviewItems && {
      needs: "text",
      run: async ({ matterId, matterRoot: root, scan: { units = [], unitKind = "line" } }) => ({
        hits: await checkWholeRecord(
          (unread) => absenceClaimReviewItems(units, unitKind, { root, audience: "attorney", unread }),
          () => findUnread(matterId),
        ),
      }),
    },
    citationReviewItems && {
      needs: "text",
      guardedAs: "delivery-gate-citations",
      async run({ matterId, path, scan: { units = [], unitKind = "line" } }) {
        // Filled by the callback during the awaited call below, so the court rules can be judged
        // with the same verdicts; it stays empty if the callback is never called.
        let verdicts: CitationVerdict[] = [];
        const hits = await citationReviewItems(units, unitKind, {
          ...citationDeps(matterId),
          onVerdicts(found) {
            verdicts = found;
            publishCiteChecks(matterId, basename(path), found);
          },
        });
        // Reached only when the sweep did not throw. After a failure the gate reports it, goes on,
        // and leaves `citationsSwept` at its initial false.
        return { hits: [...hits, ...courtRuleReviewItems(units, unitKind, verdicts)], citationsSwept: true };
      },
    },
  ];
  return list.filter((check) => check !== undefined);
}

/**
 * A hit on the paper as a whole has no place in the text, so it carries unit 0 and no snippet. A
 * match of 250 characters keeps its first 200.
 */
const wholePaperHit = (pattern: string, match: string): ReviewHit => ({
  pattern,
  match: match.slice(0, MATCH_CHARS),
  unit: 0,
  unitKind: "paragraph",
  snippet: "",
});
