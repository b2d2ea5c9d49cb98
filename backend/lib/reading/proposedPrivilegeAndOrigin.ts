import type { Doc } from "../../_generated/dataModel";
import { privilegeIn } from "../documents/privilegeWords";
import { speaksToMachines } from "../wordsToMachines";

type Document = Doc<"documents">;

const COURT_PAPER = /\b(?:in the|united states) [\w\s,]{0,80}court\b[\s\S]{0,600}\b(?:case|civil action|docket) no/i;

/**
 * What the words of a paper suggest about it, and `ofMail` what the people of an e-mail do. Somebody of the firm confirms
 * privilege and origin.
 */
export function proposalsFor(
  document: Document,
  pages: readonly string[],
  ofMail: Document["privilegeFlag"],
): Partial<Document> {
  const start = pages.slice(0, 2).join("\n").slice(0, 8000);
  const claimed = privilegeIn(start);
  const privilege = claimed ?? ofMail;
  const isCourtPaper = !document.provenance && !document.proposedProvenance && COURT_PAPER.test(start);
  const byForm = isCourtPaper ? originOfCourtPaper(document) : undefined;
  const origin = byForm ?? document.proposedProvenance;
  // Who wrote a paper is asked along with its privilege. What a court has is public; a firm's own paper may not be.
  const flag = privilege ?? (origin && (origin === "court_filing" ? "none" : "maybe"));
  return {
    injectionFlag: pages.some(speaksToMachines) || undefined,
    ...(flag &&
      !document.privilegeState && {
        privilegeFlag: flag,
        privilegeConfidence: privilege && (claimed ? 0.9 : 0.7),
        privilegeState: "proposed",
      }),
    ...(byForm && { proposedProvenance: byForm, provenanceConfidence: 0.7 }),
  };
}

/**
 * Courts have PDFs and scans. In Word or WordPerfect a paper is still somebody's draft, perhaps with a note to a colleague
 * in it, and a mail or table only names the case.
 */
function originOfCourtPaper({ fileType, filename, byGuest }: Document): Document["proposedProvenance"] {
  if (fileType === "pdf" || fileType === "image") return "court_filing";
  return !byGuest && WRITING.test(filename) ? "firm_work_product" : undefined;
}

const WRITING = /\.(?:doc[xm]?|rtf|odt|wpd)$/i;
