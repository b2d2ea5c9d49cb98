import type { CitationKind } from "./citation";
import { CA_CODE_IDS, NY_LAW_IDS, TX_CODE_IDS } from "./tables/code-names";

/** One way to cite enacted law. The pattern is for plain text (`readPlainly`), where a blank is always one blank. */
export type StatuteForm = {
  kind: CitationKind;
  jurisdiction?: string;
  pattern: RegExp;
  /** The key for the pattern's groups; nothing when they name a code that is not known. */
  key(groups: string[]): string | undefined;
};

// Every part of a pattern is bounded or starts at a mark of its own, so that no text is gone through twice.
const START = "(?<![A-Za-z0-9])";
const SIGNS = "§(?: ?§)? ?";
const MAYBE_SIGNS = ` ?(?:${SIGNS})?`;
const SIGNS_OR_WORD = `(?:${SIGNS}|[Ss]ec(?:tions?|s?\\.) ?)`;
const LEADING_SIGNS = `(?:${SIGNS}|${START}Sections? )`;
const SUBDIVISIONS = "(?:\\(\\w{1,10}\\))*";
const CFR_SECTION =
  "(\\d{1,5}[A-Z]?(?:-\\d{1,4})?\\.\\d{1,6}[A-Z]{0,3}(?:(?:\\([a-z\\d]{1,3}\\)){1,3}(?=-\\d))?(?:-\\d{1,4}[A-Z]{0,2})*)";
const USC_SECTION = "(\\d{1,5}(?:[A-Z]{1,3}(?:-\\d{1,3}[A-Z]{0,2})*)?)(?![A-Z0-9])";
const WORD = "[A-Z][A-Za-z']{0,20}";
/** "Bus. & Prof.", "Penal", "Civ. Prac. & Rem.". */
const CODE_NAME = `${WORD}(?:(?:\\. ?| )(?:(?:&|and) ?)?${WORD}){0,4}`;
const CODE = `(?:(${CODE_NAME})\\.? ?Code|Code (?:of )?(${CODE_NAME}))\\.?(?: ?Ann\\.?)?,? ?`;

const anyCase = (pattern: string) => new RegExp(pattern, "gi");
const exact = (pattern: string) => new RegExp(pattern, "g");

/** An abbreviation with or without its full stops, and with or without blanks where it may have them. */
function abbreviation(written: string): string {
  return written.replace(/\.(?=[A-Za-z])|[. ]/g, (mark, at: number) =>
    mark === " " ? " ?" : /[A-Za-z]/.test(written[at + 1] ?? "") ? "(?:\\. ?)?" : "\\.?",
  );
}

const lawOfNewYork = Object.values(NY_LAW_IDS)
  .flat()
  .map((name) => name.split(" ").join("[.,]{0,2} ?").replace("&", "(?:&|and)"))
  .join("|");

