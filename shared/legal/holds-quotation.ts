/** Finds quoted words in a text, however a typesetter, a scanner or a lawyer has altered them on the way. */
import { blankLineNumbers } from "../documents/line-numbers";

/** A dash parts two sentences, or joins two words as a hyphen does: which, only the comparison shows. */
const DASH = "\u0001";

/** One way to write what is written in many; the same for a quotation and for the text that it is looked for in. */
export function normalizeForQuoteMatch(text: string): string {
  return (
    blankLineNumbers(text)
      // What stands before the lines of a transcribed recording, and of a message that another one quotes.
      .replace(/^[ \t]*(?:\[\d{1,2}:\d\d:\d\d\]|>[> \t]*)/gm, " ")
      // Older papers leave words out with stars.
      .replace(/(?<=^|[\s"“'‘])\*(?: ?\*){2,}(?=$|[\s"”'’.,;])/gm, "…")
      // Marks of emphasis, which the writer may have added.
      .replace(/\*+/g, "")
      .normalize()
      .toLowerCase()
      // What typesetters put into words: soft hyphens and joined letters.
      .replace(/\u00AD\s*/g, "")
      .replace(/[\uFB00-\uFB06]/g, (letters) => letters.normalize("NFKC"))
      .replace(/[‘’ʼ“”"]/g, "'")
      .replace(/[‐‑]/g, "-")
      // Whoever quotes a list in running text leaves out its marks.
      .replace(/[•◦▪●]/g, " ")
      .replace(/\s+/g, " ")
      .replace(/ ?(?:—|--+|(?<= )[–-](?= )|(?<=\w)–(?=\w)) ?/g, DASH)
      .replace(/–/g, "-")
      .replace(/\b\d{1,3}· ?·?/g, " ")
      .replace(/·+/g, " ")
      .replace(/(?<=\w)- ?(?=\w)/g, "")
      .replace(/- (?=\()/g, "-")
      .replace(/ {2,}/g, " ")
      .trim()
  );
}

const ELLIPSIS_GAP_MAX = 1500;
/** At least this much may have stood where a bracket stands, and twice the length of a longer one. */
const ALTERATION_GAP_CHARS = 24;
const MIN_CHARS = 8;

/** A stretch of a quotation that has to stand in the source as it is. */
type QuotePiece = {
  text: string;
  /** How many characters may lie between the piece before and this one. */
  gapBefore: number;
  /** The brackets before it, where words were changed and not only left out. */
  change?: string;
  /** The piece may not begin, or end, inside a word. */
  wordStart: boolean;
  wordEnd: boolean;
};

const LEFT_OUT = /(…|\.\.\.|\. \. \.|\[[^[\]]{0,80}\])/;

/** Cuts a normalized quotation where it leaves out or changes words; nothing when too few are left to look for. */
function quotePieces(quotation: string): QuotePiece[] | undefined {
  const tokens = quotation
    .split(LEFT_OUT)
    .filter(Boolean)
    .map((text) => ({ text, kind: kindOf(text) }));
  const pieces: QuotePiece[] = [];
  let gap = 0;
  let isAtWordEdge = true;
  let isAltered = false;
  let literalChars = 0;
  for (const [index, { text, kind }] of tokens.entries()) {
    if (kind === "ellipsis") {
      gap += ELLIPSIS_GAP_MAX;
      isAtWordEdge = true;
    } else if (kind === "alteration") {
      gap += Math.max(ALTERATION_GAP_CHARS, 2 * text.length);
      isAtWordEdge = false;
      isAltered = true;
    } else {
      const next = tokens[index + 1];
      const wordEnd = !next || next.kind === "ellipsis";
      const piece = trimMarks(text, isAtWordEdge, wordEnd);
      const words = piece.trim();
      if (words === "") continue;
      // A bracket between blanks stands for whole words, or for none: "the rights [or] remedies", "he goed [sic] home".
      pieces.push({
        text: words,
        gapBefore: pieces.length > 0 ? gap : 0,
        // "exceed[]" only cuts letters off.
        ...(tokens[index - 1]?.kind === "alteration" &&
          tokens[index - 1]?.text !== "[]" && { change: tokens[index - 1]?.text ?? "" }),
        wordStart: isAtWordEdge || piece.startsWith(" "),
        wordEnd: wordEnd || piece.endsWith(" "),
      });
      literalChars += piece.trim().length;
      gap = 0;
      isAtWordEdge = false;
    }
  }
  return pieces.length === 0 || (isAltered && literalChars < MIN_CHARS) ? undefined : pieces;
}

function kindOf(token: string): "ellipsis" | "alteration" | "literal" {
  const inner = /^\[([^[\]]{0,80})\]$/.exec(token)?.[1]?.trim();
  if (/^(?:…|\.\.\.|\. \. \.)$/.test(inner ?? token)) return "ellipsis";
  return inner === undefined ? "literal" : "alteration";
}

const MARKS = " \t\n,;:.!?";

function trimMarks(text: string, atStart: boolean, atEnd: boolean): string {
  let start = 0;
  let end = text.length;
  if (atStart) while (start < end && MARKS.includes(text.charAt(start))) start++;
  if (atEnd) while (end > start && MARKS.includes(text.charAt(end - 1))) end--;
  return text.slice(start, end);
}

/** Whether a text holds a quotation, both normalized. */
export function needleMatches(text: string, quotation: string): boolean {
  return readingsOf(text, quotation).some(([reading, words]) => placesOf(reading, words).length > 0);
}

/**
 * The negation or exception that a quotation leaves out of a sentence, with the words around it: "is … admissible" for
 * "is not admissible". Nothing when some place of the text holds the quotation without such a loss. `isAffirmed` when
 * the sentence that quotes the words denies nothing: then they may not begin right behind a "not" either.
 */
export function lostNegation(text: string, quotation: string, isAffirmed = false): string | undefined {
  const places = readingsOf(text, quotation).flatMap(([reading, words]) =>
    placesOf(reading, words, true).map((place) => lossOf(reading, place, isAffirmed)),
  );
  return places.every(Boolean) ? places[0] : undefined;
}

function readingsOf(text: string, quotation: string): [text: string, quotation: string][] {
  if (text !== lastRead.text) lastRead = { text, readings: readDashes(text) };
  const { readings } = lastRead;
  return readDashes(quotation).map((words, at) => [readings[at] ?? "", words]);
}

/** One text is searched for many quotations. */
let lastRead: { text: string; readings: string[] } = { text: "", readings: [""] };

const readDashes = (text: string): string[] => ["", " "].map((dash) => text.replaceAll(DASH, dash));

/** Where a piece of a quotation stands, and the piece before it. */
type Place = { start: number; end: number; before?: Place; change?: string };

/** Where all pieces of a quotation follow each other, by its last one; of a single piece the first place, or all. */
function placesOf(text: string, quotation: string, isAll = false): Place[] {
  const [first, ...others] = quotePieces(quotation) ?? [];
  if (!first) return [];
  const placeOf = (start: number, { text: piece, change }: QuotePiece): Place => ({
    start,
    end: start + piece.length,
    ...(change && { change }),
  });
  if (others.length === 0 && !isAll) {
    const { value: start } = occurrences(text, first).next();
    return typeof start === "number" ? [placeOf(start, first)] : [];
  }
  let reachable = Array.from(occurrences(text, first), (start) => placeOf(start, first));
  for (const piece of others) {
    if (reachable.length === 0) return [];
    const places: Place[] = [];
    let nearest = -1;
    for (const start of occurrences(text, piece)) {
      while ((reachable[nearest + 1]?.end ?? Number.POSITIVE_INFINITY) <= start) nearest++;
      const before = reachable[nearest];
      if (before && start - before.end <= piece.gapBefore) places.push({ ...placeOf(start, piece), before });
    }
    reachable = places;
  }
  return reachable;
}

/**
 * The exception that a text makes right where a quotation ends as if the sentence did: "Hearsay is not admissible." for
 * "Hearsay is not admissible unless …". Nothing where another place of the text ends like the quotation.
 */
export function lostException(text: string, quotation: string): string | undefined {
  if (!/^\W*\p{Lu}/u.test(quotation) || !quotation.trimEnd().endsWith(".")) return undefined;
  const losses = readingsOf(text, normalizeForQuoteMatch(quotation)).flatMap(([reading, words]) =>
    placesOf(reading, words, true).map(({ start, end }) => {
      const exception = EXCEPTION_FOLLOWS.exec(reading.slice(end, end + SHOWN_AROUND * 2));
      return (
        exception && `${reading.slice(Math.max(start, end - SHOWN_AROUND), end).replace(/^\w* /, "")}${exception[0]}`
      );
    }),
  );
  return losses.every(Boolean) ? (losses[0] ?? undefined) : undefined;
}

const EXCEPTION_FOLLOWS = /^,? (?:unless|except|provided,? (?:however|that)|but (?:not|only)|only if)\b(?: [^ ]+){0,4}/;

/** "Not later than" and "whether or not" deny nothing. */
const NEGATION =
  /\b(?:(?<!whether or )not(?! (?:later|earlier|less|more|fewer|only)\b)|no(?! (?:later|earlier|less|more|fewer)\b)|nor|never|neither|none|nobody|nothing|hardly|cannot|[a-z]+n't|unless|except|other than|save (?:as|for|in|on|that|upon|where|when)|provided,? (?:however|that))\b/;
/** "Its value is … outweighed": who cuts out hardly more than the word that sets the measure states another rule. */
const MEASURE_ALONE =
  /^\W*(?:\w+ )?(?:only|solely|exclusively|substantially|materially|clearly|knowingly|will?fully|intentionally|nonprivileged)(?: \w+)?\W*$/;
/** "He has … to pay": a refusal that is cut out alone leaves its opposite. */
const REFUSAL_ALONE = /^\W*(?:\w+ )?(?:refus|fail|declin|neglect)\w*(?: to)?\W*$/;
const SHOWN_AROUND = 30;

/** Which court has the rest of the cases changes nothing for those that the words give to this one. */
const OTHER_COURT = /\(other than [^()]*\bcourts?\b[^()]*\)/g;

const DUTY = /\b(?:shall|must|will)\b/;
const CHOICE = /\b(?:may|can|should)\b/;

/** "[must]" for "may", and a "[not]" that the text hasn't. */
function turnsMeaning(change: string, written: string): boolean {
  const isTurned = (one: RegExp, other: RegExp) => one.test(change) && !other.test(change) && other.test(written);
  return isTurned(DUTY, CHOICE) || isTurned(CHOICE, DUTY) || (/\bnot\b/.test(change) && !NEGATION.test(written));
}

/** Whole sentences may be left out: what counts is what the sentences that are quoted lose. */
function lossOf(text: string, { start, before, change }: Place, isAffirmed: boolean): string | undefined {
  const shown = (from: number) => {
    const to = text.indexOf(" ", start + SHOWN_AROUND);
    return text.slice(from, to < 0 ? undefined : to);
  };
  if (!before) {
    const denial = isAffirmed && /\b(?:not|never|nor|no) $/.exec(text.slice(Math.max(0, start - 6), start));
    return denial ? shown(start - denial[0].length) : undefined;
  }
  const leftOut = text.slice(before.end, start).replace(OTHER_COURT, "");
  const parts = leftOut.split(/[.;](?=\s|$)/);
  const isAlone = MEASURE_ALONE.test(leftOut) || REFUSAL_ALONE.test(leftOut);
  const isLost = isAlone || [parts[0], parts.at(-1)].some((part = "") => NEGATION.test(part));
  // "It prohibits the “Government [from] substantially burden[ing]”" keeps the meaning of "shall not".
  const isHarmless = change ? !isAffirmed || NEGATION.test(change) : false;
  const isTurned = change !== undefined && turnsMeaning(change, leftOut);
  if ((!isLost || isHarmless) && !isTurned) return lossOf(text, before, isAffirmed);
  return shown(Math.max(before.start, text.lastIndexOf(" ", Math.max(0, before.end - SHOWN_AROUND)) + 1));
}

/** "$460,000" doesn't hold "$460". */
const THOUSANDS_FOLLOW = /^,\d{3}(?!\d)/;

/** Every place of a piece in a text, overlapping ones too. */
function* occurrences(text: string, { text: piece, wordStart, wordEnd }: QuotePiece): Generator<number> {
  // A piece that repeats itself would be compared whole at each of its places: only what is new there is.
  const period = periodOf(piece);
  const renewal = piece.slice(piece.length - period);
  for (let start = text.indexOf(piece); start >= 0; ) {
    const end = start + piece.length;
    const startsInWord = wordStart && isWordChar(piece, 0) && isWordChar(text, start - 1);
    const endsInWord =
      wordEnd &&
      isWordChar(piece, piece.length - 1) &&
      (isWordChar(text, end) || (/\d$/.test(piece) && THOUSANDS_FOLLOW.test(text.slice(end, end + 5))));
    if (!startsInWord && !endsInWord) yield start;
    start = text.startsWith(renewal, end) ? start + period : text.indexOf(piece, start + period);
  }
}

/** By how many characters a text has to be moved to lie on itself again. */
function periodOf(text: string): number {
  const borders = [0];
  for (let end = 1, border = 0; end < text.length; end++) {
    while (border > 0 && text[border] !== text[end]) border = borders[border - 1] ?? 0;
    if (text[border] === text[end]) border++;
    borders.push(border);
  }
  return text.length - (borders.at(-1) ?? 0);
}

function isWordChar(text: string, place: number): boolean {
  return /[\p{L}\p{N}]/u.test(text.charAt(place));
}
