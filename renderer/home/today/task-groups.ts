/** When a task counts as due today, this week or later; one without a date comes later. */
import { startOfLocalDay } from "../../kit";
import { addDays } from "../../platform/own-days";

export const TGROUPS = [
  { id: "today", name: "Today" },
  { id: "week", name: "This week" },
  { id: "later", name: "Later" },
] as const;

export type TaskGroup = (typeof TGROUPS)[number]["id"];

export const DUE_LABEL: Record<TaskGroup, string> = { today: "Today", week: "This wk", later: "Later" };

export function taskGroupOf(dueAt: number | null | undefined, now = Date.now()): TaskGroup {
  if (dueAt === null || dueAt === undefined) return "later";
  const day = startOfLocalDay(dueAt);
  if (day <= startOfLocalDay(now)) return "today";
  return day <= addDays(now, 6) ? "week" : "later";
}

/** Each group keeps the order given. */
export function groupTasks<Task extends { dueAt?: number | null }>(tasks: readonly Task[], now = Date.now()) {
  const groups: Record<TaskGroup, Task[]> = { today: [], week: [], later: [] };
  for (const task of tasks) groups[taskGroupOf(task.dueAt, now)].push(task);
  return groups;
}
