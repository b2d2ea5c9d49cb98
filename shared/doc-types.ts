/** The kinds of paper that a skill may declare for what it makes, and that a generated document may carry. */
export const SKILL_DOC_TYPE_VALUES = [
  ...(["memo", "letter", "motion", "filing", "chronology", "index", "packet", "exhibit", "table"] as const),
  ...(["analysis", "summary"] as const),
];
export type SkillDocType = (typeof SKILL_DOC_TYPE_VALUES)[number];
