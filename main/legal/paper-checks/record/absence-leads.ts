/** Looks for the pages of the record that may be what a paper calls missing. */
import { lastUpTo } from "../../../../shared/legal/citations/plain-text";
import type { AbsenceClaim, AbsenceTerms } from "./absence-claims";
import { ABOUT_TESTIMONY } from "./absence-words";
import {
  inTitlePosition,
  looksLikeTestimony,
  pagesOf,
  placesOfTerm,
  type RecordPage,
  wordPlaces,
} from "./record-pages";
import type { RecordText } from "./record-texts";

export type AbsenceLead = { path: string; page?: number; strong: boolean };

const LEADS_PER_CLAIM = 4;
const LEADS_PER_FOLDER = 2;

type PageHit = {
  strong: boolean;
  /** Names of the claim, and words of the page that are one of them spelled differently. */
  exact: string[];
  fuzzy: string[];
  distinctive: string[];
  date: boolean;
  genericNear: boolean;
};
type Candidate = { path: string; page?: number; hit: PageHit; isTitle: boolean; isTestimony: boolean };

/**
 * Scoring waits until the last document is read, since the weight of a term depends on how many
 * documents hold it. The texts are consumed in a single pass, and of a page only its hits are
 * kept. A claim without leads gets no entry in the result, so callers have to expect a missing
 * key.
 */
export async function absenceLeads(
  claims: readonly AbsenceClaim[],
  texts: AsyncIterable<RecordText>,
): Promise<Map<AbsenceClaim, AbsenceLead[]>> {
  const candidates = new Map(claims.map((claim) => [claim, [] as Candidate[]]));
  const documentsWith = new Map<string, number>();
  let documents = 0;
  for await (const record of texts) {
    documents++;
    // A set per document, so that a term on ten pages of one deposition still adds only 1 to its
    // count in `documentsWith`.
    const found = new Set<string>();
    for (const page of pagesOf(record)) {
      let isTestimony: boolean | undefined;
      for (const [claim, list] of candidates) {
        const hit = scorePage(claim.terms, page);
        if (!hit) continue;
        // Worked out at the first hit on a page and then shared by the other claims; a page
        // without a hit never gets here.
        isTestimony ??= looksLikeTestimony(record.path, page.text);
        for (const term of termsOf(hit)) found.add(term);
        const isTitle = hit.distinctive.some((term) => inTitlePosition(page, term));
        const number = page.number !== undefined && { page: page.number };
        list.push({ path: record.path, ...number, hit, isTitle, isTestimony });
      }
    }
    for (const term of found) documentsWith.set(term, (documentsWith.get(term) ?? 0) + 1);
  }

  /** The fewer documents speak of a thing, the more a page that does tells. */
  const weightOf = (term: string) => Math.log(1 + documents / Math.max(1, documentsWith.get(term) ?? 0));
  const leads = new Map<AbsenceClaim, AbsenceLead[]>();
  for (const [claim, list] of candidates) {
    const found = rankLeads(list, weightOf, isAboutTestimony(claim.terms));
    if (found.length > 0) leads.set(claim, found);
  }
  return leads;
}

function termsOf({ exact, fuzzy, distinctive }: PageHit): string[] {
  return [...exact, ...fuzzy, ...distinctive];
}

function isAboutTestimony({ distinctive }: AbsenceTerms): boolean {
  return distinctive.some((term) => ABOUT_TESTIMONY.has(term.toLowerCase()));
}

