/**
 * Whether a company may be somebody's own, by their family name: "Castellano & Associates" may be Maria Castellano's.
 * That takes a name which few families have: no Smith is behind every Smith Roofing.
 */
import { isOrdinary } from "./companiesOfOneHouse";
import type { Company, Person } from "./nameParts";
import { COMMON, INSTITUTIONS, WORKS } from "./nameWords";

const SHORTEST = 5;
const OF_TOWNS = new Set("bank church college hospital insurance school university".split(" "));
const OF_FAMILIES = new Set(["family", "estate", "law", "associates"]);

export function isFamilyFirm({ words, hasForm }: Company, [person]: readonly Person[]): boolean {
  const { family = "", given = [] } = person ?? {};
  const [first] = given;
  if (!first || family.length < SHORTEST || isOrdinary(family)) return false;
  // A hospital or bank is called after a town or a benefactor.
  if (words.some((word) => OF_TOWNS.has(word))) return false;
  const [founder = "", ...rest] = words;
  // "R.J. Tolliver Masonry"
  const hasInitials = founder.length < 3 && founder[0] === first[0];
  const [name = "", ...trade] = hasInitials ? rest : words;
  // "The Castellanos"
  const isSeveral = name === `${family}s` && trade.length === 0;
  const isFirm =
    hasForm || trade.some((word) => [COMMON, INSTITUTIONS, WORKS, OF_FAMILIES].some((kinds) => kinds.has(word)));
  return isSeveral || (isFirm && (name === family || name === `${family}s`));
}
