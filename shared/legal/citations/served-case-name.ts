/** Whether the name that a source gives a citation is the one that the paper gives it. */
import { STATE_NAMES } from "../courts/state-names";
import { STATE_OF_COURT } from "../tables/courts-of-states";
import { CAPTION_SPLIT, type CaptionWord, citedCaptionWords, GENERIC_PARTY, isShortFor, words } from "./caption-words";

const ENTITY_NOISE = words(
  "company corporation incorporated limited lp pa llp na county cnty cty city town village borough township department dept board bd assn " +
    "association trust rel individually appellant appellee petitioner respondent plaintiff defendant",
);

/**
 * It is when every word of every party stands for one in the source's name, and it isn't when hardly any does. Nothing
 * when that can't be told.
 */
export function servedNameConsistent(draftedName: string, servedName: string): boolean | undefined {
  if (lettersOf(draftedName) === lettersOf(servedName)) return true;
  // The Board of Immigration Appeals is served as "M-E-V-G-".
  if (lettersOf(draftedName.replace(PROCEEDING, "")) === lettersOf(servedName)) return true;
  const [drafted, served] = [draftedName.replace(AND_OTHERS, ""), servedName].map((name) =>
    withStates(name.replace(UNION_OF, "")),
  ) as [string, string];
  const servedWords = citedCaptionWords(served);
  const servedInitials = partiesOf(served).map(initialsOf);
  const parties = partiesOf(drafted);
  // Who holds an office is named in one print, and the office in another.
  const isOffice = parties.some((party) => OFFICE.test(party));
  const sides = parties
    .map((side) => ({ side, initials: initialsOf(side), words: tellingWords(side) }))
    .filter(({ words }) => words.length > 0);
  if (servedWords.length === 0 || sides.length === 0) return undefined;
  if (NATION.test(drafted) && !GOVERNMENT.test(served)) return false;
  if (namesOtherRegion(drafted, served)) return false;
  // "In re Miranda" is not how "Miranda v. Arizona" was decided.
  const isOtherForm = PROCEEDING.test(drafted) && partiesOf(served).length > 1;
  let isWhole = !isOtherForm && areBothSides(parties, partiesOf(served));
  for (const { side, initials, words } of sides) {
    if (servedWords.some(({ word }) => areInitials(word, initials))) continue;
    const isServed = (each: CaptionWord) =>
      servedInitials.some((other) => areInitials(each.word, other)) ||
      servedWords.some((other) => isSameWord(each, other));
    if (!words.some(isServed)) return isOffice ? undefined : false;
    const foreign = words.filter((each) => !isServed(each) && !hasInitial(served, each.word));
    const isOfItsOwn = hasWordsOfItsOwn(words, served, sides);
    // "National Wildlife Federation" is not "Defenders of Wildlife": each has a word that the other lacks.
    if (foreign.length >= 2 && foreign.length * 2 > words.length && isOfItsOwn) return false;
    // "Board of Education of Topeka" only says more of the "Board of Education", "Roe ex rel. Doe" of "Roe", and
    // "Oliver Brown" of "Brown".
    const [, ...tail] = side.split(/ of |, | ex rel\.? /);
    const more = isOfItsOwn ? [] : tellingWords(PERSON.exec(side.trim())?.[1] ?? tail.join(" "));
    const isMore = ({ word }: CaptionWord) => more.some((other) => other.word === word);
    if (foreign.length * 4 >= words.length && foreign.length > 0 && !foreign.every(isMore)) isWhole = false;
  }
  return isWhole || undefined;
}

/** "International Brotherhood of Teamsters" is "Teamsters" as well. */
const UNION_OF = /\bInt(?:['’]l|ernational) (?:Bhd\.|Brotherhood|Union|Ass['’]n|Association),? (?:of )?(?=\p{Lu})/gu;

/** "Oliver Brown, et al." */
const AND_OTHERS = /,? et al\b\.?,?/gi;

const PROCEEDING = /^\s*(?:in re|ex parte|(?:in the )?matter of|(?:estate|marriage|guardianship|adoption) of)\b/i;

