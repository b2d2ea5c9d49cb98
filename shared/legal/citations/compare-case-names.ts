/** Case names are written in many ways; here they are compared word by word. */

const CAPTION_STOP = words("v vs in re ex parte the of and a an inc corp co llc ltd et al");
/** Kinds of parties and proceedings, which many cases share. */
const GENERIC_PARTY = words(
  "state states united america people commonwealth government territory estate marriage matter guardianship adoption " +
    "interest dependency commitment custody petition application welfare child children minor",
);
const ENTITY_NOISE = words(
  "company corporation incorporated limited lp pa llp na florida fla county cnty city department dept board bd assn " +
    "association trust rel individually appellant appellee petitioner respondent plaintiff defendant",
);
const CAPTION_SPLIT = /\svs?\.?\s/i;

type CitedWord = { word: string; isAbbreviation: boolean };

/** The words of a caption as an index writes it, in full. */
function captionWords(text: string): string[] {
  return (
    text
      .normalize("NFD")
      .replace(/\p{M}/gu, "")
      .toLowerCase()
      // "AT&T"
      .replace(/(?<=[a-z])&(?=[a-z])/g, "")
      .replace(/[^a-z\d\s]+/g, " ")
      .split(/\s+/)
      .filter(isCaptionWord)
  );
}

/** The words of a caption as a paper cites it, with its abbreviations. */
function citedCaptionWords(text: string): CitedWord[] {
  return text
    .split(/\s+/)
    .map((token) => token.replace(/^[^\p{L}\d]+/u, "").replace(/[,;:)]+$/, ""))
    .flatMap((token): CitedWord[] => {
      if (!/\.$|['’][A-Za-z]{1,2}$/.test(token)) {
        return captionWords(token).map((word) => ({ word, isAbbreviation: false }));
      }
      const word = token.toLowerCase().replace(/[^a-z\d]/g, "");
      return isCaptionWord(word) ? [{ word, isAbbreviation: true }] : [];
    });
}

function isCaptionWord(word: string): boolean {
  return word.length > 1 && !CAPTION_STOP.has(word);
}

/** "cnty" stands for "county", "assn" for "association". */
function abbreviates(short: string, word: string): boolean {
  if (short[0] !== word[0]) return false;
  let at = 0;
  for (const letter of word) if (letter === short[at]) at++;
  return at === short.length;
}

/** Whether a cited caption can be the case that an index calls `candidate`. */
export function captionMatches(cited: string, candidate: string): boolean {
  const [left = "", right] = cited.split(CAPTION_SPLIT);
  const [otherLeft = "", otherRight] = candidate.split(CAPTION_SPLIT);
  if (right === undefined || otherRight === undefined) return holds(candidate, citedCaptionWords(cited));
  const [leftWords, rightWords] = [citedCaptionWords(left), citedCaptionWords(right)];
  return (
    (holds(otherLeft, leftWords) && holds(otherRight, rightWords)) ||
    (holds(otherLeft, rightWords) && holds(otherRight, leftWords))
  );
}

function holds(text: string, cited: CitedWord[]): boolean {
  const known = captionWords(text);
  return (
    cited.length > 0 &&
    cited.every(
      ({ word, isAbbreviation }) =>
        known.includes(word) || (isAbbreviation && known.some((other) => abbreviates(word, other))),
    )
  );
}

/** Whether many cases have such a caption: "State v. Smith", "In re Estate of Smith". */
export function captionIsGeneric(cited: string): boolean {
  const distinctive = (text: string) =>
    new Set(citedCaptionWords(text).flatMap(({ word }) => (GENERIC_PARTY.has(word) ? [] : [word]))).size;
  const [left = "", right] = cited.split(CAPTION_SPLIT);
  return right === undefined ? distinctive(cited) < 2 : distinctive(left) === 0 || distinctive(right) === 0;
}

/**
 * Whether the name that a source gives a citation is the one that the paper gives it: it is when every word of every
 * party stands for one in the source's name, and it isn't when hardly any does. Nothing when that can't be told.
 */