function rankLeads(
  candidates: readonly Candidate[],
  weightOf: (term: string) => number,
  isAboutTestimony: boolean,
): AbsenceLead[] {
  const isMention = ({ isTestimony }: Candidate) => isTestimony && !isAboutTestimony;
  const scoreOf = (candidate: Candidate) => {
    const { hit, isTitle } = candidate;
    // With 10 documents, a term that one of them holds weighs ln 11, about 2.4, and a term that
    // all ten hold weighs ln 2, about 0.7. A respelled name is weighed by the spelling on the
    // page, not by that of the claim.
    const weight = termsOf(hit).reduce((sum, term) => sum + weightOf(term), 0);
    return (
      weight + (hit.date ? 2 : 0) + (hit.genericNear ? 0.5 : 0) + (isTitle ? 2 : 0) - (isMention(candidate) ? 4 : 0)
    );
  };
  // One page stands for each document, the one with the highest score; on a tie the page that was
  // read first stays.
  const best = new Map<string, { candidate: Candidate; score: number }>();
  for (const candidate of candidates) {
    const score = scoreOf(candidate);
    const known = best.get(candidate.path);
    if (!known || score > known.score) best.set(candidate.path, { candidate, score });
  }

  const perFolder = new Map<string, number>();
  const ranked = [...best.values()]
    .sort((a, b) => b.score - a.score)
    .map(({ candidate }) => candidate)
    .filter(({ path }) => {
      const folder = path.slice(0, Math.max(0, path.lastIndexOf("/")));
      // Files directly in a top folder, as "sources/a.pdf", are not limited;
      // "sources/Medical/1.pdf" is. The count only works after the sort, because it lets through
      // the first two of a folder that it meets.
      if (!folder.includes("/")) return true;
      const count = (perFolder.get(folder) ?? 0) + 1;
      perFolder.set(folder, count);
      return count <= LEADS_PER_FOLDER;
    });
  const leads = ranked.slice(0, LEADS_PER_CLAIM);
  const isRespelled = ({ hit }: Candidate) => hit.fuzzy.length > 0;
  // Under a name that was misheard or misspelled, the record is the one that nobody found.
  const respelled = leads.some(isRespelled) ? undefined : ranked.slice(LEADS_PER_CLAIM).find(isRespelled);
  // The slice behind the first four can hold something only if all four places are taken, so this
  // replaces the last lead and never leaves a gap. The list is then no longer strictly in order of
  // score.
  if (respelled) leads[LEADS_PER_CLAIM - 1] = respelled;
  return leads.map((candidate) => {
    const { path, page, hit } = candidate;
    return { path, ...(page !== undefined && { page }), strong: hit.strong && !isMention(candidate) };
  });
}

/**
 * Gives undefined for a page that is no lead at all. A strong hit needs a name or date of the
 * claim together with its kind of record, or the kind alone where the claim has nothing else to
 * offer. A name close to a generic word, or a fitting file name, keeps the page as a weak hit.
 */
function scorePage({ proper, distinctive, generic, dates }: AbsenceTerms, page: RecordPage): PageHit | undefined {
  const exact = proper.filter((name) => page.words.has(name));
  // A name that the page holds as written is not looked up again in other spellings, so no name
  // counts twice.
  const fuzzy = proper.flatMap((name) =>
    page.words.has(name) ? [] : (page.nameLike.find((word) => sameNameOtherSpelling(name, word)) ?? []),
  );
  const found = distinctive.filter((term) => !placesOfTerm(page, term).next().done);
  const date = dates.some((forms) => forms.some((form) => page.lower.includes(form)));
  const names = [...exact, ...fuzzy];
  const genericNear = names.some((name) => generic.some((term) => areNear(page.lower, name, term)));

  // Asks what the claim names, not what the page holds: once the claim has a name or a date, the
  // kind of record alone can't make a page strong.
  const isKindOnly =
    proper.length === 0 &&
    dates.length === 0 &&
    found.some((term) => {
      // The iterator keeps its position, so the two calls of next() below ask for a first and a
      // second mention.
      const places = placesOfTerm(page, term);
      return isFiledAs(page, term) || isHeading(page, term) || (!places.next().done && !places.next().done);
    });
  const strong = ((names.length > 0 || date) && found.length > 0) || isKindOnly;
  const isFiled =
    found.some((term) => isFiledAs(page, term)) || dates.some((forms) => forms.some((form) => isFiledOn(page, form)));
  if (!strong && !genericNear && !isFiled) return undefined;
  return { strong, exact, fuzzy, distinctive: found, date, genericNear };
}

