/*
 * Checks the day, clock, week and grouping helpers against fixed dates, some of them under several
 * time zones. A test that names a zone sets `process.env.TZ` before it calls `local`, because
 * `local` builds its moment in the zone that holds at that call. Event times are built with
 * `Date.UTC` instead, as events are read on the UTC clock and tasks on the local one.
 */
import { afterEach, expect, test } from "vitest";
import { dayOf, entriesOn, homeDays, mondayOf } from "../../platform/own-days";
import { agendaSpan, fmtAgendaTime, fmtChipTime, placeInMatter, weekRange } from "./day-words";
import { groupTasks, taskGroupOf } from "./task-groups";

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

/**
 * Months count from 1 here but from 0 in `Date.UTC`: `local(2026, 3, 5)` and `Date.UTC(2026, 2,
 * 5)` both mean 5 March.
 */
const local = (...date: [year: number, month: number, day: number, hour?: number, minute?: number]) =>
  new Date(date[0], date[1] - 1, date[2], date[3] ?? 0, date[4] ?? 0).getTime();

test.each(["America/New_York", "Pacific/Auckland", "UTC"])(
  "in %s an event keeps its date and clock, a task its moment",
  (TZ) => {
    process.env.TZ = TZ;
    // In Auckland this moment already falls on 6 March, yet the event must stay on the 5th at
    // 11:30p.
    const at = Date.UTC(2026, 2, 5, 23, 30);
    expect(dayOf({ startAt: at, isTask: false })).toBe(local(2026, 3, 5));
    expect(fmtChipTime({ startAt: at, isTask: false })).toBe("11:30p");
    const task = { startAt: local(2026, 3, 6, 0, 15), isTask: true };
    expect([dayOf(task), fmtChipTime(task)]).toEqual([local(2026, 3, 6), "12:15a"]);
  },
);

test.each(["America/New_York", "Asia/Dhaka"])("in %s a day is told in the order of the clocks shown", (TZ) => {
  process.env.TZ = TZ;
  // Five of the six entries belong to 5 March; the last task is on the 6th. The two "All day" are
  // the event at midnight UTC and the task at local noon. The list goes in reversed, so the order
  // expected has to come from `entriesOn`.
  const tasks = [local(2026, 3, 5, 8), local(2026, 3, 5, 12), local(2026, 3, 5, 0, 30), local(2026, 3, 6)];
  const events = [Date.UTC(2026, 2, 5, 10), Date.UTC(2026, 2, 5)];
  const entries = [
    ...tasks.map((startAt) => ({ startAt, isTask: true })),
    ...events.map((startAt) => ({ startAt, isTask: false })),
  ];
  const shown = entriesOn(local(2026, 3, 5), entries.toReversed());
  expect(shown.map(fmtChipTime)).toEqual(["All day", "All day", "12:30a", "8a", "10a"]);
});

test.each([
  [[0, 0], "All day", "All day"],
  [[9, 5], "9:05a", "9:05 AM"],
  [[12, 30], "12:30p", "12:30 PM"],
  [[13, 0], "1p", "1 PM"],
] as const)("%j reads %s and %s", ([hour, minute], chip, agenda) => {
  const entry = { startAt: Date.UTC(2026, 0, 5, hour, minute), isTask: false };
  const { time, ampm } = fmtAgendaTime(entry);
  expect([fmtChipTime(entry), `${time} ${ampm}`]).toEqual([chip, agenda]);
  // An end adds nothing when it equals the start, nor when it falls on midnight, which has no
  // clock time to show.
  expect(agendaSpan({ ...entry, endAt: entry.startAt })).toBe(agenda);
  expect(agendaSpan({ ...entry, endAt: Date.UTC(2026, 0, 9) })).toBe(agenda);
});

test("weeks begin on Monday, also when the clocks change in them", () => {
  process.env.TZ = "America/New_York";
  // The clocks change on Sunday, 8 March.
  const now = local(2026, 3, 4, 22);
  expect(mondayOf(now)).toBe(local(2026, 3, 2));
  // "This week" reaches six days past now, not to Sunday: from Wednesday 4 March through the whole
  // of Tuesday the 10th.
  expect(taskGroupOf(local(2026, 3, 10, 23, 59), now)).toBe("week");
  expect(taskGroupOf(local(2026, 3, 11), now)).toBe("later");
  expect([weekRange(local(2026, 1, 5)), weekRange(local(2026, 1, 26))]).toEqual(["JAN 5 – 11", "JAN 26 – FEB 1"]);
  // Sunday evening is Monday already in Greenwich.
  expect(homeDays(local(2026, 3, 8))).toEqual({
    today: Date.UTC(2026, 2, 8),
    monday: local(2026, 3, 2),
    midnight: local(2026, 3, 8),
    nextMonday: local(2026, 3, 9),
  });
});

test("an entry leads to where it stands", () => {
  expect(placeInMatter({ id: "e", matterId: "m", isTask: true })).toBe("/matters/m?section=tasks");
  expect(placeInMatter({ id: "e", matterId: "m", isTask: false })).toBe("/matters/m?section=calendar&entry=e");
});

test("what is late is for today, what has no date for later", () => {
  const now = local(2026, 5, 6, 12);
  const [late, undated, soon] = [{ dueAt: local(2026, 5, 5) }, { dueAt: null }, { dueAt: local(2026, 5, 7) }];
  expect(groupTasks([undated, soon, late], now)).toEqual({ today: [late], week: [soon], later: [undated] });
});
