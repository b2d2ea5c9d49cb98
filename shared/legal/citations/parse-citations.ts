/**
 * Finds all citations of a text: statutes, regulations, court rules and cases. Decides which one counts where two would
 * overlap.
 */
import { captionCourtText } from "../courts/caption-court";
import { courtIdFor } from "../courts/identify-court";
import {
  findDatabaseCitations,
  findIncompleteCitations,
  findNeutralCitations,
  findReporterCitations,
  findUnreportedCitations,
  type Piece,
} from "./case-citations";
import { citationIdentity, type ParsedCitation } from "./citation";
import { findStatutes } from "./find-statutes";
import { findIdSections } from "./id-sections";
import { matchLocalRuleCitations } from "./local-rules";
import { lastUpTo, type PlainText, readPlainly } from "./plain-text";
import { matchRuleCitations } from "./rule-citations";
import { subdivisionOf, subdivisionsAfter } from "./section-lists";
import { BARE_SECTION, homeStateOf } from "./statute-forms";

type ParseOptions = {
  /** Read "Section 162(a)" as a section of the Internal Revenue Code, as tax papers mean it. */
  assumeIrcForBareSections?: boolean;
  /** The court whose local rules are meant; when absent, the one that the caption names. */
  court?: string | undefined;
};

/**
 * What a finder hands to the collection: without `raw`, the text at the place stands in for it,
 * and the single pinpoint grows into the list of pinpoints there.
 */
type Found = Omit<ParsedCitation, "raw" | "occurrences" | "pinpoints"> & {
  raw?: string;
  pinpoint?: string | undefined;
};

/** Every citation of a text, each once with all its places, in the order in which the kinds are looked for. */
export function parseCitations(source: string, options: ParseOptions = {}): ParsedCitation[] {
  // Finders and claims count places in the plain text; the collection turns them into places of
  // the source when it stores them. The order of the steps below is a ranking, since a claimed
  // piece is closed to every later kind that asks.
  const plain = readPlainly(source);
  const { text } = plain;
  const taken = createClaims(text.length);
  const collected = createCollection(plain);

  const home = homeStateOf(text);
  // The plain text has blanks for line feeds, so the source is asked: one must stand within the 20
  // characters before the place, with only white space behind it.
  const startsLine = (at: number) => {
    const { start } = plain.spanOf(at, at + 1);
    return /\n\s*$/.test(source.slice(Math.max(0, start - 20), start));
  };
  const statutes = Array.from(findStatutes(text, home, startsLine));
  for (const { start, end, key, ...statute } of [...statutes, ...findIdSections(text, statutes, home)]) {
    // A find without a key is still claimed, though not collected, so that the rules below cannot
    // read its characters as something else.
    taken.claim({ start, end });
    if (key) collected.add({ start, end }, { key, pinpoint: subdivisionOf(text, { start, end }), ...statute });
  }

  for (const { start, end, ...rule } of matchRuleCitations(plain)) {
    if (taken.claimFree({ start, end })) collected.add({ start, end }, { kind: "court_rule", ...rule });
  }
  // A `court` that is given as undefined means that there is none; the caption is read only when
  // the option is left out altogether.
  const court = "court" in options ? options.court : courtOfCaption(source);
  for (const { start, end, ...rule } of matchLocalRuleCitations(plain, court)) {
    if (taken.claimFree({ start, end })) {
      collected.add({ start, end }, { kind: "court_rule", jurisdiction: "us", ...rule });
    }
  }

  if (options.assumeIrcForBareSections) {
    for (const match of text.matchAll(BARE_SECTION)) {
      const piece = pieceOf(match);
      // Statutes and rules have made their claims by now, so a section that belongs to one of them
      // is not read again as tax law. "Section 162(a)" gives the key "26:162" and the pinpoint
      // "(a)".
      if (!taken.isFree(piece)) continue;
      collected.add(piece, { kind: "irc", key: `26:${match[1]}`, pinpoint: subdivisionOf(text, piece) });
    }
  }

  for (const { raw, ...piece } of findNeutralCitations(text)) {
    if (taken.claimFree(piece)) collected.add(piece, { kind: "case", ...(raw && { raw }) });
  }
  // Database numbers claim their places first, and of two that overlap the earlier one in the list
  // stays. Reporter citations must be free of these claims but make none themselves.
  const databaseCites = findDatabaseCitations(text).filter(taken.claimFree);
  const reporterCites = findReporterCitations(text).filter(taken.isFree);
  for (const { raw, ...piece } of reporterCites) collected.add(piece, { kind: "case", ...(raw && { raw }) });
  const isParallel = createParallelTest(text, reporterCites);
  for (const piece of databaseCites) {
    // A parallel number is dropped here but keeps its claim, so an unreported citation that
    // overlaps it is refused below.
    if (!isParallel(piece)) collected.add(piece, { kind: "case", databaseCite: true });
  }
  for (const piece of findIncompleteCitations(text)) collected.add(piece, { kind: "case", incomplete: true });
  for (const piece of findUnreportedCitations(text)) {
    if (taken.isFree(piece)) collected.add(piece, { kind: "case", incomplete: true });
  }
  return collected.all();
}

