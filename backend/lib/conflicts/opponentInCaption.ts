/** Whom a matter's own name puts on the other side: "Birch Supply" in "Smith v. Birch Supply (appeal)". */
import { createConflictMatcher } from "./matchNames";

const VERSUS = /\s+(?:vs?\.?|VS?\.|versus)\s+/;
const REMARK = /\s*(?:[(:;]|\s[-–—]\s|,?\s+et\.?\s+al\b).*$/i;

export function opponentInCaption(
  matterName: string,
  client: { name: string; aliases?: readonly string[]; legalName?: string },
): string | undefined {
  const sides = matterName.split(VERSUS).map((side) => side.replace(REMARK, "").trim());
  if (sides.length !== 2) return undefined;
  const others = sides.filter((side) => side !== "" && !createConflictMatcher(side)(client));
  // Where neither is the client, the firm may be on either side.
  return others.length === 1 ? others[0] : undefined;
}
