/**
 * Whose clients the list shows (one's own or all of the firm's), in which order, and who may look at the deleted ones.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { runsFirm } from "../../../shared/matters/roles";
import type { ColumnSort, SortDirection } from "../../kit";
import { sortByColumn } from "../../kit/lists/sort";

export type ClientRow = FunctionReturnType<typeof backend.clients.list>[number];
export type ClientSortKey = "name" | "matters" | "lead" | "status" | "activity";
export type ClientView = "active" | "archived" | "deleted" | "attention";
export type ClientScope = "mine" | "firm";

export const CLIENT_SORT_FIRST_DIR: Record<ClientSortKey, SortDirection> = {
  name: "asc",
  matters: "desc",
  lead: "asc",
  status: "asc",
  activity: "desc",
};
export const CLIENT_SORT_DEFAULT: ColumnSort<ClientSortKey> = { key: "activity", dir: "desc" };

const STATUS_RANK: Record<string, number> = { active: 0, prospect: 1, inactive: 2 };

/** Closed clients are everybody's; of the others the user sees their own until they ask for all. */
export function shownClients(
  rows: readonly ClientRow[],
  { view, scope }: { view: ClientView; scope: ClientScope },
  sort: ColumnSort<ClientSortKey>,
): ClientRow[] {
  const kept = rows.filter((row) => view === "archived" || scope === "firm" || row.mine);
  return sortByColumn(kept, sort, clientSortValue, clientTieBreak);
}

function clientSortValue(row: ClientRow, key: ClientSortKey): string | number | undefined {
  if (key === "name") return row.name;
  if (key === "matters") return row.matters;
  if (key === "lead") return row.lead?.name;
  return key === "status" ? (STATUS_RANK[row.status] ?? 9) : row.lastActivity;
}

const clientTieBreak = (a: ClientRow, b: ClientRow) => b.lastActivity - a.lastActivity || a.name.localeCompare(b.name);

/** Favourites stand apart where there are any; closed clients are one list. */
export function toGroups(
  rows: readonly ClientRow[],
  view: ClientView,
): { label?: string; rows: readonly ClientRow[] }[] {
  const favorites = view === "active" ? rows.filter((row) => row.favorite) : [];
  if (favorites.length === 0) return [{ rows }];
  return [
    { label: "Favorites", rows: favorites },
    { label: "Clients", rows: rows.filter((row) => !row.favorite) },
  ];
}

/** Coarser than `relativeTime`: of a client one wants to know the day. */
export function relTime(time: number, now = Date.now()): string {
  const hours = (now - time) / 3_600_000;
  if (hours < 1) return "Just now";
  if (hours < 24) return `${Math.floor(hours)}h ago`;
  const days = Math.floor(hours / 24);
  if (days === 1) return "Yesterday";
  return days < 7 ? `${days}d ago` : DAY.format(time);
}

const DAY = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", year: "2-digit" });

export const clientFacts = ({ primaryContact, email, isOrg }: ClientRow): string =>
  [primaryContact || email, isOrg ? "Organization" : "Individual"].filter(Boolean).join(" · ");

const VIEWS: { id: ClientView; label: string }[] = [
  { id: "active", label: "Active" },
  { id: "archived", label: "Closed" },
  { id: "deleted", label: "Deleted" },
  { id: "attention", label: "Needs attention" },
];

/** Only who runs the firm sees what was deleted, and what needs attention. */
export const viewsFor = (role: string | null | undefined): typeof VIEWS => (runsFirm(role) ? VIEWS : VIEWS.slice(0, 2));

/** Beside the list's name. */
export function bandNote(view: ClientView, count: number | undefined): string | undefined {
  if (view === "deleted") return "erased after 30 days";
  if (view === "attention") return "checked nightly";
  return view === "archived" && count !== undefined ? `${count} archived` : undefined;
}
