/*
 * Checks what the home queries show to different people of a firm while the clock stands still at
 * NOW. Each test opens a firm of its own, fills it and then asks the queries as one or more of its
 * people. Rows inserted straight into the tables set up states and amounts directly, while calls
 * of the public mutations also exercise the rules of those mutations. Where days matter, the
 * caller passes newYork, whose Sunday is not yet over although Monday has begun in UTC.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { codeOf, openFirm } from "./firm.fixture";

// Sunday evening in New York, and Monday already in Greenwich.
const NOW = Date.UTC(2026, 2, 9, 2);
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

/**
 * today is a calendar day written as midnight in UTC; the other three are instants. Midnight in
 * New York is 05:00 UTC before the change of clocks and 04:00 after it, so this week lasts 167
 * hours instead of 168.
 */
const newYork = {
  today: Date.UTC(2026, 2, 8),
  monday: Date.UTC(2026, 2, 2, 5),
  // The clocks changed in the night before.
  midnight: Date.UTC(2026, 2, 8, 5),
  nextMonday: Date.UTC(2026, 2, 9, 4),
};

// Events are placed by calendar day and tasks by instant, so each kind gets entries on both sides
// of the week's edges.
test("the week and what is overdue are counted in the caller's own days", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  const event = (title: string, startAt: number, eventType: "filing_deadline" | "hearing") =>
    backend.run((ctx) =>
      ctx.db.insert("matterCalendarEvents", {
        organizationId,
        matterId,
        title,
        startAt,
        eventType,
        source: "user_entered",
      }),
    );
  // Without an assignee the task stays with its creator, so it counts among the lead's own.
  const task = (title: string, dueAt: number) =>
    backend.run((ctx) =>
      ctx.db.insert("tasks", {
        organizationId,
        matterId,
        title,
        dueAt,
        createdBy: people.lead,
        kind: "todo",
        status: "open",
        priority: "normal",
      }),
    );
  // One day before the week's Monday, 2 March: absent from the week, but the one overdue deadline.
  await event("Sunday before", Date.UTC(2026, 2, 1), "filing_deadline");
  await event("Monday", Date.UTC(2026, 2, 2, 9), "hearing");
  await event("Today", Date.UTC(2026, 2, 8), "filing_deadline");
  // The week ends with Sunday 8 March, so this is no deadline of the week but the next one after
  // it.
  await event("Tomorrow", Date.UTC(2026, 2, 9), "filing_deadline");
  // Due before the week, so it is missing from weekEvents, yet it still counts as an open task.
  await task("Late", Date.UTC(2026, 2, 1));
  // 03:59 UTC is 23:59 on Sunday in New York, just before nextMonday. The task below is due
  // exactly at nextMonday, which is an exclusive end, and falls out.
  await task("Last minute of today", Date.UTC(2026, 2, 9, 3, 59));
  await task("First minute of tomorrow", Date.UTC(2026, 2, 9, 4));

  const { kpis, weekEvents } = await as("lead").query(api.home.overview, { organizationId, days: newYork });
  expect(weekEvents.map(({ title }) => title)).toEqual(["Monday", "Today", "Last minute of today"]);
  // The hearing is no deadline, so only "Today" counts for the week. Open tasks count whenever
  // they are due, hence 3.
  expect(kpis).toMatchObject({
    deadlinesThisWeek: 1,
    nextDeadline: Date.UTC(2026, 2, 9),
    overdue: 1,
    openTasks: 3,
  });

  // What is due today is not overdue yet, so "Today" must not appear here.
  const deadlines = await as("lead").query(api.home.deadlinesAll, { organizationId, today: newYork.today });
  expect(deadlines.filter(({ isOverdue }) => isOverdue).map(({ title }) => title)).toEqual(["Sunday before"]);

  // What was shared with a guest stands in the guest's own organisation, dates included.
  const ownId = await backend.run(async (ctx) => {
    // This organisation is given no matter of its own, so whatever the guest sees under it comes
    // from the shared one.
    const own = { name: "guest", isPersonal: true, ownerUserId: people.guest, slug: "guest", edition: "firm" as const };
    const id = await ctx.db.insert("organizations", own);
    const seat = { organizationId: id, userId: people.guest, role: "owner" as const, status: "active" as const };
    await ctx.db.insert("organizationMembers", seat);
    return id;
  });
  const ofGuest = await as("guest").query(api.home.deadlinesAll, { organizationId: ownId, today: newYork.today });
  expect(ofGuest.map(({ title, matterName }) => [title, matterName])).toEqual(
    deadlines.map(({ title, matterName }) => [title, matterName]),
  );
  // So does what happens there, but for who stands on the matter and why.
  // Looking at an empty chat is nothing that happened; the first question is.
  await as("lead").mutation(api.chats.createChat, { matterId, title: "Opening Chat" });
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId, title: "Rent" });
  // The question is what makes this chat count as activity; the one opened before it stays empty
  // and must not be listed.
  await as("lead").mutation(api.chats.queueUserMessage, { chatId, content: "When is it due?" });
  // Both changes to the team must stay hidden from the guest. The second also takes the outsider
  // off the matter again, on which the last check relies.
  await as("lead").mutation(api.matterTeam.assign, { matterId, userId: people.outsider, role: "paralegal" });
  await as("lead").mutation(api.matterTeam.unassign, { matterId, userId: people.outsider });
  const { activity } = await as("guest").query(api.home.overview, { organizationId: ownId, days: newYork });
  // The whole list is compared, so an entry for the empty chat or for the team would fail here.
  expect(activity.map(({ action }) => action)).toEqual(["chat.create"]);

  // Somebody of the firm who is not on the matter sees none of it.
  const outsider = await as("outsider").query(api.home.overview, { organizationId, days: newYork });
  // A member of the firm who is off the matter gets empty lists and a zero, not an error.
  expect([outsider.weekEvents, outsider.activity, outsider.kpis.activeMatters]).toEqual([[], [], 0]);
});