/** Given names and a surname, and nothing that a company has. */
const PERSON = /^(\p{Lu}\p{Ll}+(?: \p{Lu}\.)?) \p{Lu}[\p{L}'’-]+(?<! (?:Co|Corp|Inc|Ltd))(?:,? (?:Jr|Sr|I{2,3})\.?)?$/u;

/** Whether each party stands for the source's at the same place: "Arizona v. Miranda" is not how the case is called. */
function areBothSides(drafted: readonly string[], served: readonly string[]): boolean {
  if (drafted.length !== served.length) return drafted.every((party) => standsFor(party, served.join(" ")));
  return drafted.every((party, at) => standsFor(party, served[at] ?? ""));
}

function standsFor(party: string, other: string): boolean {
  if (isOtherBody(party, other)) return false;
  const own = tellingWords(party);
  if (own.length === 0) return isOfKind(party, other);
  if (IS_STATE.test(party) && !isGovernmentOf(own, other)) return false;
  // "Bd. of Ed."
  const known = tellingWords(other, 2);
  const shared = own.filter((each) => known.some((word) => isSameWord(each, word)));
  // "Cal." is short for "California", and no trace of "United States v. Calandra".
  const isMeant = shared.some(({ word }) => known.some((each) => isSameName(word, each.word)));
  const all = citedCaptionWords(party);
  const isAlone = tellingWords(other.replace(A_STATE, "")).every((word) => all.some((each) => isSameWord(each, word)));
  return (
    isMeant ||
    (shared.length > 0 && (shared.length > 1 || isAlone)) ||
    own.some(({ word }) => areInitials(word, initialsOf(other))) ||
    known.some(({ word }) => areInitials(word, initialsOf(party)))
  );
}

const states = Object.values(STATE_NAMES).join("|");
const ABBREVIATED = STATE_OF_COURT.flatMap(([abbreviation, code]) => {
  const name = STATE_NAMES[code as keyof typeof STATE_NAMES];
  if (!abbreviation.endsWith(".") || !name) return [];
  const written = abbreviation.replace(/\./g, "\\. ?").replace(/ \?$/, "");
  return [{ pattern: new RegExp(`(?<![a-z.])(?<![a-z]\\. )${written}(?![a-z])`, "gi"), name: titled(name) }];
}).sort((a, b) => b.pattern.source.length - a.pattern.source.length);

/** "Kentucky v. Graham" for "Ky. v. Graham", "Los Angeles Times" for "L.A. Times", "Southern Ry." for "S. Ry." */
function withStates(caption: string): string {
  return ABBREVIATED.reduce(
    (text, { pattern, name }) => text.replace(pattern, name),
    caption.replace(/\bL\. ?A\.(?= \p{Lu}\p{Ll})/gu, "Los Angeles").replace(/^\s*S\.(?= R(?:y|\. ?R)\.)/, "Southern"),
  );
}

function titled(name: string): string {
  return name.replace(/\b[a-z]/g, (letter) => letter.toUpperCase());
}

const A_STATE = new RegExp(`(?<![a-z])(?:${states})(?![a-z])`, "gi");
const IS_STATE = new RegExp(
  `^\\s*(?:(?:the )?(?:people|state|commonwealth)(?: of the state)? of )?(?:${states})\\s*$`,
  "i",
);

/** "New York" is the state or its city, and not the New York Times. */
function isGovernmentOf(state: readonly CaptionWord[], other: string): boolean {
  const [named = ""] = other.split(/,| ex rel\.? /);
  return tellingWords(named).every((each) => OFFICE.test(each.word) || state.some((word) => isSameWord(each, word)));
}

/** "Lawrence County" is not Lawrence, "Texas Board of Education" not Texas, and a department of education no board. */
function isOtherBody(party: string, other: string): boolean {
  const [named = ""] = party.split(/,| ex rel\.? /);
  if (isOneOfFirm(party, other)) return true;
  // "National Labor Relations Board" is the NLRB.
  if (areInitials(lettersOf(other), initialsOf(party))) return false;
  if (IS_ONE_NAME.test(other) || IS_STATE.test(other)) return BODY.test(named) || isCityOf(named, other);
  return [BOARD, DEPARTMENT].some((kind, at, kinds) => {
    const rival = kinds[1 - at] ?? kind;
    return kind.test(named) && !kind.test(other) && rival.test(other) && !rival.test(named);
  });
}

const IS_ONE_NAME = /^\s*\p{Lu}[\p{L}'’-]+\s*$/u;
const BOARD = /\b(?:board|bd)\b/i;
const DEPARTMENT = /\bdep(?:artment|t|['’]t)\b/i;
const BODY = new RegExp(
  `${BOARD.source}|${DEPARTMENT.source}|\\b(?:county|cnty|cty|parish|bank|school|university|univ|college|hospital|church|co|corp|inc|llc|ltd)\\b`,
  "i",
);

/** "City of Miranda" is not Miranda. New York alone has its state's name. */
function isCityOf(party: string, other: string): boolean {
  return /\b(?:city|town|village|borough|township)\b/i.test(party) && !/new york/i.test(other);
}

/** Harper alone is not "Harper & Row". */
function isOneOfFirm(party: string, other: string): boolean {
  const [, ...partners] =
    /(\p{Lu}[\p{L}'’]{2,}) & (?!Sons?\b|Bros?\b|Comp)(\p{Lu}[\p{L}'’]{2,})(?!\.)/u.exec(other) ?? [];
  return IS_ONE_NAME.test(party) && partners.some((partner) => lettersOf(partner) === lettersOf(party));
}

const OFFICE =
  /\b(?:secretary|commissioners?|comm'rs?|commr|director|attorney general|warden|superintendent|governor|mayor|aldermen|treasurer|sheriff|collector|administrator)\b/i;

/** Who prosecutes is called otherwise in each state, and the source may name the state. */
const PROSECUTOR = new RegExp(`^\\s*(?:the )?(?:state|people|commonwealth|territory)\\b|${IS_STATE.source}`, "i");
const KINDS: Record<string, RegExp> = {
  state: PROSECUTOR,
  people: /\bpeople\b|california|colorado|illinois|michigan|new york/i,
  commonwealth: /\bcommonwealth\b|kentucky|massachusetts|pennsylvania|virginia/i,
};

/** A party without a name of its own stands only for one of its kind: "State" for a state, "County Board" for such. */
function isOfKind(party: string, other: string): boolean {
  if (IS_NATION.test(party)) return NAMES_NATION.test(other);
  const own = citedCaptionWords(party).filter(({ word }) => word.length > 2);
  // "J. E. B.", and what is left of "Trans World Airlines, Inc." behind a comma.
  if (own.length === 0) return IS_FORM.test(party) || lettersOf(other).startsWith(lettersOf(party));
  const known = citedCaptionWords(other);
  const [government = ""] = other.split(/,| ex rel\.? /);
  const isProsecutor = PROSECUTOR.test(government);
  return own.every(
    (each) => (KINDS[each.word]?.test(other) && isProsecutor) ?? known.some((word) => isSameWord(each, word)),
  );
}

const IS_FORM = /^\s*(?:Inc|Corp|Co|Ltd|LLC)\b\.?\s*$/;

/** "Southern R. Co." is the "Southern Railway Co." */
function hasInitial(name: string, word: string): boolean {
  return new RegExp(`(?<![a-z])${word[0]}\\.`, "i").test(name);
}

const UNITED_STATES = "(?:United States|U\\.? ?S\\b\\.?)(?: of America)?";
const IS_NATION = new RegExp(`^\\s*${UNITED_STATES}\\s*$`, "i");
const NATION = new RegExp(`^\\s*${UNITED_STATES}\\s+vs?\\.?\\s|\\svs?\\.?\\s+${UNITED_STATES}\\s*$`, "i");
const NAMES_NATION = /^\s*(?:the )?(?:united states|u\. ?s\b|usa?\b)(?!.*\b(?:co|corp|inc|ltd)\b)/i;
/** Its offices and officers stand for the nation in older indexes. */
const GOVERNMENT =
  /united states|\bu\. ?s\b|\busa?\b|america|commissioner|comm'r|secretary|attorney general|director|warden|collector|postmaster|administrator|\$|in re\b|ex parte|matter/i;

/** "North Dakota" is not "South Dakota", though most of the name agrees. */
function namesOtherRegion(drafted: string, served: string): boolean {
  const regions = (name: string) =>
    Array.from(
      name.toLowerCase().matchAll(/\b(n|s|e|w)(?:orth|outh|ast|est)?(?:ern)?\.? ([a-z]{4,})/g),
      ([, side, land]) => ({
        side,
        land,
      }),
    );
  const known = regions(served);
  return regions(drafted).some(({ side, land }) => {
    const sides = known.filter((other) => other.land === land).map((other) => other.side);
    return sides.length > 0 && !sides.includes(side);
  });
}

/** Whether the source names somebody whom the draft does not. */
function hasWordsOfItsOwn(
  own: readonly CaptionWord[],
  served: string,
  sides: readonly { words: readonly CaptionWord[] }[],
): boolean {
  const drafted = [...own, ...sides.flatMap((side) => side.words)];
  return tellingWords(served).some((word) => !drafted.some((other) => isSameWord(word, other)));
}

/** "nrdc" stands for "Natural Resources Defense Council, Inc.", "hud" for "Department of Housing and Urban Development". */
function areInitials(word: string, initials: string): boolean {
  return word.length > 2 && initials.includes(word);
}

function lettersOf(name: string): string {
  return name.toLowerCase().replace(/[^a-z]+/g, "");
}

function partiesOf(caption: string): string[] {
  // Emphasis may take in the citation: "*Roe v. Wade, 410 U.S. 113*".
  const [left = "", right] = caption.replace(/, ?\d.*$/, "").split(CAPTION_SPLIT);
  return right === undefined ? [caption] : [left, right];
}

function tellingWords(side: string, leastLetters = 3): CaptionWord[] {
  // "M'Culloch v. Maryland"
  return citedCaptionWords(side.replace(/\bM['’](?=[A-Z])/g, "Mc")).filter(
    ({ word }) =>
      word.length >= leastLetters && !/^\d+$/.test(word) && !GENERIC_PARTY.has(word) && !ENTITY_NOISE.has(word),
  );
}

/** "dl dol" for "Department of Labor": agencies count their small words or leave them out. */
function initialsOf(party: string): string {
  return [/\b[A-Z]/g, /\b[A-Za-z]/g].map((letter) => (party.match(letter) ?? []).join("").toLowerCase()).join(" ");
}

/** The same word, or what is written as its abbreviation. */
function isSameWord(one: CaptionWord, other: CaptionWord): boolean {
  if (isSameName(one.word, other.word)) return true;
  const [short, long] = one.word.length <= other.word.length ? [one, other] : [other, one];
  return (short.isAbbreviation || long.isAbbreviation) && isCutFrom(short.word, long.word);
}

/** The same word, its plural, or a slip of the pen. */
function isSameName(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one];
  return short === long || `${short}s` === long || (short.length >= SHORTEST_SLIP && differByOneLetter(short, long));
}

/** "Cole" has the letters of "Corley", and is no short form of it: those are cut off, or leave out vowels. */
function isCutFrom(short: string, whole: string): boolean {
  // "Lab'ys"
  const word = /ys$/.test(short) ? whole.replace(/ies$/, "ys") : whole;
  // "Servs." for "Service"
  const single = short.replace(/s$/, "");
  if (!isShortFor(short, word) && !word.startsWith(single)) return false;
  return word.startsWith(single) || !/[aeiou].*[aeiou]/.test(short.slice(1));
}

const SHORTEST_SLIP = 7;

/** One letter more, less or other, or two that changed places: "Schecter", "Davidowits". */
function differByOneLetter(short: string, long: string): boolean {
  if (long.length - short.length > 1) return false;
  let start = 0;
  while (start < short.length && short[start] === long[start]) start++;
  const [rest, longRest] = [short.slice(start), long.slice(start)];
  if (rest.slice(1) === longRest.slice(1) || rest === longRest.slice(1)) return start > 0;
  return rest[0] === longRest[1] && rest[1] === longRest[0] && rest.slice(2) === longRest.slice(2);
}
