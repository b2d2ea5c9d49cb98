/** Finds cited sections of state codes, such as "§ 768.72, Fla. Stat.", in every order in which they are written. */
import { endsSentence } from "../sentence-ends";
import { OWN_STATE_CODES, STATE_CODES, type StateCodeRow, TITLED_STATE_CODES } from "../tables/state-codes";
import { createFormTree, nextWord } from "./form-tree";
import { announcesList, BEFORE_SECTION, createListReader, leadOfOne, type SectionPlace } from "./section-lists";

/** A section of a state's code that is cited by number. Places are those of the plain text (`readPlainly`). */
type StateStatute = { jurisdiction: string; key: string; start: number; end: number; raw?: string };

/**
 * Later parts may be a single letter, but not the start of a word. A colon joins parts as well as
 * a hyphen, a dash or a full stop.
 */
const SECTION = "\\d{1,5}[A-Za-z]{0,2}(?:[-–.:](?:\\d{1,5}[A-Za-z]{0,2}\\d{0,3}|[A-Za-z](?![A-Za-z])))*";
const WHOLE = "(?![A-Za-z\\d])";
/**
 * Sticky: it matches only at `lastIndex`, which must be set before each use.
 */
const BEHIND = new RegExp(`(${BEFORE_SECTION})(${SECTION})${WHOLE}`, "y");
const readList = createListReader(SECTION);

/** "to -102.5", "through 95.15", "–.04" */
const RANGE_END = "(?: (?:to|through) (?:§ ?)?[-–.]?\\d[\\d.-]{0,12}\\b|[-–]\\.\\d{1,5})?";
/** Florida numbers on behind its letters: "718.116(5)(b)1.a." */
const OF_ITEM = "(?:(?:\\([\\w.]{1,10}\\))+(?:\\d{1,2}\\.(?:[a-z]\\.)?)?)?";
const ITEM = `${SECTION}${OF_ITEM}${RANGE_END}`;
/** "§ 768.72(1), " before "Fla. Stat.", and "sections 768.72 and 768.73 of the " before "Florida Statutes". */
const BEFORE = new RegExp(
  `((?:§ ?)?§ ?|(?<![A-Za-z0-9])(?:[Ss]ections?|SECTIONS?|[Ss]ecs?\\.|ss?\\.) ?)(${ITEM}(?:(?:,? (?:and|or|&) |, ?)(?:§ ?)?(?:${ITEM}|[.-]\\d{1,5})){0,9})(,? ?(?:of (?:the )?)?)$`,
);
/**
 * A list whose "§" or "sections" lies further back than this is not read at all.
 */
const BEFORE_CHARS = 160;
/**
 * A section follows the name, so one in front of it may belong to the code named before.
 */
const SIGN_BEHIND = /^ ?(?:Ann\. ?)?[§\d]/;
const ITEMS = new RegExp(`(${SECTION})${OF_ITEM}${RANGE_END}`, "g");

const TITLE = "\\d{1,3}[A-Za-z]{0,2}(?:-[A-Z])?";
const TITLE_BEFORE = new RegExp(`(?<![\\w.-])(${TITLE}) ?$`);
/**
 * The longest title, such as "123Ab-C", has seven characters, and a blank may follow it.
 */
const TITLE_BEFORE_CHARS = 8;
const TITLE_BEHIND = new RegExp(
  ` ?(?:(?:Ann|ANN)\\.?)?,? ?(?:[Tt]it(?:\\.|le)|c(?:h(?:\\.|apter)|\\.)) ?(${TITLE})(?=[ ,§])`,
  "y",
);

type Code = { written: string; row: StateCodeRow; isTitled: boolean };

const codes = createFormTree([...STATE_CODES.flatMap(toCodes(false)), ...TITLED_STATE_CODES.flatMap(toCodes(true))]);

/**
 * Kept apart from `codes`, because these names count only in a text that has the marks of their
 * row.
 */