// The open task is written first and is thus the oldest. Reading the newest 1000 tasks regardless
// of state would stop among the 1001 done ones; reading each state by itself still finds it.
test("an open task outlasts a thousand done ones, and stays with whoever asked for it", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  await backend.run(async (ctx) => {
    const task = { organizationId, matterId, createdBy: people.lead, kind: "todo", priority: "normal" } as const;
    await ctx.db.insert("tasks", { ...task, title: "Serve", status: "open", assigneeId: people.paralegal });
    for (let number = 0; number < 1001; number++) await ctx.db.insert("tasks", { ...task, title: "x", status: "done" });
  });
  // The lead finds the task as its creator, the paralegal as its assignee. It comes first because
  // open tasks are sorted before done ones.
  for (const who of ["lead", "paralegal"] as const) {
    expect((await as(who).query(api.home.tasksAll, { organizationId }))[0]).toMatchObject({ title: "Serve" });
  }
  // Unlike the full list, the overview leaves out what was handed to somebody else, so the lead's
  // day is empty.
  const dayOf = async (who: "lead" | "paralegal") => (await as(who).query(api.home.overview, { organizationId })).tasks;
  expect([await dayOf("lead"), (await dayOf("paralegal")).map(({ title }) => title)]).toEqual([[], ["Serve"]]);
});

test("drafts of the assistant are counted and listed for those who work on their matters", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  const paper = { organizationId, matterId, fileType: "docx", sizeBytes: 1, status: "ready", updatedAt: NOW } as const;
  const store = (filename: string, source: "generated" | "upload", archivedAt?: number) =>
    backend.run((ctx) =>
      ctx.db.insert("documents", {
        ...paper,
        filename,
        source,
        archivedAt,
        storageKey: filename,
        uploadedBy: people.lead,
      }),
    );
  // Only this paper is a draft: the next one is archived and the last was uploaded.
  await store("Answer.docx", "generated");
  await store("Older.docx", "generated", NOW);
  await store("Lease.docx", "upload");
  const drafts = await as("paralegal").query(api.home.workProductAll, { organizationId });
  expect(drafts.map(({ name, matterName }) => [name, matterName])).toEqual([["Answer.docx", "Harlow v. Ostrava"]]);
  // The overview gets its number from a count and workProductAll lists rows, so the two ways are
  // checked separately.
  expect((await as("owner").query(api.home.overview, { organizationId })).kpis.workProduct).toBe(1);
  expect(await as("outsider").query(api.home.workProductAll, { organizationId })).toEqual([]);
});

