/**
 * How a section of a code from an official site is handed to the assistant, and when it counts as repealed or missing.
 */
import { createHash } from "node:crypto";
import { HttpError } from "../../../http";

/** One section of a code as its publisher shows it. */
export type FoundSection = {
  key: string;
  citation: string;
  heading: string;
  text: string;
  /** Such as "repealed"; missing while it is in force. */
  status?: string;
  history?: string;
  /** Which edition this is. */
  version: string;
  /** The edition of the day asked for wasn't to be had. */
  isOtherDate?: boolean;
};

export const toLookup = ({ key, citation, heading, text, status, history, version, isOtherDate }: FoundSection) => ({
  result: {
    citation: { display: citation, key },
    catchline: heading,
    bodyText: text,
    ...(status && { status }),
    ...(history && { historyNote: history }),
    ...(isOtherDate && { asOfApplied: false }),
    temporalBasis: "as-observed",
    versionLabel: version,
    provenance: { versionLabel: version, contentHash: createHash("sha256").update(text).digest("hex") },
  },
});

export const STATUS = /\b(repealed|omitted|transferred|renumbered|reserved|vacant)\b/i;

export class NoSuchSection extends HttpError {
  constructor(citation: string) {
    super(404, `There is no ${citation}.`, "no_such_section");
  }
}
