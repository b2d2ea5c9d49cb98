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
    `${SUBDIVISIONS}(?:,? (?:and|or|&) |, ?)(?:§ ?)?(${section})(?![\\w-])(?!${SUBDIVISIONS} ?[A-Z])`,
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
