/** All ways to cite the U.S. Code, federal regulations, tax law and state statutes that are recognised in a text. */
import { CA_CODE_IDS, MD_ARTICLES, NY_LAW_IDS, TX_CODE_IDS } from "../tables/code-names";
import { STATE_OF_COURT } from "../tables/courts-of-states";
import type { CitationKind } from "./citation";
import { BEFORE_SECTION, createListReader, type ListReader, SUBDIVISIONS } from "./section-lists";

/** One way to cite enacted law. The pattern is for plain text (`readPlainly`), where a blank is always one blank. */
export type StatuteForm = {
  kind: CitationKind;
  jurisdiction?: string;
  pattern: RegExp;
  /** The key for the pattern's groups; nothing when they name a code that is not known. */
  key(groups: string[]): string | undefined;
  /** Where more sections may follow behind "§§": the last group is the first of them. */
  readList?: ListReader;
  /** The first group stands before the match, which starts at a rarer word, and belongs to the citation. */
  startsInGroup?: true;
  /** The first group is the number of a title. */
  startsWithTitle?: true;
  /** The first group is the section, and its code is named behind it. */
  startsWithSection?: true;
  /** Only read in papers of this state, for the form names none. */
  homeState?: HomeState;
};

export const LAST_TITLE = 54;

/** In a note its own number may run into the title: "36" and "8 U.S.C." are printed as "368 U.S.C.". */
export function titleBehindNote(number: string): string {
  if (number.length < 3) return number;
  const two = number.slice(-2);
  return Number(two) >= 10 && Number(two) <= LAST_TITLE ? two : number.slice(-1);
}

// Every part of a pattern is bounded or starts at a mark of its own, so that no text is gone through twice.
const START = "(?<![A-Za-z0-9])";
const SECTION_FIRST = `(?:§ ?§? ?|${START}Sections? )`;
export const CFR_SECTION =
  "\\d{1,5}[A-Za-z]?(?:-\\d{1,4})?\\.\\d{1,6}[A-Za-z]{0,3}(?:(?:\\([A-Za-z\\d]{1,3}\\)){1,3}(?=[-–]\\d))?(?:[-–]\\d{1,4}[A-Za-z]{0,2}(?!\\.?\\d))*";
export const USC_SECTION = "\\d{1,5}(?:[A-Za-z]{1,3}(?:[-–]\\d{1,3}[A-Za-z]{0,2})*)?(?![A-Za-z0-9])";
const RULING = "(\\d{2,4})-(\\d{1,4})(?!\\d)";
const WORD = "(?!(?:Ann|ANN)\\b)[A-Z][A-Za-z']{0,20}";
/** "Bus. & Prof.", "Penal", "Civ. Prac. & Rem.". */
const CODE_NAME = `${WORD}(?:(?:\\. ?| )(?:(?:&|and|AND) ?)?${WORD}){0,4}`;
const CODE = `(?:(${CODE_NAME})\\.? ?(?:Code|CODE)|(?:Code (?:of )?|CODE (?:OF )?)(${CODE_NAME}))\\.?`;
const LAW_NAME = `(?:Estates, )?${CODE_NAME}`;
const NY_SECTION =
  "\\d{1,5}(?:\\.\\d{1,3})?(?:[-–][A-Za-z\\d](?:[A-Za-z\\d.]{0,11}[A-Za-z\\d])?(?:[-–][A-Za-z])?)?(?![A-Za-z\\d])";
const NY_ABBREVIATED = "C\\. ?P\\. ?L\\. ?R\\.|Civil Practice Law (?:and|&) Rules|CPLR|RPAPL|EPTL|SCPA|CPL|GBL";
const MD_SECTION = "\\d{1,2}(?:\\.\\d)?-(?:\\d{1,2}[A-Z]{1,2}-)?\\d{1,4}(?:\\.\\d{1,2})?(?![A-Za-z\\d])";
const LA_ARTICLE = "\\d{1,4}(?:\\.\\d{1,3})*";
/** "9-610" is a section of the Uniform Commercial Code, and no range. */
const SUBJECT_SECTION = "\\d{1,6}[A-Za-z]?(?:\\.\\d[A-Za-z\\d]{0,8})?(?!(?<=\\D\\d)-\\d{2})";

const anyCase = (pattern: string) => new RegExp(pattern, "gi");
const exact = (pattern: string) => new RegExp(pattern, "g");

/** An abbreviation with or without its full stops, and with or without blanks where it may have them. */
function abbreviation(written: string): string {
  return written.replace(/\.(?=[A-Za-z])|[. ]/g, (mark, at: number) =>
    mark === " " ? " ?" : /[A-Za-z]/.test(written[at + 1] ?? "") ? "(?:\\. ?)?" : "(?: ?\\.)?",
  );
}

