/** Whom a matter's own name puts on the other side: "Birch Supply" in "Smith v. Birch Supply (appeal)". */
import { createConflictMatcher, isHardlyAnother } from "./matchNames";
import { SCORE } from "./scores";

const VERSUS = /\s+(?:vs?\.?|V\.|V[sS]\.?|-v\.?-|versus|Versus|VERSUS)\s+/;
const REMARK = /\s*(?:[(:;]|\s[-–—]\s|,?\s+et\.?\s+al\b|,?\s+(?:case\s+)?no\.?\s*\d).*$/i;

export function opponentInCaption(
  matterName: string,
  client: { name: string; aliases?: readonly string[]; legalName?: string },
): string | undefined {
  const sides = matterName.split(VERSUS).map((side) => side.replace(REMARK, "").trim());
  if (sides.length !== 2) return undefined;
  const found = sides.map((side) =>
    side ? (createConflictMatcher(side)(client) ?? shortNameOf(client, side)) : { score: 1 },
  );
  // Where neither is the client, the firm may be on either side. Of two namesakes the client is the closer one.
  const [first = 0, second = 0] = found.map((hit) => hit?.score ?? 0);
  const other = first < second ? 0 : 1;
  const hit = found[other];
  return first === second || (hit && isHardlyAnother(hit)) ? undefined : sides[other];
}

/** "Harlow v. Zorin" is Harlow Freight Lines' case: beside another name, one word of the client's own says enough. */
function shortNameOf({ name }: { name: string }, side: string): { score: number } | undefined {
  const words = name.toLowerCase().split(/[^\p{L}\p{N}]+/u);
  return words[0] === side.toLowerCase() ? { score: SCORE.ending } : undefined;
}
