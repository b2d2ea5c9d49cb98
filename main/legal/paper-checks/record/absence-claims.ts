/** Finds the sentences of a paper that say that a record is missing, and what they call it. */
import { escapeRegExp } from "../../../../shared/text/escape-regexp";
import { ACRONYM_STOP, DISTINCTIVE, GENERIC, HEADED_AS, PROPER_STOP } from "./absence-words";

export type AbsenceTerms = {
  /** Names of people and places, in lower case. */
  proper: string[];
  /** Kinds of record; acronyms as written. */
  distinctive: string[];
  generic: string[];
  /** For each date the forms in which it may be written. */
  dates: string[][];
};
export type AbsenceClaim = { /** Counted from 1. */ unit: number; sentence: string; terms: AbsenceTerms };

const MAX_CLAIMS = 12;
const MIN_SENTENCE_CHARS = 12;
const MAX_SENTENCE_CHARS = 600;

export function absenceClaims(units: readonly string[]): AbsenceClaim[] {
  const claims = new Map<string, AbsenceClaim>();
  for (const [place, unit] of units.entries()) {
    if (!DENIAL.test(unit)) continue;
    for (const sentence of sentencesOf(unit)) {
      if (sentence.length < MIN_SENTENCE_CHARS || sentence.length > MAX_SENTENCE_CHARS) continue;
      const key = sentence.toLowerCase();
      const text = spellOut(sentence);
      if (claims.has(key) || /\?\s*["”']?$/.test(sentence) || !soundsLikeAbsence(text)) continue;
      const terms = absenceTerms(text);
      if (terms.proper.length + terms.distinctive.length + terms.dates.length === 0) continue;
      claims.set(key, { unit: place + 1, sentence, terms });
      if (claims.size === MAX_CLAIMS) return [...claims.values()];
    }
  }
  return [...claims.values()];
}

/** Every sentence that says that something is missing holds one of these. */
const DENIAL = /\bno\b|not\b|n['’]t\b|\bnever\b|\bmissing\b|\babsent\b|\bunavailable\b|\bunable\b/i;

const ABBREVIATED =
  /(?:^|[^A-Za-z0-9])(?:Dr|Mr|Mrs|Ms|Jr|Sr|Prof|Hon|Inc|Co|Corp|Ltd|St|Nos?|vs?|Exh?|Dep|Tr|Univ|Ctr|Med|Hosp|Dept|Fla|Cal|Tex|Ga|Ala|Mo|Kan|Ill|[A-Z])\.$/;
const LONGEST_ABBREVIATION = 6;

/** Each with one blank for any white space. */
function sentencesOf(unit: string): string[] {
  const sentences: string[][] = [];
  let isOpen = false;
  for (const piece of unit.split(/(?<=[.!?]["”']?)\s+(?=[A-Z“"([])/)) {
    if (isOpen) sentences.at(-1)?.push(piece);
    else sentences.push([piece]);
    isOpen = ABBREVIATED.test(piece.slice(-LONGEST_ABBREVIATION));
  }
  return sentences.map((pieces) => pieces.join(" ").replace(/\s+/g, " ").trim());
}

/** "The file doesn't hold it" and "there's none" as the phrasings below have them. */
function spellOut(sentence: string): string {
  return sentence.replace(/(?<=[a-z])n['’]t\b/gi, " not").replace(/\b(there)['’]s\b/gi, "$1 is");
}

const PLACE = String.raw`\b(?:the|this|our|your|its|their|any) (?:(?:client|case|discovery|medical) )?(?:files?|records?|matter|materials|productions?|documents|discovery|disclosures)\b`;
const IN = String.raw`\b(?:in|included in|part of|among|found in|contained in|present in|located in)`;
const HANDED_OVER = "(?:produced|provided|received|located|found|disclosed|turned over|furnished)";
const HANDED_OVER_OR_KNOWN = "(?:produced|provided|received|located|found|disclosed|turned over|furnished|identified)";
const IS = "(?:is|are|was|were)";
const DOES_NOT = "(?:does|do|did) not";

const ABSENCE_RE = new RegExp(
  [
    String.raw`\b${IS} not ${IN} ${PLACE}`,
    String.raw`\b(?:has|have|had) not (?:(?:yet|then) )?(?:been )?${HANDED_OVER}\b`,
    String.raw`\b(?:was|were) not ${HANDED_OVER}\b`,
    String.raw`\bno [^?!]{1,120}? (?:is|are|was|were|appears?|exists?) (?:in|within|among) ${PLACE}`,
    String.raw`\b(?:we|I) (?:do|did) not have\b`,
    String.raw`\b(?:missing|absent) from ${PLACE}`,
    String.raw`\b(?:could|can?) ?not (?:be )?(?:locate|located|find|found)\b`,
    String.raw`\bnot (?:in|within) ${PLACE}`,
    String.raw`\b${DOES_NOT} appear (?:anywhere )?(?:in|within|among) ${PLACE}`,
    String.raw`\b(?:(?:we|I) (?:have|had|found)|has|have|had|there ${IS}) no records? of\b`,
  ].join("|"),
  "i",
);

/** These say that something is missing; what it is has to be a record. */
const ABSENCE_GUARDED = [
  String.raw`\bthere ${IS} (?:no|not any) (?<subject>[^?!]{1,120}?) (?:in|within|among|from) ${PLACE}`,
  String.raw`\bno (?<subject>[^?!]{1,120}?) (?:has|have|had) (?:(?:ever|yet) )?been ${HANDED_OVER_OR_KNOWN}\b`,
  String.raw`\bno (?<subject>[^?!]{1,120}?) (?:was|were) (?:ever )?${HANDED_OVER_OR_KNOWN}\b`,
  `${PLACE} (?:${DOES_NOT} (?:contain|include|reflect|show|have)|(?:contains|contained|includes|included|has|had|reflects|shows) no) (?<subject>[^?!]{1,120})`,
  String.raw`\b(?:we|I) (?:have|had|found|located|received) no (?<subject>[^?!]{1,120})`,
  String.raw`^(?<clause>[^?!]{1,160}?) ${IS} (?:still )?(?:missing|absent|unavailable|not available)\b`,
  String.raw`\bnever (?:been )?${HANDED_OVER}\b`,
  String.raw`\bunable to (?:locate|find|obtain)\b`,
].map((source) => new RegExp(source, "gi"));

/** Not "no time records" or "no explanation of benefits", which somebody may well have filed. */
const STANDS_ALONE = String.raw`(?= (?!of benefits)(?:to|that|of|about|as|on|for|in|with|at|by|if|why|how|whether|when|against|under|from|and|or|but)\b|[^\w\s-]|$)`;
/** What nobody files: "we have no objection to the lease" calls no lease missing, nor does "we do not have to sign it". */
const NO_RECORD = new RegExp(
  [
    String.raw`\b(?:no|not (?:\w+ ){0,2}(?:an?|any|the)) (?:(?:further|other|such|particular|specific|good|independent) )?(?:objections?|doubts?|comments?|questions?|reasons?|opinion|view|dispute|choice|right|obligation|duty|intention|concerns?|basis|opportunity|explanation|chance|time|knowledge|recollection|memory|interest|evidence(?= that))\b${STANDS_ALONE}`,
    String.raw`\bnot (?:been )?(?:provided|given) (?:with )?(?:\w+ ){0,2}notice\b${STANDS_ALONE}|\bnot have to\b|\bnot found (?:to have|that|liable|guilty)\b`,
  ].join("|"),
  "gi",
);

function soundsLikeAbsence(sentence: string): boolean {
  const text = sentence.replace(NO_RECORD, " ");
  if (ABSENCE_RE.test(text)) return true;
  return ABSENCE_GUARDED.some((phrasing) =>
    Array.from(text.matchAll(phrasing)).some(({ groups }) => {
      // "Although the X-ray was taken, the technician was unavailable" speaks of the technician.
      const subject = groups?.clause?.split(/[,;:] /).at(-1) ?? groups?.subject ?? text;
      // "The record does not show that she signed the lease" misses a fact, not a document.
      return !/^(?:that|whether|how|when|why|who|what)\b/i.test(subject) && namesRecord(subject);
    }),
  );
}

const PLACES_RE = new RegExp(
  [
    String.raw`(?:${IN}|\b(?:within|from)) ${PLACE}`,
    String.raw`${PLACE}(?= (?:${DOES_NOT}|contain(?:s|ed)|include[sd]|has no|had no|reflects|shows)\b)`,
    String.raw`\bno records? of\b`,
  ].join("|"),
  "gi",
);

/** Without the words for the place that was searched: "the file" names no record that could be missing. */
const withoutPlaces = (text: string) => text.replace(PLACES_RE, " ");

/** A term as a whole word. */
function wordPattern(term: string): RegExp {
  const escaped = escapeRegExp(term);
  return new RegExp(`(?<![A-Za-z0-9])(?:${escaped})(?![A-Za-z0-9])`, "i");
}

const DISTINCTIVE_WORDS = DISTINCTIVE.map((term) => ({ term, pattern: wordPattern(term) }));
const GENERIC_WORDS = GENERIC.map((term) => ({ term, pattern: wordPattern(term) }));

function namesRecord(subject: string): boolean {
  const text = withoutPlaces(subject);
  const isIn = ({ pattern }: { pattern: RegExp }) => pattern.test(text);
  return DISTINCTIVE_WORDS.some(isIn) || GENERIC_WORDS.some(isIn) || acronymsIn(text).length > 0;
}

function acronymsIn(text: string): string[] {
  const words = text.match(/(?<![A-Za-z0-9])[A-Z]{2,6}(?![A-Za-z0-9])/g) ?? [];
  return words.filter((word) => !ACRONYM_STOP.has(word));
}

export function absenceTerms(sentence: string): AbsenceTerms {
  const text = withoutPlaces(sentence);
  const termsIn = (words: typeof GENERIC_WORDS) =>
    words.filter(({ pattern }) => pattern.test(text)).map(({ term }) => term);
  const kinds = termsIn(DISTINCTIVE_WORDS).map((term) => HEADED_AS[term] ?? term);
  const acronyms = acronymsIn(text).filter((word) => !kinds.includes(word.toLowerCase()));
  return {
    proper: namesIn(text),
    distinctive: [...new Set([...kinds, ...acronyms])],
    generic: termsIn(GENERIC_WORDS),
    dates: datesIn(text),
  };
}

function namesIn(text: string): string[] {
  const names = Array.from(text.matchAll(/(?<![A-Za-z])[A-Z][a-z]{3,}(?![A-Za-z])/g)).filter(({ 0: word, index }) => {
    const isFirst = text.slice(0, index).trim() === "";
    const isWithSurname = /^\s+[A-Z][a-z]/.test(text.slice(index + word.length));
    return !PROPER_STOP.has(word) && (!isFirst || isWithSurname);
  });
  return [...new Set(names.map(([word]) => word.toLowerCase()))];
}

const MONTHS = "january february march april may june july august september october november december".split(" ");
const WRITTEN_DATE = new RegExp(String.raw`\b(${MONTHS.join("|")})\s+(\d{1,2})\b(?:,?\s+(\d{4})\b)?`, "gi");
const NUMERIC_DATE = /\b(\d{1,2})[/-](\d{1,2})[/-](\d{4}|\d{2})\b/g;

function datesIn(text: string): string[][] {
  const written = Array.from(text.matchAll(WRITTEN_DATE), ([, month = "", day, year]) =>
    dateVariants(MONTHS.indexOf(month.toLowerCase()) + 1, Number(day), year ? Number(year) : undefined),
  );
  const numeric = Array.from(text.matchAll(NUMERIC_DATE), ([, month, day, year = ""]) => ({
    month: Number(month),
    day: Number(day),
    year: Number(year.length === 2 ? `20${year}` : year),
  })).filter(({ month, day }) => month >= 1 && month <= 12 && day >= 1 && day <= 31);
  return [...written, ...numeric.map(({ month, day, year }) => dateVariants(month, day, year))];
}

/** The days that a text names with their year, in lower case and in each form in which a document may bear it. */
export function daysIn(text: string): string[] {
  return datesIn(text).flatMap((forms) => {
    const withYear = forms.filter((form) => /\d{4}/.test(form));
    const year = /^\d{4}/.exec(withYear.at(-1) ?? "")?.[0];
    return year ? [...withYear, `${forms[0]}, ${year}`] : [];
  });
}

function dateVariants(month: number, day: number, year?: number): string[] {
  const name = MONTHS[month - 1] ?? "";
  const [mm, dd] = [month, day].map((number) => String(number).padStart(2, "0"));
  const abbreviated = name.slice(0, 3);
  const always = [
    `${name} ${day}`,
    `${abbreviated} ${day}`,
    `${abbreviated}. ${day}`,
    `${month}/${day}`,
    `${mm}/${dd}`,
    `${month}-${day}`,
  ];
  if (year === undefined) return always;
  const yy = String(year).slice(-2);
  return [...always, `${month}/${day}/${year}`, `${month}/${day}/${yy}`, `${mm}/${dd}/${year}`, `${year}-${mm}-${dd}`];
}
