/** How the firm's conflict checks and playbook proposals are stamped. */
import type { StampTone } from "../kit/page";

/**
 * `as const` keeps each id as a literal type. "all" is the one id without an entry in
 * `STATUS_TONE`.
 */
export const STATUS_OPTIONS = [
  { id: "all", label: "All" },
  { id: "pending", label: "Pending" },
  { id: "escalated", label: "Escalated" },
  { id: "cleared", label: "Cleared" },
  { id: "waived", label: "Waived" },
  { id: "declined", label: "Declined" },
] as const;

/**
 * `Partial` makes a lookup possibly undefined, so callers have to handle a status that has no
 * tone.
 */
export const STATUS_TONE: Partial<Record<string, StampTone>> = {
  pending: "bronze",
  escalated: "gold",
  cleared: "green",
  waived: "slate",
  declined: "red",
};

/**
 * Text and tone sit under one key, so a single lookup gives the whole stamp, or undefined for an
 * unlisted recommendation.
 */
export const REC_LABEL: Partial<Record<string, { text: string; tone: StampTone }>> = {
  revise: { text: "Revise", tone: "bronze" },
  clarify: { text: "Clarify", tone: "slate" },
  flag_for_discussion: { text: "Flag for discussion", tone: "red" },
};

/** Why the firm went away from its playbook. */
export const BASIS_LABEL: Partial<Record<string, string>> = {
  counterparty_leverage: "counterparty leverage",
  commercial_priority: "commercial priority",
  client_instruction: "client instruction",
  time_pressure: "time pressure",
  mutual_concession: "mutual concession",
  other: "other",
};
