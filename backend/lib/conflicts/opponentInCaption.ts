/** Whom a matter's own name puts on the other side: "Birch Supply" in "Smith v. Birch Supply (appeal)". */
import { createConflictMatcher, isHardlyAnother } from "./matchNames";

const VERSUS = /\s+(?:vs?\.?|V\.|V[sS]\.?|-v\.?-|versus|Versus|VERSUS)\s+/;
const REMARK = /\s*(?:[(:;]|\s[-–—]\s|,?\s+et\.?\s+al\b|,?\s+(?:case\s+)?no\.?\s*\d).*$/i;

export function opponentInCaption(
  matterName: string,
  client: { name: string; aliases?: readonly string[]; legalName?: string },
): string | undefined {
  const sides = matterName.split(VERSUS).map((side) => side.replace(REMARK, "").trim());
  if (sides.length !== 2) return undefined;
  const found = sides.map((side) => (side ? createConflictMatcher(side)(client) : { score: 1 }));
  // Where neither is the client, the firm may be on either side. Of two namesakes the client is the closer one.
  const [first = 0, second = 0] = found.map((hit) => hit?.score ?? 0);
  const other = first < second ? 0 : 1;
  const hit = found[other];
  return first === second || (hit && isHardlyAnother(hit)) ? undefined : sides[other];
}