const ownCodes = createFormTree(OWN_STATE_CODES.flatMap(toCodes(false)));

/**
 * Goes from word to word and takes the first name that yields sections. Own codes are added last,
 * so that a name in `codes` is tried before them.
 */
export function* findStateStatutes(text: string): Generator<StateStatute> {
  const spoken = new Set<StateCodeRow>(OWN_STATE_CODES.filter(({ marks }) => marks.test(text)));
  for (let at = nextWord(text, 0); at < text.length; at = nextWord(text, at + 1)) {
    const names = codes.at(text, at);
    if (spoken.size > 0) {
      const own = ownCodes.at(text, at).filter(({ form }) => spoken.has(form.row));
      if (own.length > 0 && standsAlone(text, at)) names.push(...own);
    }
    // Also where it cites nothing: the "Va. Code" in "W. Va. Code" is not Virginia's.
    let end = names[0]?.end ?? 0;
    for (const name of names) {
      const { isTitled, row } = name.form;
      const found = isTitled ? inTitle(text, at, name.end, row) : inCode(text, at, name.end, row);
      if (found.length === 0) continue;
      yield* found;
      end = found.at(-1)?.end ?? 0;
      break;
    }
    // Sections listed before the name end before `at`. Without the maximum the search would go
    // back and meet the same name again and again. One is taken off because the loop adds it.
    at = Math.max(at, end - 1);
  }
}