export const US_CODE = `(?:${abbreviation("U.S.C.")}(?: ?[AS]\\b\\.?)?|United States Code(?: Annotated)?|U\\.? ?S\\.? ?Code)`;
/** "28 U.S.C.", "Title 28, United States Code", "Title 28 of the United States Code" */
const OF_TITLE = ",? ?(?:of the )?";
export const CFR = `(?:${abbreviation("C.F.R.")}|Code of Federal Regulations)`;
export const TAX_CODE = `(?:${abbreviation("I.R.C.")}|Internal Revenue Code)`;

const cfrList = { readList: createListReader(CFR_SECTION) };
const uscList = { readList: createListReader(USC_SECTION) };
const nyList = { readList: createListReader(NY_SECTION) };
const subjectList = { readList: createListReader(SUBJECT_SECTION) };

/** In the order in which they are looked for. */
export const FEDERAL_FORMS: readonly StatuteForm[] = [
  {
    kind: "treas_reg",
    // What was only proposed stands in no code.
    pattern: anyCase(
      `${START}(?<!Prop(?:osed|\\.)? ?)Treas(?:\\.|ury)? ?Reg(?:ulation)?s?\\.?${BEFORE_SECTION}(${CFR_SECTION})`,
    ),
    key: ([section]) => `26:${section}`,
    ...cfrList,
  },
  {
    kind: "cfr",
    startsWithTitle: true,
    pattern: anyCase(`${START}(\\d{1,5})${OF_TITLE}${CFR}${BEFORE_SECTION}(${CFR_SECTION})`),
    key: ([title, section]) => `${title}:${section}`,
    ...cfrList,
  },
  {
    kind: "usc",
    startsWithTitle: true,
    pattern: anyCase(`${START}(\\d{1,5})${OF_TITLE}${US_CODE}${BEFORE_SECTION}(${USC_SECTION})${SUBDIVISIONS}`),
    key: ([title, section]) => `${title}:${startOfUscRange(section)}`,
    ...uscList,
  },
  {
    kind: "usc",
    pattern: anyCase(
      `${START}Title (\\d{1,2}),? (?:§ ?|Sections? )(${USC_SECTION})${SUBDIVISIONS},? (?:of )?(?:the )?${US_CODE}`,
    ),
    key: ([title, section]) => `${title}:${startOfUscRange(section)}`,
  },
  {
    kind: "irc",
    pattern: anyCase(`${START}${TAX_CODE}(?: of (?:1986|1954))?${BEFORE_SECTION}(${USC_SECTION})${SUBDIVISIONS}`),
    key: ([section]) => `26:${startOfUscRange(section)}`,
    ...uscList,
  },
  {
    kind: "rev_rul",
    pattern: anyCase(`${START}Rev(?:\\.|enue)? ?Rul(?:ing)?s?\\.? ?${RULING}`),
    key: ([year = "", number]) => `rr-${irsYear(year)}-${number}`,
  },
  {
    kind: "rev_proc",
    pattern: anyCase(`${START}Rev(?:\\.|enue)? ?Proc(?:edure)?s?\\.? ?${RULING}`),
    key: ([year = "", number]) => `rp-${irsYear(year)}-${number}`,
  },
];

/** "Code Civ. Proc., § 437c", "Labor Code section 1102.5", "section 16.003 of the Texas Civil Practice and Remedies Code" */
const SECTION_WORD = "(?:,? §§? ?|,? [Ss]ec(?:tions?|s?\\.) )";
const OF_CODE = `${START}[Ss]ections? (${SUBJECT_SECTION})${SUBDIVISIONS} of (?:the )?(?:California |Texas |New York )?`;
/** "Conn.", "N. Y." */
export const STATE_SHORT = STATE_OF_COURT.map(([name]) =>
  name.replace(/\b[a-z]/g, (letter) => letter.toUpperCase()).replace(/\./g, "\\. ?"),
).join("|");
/** "Conn. Code Evid. § 7" */
const NO_STATE = `(?<!(?:${STATE_SHORT}|California|Texas) ?)`;

/** Courts of California and Texas leave out their state; the codes of both have the same names. */
export type HomeState = "ca" | "tx";
const STATELESS_CODES = [
  { homeState: "ca", ids: CA_CODE_IDS },
  { homeState: "tx", ids: TX_CODE_IDS },
] as const;

