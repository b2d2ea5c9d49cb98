/** How sure it is that two names mean the same, or, at the least, that they are kin: a company and its namesake. */
export const SCORE = {
  same: 1,
  spelling: 0.95,
  part: 0.85,
  relative: 0.8,
  maybe: 0.75,
  ending: 0.7,
  family: 0.65,
} as const;