/** "Police report 26-0311.pdf" may call itself a crash report inside. */
function isFiledAs({ text }: RecordPage, term: string): boolean {
  // The first line of a page's text carries the words of the file name; a term further down
  // doesn't count here.
  const [fileWords = ""] = text.split("\n", 1);
  return !placesOfTerm({ text: fileWords, lower: fileWords.toLowerCase() }, term).next().done;
}

/** A part of the page that bears the term for its title, as "Witness" in a crash report. */
function isHeading({ lower }: RecordPage, term: string): boolean {
  // The line break before the term ties it to the start of a line, and after it only a plural
  // ending, a colon and blanks may follow. "Witness:" passes, "Witness saw it" doesn't.
  const at = lower.indexOf(`\n${term.toLowerCase()}`);
  return at >= 0 && /^(?:e?s)?:?[ \t]*(?:\n|$)/.test(lower.slice(at + 1 + term.length, at + term.length + 20));
}

/** "2026-11-16 Notice to quit.pdf" */
function isFiledOn({ fileName }: RecordPage, date: string): boolean {
  // Of the forms of a date only the one like "2026-11-16" begins with four digits and a hyphen. A
  // date without a year has no such form and so never matches a file name.
  return /^\d{4}-/.test(date) && fileName.includes(date);
}

const NEAR_CHARS = 250;

/**
 * Measures the gap between the two words, not between their starts. With "report" at 50 and the
 * name at 100, the gap is 100 - 50 - 6 = 44. `name` must not be empty, or the loop would not move
 * on.
 */
function areNear(text: string, name: string, term: string): boolean {
  const terms = Array.from(wordPlaces(text, term));
  if (terms.length === 0) return false;
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + name.length)) {
    const end = at + name.length;
    // The first term that starts at or behind the end of the name; the line below takes the last
    // one that ends before it. The infinite defaults make the comparison fail on a side that has
    // no term.
    const next = terms[lastUpTo(terms, end - 1) + 1] ?? Number.POSITIVE_INFINITY;
    const before = terms[lastUpTo(terms, at - term.length)] ?? Number.NEGATIVE_INFINITY;
    if (next - end <= NEAR_CHARS || at - before - term.length <= NEAR_CHARS) return true;
  }
  return false;
}

/** "Alvarez" and "Alvares", both in lower case. */
export function sameNameOtherSpelling(name: string, word: string): boolean {
  if (name === word || name[0] !== word[0] || Math.abs(name.length - word.length) > 2) return false;
  const distance = editDistance(name, word, 2);
  if (distance <= 1) return true;
  // Two changes are accepted only if the consonants agree: "meyer" and "maier" both give "mr",
  // while "jones" gives "jns" and "james" "jms". A skeleton of one letter would prove too little.
  const skeleton = skeletonOf(name);
  return distance === 2 && skeleton.length >= 2 && skeleton === skeletonOf(word);
}

function skeletonOf(word: string): string {
  return word.slice(0, 1) + word.slice(1).replace(/[aeiouyhw]/g, "");
}

/** How many letters have to change; more than `limit` is only known to be more. */
function editDistance(left: string, right: string, limit: number): number {
  // Holds the cost of turning the letters of `left` read so far into each beginning of `right`; at
  // the start that is one insertion per letter.
  let row = Array.from({ length: right.length + 1 }, (_, index) => index);
  for (let i = 1; i <= left.length; i++) {
    const next = [i];
    for (let j = 1; j <= right.length; j++) {
      const change = (row[j - 1] ?? 0) + (left[i - 1] === right[j - 1] ? 0 : 1);
      next.push(Math.min(change, (row[j] ?? 0) + 1, (next[j - 1] ?? 0) + 1));
    }
    // The smallest value of a row never falls in later rows, so the result can't come back under
    // the limit.
    if (Math.min(...next) > limit) return limit + 1;
    row = next;
  }
  return row.at(-1) ?? 0;
}