/** Whose codes a whole paper means where it names no state. */
export function homeStateOf(paper: string): HomeState {
  const count = (pattern: RegExp) => paper.match(pattern)?.length ?? 0;
  return count(/\bTex(?:as\b|\.)|\bRemedies Code\b/gi) > count(/\bCal(?:ifornia\b|\.)/gi) ? "tx" : "ca";
}

/** Codes of states that are named after their subject, or numbered as no other; `tables/state-codes.ts` has the rest. */
export const STATE_FORMS: readonly StatuteForm[] = [
  ofState("ny", {
    pattern: exact(`${START}N\\. ?Y\\. (${LAW_NAME})\\.? ?L(?:aw|AW|\\.)${BEFORE_SECTION}(${NY_SECTION})`),
    key: ([name = "", section = ""]) => inCode(nyLawId(name), section),
    ...nyList,
  }),
  // Courts of New York leave out the state, as do those of California.
  ofState("ny", {
    pattern: exact(`Law(?<=${START}(?<!N\\. ?Y\\. )(${LAW_NAME}\\.? )Law) (?:§§?|[Ss]ections?) ?(${NY_SECTION})`),
    key: ([name = "", section = ""]) => inCode(nyLawId(name), section),
    ...nyList,
    startsInGroup: true,
  }),
  ofState("ny", {
    pattern: exact(`${START}(?:N\\. ?Y\\. ?)?(${NY_ABBREVIATED})${BEFORE_SECTION}(${NY_SECTION})`),
    key: ([name = "", section = ""]) => inCode(nyLawId(name.replace(/(?<=\.) /g, "")), section),
    ...nyList,
  }),
  ofState("ny", {
    pattern: exact(
      `${START}(?:N\\. ?Y\\. ?)?(Fam(?:ily|\\.) C(?:our)?t\\.?|C(?:our)?t\\.? (?:of )?Cl(?:aims|\\.)|Surrogate's Court Procedure) Act,? §§? ?(${NY_SECTION})`,
    ),
    key: ([name = "", section = ""]) => inCode(nyLawId(name), section),
    ...nyList,
  }),
  ofState("ny", {
    pattern: exact(`${OF_CODE}(?:(${NY_ABBREVIATED})|(${LAW_NAME}) Law)`),
    key: ([name = "", section = ""]) => inCode(nyLawId(name), section),
    startsWithSection: true,
  }),
  ofState("il", {
    pattern: anyCase(
      `${START}(\\d{1,4}) ?(?:ILCS|Ill\\. ?Comp\\. ?Stat\\.(?: ?Ann\\.)?) ?(\\d{1,5}[a-z]?/[a-z\\d][a-z\\d.-]{0,20})`,
    ),
    key: ([chapter, section = ""]) => `${chapter}-${plainSection(section)}`,
    readList: createListReader("\\d{1,5}[A-Za-z]?/\\d[A-Za-z\\d.-]{0,19}[A-Za-z\\d]|\\d{1,5}[A-Za-z]?/\\d"),
  }),
  ofState("ca", {
    pattern: exact(
      `${START}(?:Cal(?:\\. ?|ifornia | )|CAL(?:\\. ?|IFORNIA | ))${CODE}${BEFORE_SECTION}(${SUBJECT_SECTION})`,
    ),
    key: ([before, after, section = ""]) => inCode(idOf(CA_CODE_IDS, before ?? after), section),
    ...subjectList,
  }),
  ...STATELESS_CODES.flatMap(({ homeState, ids }) => {
    const ofCode = (form: Omit<StatuteForm, "kind" | "jurisdiction" | "key" | "homeState">) =>
      ofState(homeState, { key: ([name, section = ""]) => inCode(idOf(ids, name), section), homeState, ...form });
    return [
      ofCode({
        pattern: exact(`${START}${NO_STATE}Code (?:of )?(${CODE_NAME})\\.?${SECTION_WORD}(${SUBJECT_SECTION})`),
        ...subjectList,
      }),
      ofCode({
        pattern: exact(`Code(?<=${START}${NO_STATE}(${CODE_NAME}\\.? )Code)${SECTION_WORD}(${SUBJECT_SECTION})`),
        ...subjectList,
        startsInGroup: true,
      }),
      ofCode({ pattern: exact(`${OF_CODE}(?:Code of (${CODE_NAME})|(${CODE_NAME}) Code)`), startsWithSection: true }),
    ];
  }),
  ofState("tx", {
    pattern: exact(
      `${START}(?:Tex(?:\\. ?|as | )|TEX(?:\\. ?|AS | ))${CODE}${BEFORE_SECTION}(?:arts?\\. ?)?(${SUBJECT_SECTION})`,
    ),
    key: ([before, after, section = ""]) => inCode(idOf(TX_CODE_IDS, before ?? after), section),
    ...subjectList,
  }),
  ofState("tx", {
    pattern: exact(`${START}(?:CPRC|C\\.P\\.R\\.C\\.),? (?:§§? ?|[Ss]ections? )(${SUBJECT_SECTION})`),
    key: ([section = ""]) => inCode("cp", section),
    ...subjectList,
  }),
  ofState("md", {
    pattern: exact(
      `${START}M(?:d\\.|ARYLAND|aryland) ?Code(?: ?Ann\\.?)?(?: \\([^()]{4,30}\\))?,? \\(?(${CODE_NAME})\\.?\\)?,? ?§§? ?(${MD_SECTION})`,
    ),
    key: ([name = "", section = ""]) => inCode(slugOf(name), section),
    readList: createListReader(MD_SECTION),
  }),
  ofState("md", {
    pattern: exact(`${START}(?:CJP|C\\.J\\.P\\.),? §§? ?(${MD_SECTION})`),
    key: ([section = ""]) => inCode("cts-jud-proc", section),
    readList: createListReader(MD_SECTION),
  }),
  ofState("md", {
    pattern: exact(
      `(?:§ ?|${START}[Ss]ection )(${MD_SECTION})${SUBDIVISIONS} of the (${Object.keys(MD_ARTICLES).join("|")}) Article`,
    ),
    key: ([name = "", section = ""]) => inCode(MD_ARTICLES[name], section),
    startsWithSection: true,
  }),
  ofState("la", {
    pattern: exact(
      `${START}(?:La\\. ?|Louisiana |LSA-)(?:Civ(?:\\.|il) ?Code|C\\. ?C\\.)(?: ?Ann\\.)?,? ?[Aa]rt(?:s?\\.|icles?) ?(${LA_ARTICLE})`,
    ),
    key: ([article = ""]) => inCode("cc", article),
    readList: createListReader(LA_ARTICLE),
  }),
];