/** "Code § 8.01-243", but not "Commercial Code § 9-610" or "Minn.Legis.Code § 292.02". */
function standsAlone(text: string, at: number): boolean {
  const [, before = "", blank] = /(\S*)( ?)$/.exec(text.slice(Math.max(0, at - 30), at)) ?? [];
  if (!/[\w.&]/.test(before)) return true;
  if (!blank) return false;
  // A capitalised word in front is taken for part of a longer name, unless it closes a sentence or
  // clause or merely leads to the code.
  return !/^[("“'[]*[A-Z&]/.test(before) || /[:;]$/.test(before) || endsSentence(before) || LEADS_TO_CODE.test(before);
}

const LEADS_TO_CODE = /^(?:See|Under|And|But|Per|In)$/;

/**
 * Sections before the name win over those behind it. With `isBehindOnly` it is the name that
 * stands behind, and sections after it are not read.
 */
function inCode(text: string, start: number, nameEnd: number, row: StateCodeRow): StateStatute[] {
  // With two parts required, "768.72" is kept and "768" dropped.
  const isWhole = ({ section }: { section: string }) => countParts(section) >= row.parts;
  const before = sectionsBefore(text, start, nameEnd).filter(isWhole);
  const places = before.length > 0 || row.isBehindOnly ? before : sectionsBehind(text, start, nameEnd).filter(isWhole);
  return places.map((place) => {
    const behind = row.hasCommas && BEHIND_COMMA.exec(text.slice(place.end, place.end + 8))?.[0];
    const whole = behind ? { ...place, section: place.section + behind, end: place.end + behind.length } : place;
    return cite(row, startOfRange(whole.section, row.parts), whole);
  });
}

/**
 * At most seven characters, as in ",123.45". The slice of eight shows whether another digit
 * follows.
 */
const BEHIND_COMMA = /^,\d{3}(?:\.\d\d)?(?!\d)/;

/** "8 Del. C. § 141" and "Mass. Gen. Laws ch. 93A, § 2". */
function inTitle(text: string, nameStart: number, nameEnd: number, row: StateCodeRow): StateStatute[] {
  TITLE_BEHIND.lastIndex = nameEnd;
  const behind = TITLE_BEHIND.exec(text);
  const before = TITLE_BEFORE.exec(text.slice(Math.max(0, nameStart - TITLE_BEFORE_CHARS), nameStart));
  const title = (behind ?? before)?.[1];
  if (!title) return [];
  const start = behind ? nameStart : nameStart - (before?.[0].length ?? 0);
  const places = sectionsBehind(text, start, behind ? TITLE_BEHIND.lastIndex : nameEnd);
  return places.map((place) =>
    cite(row, `${title}-${place.section.replace(/^(\d{3,})[-–]\d{3,}[a-z]{0,2}$/, "$1")}`, place),
  );
}

type Cited = Pick<StateStatute, "start" | "end" | "raw">;

/**
 * A single section gives one citation that reaches from its sign to the end of the name. Of
 * several, each has only its own number as its place, and `raw` puts the rest together: "768.73"
 * from "sections 768.72 and 768.73 of the Florida Statutes" gets the lead, the gap " of the " and
 * the name.
 */
function sectionsBefore(text: string, nameStart: number, end: number): (Cited & { section: string })[] {
  const [whole = "", signs = "", list = "", gap = ""] =
    BEFORE.exec(text.slice(Math.max(0, nameStart - BEFORE_CHARS), nameStart)) ?? [];
  const start = nameStart - whole.length;
  // "Fla. Stat. § 95.11, Fla. Stat. § 95.12"
  if (
    SIGN_BEHIND.test(text.slice(end, end + 8)) &&
    /(?:[A-Z][a-z]{0,5}\.|[A-Z]{2,5}|RSMo|Code|Statutes?|Law) ?$/.test(text.slice(Math.max(0, start - 10), start))
  )
    return [];
  // The index counts from the start of the list, so the length of the signs is added to it below.
  const items = Array.from(list.matchAll(ITEMS), ({ index, 1: section = "" }) => ({ index, section }));
  const [only] = items;
  if (only && items.length === 1) return [{ start, end, section: only.section }];
  return items.map(({ index, section }) => {
    const at = start + signs.length + index;
    const raw = leadOfOne(signs) + section + gap + text.slice(nameStart, end);
    return { start: at, end: at + section.length, section, raw };
  });
}

/**
 * The first citation takes in everything from `start`, name included. Further ones have no name at
 * their place, so `raw` repeats the lead for them.
 */
function sectionsBehind(text: string, start: number, end: number): (Cited & { section: string })[] {
  BEHIND.lastIndex = end;
  const [, signs = "", section] = BEHIND.exec(text) ?? [];
  if (!section) return [];
  const first = { start, end: BEHIND.lastIndex, section };
  const lead = text.slice(start, first.end - section.length);
  const further: SectionPlace[] = readList(text, first, announcesList(signs));
  return [first, ...further.map((place) => ({ ...place, raw: leadOfOne(lead) + place.section }))];
}

function cite({ jurisdiction }: StateCodeRow, section: string, { start, end, raw }: Cited): StateStatute {
  return { jurisdiction, key: `${jurisdiction}:${section}`, start, end, ...(raw && { raw }) };
}

/** "768.72" for "768.72-768.74": two whole numbers, the second of which begins like the first. */
function startOfRange(section: string, parts: number): string {
  // In "768.72-768.74" the last "-768" is at 6, and both sides have the two parts required, so
  // "768.72" is left. "13-1301" also repeats its "13", but "13" alone has one part, so it stays
  // whole. A dash is replaced by one character, which keeps the index right for the original.
  const first = /^\w+/.exec(section)?.[0] ?? "";
  const again = section.replace(/–/g, "-").lastIndexOf(`-${first}`);
  const isRange =
    again > 0 && countParts(section.slice(0, again)) >= parts && countParts(section.slice(again + 1)) >= parts;
  return isRange ? section.slice(0, again) : section;
}

function countParts(section: string): number {
  return section.split(/[-–.:]/).length;
}

/** Names of three letters and more are also written without full stops. */
function toCodes(isTitled: boolean) {
  return (row: StateCodeRow): Code[] =>
    row.names.flatMap((name) => {
      const bare = name.replace(/\./g, "");
      // A name without full stops equals its bare form and is entered once.
      const writings = bare.length > 2 && bare !== name ? [name, bare] : [name];
      return writings.map((written) => ({ written, row, isTitled }));
    });
}