/** The id of the court that the caption at the head of a text names. */
export function courtOfCaption(text: string): string | undefined {
  const captionCourt = captionCourtText(text);
  return captionCourt === undefined ? undefined : courtIdFor({ captionCourt });
}

function pieceOf(match: RegExpExecArray): Piece {
  return { start: match.index, end: match.index + match[0].length };
}

/** Which characters belong to a citation already, so that nothing is read twice as two things. */
function createClaims(length: number) {
  // One byte for each character, 0 while it is free. Ends are exclusive, and an empty piece counts
  // as free.
  const claimed = new Uint8Array(length);
  const claim = ({ start, end }: Piece) => void claimed.fill(1, start, end);
  const isFree = ({ start, end }: Piece) => !claimed.subarray(start, end).includes(1);
  // None of these uses `this`, which lets `claimFree` and `isFree` be handed to `filter` as they
  // stand.
  return {
    claim,
    isFree,
    claimFree(piece: Piece): boolean {
      const free = isFree(piece);
      if (free) claim(piece);
      return free;
    },
  };
}

function createCollection({ text, spanOf }: PlainText) {
  const citations = new Map<string, ParsedCitation>();
  return {
    add({ start, end }: Piece, { pinpoint, raw = text.slice(start, end).trim(), ...found }: Found) {
      // The pinpoint has been split off before, so it does not enter the identity as a field. A
      // later find with the same identity adds only its place and pinpoints; the first one's `raw`
      // and other fields stay.
      const identity = citationIdentity({ ...found, raw });
      let citation = citations.get(identity);
      if (!citation) {
        citation = { ...found, raw, occurrences: [] };
        citations.set(identity, citation);
      }
      citation.occurrences.push(spanOf(start, end));
      // "§ 1332(a)(1)–(2), (c)(1)" with the pinpoint "(a)(1)" gets "(a)(2)" and "(c)(1)" as well.
      // Without a pinpoint nothing behind the citation is read, and `pinpoints` stays absent.
      for (const each of pinpoint ? [pinpoint, ...subdivisionsAfter(text, end, pinpoint)] : []) {
        if (!citation.pinpoints?.includes(each)) citation.pinpoints = [...(citation.pinpoints ?? []), each];
      }
    },
    all: () => [...citations.values()],
  };
}

const LONGEST_GAP = 60;
/**
 * What may stand between a reporter citation and the database number after it: a page or a range
 * of pages, or neither, but in either case a closing comma, as in ", 570, ".
 */
const PAGE_BETWEEN = /^(?:,? ?\d+(?: ?[-–] ?\d+)?)? ?, ?$/;
/**
 * The same for a database number that comes first, whose page has a star: ", at *3, ".
 */
const STAR_PAGE_BETWEEN = /^(?:,? ?at ?\*+\d+(?: ?[-–] ?\*?\d+)?)? ?, ?$/;

/** Tells whether a database number only repeats the reporter citation beside it. */
function createParallelTest(text: string, reporterCites: Piece[]) {
  const starts = reporterCites.map((cite) => cite.start);
  const joins = (from: number, to: number, between: RegExp) =>
    to >= from && to - from <= LONGEST_GAP && between.test(text.slice(from, to));
  return ({ start, end }: Piece): boolean => {
    // The binary search needs the reporter citations in ascending order of their starts. When all
    // start later, `at` is -1, so `before` is undefined and `after` is the first of them.
    const at = lastUpTo(starts, start);
    const before = reporterCites[at];
    const after = reporterCites[at + 1];
    return (
      (before !== undefined && joins(before.end, start, PAGE_BETWEEN)) ||
      (after !== undefined && joins(end, after.start, STAR_PAGE_BETWEEN))
    );
  };
}