/** A number that a tax paper writes without saying of which code. */
export const BARE_SECTION = exact(`${SECTION_FIRST}(\\d{2,5}[A-Za-z]?)(?![A-Za-z0-9]|[.-]\\d)${SUBDIVISIONS}`);

function ofState(jurisdiction: string, { key, ...form }: Omit<StatuteForm, "kind" | "jurisdiction">): StatuteForm {
  return {
    kind: "state_statute",
    jurisdiction,
    ...form,
    key: (groups) => {
      const own = key(groups);
      return own && `${jurisdiction}:${own}`;
    },
  };
}

/** "78a" for "78a-78pp": a number behind a hyphen that is not below the section's own ends a range. */
export function startOfUscRange(section = ""): string {
  const [first = "", ...rest] = section.split(/[-–]/);
  const end = rest.findIndex((part) => Number.parseInt(part, 10) >= Number.parseInt(first, 10));
  return [first, ...(end < 0 ? rest : rest.slice(0, end))].join("-");
}

/** Without the full stop of a sentence that ends in the section. */
function plainSection(section: string): string {
  return section.replace(/[.,;]+$/, "");
}

function inCode(id: string | undefined, section: string): string | undefined {
  return id && `${id}-${plainSection(section)}`;
}

/** The id of a consolidated law of New York. */
function nyLawId(name: string): string | undefined {
  return idOf(NY_LAW_IDS, name.replace(/,/g, ""));
}

/** What a sentence may put before the name of a code. */
const BEFORE_NAME = /^(?:(?:See|Also|Under|The|In|And|But|Per|Cf|Compare|Accord|New York|California|Texas)\.? )+/i;

function idOf(ids: Record<string, readonly string[]>, name = ""): string | undefined {
  const wanted = comparable(codeNameKey(name.replace(BEFORE_NAME, "")));
  return Object.keys(ids).find((id) => ids[id]?.some((known) => comparable(known) === wanted));
}

/** How the tables of codes write a name. */
function codeNameKey(name: string): string {
  return name.toLowerCase().replace(/\./g, "").replace(/\s+/g, " ").trim();
}

/** "cts-jud-proc" for "Cts. & Jud. Proc." */
function slugOf(name: string): string {
  return name
    .toLowerCase()
    .replace(/[^a-z]+/g, "-")
    .replace(/^-|-$/g, "");
}

function comparable(name: string): string {
  return name.replace(/ and /g, "&").replace(/ /g, "");
}

/** Two digits for a year of four, as the rulings' own file names have it. */
function irsYear(year: string): string {
  return year.length === 4 ? year.slice(2) : year;
}
