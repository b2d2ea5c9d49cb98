/** What can be wrong with a court paper's format, and whether that is certain or a person has to look. */
import type { CourtFormatRecord, CourtRender, LengthLimit } from "../../../../shared/legal/court-rules/record";

export type Requirement =
  | "typeface"
  | "size"
  | "footnoteSize"
  | "quotationSize"
  | "spacing"
  | "margins"
  | "paper"
  | "pagination"
  | "length"
  | "certificate"
  | "other";

export type CourtDocxFailure = {
  requirement: Requirement;
  message: string;
  /** No program can confirm it: the user is told to look. */
  unverifiable?: true;
};

export type CourtDocxReport = {
  failures: CourtDocxFailure[];
  /** Limits that have to wait for the paper's pages to be counted, the shortest first. */
  deferredPageLimits: LengthLimit[];
};

/** What a paper is held to. */
export type CourtCheck = {
  record: CourtFormatRecord;
  render: CourtRender;
  /** The file's name without its ending: it tells which paper this is. */
  title: string;
};

export function failure(requirement: Requirement, message: string): CourtDocxFailure {
  return { requirement, message };
}

export function unverifiable(requirement: Requirement, message: string): CourtDocxFailure {
  return { requirement, message, unverifiable: true };
}

/** The failures that are certain. */
export function measured({ failures }: CourtDocxReport): CourtDocxFailure[] {
  return failures.filter((each) => !each.unverifiable);
}