/** In the order in which they are looked for. */
export const STATUTE_FORMS: readonly StatuteForm[] = [
  federal(
    "treas_reg",
    anyCase(`${START}${abbreviation("Treas. Reg")}s?\\.? ?${SIGNS}${CFR_SECTION}`),
    ([section]) => `26:${section}`,
  ),
  federal(
    "cfr",
    anyCase(`${START}(\\d{1,2}) ?${abbreviation("C.F.R.")}${MAYBE_SIGNS}${CFR_SECTION}`),
    ([title, section]) => `${title}:${section}`,
  ),
  federal(
    "usc",
    anyCase(`${START}(\\d{1,3}) ?${abbreviation("U.S.C.")}${MAYBE_SIGNS}${USC_SECTION}${SUBDIVISIONS}`),
    ([title, section]) => `${title}:${section}`,
  ),
  federal(
    "irc",
    anyCase(`${START}${abbreviation("I.R.C.")}${MAYBE_SIGNS}${USC_SECTION}${SUBDIVISIONS}`),
    ([section]) => `26:${section}`,
  ),
  federal(
    "rev_rul",
    anyCase(`${START}${abbreviation("Rev. Rul")}s?\\.? ?(\\d{2,4})-(\\d{1,4})(?!\\d)`),
    ([year = "", number]) => `rr-${irsYear(year)}-${number}`,
  ),
  federal(
    "rev_proc",
    anyCase(`${START}${abbreviation("Rev. Proc")}s?\\.? ?(\\d{2,4})-(\\d{1,4})(?!\\d)`),
    ([year = "", number]) => `rp-${irsYear(year)}-${number}`,
  ),
  ofState("fl", [
    anyCase(
      `${LEADING_SIGNS}(\\d{1,5}[a-z]?\\.\\d[a-z\\d.]{0,20})${SUBDIVISIONS},? ?(?:${abbreviation("Fla. Stat.")}|Florida Statutes)`,
    ),
    anyCase(
      `${START}(?:${abbreviation("Fla. Stat.")}|Florida Statutes)(?: ?Ann\\.?)?,? ?${SIGNS_OR_WORD}(\\d{1,5}[a-z]?\\.\\d[a-z\\d.]{0,20})`,
    ),
  ]),
  ofState("nc", [
    anyCase(
      `${START}${abbreviation("N.C.")} ?(?:${abbreviation("Gen. Stat.")}|${abbreviation("G.S.")})(?: ?Ann\\.?)?${MAYBE_SIGNS}(\\d{1,5}[a-z]?-[a-z\\d.]{1,20})`,
    ),
  ]),
  ofState(
    "de",
    [
      anyCase(
        `${START}(\\d{1,2}) ?Del\\.? ?C(?:ode)?\\.?(?: ?Ann\\.?)?(?: ?tit\\.? ?\\d{1,2},?)? ?${SIGNS}(\\d[a-z\\d.-]{0,20})`,
      ),
      anyCase(`${START}Del\\.? ?Code(?: ?Ann\\.?)?,? ?tit\\.? ?(\\d{1,2}),? ?${SIGNS}(\\d[a-z\\d.-]{0,20})`),
    ],
    ([title, section = ""]) => `${title}-${plainSection(section)}`,
  ),
  ofState(
    "ny",
    [
      anyCase(
        `${START}${abbreviation("N.Y.")} (${lawOfNewYork})\\.? ?L(?:aw)?\\.? ?${SIGNS}(\\d[\\d.]{0,12}(?:-[a-z\\d.]{1,12})?)`,
      ),
    ],
    ([name = "", section = ""]) => inCode(nyLawId(name), section),
  ),
  ofState("co", [
    anyCase(
      `${START}(?:${abbreviation("Colo. Rev. Stat.")}|${abbreviation("C.R.S.")})(?: ?Ann\\.?)? ?${SIGNS}(\\d[\\d.]{0,8}-\\d[\\d.]{0,8}-\\d[a-z\\d.]{0,12})`,
    ),
    anyCase(
      `${LEADING_SIGNS}(\\d[\\d.]{0,8}-\\d[\\d.]{0,8}-\\d[a-z\\d.]{0,12})${SUBDIVISIONS},? ?${abbreviation("C.R.S.")}`,
    ),
  ]),
  ofState("ct", [
    anyCase(
      `${START}(?:${abbreviation("Conn. Gen. Stat.")}|(?<!N\\. ?)${abbreviation("C.G.S.")}(?:A\\.?)?)(?: ?Ann\\.?)? ?${SIGNS}(\\d{1,5}[a-z]?-\\d[a-z\\d.]{0,12})`,
    ),
  ]),
  ofState("sc", [
    anyCase(`${START}${abbreviation("S.C.")} ?Code(?: ?Ann\\.?)? ?${SIGNS}(\\d{1,4}-\\d{1,4}-\\d[a-z\\d.]{0,12})`),
  ]),
  ofState("or", [
    exact(
      `${START}(?:${abbreviation("Or. Rev. Stat.")}|ORS)(?: ?Ann\\.?)?${MAYBE_SIGNS}(\\d{1,5}[A-Za-z]?\\.\\d[A-Za-z\\d]{0,12})`,
    ),
  ]),
  ofState("nj", [
    anyCase(
      `${START}${abbreviation("N.J.")} ?(?:${abbreviation("Stat.")}|${abbreviation("S.A.")}|${abbreviation("Rev. Stat.")})(?: ?Ann\\.?)?${MAYBE_SIGNS}(\\d{1,3}[a-z]?:\\d{1,4}[a-z]?-\\d[a-z\\d.]{0,12})`,
    ),
  ]),
  ofState("wi", [
    anyCase(`${START}Wis\\.? ?Stats?\\.?(?: ?Ann\\.?)? ?${SIGNS}(\\d{1,5}[a-z]?\\.\\d[a-z\\d]{0,12})`),
    exact(
      `(?:${SIGNS}|${START}(?:ss?|secs?)\\. ?|${START}Sections? )(\\d{1,5}[A-Za-z]?\\.\\d[A-Za-z\\d]{0,12})(?:\\([\\w.]{1,10}\\))*, ?(?:Wis\\.? ?Stats?\\.?|Stats\\.)`,
    ),
  ]),
  ofState(
    "il",
    [
      anyCase(
        `${START}(\\d{1,4}) ?(?:ILCS|Ill\\. ?Comp\\. ?Stat\\.(?: ?Ann\\.)?) ?(\\d{1,5}[a-z]?)/([a-z\\d][a-z\\d.-]{0,20})`,
      ),
    ],
    ([chapter, act, section = ""]) => `${chapter}-${act}/${plainSection(section)}`,
  ),
  ofState(
    "ca",
    [exact(`${START}Cal(?:\\.|ifornia)? ${CODE}${SIGNS_OR_WORD}(\\d{1,6}[A-Za-z]?(?:\\.\\d{1,6}[A-Za-z]?)?)`)],
    ([before, after, section = ""]) => inCode(idOf(CA_CODE_IDS, before ?? after), section),
  ),
  ofState(
    "tx",
    [
      exact(
        `${START}Tex(?:\\.|as)? ${CODE}(?:${SIGNS_OR_WORD}|arts?\\. ?)(\\d{1,6}[A-Za-z]?(?:\\.\\d[A-Za-z\\d]{0,8})?)`,
      ),
    ],
    ([before, after, section = ""]) => inCode(idOf(TX_CODE_IDS, before ?? after), section),
  ),
].flat();

