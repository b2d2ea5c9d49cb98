/** What stands between the name of a code and the numbers of its sections, and between these. */

const SIGNS = "(?:§ ?§?|[Ss]ec(?:tions?|s?\\.|(?= ))|SECTIONS?|ss?\\.) ?";
/** The year of an edition: "Fla. Stat. (2023) § 768.72", "Ala. Code 1975, § 6-2-38", "K.S.A. 2020 Supp. 60-513". */
const EDITION =
  "(?:(?:\\([^()]{0,20}(?:\\b(?:19|20)\\d\\d|Supp\\.)[^()]{0,20}\\)|,? ?(?:Supp\\. )?(?:19|20)\\d\\d(?: ed\\.| Supp\\.)?)(?=,? ?(?:§|[Ss]ec))|(?:19|20)\\d\\d Supp\\. )";
/** "Ann.", and a section sign, "Section" or nothing; a comma only before a sign, as "28 U.S.C., 1982 ed." names none. */
export const BEFORE_SECTION = ` ?(?:(?:Ann(?:\\.|otated)?|ANN\\.?) ?)?${EDITION}?(?:,? ?${SIGNS})?`;
export const SUBDIVISIONS = "(?:\\(\\w{1,10}\\))*";

export type SectionPlace = { start: number; end: number; section: string };
/** Given the first section and where it ends, the others of its list; `isAnnounced` by "§§" or "Sections". */
export type ListReader = (text: string, first: Omit<SectionPlace, "start">, isAnnounced?: boolean) => SectionPlace[];

const JOINED = " ?(?:, ?(?:(?:and|or|&) )?|(?:and/or|and|or|&) )";
/** "(a)(3)-(4)", "(a), (c)(1)", and what a section is about: "1331 (federal question)". */
const OF_SECTION = `${SUBDIVISIONS}(?:(?:${JOINED}| ?[-–] ?| (?:to|through) )(?:\\(\\w{1,5}\\))+){0,9}(?: \\([^()]{1,60}\\))?`;
const IS_YEAR = /^(?:1[789]|20)\d\d$/;
/** The end of a clause, or more of the list. */
const CLOSED = "(?:\\(\\w{1,5}\\))*(?:[.;:)\\]]|$|,? (?:and|or) |, (?!\\d{4}\\)))";

/** Finds what follows the first section of a list: "1985" and "1988" in "§§ 1983, 1985 and 1988". */
export function createListReader(section: string): ListReader {
  // The volume of the next citation is no section: "§§ 1983, 1985, 550 U.S. 544".
  const further = `(${section})(?![\\w-]|\\.\\d)(?!${SUBDIVISIONS} ?[A-Z])`;
  const next = new RegExp(`${OF_SECTION}${JOINED}(?:§ ?)?${further}`, "y");
  // "§ 1331 and § 1332", "§ 1983 and 1988.", but not "§ 1331 and § 5 of the lease".
  const nextOfOne = new RegExp(
    `${OF_SECTION}(?:(?:${JOINED}|; ?)§ ?${further}(?!${SUBDIVISIONS},? (?:of |[A-Z]))|${JOINED}${further}(?=${CLOSED}))`,
    "y",
  );
  return (text, { end, section: first }, isAnnounced = true) => {
    const found: SectionPlace[] = [];
    const pattern = isAnnounced ? next : nextOfOne;
    pattern.lastIndex = end;
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      const further = match[1] ?? match[2] ?? "";
      // "§§ 1983 and 12 others", "§ 552, 10, 12" with the pages of a table
      const after = text.slice(pattern.lastIndex, pattern.lastIndex + 3);
      // "§§ 1331 and 44(d)", "§§ 1343 and 2."
      const isSection = /^\([a-z]\)/.test(after) || (isAnnounced && /^[.;:)]|^$/.test(after) && /and|&/.test(match[0]));
      const isPlain = !isAnnounced && match[1] === undefined && !/\d[-–.:/]\d/.test(further);
      if (!isSection && digitsOf(further) < (isPlain ? Math.max(3, digitsOf(first)) : digitsOf(first) - 1)) break;
      // "He sued under § 1983, 2014 being the year", but "§ 1983, 1985, and 1988"
      if (
        isPlain &&
        IS_YEAR.test(further) &&
        !(Number(further) > Number(first) && Number(further) < Number(first) + 10)
      )
        break;
      found.push({ start: pattern.lastIndex - further.length, end: pattern.lastIndex, section: further });
    }
    return found;
  };
}

