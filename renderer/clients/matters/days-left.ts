import { DAY_MS } from "../../../shared/day-ms";
import { relativeTime } from "../../kit";
import type { ShelfView } from "./use-closed-and-deleted-matters";

type ShelfMatter = { updatedAt: number; archivedAt?: number; deletedAt?: number; recoverableUntil?: number };

/** When a matter was put away, and how long a deleted one can still be restored. */
export function shelfFacts(view: ShelfView, matter: ShelfMatter): string {
  if (view === "archived") return `Closed ${relativeTime(matter.archivedAt ?? matter.updatedAt)}`;
  const since = `Deleted ${relativeTime(matter.deletedAt ?? matter.updatedAt)}`;
  return matter.recoverableUntil ? `${since} · ${daysLeft(matter.recoverableUntil)}d left to restore` : since;
}

const daysLeft = (until: number): number => Math.max(0, Math.ceil((until - Date.now()) / DAY_MS));
