/** On which pages of its reporter an opinion stands, where its text marks them: "*560" begins page 560. */

/** A text may begin behind the syllabus, and each of its pages bears a mark. */
const LONGEST_SYLLABUS = 30;
const LONGEST_GAP = 3;
const LONGEST_OPINION = 600;

/** Nothing when the text has no marks, or those of another reporter among them. */
export function lastPageMarked(opinion: string, first: number): number | undefined {
  const marks = Array.from(opinion.matchAll(/(?<!\*)\*(\d{1,5})(?!\d)/g), ([, page]) => Number(page)).filter(
    (page) => page >= first && page <= first + LONGEST_OPINION,
  );
  let last = first;
  for (const [at, page] of marks.entries()) {
    if (page < last || page > last + (at === 0 ? LONGEST_SYLLABUS : LONGEST_GAP)) return undefined;
    last = page;
  }
  return last > first ? last : undefined;
}