/** "(West)" and "(2020)" are none. */
const SUBDIVISION = "\\((?:[a-z]{1,2}|[A-Z]{1,2}|\\d{1,3}[a-z]?|[ivx]{3,5}|[IVX]{3,5})\\)";
/** In "1.401(a)(9)-1" they are part of the section's number. */
const INSIDE = new RegExp(`\\w((?:${SUBDIVISION})+)(?![\\w(]|[-–]\\d)`, "g");
/** "CPLR 3211 (a) (7)", but not "under § 1983 (1) damages and (2) fees". */
const SET_APART = `(?: ${SUBDIVISION})+(?=[.,;:)\\]]|$| (?:and|or|to|through) )`;
const BEHIND = new RegExp(
  `(?<=\\w)(?:(?:${SUBDIVISION})+(?:${SET_APART})?|${SET_APART}|,? (?:subds?\\.|subdivisions?) ?(?:${SUBDIVISION})+)`,
  "y",
);

/** "(b)(1)" of a section that is cited at this place as "§ 1332(b)(1)". */
export function subdivisionOf(text: string, { start, end }: { start: number; end: number }): string | undefined {
  BEHIND.lastIndex = end;
  return (
    BEHIND.exec(text)?.[0].replace(/^[^(]+|\s/g, "") ?? Array.from(text.slice(start, end).matchAll(INSIDE)).at(-1)?.[1]
  );
}

const MORE = new RegExp(
  `(?:${JOINED}| ?[-–] ?| (?:to|through) )((?:\\(\\w{1,5}\\))+)(?=[.,;:)\\]–-]|$| (?:and|or|to|through|&) )`,
  "y",
);

/** "(a)(2)" and "(c)(1)" behind "§ 1332(a)(1)" in "§ 1332(a)(1)–(2), (c)(1)". */
export function subdivisionsAfter(text: string, end: number, first: string): string[] {
  BEHIND.lastIndex = end;
  MORE.lastIndex = BEHIND.exec(text) ? BEHIND.lastIndex : end;
  const found: string[] = [];
  let last = labelsOf(first);
  for (let match = MORE.exec(text); match; match = MORE.exec(text)) {
    const labels = labelsOf(match[1] ?? "");
    const [next = ""] = labels;
    const level = last.findLastIndex((label, at) => kindOf(label, at) === kindOf(next, at));
    last = [...last.slice(0, level < 0 ? last.length : level), ...labels];
    found.push(last.map((label) => `(${label})`).join(""));
  }
  return found;
}

const labelsOf = (subdivision: string) => subdivision.slice(1, -1).split(")(");

/** Small Roman numbers stand below capital letters, other small letters come first. */
function kindOf(label: string, level: number): string {
  if (/^\d/.test(label)) return "number";
  if (/^[A-Z]/.test(label)) return "capital";
  return level > 1 && /^[ivx]+$/.test(label) ? "roman" : "letter";
}

function digitsOf(section: string): number {
  return /^\d*/.exec(section)?.[0].length ?? 0;
}

/** Whether what was matched up to the first section announces several. */
export function announcesList(lead: string): boolean {
  return /§ ?§|sections|secs\.|ss\.|arts\.|articles/i.test(lead);
}

/** The lead of a list before one of its further sections: "42 U.S.C. § " for "42 U.S.C. §§ ". */
export function leadOfOne(lead: string): string {
  return lead.replace(/§ ?§/, "§").replace(/\b(sec(?:tion)?|s)s(?![a-z])/i, "$1");
}