export function servedNameConsistent(drafted: string, served: string): boolean | undefined {
  if (lettersOf(drafted) === lettersOf(served)) return true;
  const servedWords = captionWords(served);
  const servedInitials = partiesOf(served).map(initialsOf);
  const parties = partiesOf(drafted);
  const sides = parties
    .map((side) => ({ side, initials: initialsOf(side), words: tellingWords(side) }))
    .filter(({ words }) => words.length > 0);
  if (servedWords.length === 0 || sides.length === 0) return undefined;
  if (NATION.test(drafted) && !GOVERNMENT.test(served)) return false;
  if (namesOtherRegion(drafted, served)) return false;
  let isWhole = areBothSides(parties, partiesOf(served));
  for (const { side, initials, words } of sides) {
    if (servedWords.some((word) => areInitials(word, initials))) continue;
    const isServed = (word: string) =>
      servedInitials.some((other) => areInitials(word, other)) ||
      servedWords.some((other) => isSameOrShort(word, other));
    if (!words.some(isServed)) return false;
    const foreign = words.filter((word) => !isServed(word) && !hasInitial(served, word));
    const isOfItsOwn = hasWordsOfItsOwn(words, servedWords, sides);
    // "National Wildlife Federation" is not "Defenders of Wildlife": each has a word that the other lacks.
    if (foreign.length >= 2 && foreign.length * 2 > words.length && isOfItsOwn) return false;
    // "Board of Education of Topeka" only says more of the "Board of Education", "Roe ex rel. Doe" of "Roe", and
    // "Oliver Brown" of "Brown".
    const [, ...tail] = side.split(/ of |, | ex rel\.? /);
    const more = isOfItsOwn ? [] : tellingWords(PERSON.test(side.trim()) ? side : tail.join(" "));
    if (foreign.length * 4 > words.length && !foreign.every((word) => more.includes(word))) isWhole = false;
  }
  return isWhole || undefined;
}

/** A given name and a surname, and nothing that a company has. */
const PERSON = /^\p{Lu}\p{Ll}+(?: \p{Lu}\.)? \p{Lu}[\p{L}'’-]+(?<! (?:Co|Corp|Inc|Ltd))(?:,? (?:Jr|Sr|I{2,3})\.?)?$/u;

/** Who prosecutes is called otherwise in each state, and the source may name the state. */
const PROSECUTORS: Record<string, RegExp> = {
  people: /\bpeople\b|california|colorado|illinois|michigan|new york|\b(?:cal|colo|ill|mich|n\. ?y)\./i,
  commonwealth: /\bcommonwealth\b|kentucky|massachusetts|pennsylvania|virginia|\b(?:ky|mass|pa|va)\./i,
};

/** Whether each party stands for another one of the source's; who appeals changes their order. */
function areBothSides(drafted: readonly string[], served: readonly string[]): boolean {
  const standsFor = (party: string, other = "") => {
    const words = tellingWords(party);
    if (words.length === 0) return PROSECUTORS[captionWords(party).join(" ")]?.test(other) ?? true;
    const known = captionWords(other);
    return (
      words.some((word) => known.some((each) => isSameOrShort(word, each)) || areInitials(word, initialsOf(other))) ||
      known.some((word) => areInitials(word, initialsOf(party)))
    );
  };
  if (drafted.length !== served.length) return drafted.every((party) => standsFor(party, served.join(" ")));
  return [served, served.toReversed()].some((order) => drafted.every((party, at) => standsFor(party, order[at])));
}

/** "Southern R. Co." is the "Southern Railway Co." */
function hasInitial(name: string, word: string): boolean {
  return new RegExp(`(?<![a-z])${word[0]}\\.`, "i").test(name);
}

const NATION =
  /^\s*(?:United States|U\. ?S\.)(?: of America)?\s+vs?\.?\s|\svs?\.?\s+(?:United States|U\. ?S\.)(?: of America)?\s*$/i;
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
  words: readonly string[],
  servedWords: readonly string[],
  sides: readonly { words: readonly string[] }[],
): boolean {
  const drafted = [...words, ...sides.flatMap((side) => side.words)];
  return tellingWords(servedWords.join(" ")).some((word) => !drafted.some((other) => isSameOrShort(word, other)));
}

/** "nrdc" stands for "Natural Resources Defense Council, Inc.", "hud" for "Department of Housing and Urban Development". */
function areInitials(word: string, initials: string): boolean {
  return word.length > 2 && initials.includes(word);
}

function lettersOf(name: string): string {
  return name.toLowerCase().replace(/[^a-z]+/g, "");
}

function partiesOf(caption: string): string[] {
  const [left = "", right] = caption.split(CAPTION_SPLIT);
  return right === undefined ? [caption] : [left, right];
}

function tellingWords(side: string): string[] {
  return citedCaptionWords(side)
    .map(({ word }) => word)
    .filter((word) => word.length > 2 && !/^\d+$/.test(word) && !GENERIC_PARTY.has(word) && !ENTITY_NOISE.has(word));
}

/** "dl dol" for "Department of Labor": agencies count their small words or leave them out. */
function initialsOf(party: string): string {
  return [/\b[A-Z]/g, /\b[A-Za-z]/g].map((letter) => (party.match(letter) ?? []).join("").toLowerCase()).join(" ");
}

/** "Cole" has the letters of "Corley", and is no short form of it: those are cut off, or leave out vowels. */
function isSameOrShort(one: string, other: string): boolean {
  const [short, word] = one.length <= other.length ? [one, other] : [other, one];
  if (!abbreviates(short, word)) return false;
  return word.startsWith(short.replace(/s$/, "")) || !/[aeiou].*[aeiou]/.test(short.slice(1));
}

function words(list: string): ReadonlySet<string> {
  return new Set(list.split(" "));
}