// The foreign dates share day and kind with the firm's own deadline, so sorting by date alone
// would not bring the firm's own to the front.
test("whatever another firm writes on a matter that it shares, Today opens with the firm's own deadlines", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  const due = { title: "Answer is due", startAt: newYork.today, eventType: "filing_deadline" } as const;
  await as("lead").mutation(api.matterCalendarEvents.create, { ...due, matterId, source: "user_entered" });
  // Each character takes three bytes in UTF-8, so this is 3000 bytes. Repeated five times as a
  // description it makes 15,000 bytes an event, or 7.5 MB for the 500 events.
  const long = "語".repeat(1000);
  await backend.run(async (ctx) => {
    const firm = { name: "Other", isPersonal: false, slug: "other", edition: "firm" } as const;
    const otherId = await ctx.db.insert("organizations", firm);
    const theirs = { organizationId: otherId, name: "Shared", status: "active", updatedAt: NOW } as const;
    const sharedId = await ctx.db.insert("projects", { ...theirs, createdByUserId: people.stranger });
    const place = { organizationId: otherId, matterId: sharedId };
    // A viewer's seat on the matter is what brings the other firm's rows before the lead and the
    // owner.
    for (const userId of [people.lead, people.owner])
      await ctx.db.insert("projectMembers", { matterId: sharedId, userId, role: "viewer" });
    const date = { ...due, ...place, title: "Theirs", source: "user_entered", description: long.repeat(5) } as const;
    for (let count = 0; count < 500; count++) await ctx.db.insert("matterCalendarEvents", date);
  });
  await backend.run(async (ctx) => {
    // The newest project is the shared one, as long as no other is created after it.
    const place = await ctx.db.query("projects").order("desc").first();
    if (!place) throw new Error("The shared matter is missing.");
    const file = { fileType: "docx", sizeBytes: 1, storageKey: "key", source: "generated", status: "ready" } as const;
    // Three long names make 9000 bytes a document, about 13.5 MB for all 1500.
    const names = { filename: long, sourcePath: long, displayTitle: long, updatedAt: NOW, uploadedBy: people.stranger };
    const { _id, organizationId: otherId } = place;
    for (let count = 0; count < 1500; count++)
      await ctx.db.insert("documents", { ...file, ...names, matterId: _id, organizationId: otherId });
  });
  for (const who of ["lead", "owner"] as const) {
    const { weekEvents, matters } = await as(who).query(api.home.overview, { organizationId, days: newYork });
    expect(weekEvents.map(({ title }) => title)).toContain("Answer is due");
    const all = await as(who).query(api.home.deadlinesAll, { organizationId, today: newYork.today });
    expect(all.map(({ title }) => title)).toContain("Answer is due");
    // It may be the other side's view of the same case, under the same name.
    const theirs = [all.find(({ title }) => title === "Theirs")?.matterName, ...matters.recent.map(({ name }) => name)];
    // One name comes from the deadlines and one from the recent matters. If the shared matter were
    // missing from either, or lacked the name of its firm, the two expected entries would not come
    // out.
    expect(theirs.filter((name) => name?.startsWith("Shared"))).toEqual(Array(2).fill("Shared (shared by Other)"));
  }
});

// The paralegal fills one matter with long entries for today, and the owner must still see another
// matter's deadline of the same day.
test("whoever works on one matter pushes no deadline of another off Today", async () => {
  const { backend, as, organizationId, matterId, people } = await openFirm();
  const due = { startAt: newYork.today, eventType: "filing_deadline", source: "user_entered" } as const;
  const long = { ...due, matterId, title: "Call", description: "語".repeat(5000) };
  const answers = [];
  // The calls run one after another, so the answers stand in the order of the attempts.
  for (let count = 0; count < 500; count++)
    answers.push(await codeOf(as("paralegal").mutation(api.matterCalendarEvents.create, long)));
  // The first entry is accepted and the last refused, so a limit is reached on the way; the test
  // does not fix at which entry.
  expect([answers[0], answers.at(-1)]).toEqual(["done", "INVALID"]);
  const otherId = await backend.run((ctx) =>
    ctx.db.insert("projects", {
      organizationId,
      name: "Other",
      status: "active",
      createdByUserId: people.owner,
      updatedAt: NOW,
    }),
  );
  // Created after the flood and on another matter, so the refusal above must not extend to it.
  await as("owner").mutation(api.matterCalendarEvents.create, { ...due, matterId: otherId, title: "Answer is due" });
  const { weekEvents } = await as("owner").query(api.home.overview, { organizationId, days: newYork });
  expect(weekEvents.map(({ title }) => title)).toContain("Answer is due");
});
