/** What stands between the name of a code and the numbers of its sections, and between these. */

const SIGNS = "(?:§ ?§?|[Ss]ec(?:tions?|s?\\.)|SECTIONS?|ss?\\.) ?";
/** "Ann.", and a section sign, "Section" or nothing; a comma only before a sign, as "28 U.S.C., 1982 ed." names none. */
export const BEFORE_SECTION = ` ?(?:(?:Ann(?:\\.|otated)?|ANN\\.?) ?)?(?:,? ?${SIGNS})?`;
export const SUBDIVISIONS = "(?:\\(\\w{1,10}\\))*";

export type SectionPlace = { start: number; end: number; section: string };
/** Given the first section and where it ends, the others of its list. */
export type ListReader = (text: string, first: Omit<SectionPlace, "start">) => SectionPlace[];

/** Finds what follows the first section of a list: "1985" and "1988" in "§§ 1983, 1985 and 1988". */
export function createListReader(section: string): ListReader {
  // The volume of the next citation is no section: "§§ 1983, 1985, 550 U.S. 544".
  const next = new RegExp(
    `${SUBDIVISIONS}(?:,? (?:and|or|&) |, ?)(?:§ ?)?(${section})(?![\\w-]|\\.\\d)(?!${SUBDIVISIONS} ?[A-Z])`,
    "y",
  );
  return (text, { end, section: first }) => {
    const found: SectionPlace[] = [];
    next.lastIndex = end;
    for (let match = next.exec(text); match; match = next.exec(text)) {
      const [, further = ""] = match;
      // "§§ 1983 and 12 others"
      if (digitsOf(further) < digitsOf(first) - 1) break;
      found.push({ start: next.lastIndex - further.length, end: next.lastIndex, section: further });
    }
    return found;
  };
}

/** "(West)" and "(2020)" are none. */
const SUBDIVISION = "\\((?:[a-z]{1,2}|[A-Z]{1,2}|\\d{1,3}|[ivx]{3,5}|[IVX]{3,5})\\)";
/** In "1.401(a)(9)-1" they are part of the section's number. */
const INSIDE = new RegExp(`\\w((?:${SUBDIVISION})+)(?![\\w(]|[-–]\\d)`, "g");
const BEHIND = new RegExp(`(?<=\\w)(?:${SUBDIVISION})+`, "y");

/** "(b)(1)" of a section that is cited at this place as "§ 1332(b)(1)". */
export function subdivisionOf(text: string, { start, end }: { start: number; end: number }): string | undefined {
  BEHIND.lastIndex = end;
  return BEHIND.exec(text)?.[0] ?? Array.from(text.slice(start, end).matchAll(INSIDE)).at(-1)?.[1];
}

function digitsOf(section: string): number {
  return /^\d*/.exec(section)?.[0].length ?? 0;
}

/** Whether what was matched up to the first section announces several. */
export function announcesList(lead: string): boolean {
  return /§ ?§|sections|secs\.|ss\./i.test(lead);
}

/** The lead of a list before one of its further sections: "42 U.S.C. § " for "42 U.S.C. §§ ". */
export function leadOfOne(lead: string): string {
  return lead.replace(/§ ?§/, "§").replace(/(sec(?:tion)?|s)s/i, "$1");
}