/** A number that a tax paper writes without saying of which code. */
export const BARE_SECTION = exact(`${LEADING_SIGNS}(\\d{2,5}[A-Za-z]?)(?![A-Za-z0-9]|[.-]\\d)${SUBDIVISIONS}`);

function federal(kind: CitationKind, pattern: RegExp, key: StatuteForm["key"]): StatuteForm {
  return { kind, pattern, key };
}

function ofState(
  jurisdiction: string,
  patterns: RegExp[],
  key: StatuteForm["key"] = ([section = ""]) => plainSection(section),
): StatuteForm[] {
  return patterns.map((pattern) => ({
    kind: "state_statute",
    jurisdiction,
    pattern,
    key: (groups) => {
      const own = key(groups);
      return own && `${jurisdiction}:${own}`;
    },
  }));
}

/** Without the full stop of a sentence that ends in the section. */
function plainSection(section: string): string {
  return section.replace(/[.,;]+$/, "");
}

function inCode(id: string | undefined, section: string): string | undefined {
  return id && `${id}-${plainSection(section)}`;
}

/** The id of a consolidated law of New York. */
export function nyLawId(name: string): string | undefined {
  return idOf(NY_LAW_IDS, name.replace(/,/g, ""));
}

function idOf(ids: Record<string, readonly string[]>, name = ""): string | undefined {
  const wanted = comparable(codeNameKey(name));
  return Object.keys(ids).find((id) => ids[id]?.some((known) => comparable(known) === wanted));
}

/** How the tables of codes write a name. */
export function codeNameKey(name: string): string {
  return name.toLowerCase().replace(/\./g, "").replace(/\s+/g, " ").trim();
}

function comparable(name: string): string {
  return name.replace(/ and /g, "&").replace(/ /g, "");
}

/** Two digits for a year of four, as the rulings' own file names have it. */
export function irsYear(year: string): string {
  return year.length === 4 ? year.slice(2) : year;
}
