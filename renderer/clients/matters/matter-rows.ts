/** Which matters the list shows (one's own or the firm's, by practice, by name), and how it is sorted and grouped. */
import { practiceLabelFor } from "../../../shared/editions";
import { plainLetters } from "../../../shared/text/plain-letters";
import { type ColumnSort, type SortDirection, sortByColumn } from "../../kit/lists/sort";

export type MatterSortKey = "name" | "practice" | "owner" | "activity";

/**
 * Words start from A, times from the newest.
 */
export const MATTER_SORT_FIRST_DIR: Record<MatterSortKey, SortDirection> = {
  name: "asc",
  practice: "asc",
  owner: "asc",
  activity: "desc",
};
export const MATTER_SORT_DEFAULT: ColumnSort<MatterSortKey> = { key: "activity", dir: "desc" };

/** What a cell without a value shows, and the group of matters without a practice. */
export const DASH = "—";

export type ListedMatter = {
  /**
   * Read from the last matter of the list only, by useMatterBook; toRow does not carry it over.
   */
  goesOn?: boolean;
  _id: string;
  name: string;
  clientName?: string;
  clientReference?: string;
  /** The other firm whose matter it is. */
  sharedBy?: string;
  /**
   * A key, not a label: toRow has practiceLabelFor turn it into the words that are shown, filtered
   * and grouped by.
   */
  matterType?: string;
  leadInitials?: string;
  leadName?: string;
  lastActivityAt?: number;
  updatedAt: number;
  favorite?: boolean;
  mine?: boolean;
  firmRole?: string;
};

/**
 * Derived from toRow, so a field added there reaches the list and the sorting without a second
 * declaration.
 */
export type MatterDirectoryRow = ReturnType<typeof toRow>;

/**
 * A missing practice stays undefined here and becomes DASH only where it is shown or grouped, so
 * that sorting can still tell it from a real label. The activity time falls back to updatedAt: 30
 * and 40 give 40, 20 alone gives 20.
 */
export function toRow(matter: ListedMatter, edition: string) {
  return {
    id: matter._id,
    name: matter.name,
    client: matter.clientName ?? matter.clientReference,
    sharedBy: matter.sharedBy,
    practice: matter.matterType ? practiceLabelFor(edition, matter.matterType) : undefined,
    leadInitials: matter.leadInitials,
    leadName: matter.leadName,
    activityAt: matter.lastActivityAt ?? matter.updatedAt,
    favorite: matter.favorite === true,
    mine: matter.mine === true,
    observed: matter.firmRole === "observer",
  };
}

/**
 * The practice is a label as toRow makes it, or “all”; a matterType key would match no row.
 */
export type MatterFilter = { scope: "mine" | "firm"; practice: string; search: string };

export function shownMatters(
  rows: MatterDirectoryRow[],
  { scope, practice, search }: MatterFilter,
  sort: ColumnSort<MatterSortKey>,
): MatterDirectoryRow[] {
  // Trimming only decides whether there is a search; the blanks themselves are kept. “smith ”
  // therefore does not find “Smithson”, while “  ” becomes the empty text, which every name
  // includes.
  const wanted = search.trim() ? plainLetters(search) : "";
  // All three conditions must hold, and the search is met by either the name or the client. Both
  // sides go through plainLetters, otherwise capitals would keep “SMITHSON” from matching.
  const kept = rows.filter(
    (row) =>
      (scope === "firm" || row.mine) &&
      (practice === "all" || row.practice === practice) &&
      [row.name, row.client ?? ""].some((name) => plainLetters(name).includes(wanted)),
  );
  return sortByColumn(kept, sort, matterSortValue, matterTieBreak);
}

/**
 * The owner column sorts by the lead's name, so a matter with initials alone counts as having no
 * value, and such rows go last in either direction.
 */
function matterSortValue(row: MatterDirectoryRow, key: MatterSortKey): string | number | undefined {
  if (key === "name") return row.name;
  if (key === "practice") return row.practice;
  return key === "owner" ? row.leadName : row.activityAt;
}

/**
 * Rows of equal value stand newest first, 40 before 20, and by name when the times are equal too.
 */
const matterTieBreak = (a: MatterDirectoryRow, b: MatterDirectoryRow) =>
  b.activityAt - a.activityAt || a.name.localeCompare(b.name);

/** One group for each practice, in plain order of the labels; matters without one come last. */
export function groupByPractice(rows: MatterDirectoryRow[]): [practice: string, rows: MatterDirectoryRow[]][] {
  const groups = new Map<string, MatterDirectoryRow[]>();
  for (const row of rows) {
    const practice = row.practice ?? DASH;
    groups.set(practice, [...(groups.get(practice) ?? []), row]);
  }
  // The comparison by character code is what puts the dash last, since it lies above the Latin
  // letters; localeCompare could sort it before them. Map keys are unique, so two labels are never
  // equal here.
  return [...groups].sort(([a], [b]) => (a < b ? -1 : 1));
}

export function countBadge(rows: MatterDirectoryRow[]): string {
  const observed = rows.filter((row) => row.observed).length;
  const active = `${rows.length - observed} active`;
  return observed > 0 ? `${active} · ${observed} observed` : active;
}

/** With `goesOn` the firm has more matters than one list can hold. */
export function footerLine(shown: number, all: number, goesOn = false): string {
  // The plural follows the total, not the number shown: “1 of 4 active matters”.
  const matters = `active matter${all === 1 ? "" : "s"}`;
  if (goesOn) return `Showing ${shown} of the newest ${all} ${matters}; the firm has more`;
  return shown === all ? `Showing all ${all} ${matters}` : `Showing ${shown} of ${all} ${matters}`;
}

/**
 * The cases go from the widest reason to the narrowest, and the order matters: with no matters at
 * all, advice about filters would mislead.
 */
export function emptyReason(
  all: number,
  mine: number,
  filter: MatterFilter,
  { canImport, seesAll }: { canImport: boolean; seesAll: boolean },
): { title: string; sub: string } {
  if (all === 0 && !seesAll) {
    return {
      title: "No matters yet",
      sub: "You see the matters on whose team you are. Ask a colleague to put you on theirs, or open a new one.",
    };
  }
  if (all === 0) {
    return {
      title: "No matters yet",
      sub: canImport
        ? "Create your first matter — or import your whole caseload from your office drive."
        : "Create your first matter to get started.",
    };
  }
  // Applies only when the scope alone emptied the list. With a search or a practice set as well,
  // the general text about filters below is used.
  if (filter.scope === "mine" && mine === 0 && !filter.search.trim() && filter.practice === "all") {
    return {
      title: "No matters assigned to you",
      sub: "You're not staffed on any active matter here — switch to Firm matters to see the whole firm's.",
    };
  }
  return { title: "No matters match these filters", sub: "Try clearing a filter or widening your search." };
}
