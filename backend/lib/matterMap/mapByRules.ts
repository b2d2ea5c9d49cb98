/** A map from the papers' own captions and dates, for when there is no model to read them. */
import { counted } from "../../../shared/text/counted";
import type { ReadPage, ReadRole } from "../clientPapers/mentions";
import { readNames } from "../clientPapers/readByRules";
import { asWritten, MAX_ROWS, type MapContent, type MappedFile } from "./mapContent";

const PLURALS: Record<string, string> = {
  correspondence: "correspondence",
  discovery: "discovery",
  financial: "financial",
  other: "other",
};

/** What papers call somebody who is no party. For whom another firm's lawyers act, a name alone doesn't say. */
const ROLES: Partial<Record<ReadRole, string>> = {
  insurer: "insurer",
  opposing_counsel: "counsel",
  witness: "witness",
};

export function mapByRules(files: readonly MappedFile[], pages: readonly ReadPage[], firmName: string): MapContent {
  const classes = new Map<string, number>();
  for (const { documentClass = "other" } of files) classes.set(documentClass, (classes.get(documentClass) ?? 0) + 1);
  const kinds = [...classes].sort((a, b) => b[1] - a[1]).map(([name, count]) => counted(count, name, PLURALS[name]));
  const cast = readNames(pages, firmName).parties.map(({ name, role, side }) => {
    const known = side ?? ROLES[role];
    return { name, ...(known && { role: known }) };
  });
  const timeline = files.flatMap(({ filename, title, dates }) =>
    dates.slice(0, 1).map((date) => ({ date, label: title ?? filename })),
  );
  return {
    summary: `${counted(files.length, "document was", "documents were")} read: ${kinds.join(", ")}.`,
    cast: cast.slice(0, MAX_ROWS),
    timeline: timeline
      .sort((a, b) => a.date.localeCompare(b.date))
      .slice(0, MAX_ROWS)
      .map(({ date, label }) => ({ date: asWritten(date), label })),
  };
}
