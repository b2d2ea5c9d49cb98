/** How a proposed change of the playbook says what the firm's reviews did, how often and why. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import type { StampTone } from "../../kit/page";

/**
 * Derived from what the backend's query returns, so a change there shows up here as a type error.
 */
export type PlaybookProposal = FunctionReturnType<typeof backend.playbookEvolution.listProposals>[number];

/**
 * Any other direction, such as "both", falls back on "deviated inconsistently" in `patternText`.
 */
const DIRECTION: Partial<Record<string, string>> = {
  conceded_beyond_standard: "conceded beyond the standard",
  held_stricter_than_standard: "held stricter than the standard",
};

/**
 * A basis without a label is shown as it came. `BASIS_LABEL` is declared further down, which works
 * because it is read only when this is called, after the module has loaded.
 */
export const basisLabel = (basis: string): string => BASIS_LABEL[basis] ?? basis;

type Pattern = {
  direction: string;
  count: number;
  matterCount: number;
  basisCounts: readonly { basis: string; count: number }[];
};

/** What the firm's reviews did, in a sentence. */
export function patternText({ direction, count, matterCount, basisCounts }: Pattern): string {
  const reviews = counted(count, "review");
  const matters = counted(matterCount, "matter");
  // Takes the first two as they come and does not sort, so the caller must pass the commonest
  // first. Counts of 3, 2 and 1 name the first two only.
  const bases = basisCounts.slice(0, 2).map((each) => `${basisLabel(each.basis)} (${each.count})`);
  const why = bases.length > 0 ? ` — most common basis: ${bases.join(", ")}` : "";
  return `The team ${DIRECTION[direction] ?? "deviated inconsistently"} in ${reviews} across ${matters}${why}.`;
}

/**
 * Partial because the key is a plain string: a lookup may find nothing, and the caller needs a
 * fallback.
 */
export const REC_LABEL: Partial<Record<string, { text: string; tone: StampTone }>> = {
  revise: { text: "Revise", tone: "bronze" },
  clarify: { text: "Clarify", tone: "slate" },
  flag_for_discussion: { text: "Flag for discussion", tone: "red" },
};

/** Why the firm went away from its playbook. */
const BASIS_LABEL: Partial<Record<string, string>> = {
  counterparty_leverage: "counterparty leverage",
  commercial_priority: "commercial priority",
  client_instruction: "client instruction",
  time_pressure: "time pressure",
  mutual_concession: "mutual concession",
  other: "other",
};
