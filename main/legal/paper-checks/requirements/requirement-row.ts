/** One thing that papers of a kind have to say, or may not say. */
import type { RequirementFailure } from "../types";

export type DocumentClass = "deviation-memo" | "analysis-memo" | "any";

export type RequirementRow = RequirementFailure & {
  docType: DocumentClass;
  phrases: readonly string[];
  /** None of the phrases may occur; else one of them has to. */
  isBanned?: true;
  whenSource?: RegExp;
  whenText?: (text: string) => boolean;
};
