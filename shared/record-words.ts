/**
 * The fixed choices of a few fields, such as kinds of calendar events and categories of feedback, for screens and
 * assistant alike.
 */

export const EVENT_TYPES = [
  "statute_of_limitations",
  "filing_deadline",
  "hearing",
  "deposition",
  "client_meeting",
  "other",
] as const;

export const MEMORY_CATEGORIES = ["preference", "instruction", "fact", "context"] as const;

/** Which way a finished text departs from the firm's position on a clause, and why. */
export const DEVIATION_DIRECTIONS = ["conceded_beyond_standard", "held_stricter_than_standard"] as const;
export const DEVIATION_BASES = [
  "counterparty_leverage",
  "commercial_priority",
  "client_instruction",
  "time_pressure",
  "mutual_concession",
  "other",
] as const;

export const FEEDBACK_CATEGORIES = ["ui-bug", "wrong-behavior", "not-correct", "incomplete", "other"] as const;
