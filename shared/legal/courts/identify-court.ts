/** Decides which court a matter or paper is in, from the stored court, the caption and the state. */
import type { CourtFacts, CourtIndexEntry } from "./court";
import { byId, COURT_INDEX, isStateCode } from "./court-index";
import { COURTS_OF_THEIR_OWN, GENERIC, splitOrdinals, tokens } from "./court-words";
import { STATE_NAMES } from "./state-names";

/** The one court that the facts tell, or nothing when they leave several. */
export function courtIdFor(facts: CourtFacts, index: readonly CourtIndexEntry[] = COURT_INDEX): string | undefined {
  const stored = facts.court?.trim() ?? "";
  const known = storedCourtId(stored, index);
  if (known) return known;

  const isFederal = facts.courtSystem === "federal";
  const governing = facts.jurisdiction?.trim().toLowerCase() ?? "";
  for (const name of [facts.captionCourt ?? "", stored]) {
    if (name.trim() === "") continue;
    // "District of Maine" names a state, and of a federal case its federal district.
    const federalDistrict = isFederal && spaced(name).includes(" district of ") && nameMatch(name, "us", index);
    if (federalDistrict) return federalDistrict;
    const jurisdiction =
      jurisdictionInName(name) ?? (isFederal ? "us" : isStateCode(governing) ? governing : undefined);
    const id = jurisdiction && nameMatch(name, jurisdiction, index);
    if (id) return id;
  }
  return undefined;
}

/** Ids as matters hold them: those of the index, and those that the forum pickers store. */
function storedCourtId(stored: string, index: readonly CourtIndexEntry[]): string | undefined {
  if (byId(index).has(stored)) return stored;
  const district = `us-district-${stored}`;
  if (/^[a-z]{2,4}$/.test(stored) && byId(index).has(district)) return district;
  if (/^fl-(?:cir|cty)-/.test(stored)) return "fl-trial";
  if (stored.startsWith("fl-dca-")) return "fl-dca";
  return stored === "fl-sc" ? "fl-supreme" : undefined;
}

const FEDERAL_RE =
  / united states | u s (?:district|bankruptcy|court) | (?:north|south|east|west)ern district of | (?:middle|central) district of /;

const STATES_LONGEST_FIRST = Object.entries(STATE_NAMES).sort(([, a], [, b]) => b.length - a.length);

/** Tells a court of another state, and a state's court from a federal one. */
export function isOfOtherJurisdiction(captionCourt: string, jurisdiction: string): boolean {
  const { own } = jurisdictionsInName(captionCourt);
  return own.length > 0 && !own.includes(jurisdiction);
}

function jurisdictionInName(name: string): string | undefined {
  const { own, named } = jurisdictionsInName(name);
  return own[0] ?? named[0];
}

/** "us", or the codes of the states that are named, and of those that are named not only as a county. */
function jurisdictionsInName(name: string): { own: string[]; named: string[] } {
  const text = spaced(name).replaceAll(" us ", " u s ");
  if (FEDERAL_RE.test(text)) return { own: ["us"], named: ["us"] };
  const named = STATES_LONGEST_FIRST.filter(([, state]) => text.includes(` ${state} `));
  // Counties are called after states: Delaware County lies in Ohio.
  const own = named.filter(([, state]) =>
    text
      .replaceAll(` county of ${state} `, " ")
      .replaceAll(new RegExp(` ${state} (?=count(?:y|ies) )`, "g"), " ")
      .includes(` ${state} `),
  );
  return { own: own.map(([code]) => code), named: named.map(([code]) => code) };
}

/** Finds the row of one jurisdiction that a name fits best; two that fit equally well tell nothing. */
function nameMatch(name: string, jurisdiction: string, index: readonly CourtIndexEntry[]): string | undefined {
  const rows = index.filter((row) => row.jurisdiction === jurisdiction);
  const plainName = spaced(name);
  // The rules of the district court don't hold in its bankruptcy court.
  if (jurisdiction === "us" && COURTS_OF_THEIR_OWN.some((court) => plainName.includes(` ${court} `))) return undefined;
  const wanted = distinctiveParts(name, jurisdiction);
  if (wanted.words.size === 0) {
    const fits =
      wanted.ordinals.size > 0
        ? (court: string) => shareOne(splitOrdinals(tokens(court)).ordinals, wanted.ordinals)
        : (court: string) => spaced(court) === plainName;
    return onlyId(rows.filter(({ court }) => fits(court)));
  }

  let best: { id: string | undefined; score: number; extra: number } | undefined;
  for (const row of rows) {
    const fit = scoreRow(distinctiveParts(row.court, jurisdiction), wanted);
    if (!fit) continue;
    const lead = best ? fit.score - best.score || best.extra - fit.extra : 1;
    if (lead > 0) best = { id: row.id, ...fit };
    else if (lead === 0 && best) best.id = undefined;
  }
  // Most courts name a county, so that the word tells only a county's own court.
  if (!best && plainName.includes(" county court "))
    return onlyId(rows.filter(({ court }) => spaced(court).includes(" county ")));
  return best?.id;
}

function onlyId(rows: readonly CourtIndexEntry[]): string | undefined {
  return rows.length === 1 ? rows[0]?.id : undefined;
}

type NameParts = { words: ReadonlySet<string>; ordinals: ReadonlySet<number> };

function scoreRow(row: NameParts, wanted: NameParts): { score: number; extra: number } | undefined {
  const isShared = shareOne(row.ordinals, wanted.ordinals);
  if (!isShared && row.ordinals.size > 0 && wanted.ordinals.size > 0) return undefined;
  let score = isShared ? 2 : 0;
  let extra = isShared ? 0 : row.ordinals.size;
  for (const word of row.words) {
    if (wanted.words.has(word)) score++;
    // A rule's number or a lone letter in a row's name has to be in the name too.
    else if (word.length === 1 || /\d/.test(word)) return undefined;
    else extra++;
  }
  return score > 0 ? { score, extra } : undefined;
}

function distinctiveParts(name: string, jurisdiction: string): NameParts {
  const { words, ordinals } = splitOrdinals(tokens(name));
  const own = isStateCode(jurisdiction) ? STATE_NAMES[jurisdiction].split(" ") : [];
  return { words: new Set(words.filter((word) => !GENERIC.has(word) && !own.includes(word))), ordinals };
}

function shareOne(left: ReadonlySet<number>, right: ReadonlySet<number>): boolean {
  return [...left].some((number) => right.has(number));
}

function spaced(name: string): string {
  return ` ${tokens(name).join(" ")} `;
}
