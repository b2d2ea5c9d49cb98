export const isExhibitName = (filename: string): boolean => /(?<![a-z])ex(?:h|hibits?)?(?![a-z])/i.test(filename);

const ATTACHED =
  /\b(?:attached|annexed|appended)(?: hereto| here| to this \w+)?(?: and incorporated[\w ]{0,30})? as exhibit\s+["“]?([a-z]{1,2}|\d{1,3})\b/gi;

/** Exhibits that a paper says it has attached, and that stand neither in it nor beside it under their own names. */
export function missingExhibits(pages: readonly string[], exhibitFiles: readonly string[]): string[] {
  // A page without words may be the exhibit itself, and one file may hold them all.
  if (pages.some((page) => !page.trim()) || exhibitFiles.some((name) => /exhibits/i.test(name))) return [];
  const text = pages.join("\n");
  const labels = new Set(
    Array.from(text.replace(/\s+/g, " ").matchAll(ATTACHED), ([, label = ""]) => label.toUpperCase()),
  );
  return [...labels].filter((label) => {
    const sheet = new RegExp(`^\\W*(?:[\\w'’]+ ){0,2}exhibit\\W+${label}\\W*$`, "im");
    const name = new RegExp(`(?<![a-z])ex(?:h|hibit)?[^a-z0-9]*${label}(?![a-z0-9])`, "i");
    return !sheet.test(text) && !exhibitFiles.some((filename) => name.test(filename));
  });
}
