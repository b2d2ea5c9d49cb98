// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTrails } from "./recent-places";
import { openSpokenFirm } from "./spoken-firm.fixture";

/**
 * Asks the look-up and go-to tools about a fixture firm on a fixed morning, and checks the memory
 * of visited places on its own. Events and tasks are written straight into the backend and read
 * back through the spoken tool. Events are given in UTC and tasks in local time, which is the
 * difference the schedule has to respect. Months count from zero, so 10 is November.
 */
const NOW = new Date(2026, 10, 4, 10).getTime(); // a Wednesday

// Only Date is faked: real timers keep running, so awaited backend calls need no advancing.
beforeEach(() => void vi.useFakeTimers({ now: NOW, toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

test("a day has the events of its date and the tasks of its hours", async () => {
  const { talk, backend, matterId, organizationId, people } = await openSpokenFirm();
  await backend.run(async (ctx) => {
    const event = { organizationId, matterId, eventType: "hearing", source: "user_entered" } as const;
    const place = { organizationId, matterId, createdBy: people.lead, kind: "todo", status: "open" } as const;
    const add = (title: string, startAt: number) => ctx.db.insert("matterCalendarEvents", { ...event, title, startAt });
    await add("Yesterday's call", Date.UTC(2026, 10, 3, 9));
    // An event at exactly midnight UTC is told as lasting all day, while the hearing at 13:05 UTC
    // keeps its clock time in whatever zone the test runs.
    await add("Answer due", Date.UTC(2026, 10, 4));
    await add("Hearing", Date.UTC(2026, 10, 4, 13, 5));
    // This is the single entry counted in laterThisWeek. Yesterday's call must show up in neither
    // part of the answer.
    await add("Sunday brunch", Date.UTC(2026, 10, 8, 11));
    // Half past midnight local time is still November 3 in UTC for zones ahead of it, so the task
    // is listed today only if its day is taken locally.
    const dueAt = new Date(2026, 10, 4, 0, 30).getTime();
    await ctx.db.insert("tasks", { ...place, title: "Night filing", priority: "normal", dueAt });
  });
  const { call } = talk("/today");
  const { today, laterThisWeek } = await call("look_up", { what: "schedule" });
  const entries = (today as { title: string; time: string }[]).map(({ title, time }) => `${time} ${title}`);
  // The entries are sorted as text, where "12:30" comes before "1:05" because "2" sorts before
  // ":". The order of the tool's own answer is not checked.
  expect([entries.sort(), laterThisWeek]).toEqual([
    ["12:30 AM Night filing", "1:05 PM Hearing", "all day Answer due"],
    1,
  ]);
  const { deadlines } = await call("look_up", { what: "deadlines" });
  expect(deadlines).toContainEqual(expect.objectContaining({ title: "Answer due", date: "Wed Nov 04 2026" }));
});

test("a matter's deadlines are told however many the firm has before them", async () => {
  const { talk, backend, matterId, organizationId } = await openSpokenFirm();
  await backend.run(async (ctx) => {
    const event = { organizationId, eventType: "filing_deadline", source: "user_entered" } as const;
    const lease = (await ctx.db.query("projects").collect()).find(({ name }) => name.startsWith("Lease"));
    // Days 5 to 25 give 21 briefs, one more than the 20 deadlines that are told at once.
    for (let day = 5; day < 26; day++) {
      const startAt = Date.UTC(2026, 10, day);
      await ctx.db.insert("matterCalendarEvents", { ...event, matterId, title: `Brief ${day}`, startAt });
    }
    const last = { title: "Answer to the landlord", startAt: Date.UTC(2026, 11, 1), matterId: lease?._id ?? matterId };
    await ctx.db.insert("matterCalendarEvents", { ...event, ...last });
  });
  const { call } = talk("/today");
  expect(await call("look_up", { what: "deadlines" })).toMatchObject({ more: true });
  // The December deadline lies behind all the briefs, so it is found only if the rows are narrowed
  // to the matter before they are cut. The exact match also shows that no "more" is added.
  const ofLease = await call("look_up", { what: "deadlines", matter: "Lamont Street" });
  expect(ofLease).toEqual({ deadlines: [expect.objectContaining({ title: "Answer to the landlord" })] });
});

test("a place that unsaved text keeps the user from is not called open", async () => {
  const { talk } = await openSpokenFirm();
  const { call, address, hold } = talk("/today");
  // From here on the window refuses to leave its page, so the tool has to report failure though
  // the matter was found.
  hold();
  expect(await call("go_to", { matter: "unit thirteen" })).toMatchObject({ ok: false });
  expect(address()).toBe("/today");
});

test("where the user was is remembered for each firm, and what is no place is left out", () => {
  const key = "tolvo.voice.places.firm-1";
  // Nine clients, c0 to c8, are stored behind two entries that are no place. Eight places are
  // kept: the visit to c3 moves it to the front, and c8 drops out.
  const stored = Array.from({ length: 9 }, (_, place) => ({ kind: "client", id: `c${place}` }));
  localStorage.setItem(key, JSON.stringify([{ kind: "chat", id: "x" }, null, ...stored]));
  const trails = createTrails();
  const last = { path: "/clients/c3", clientId: "c3" as never, matterId: undefined, chatId: "chat" as never };
  // A visit with no firm known yet leaves its chat in the list but adds no place.
  trails.visit({ ...last, clientId: undefined, matterId: "m" as never }, undefined);
  trails.visit(last, "firm-1");
  expect(trails.chats()).toEqual([{ matterId: "m", chatId: "chat" }]);
  expect(trails.places().map(({ id }) => id)).toEqual(["c3", "c0", "c1", "c2", "c4", "c5", "c6", "c7"]);
  trails.visit(last, "firm-2"); // the window is still about to leave the page
  trails.visit({ path: "/today" }, "firm-2");
  expect([trails.places(), trails.chats()]).toEqual([[], []]);
  // A fresh set of trails has nothing in memory, so c3 can only come from what was stored for the
  // first firm.
  const again = createTrails();
  again.visit({ path: "/today" }, "firm-1");
  expect(again.places()[0]).toEqual({ kind: "client", id: "c3" });
});
