/** What Today counts and picks without reading a whole firm, against a look at everything. */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { api, internal } from "./_generated/api";
import { openFirm } from "./firm.fixture";
import { registerDocument } from "./lib/documents/documentRecords";

const HOUR_MS = 3600_000;
const STEPS = 160;
/**
 * Monday 9 March 2026, 02:00 in UTC. The 160 steps of a minute end at 04:39, so clocks 10 and 5
 * hours behind stay on Sunday 8 March throughout, and the other three offsets stay on Monday 9
 * March.
 */
const NOW = Date.UTC(2026, 2, 9, 2);
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

type Firm = Awaited<ReturnType<typeof openFirm>>;

// A seed replays one fixed series of changes, so a failure can be repeated from the seed in the
// title and the step in the message. Changes and time offsets draw from one generator: an extra
// draw anywhere shifts all later choices.
test.each([1, 2, 3])("after random changes Today says what a look at everything says (%i)", async (seed) => {
  const firm = await openFirm();
  const pick = random(seed);
  const { organizationId } = firm;
  for (let step = 0; step < STEPS; step++) {
    // Names and activity times are taken from this clock, so moving it a minute per step keeps
    // those of different steps apart.
    vi.setSystemTime(NOW + step * 60_000);
    // The recount below falls between the change and the comparison of step 40: the five looks at
    // steps 0 to 32 come before it, the later ones after.
    await change(firm, pick);
    // Until then the firm has no stored count.
    if (step === STEPS / 4) await firm.backend.mutation(internal.firmCounts.recount, { organizationId });
    if (step % 8 !== 0) continue;
    const hoursFromUtc = pick([-10, -5, 0, 9, 13]);
    const days = daysAt(hoursFromUtc);
    for (const who of ["owner", "lead", "paralegal"] as const) {
      const { kpis, matters, weekEvents, unlisted } = await firm
        .as(who)
        .query(api.home.overview, { organizationId, days });
      // Week titles are sorted on both sides, as only their presence matters there. Matter names
      // keep their order, since newest first is part of the answer.
      const shown = {
        total: kpis.activeMatters,
        overdue: kpis.overdue,
        drafts: kpis.workProduct,
        deadlines: kpis.deadlinesThisWeek,
        next: kpis.nextDeadline,
        week: weekEvents.map(({ title }) => title).sort(),
        unlisted: unlisted.map(({ startAt, count }) => [startAt, count]),
        matters: [matters.total, matters.favorites, matters.recent].map((part) =>
          typeof part === "number" ? part : part.map(({ name }) => name),
        ),
      };
      expect(shown, `${who}, step ${step}`).toEqual(await lookAtEverything(firm, who, days));
    }
  }
});

/**
 * Makes at most one random change, on targets read from the tables just before. An empty list
 * makes pick return undefined, so an id may be missing, and an action without its target does
 * nothing in that step.
 */
async function change({ as, backend, organizationId, partyId, people }: Firm, pick: Pick): Promise<void> {
  const owner = as("owner");
  const { matters, events, papers } = await backend.run(async (ctx) => ({
    matters: await ctx.db.query("projects").collect(),
    events: await ctx.db.query("matterCalendarEvents").collect(),
    papers: await ctx.db.query("documents").collect(),
  }));
  const now = Date.now();
  const open = matters.filter(({ status }) => status === "active");
  const matterId = pick(open)?._id;
  const archivedId = pick(matters.filter(({ status }) => status === "archived"))?._id;
  const deletedId = pick(matters.filter(({ status }) => status === "deleted"))?._id;
  const eventId = pick(events.filter((event) => open.some(({ _id }) => _id === event.matterId)))?._id;

  const ofMatter = papers.filter((paper) => paper.matterId === matterId);
  const paperId = pick(ofMatter)?._id;
  // Decides the direction of the archiving action below: an archived paper is brought back,
  // another one is archived.
  const { archivedAt } = ofMatter.find(({ _id }) => _id === paperId) ?? {};

  const openOne = () => {
    const matter = { organizationId, clientPartyId: partyId, name: `Matter ${now}`, conflictResolution: "Seen" };
    return as(pick(["owner", "lead"])).mutation(api.projects.create, matter);
  };
  // Without an active matter there is nothing to change, so the step opens one and the run goes
  // on.
  if (!matterId) return void (await openOne());
  // Day 0 is Monday 9 March, so -7 is the Monday before and 3 is Thursday 12 March, which five of
  // the fourteen entries favour.
  const addDate = () =>
    owner.mutation(api.matterCalendarEvents.create, {
      matterId,
      title: `Date ${now}`,
      // On one day so many that Today lists a few and counts the rest.
      startAt: (Math.floor(NOW / DAY_MS) + pick([-40, -30, -12, -7, -1, 0, 1, 3, 3, 3, 3, 3, 6, 8])) * DAY_MS,
      eventType: pick(["filing_deadline", "statute_of_limitations", "hearing"] as const),
      source: "user_entered",
    });
  const addPaper = () =>
    backend.run(async (ctx) => {
      const source = pick(["generated", "generated", "upload"] as const);
      const file = { storageKey: `paper-${now}`, sizeBytes: 1, fileType: "docx" } as const;
      const paper = { organizationId, matterId, filename: "Paper.docx", source, uploadedBy: people.owner, ...file };
      await registerDocument(ctx, paper);
    });
  const place = { matterId, userId: people.paralegal };
  // Repeating an entry raises its odds: ten of the 24 add a matter, a date or a paper. Only the
  // chosen function runs, along with the draws inside it.
  const act = pick([
    openOne,
    openOne,
    openOne,
    openOne,
    addDate,
    addDate,
    addDate,
    addPaper,
    addPaper,
    addPaper,
    () =>
      paperId && owner.mutation(api.documents.setArchived, { matterId, documentIds: [paperId], archived: !archivedAt }),
    () => paperId && owner.mutation(api.documents.deleteDocument, { documentId: paperId }),
    () =>
      eventId &&
      owner.mutation(api.tasks.setStatus, { id: eventId, status: pick(["done", "dismissed", "open"] as const) }),
    () => owner.mutation(api.projects.update, { matterId, solWaived: pick([true, false]) }),
    () => owner.mutation(api.projects.archive, { matterId }),
    () => archivedId && owner.mutation(api.projects.unarchive, { matterId: archivedId }),
    () => owner.mutation(api.projects.softDelete, { matterId: pick([matterId, archivedId ?? matterId]) }),
    () => deletedId && owner.mutation(api.projects.restore, { matterId: deletedId }),
    () => owner.mutation(api.projects.purgeNow, { matterId: deletedId ?? matterId }),
    () => owner.mutation(api.matterTeam.assign, { ...place, role: "paralegal" }),
    () => owner.mutation(api.matterTeam.unassign, place),
    () => owner.mutation(api.projects.toggleFavorite, { matterId }),
    () => backend.run((ctx) => ctx.db.patch(matterId, { lastActivityAt: now })),
    async () => {
      // About half of the removals are undone at once with the id that the removal returned, so
      // the counts are tested after the way back too.
      const removedId = eventId && (await owner.mutation(api.matterCalendarEvents.remove, { eventId }));
      if (removedId && pick([true, false])) await owner.mutation(api.matterCalendarEvents.restore, { removedId });
    },
  ]);
  await act();
}

/**
 * Derives the expected answer from five whole tables by plain filters, without an index or a
 * stored count. A rule that changes in the overview query has to change here as well.
 */
async function lookAtEverything({ backend, people }: Firm, who: "owner" | "lead" | "paralegal", days: Days) {
  const { matters, events, team, stars, papers } = await backend.run(async (ctx) => ({
    matters: await ctx.db.query("projects").collect(),
    events: await ctx.db.query("matterCalendarEvents").collect(),
    team: await ctx.db.query("matterTeam").collect(),
    stars: await ctx.db.query("favorites").collect(),
    papers: await ctx.db.query("documents").collect(),
  }));
  // The owner sees each open matter, the others only those with a team row of their own. The
  // favorites and recent lists below keep this order.
  const open = matters
    .filter(({ status }) => status === "active" || status === "on_hold")
    .filter(({ _id }) => who === "owner" || team.some((row) => row.matterId === _id && row.userId === people[who]))
    .sort((a, b) => (b.lastActivityAt ?? b.updatedAt) - (a.lastActivityAt ?? a.updatedAt));
  const isMarked = ({ _id }: { _id: string }) =>
    stars.some(({ targetId, userId }) => targetId === _id && userId === people[who]);
  const dated = events.filter((event) => !event.closed && open.some(({ _id }) => _id === event.matterId));
  // A hearing stands in the week but is no deadline.
  const deadlines = dated.filter(({ eventType }) => eventType !== "hearing").map(({ startAt }) => startAt);
  // getUTCDay gives 0 for Sunday, so (day + 6) % 7 is the number of days since Monday: 6 for
  // Sunday 8 March, which leads to 2 March, and 0 for Monday 9 March.
  const monday = days.today - ((new Date(days.today).getUTCDay() + 6) % 7) * DAY_MS;
  // An exclusive end, the midnight after Sunday: 9 March for the week of 2 March.
  const sunday = monday + 7 * DAY_MS;
  // Comparing for equality works because addDate writes midnights. The order of the titles matters
  // for the owner, who gets three for a day other than today and a count of the rest: five on 12
  // March give three titles and a count of 2.
  const week = Array.from({ length: 7 }, (_, place) => {
    const day = monday + place * DAY_MS;
    return { day, titles: dated.filter(({ startAt }) => startAt === day).map(({ title }) => title) };
  });
  // For 9 March this is 7 February, the -30 of addDate, which still counts. The -40 lies before it
  // and counts only as a limitation date.
  const earliest = Math.min(monday, days.today - 30 * DAY_MS);
  // The next deadline lies after this week but less than seven days ahead. On Sunday 8 March that
  // means 9 to 14 March; on a Monday the range is empty and the value undefined.
  return {
    total: open.length,
    // All of them were entered just now, so a limitation date counts however long ago it passed.
    overdue: dated.filter(
      ({ eventType, startAt }) =>
        startAt < days.today &&
        (eventType === "statute_of_limitations" || (eventType !== "hearing" && startAt >= earliest)),
    ).length,
    drafts: papers.filter(
      ({ matterId, source, archivedAt }) =>
        source === "generated" && !archivedAt && open.some(({ _id }) => _id === matterId),
    ).length,
    deadlines: deadlines.filter((at) => at >= days.today && at < sunday).length,
    next: deadlines.filter((at) => at >= sunday && at < days.today + 7 * DAY_MS).sort((a, b) => a - b)[0],
    week: week
      .flatMap(({ day, titles }) => (who === "owner" && day !== days.today ? titles.slice(0, 3) : titles))
      .sort(),
    unlisted: week
      .filter(({ day, titles }) => who === "owner" && day !== days.today && titles.length > 3)
      .map(({ day, titles }) => [day, titles.length - 3]),
    matters: [
      open.length,
      open.filter(isMarked).map(({ name }) => name),
      open
        .filter((matter) => !isMarked(matter))
        .slice(0, 6)
        .map(({ name }) => name),
    ],
  };
}

type Days = ReturnType<typeof daysAt>;

/** The days of somebody whose clock is that many hours ahead of Greenwich. */
function daysAt(hours: number) {
  // Shifts the clock first and then cuts to the day: 02:00 on Monday is 21:00 on Sunday at -5,
  // which gives 8 March, written as midnight in UTC.
  const today = Math.floor((Date.now() + hours * HOUR_MS) / DAY_MS) * DAY_MS;
  const monday = today - ((new Date(today).getUTCDay() + 6) % 7) * DAY_MS;
  // Turns a calendar day into the instant at which it begins there: 8 March at -5 begins at 05:00
  // UTC, at +9 at 15:00 UTC the day before.
  const moment = (day: number) => day - hours * HOUR_MS;
  return { today, monday: moment(monday), midnight: moment(today), nextMonday: moment(monday + 7 * DAY_MS) };
}

type Pick = <Item>(items: readonly Item[]) => Item;

/** The same choices for the same seed. */
function random(seed: number): Pick {
  // The start must not be 0, or each later state would be 0 too.
  let state = seed * 7919;
  return (items) => {
    // The product stays far below 2^53, so the arithmetic is exact. Seed 1 starts at 7919 and
    // moves to 382258049, which picks index 4 of a list of five.
    state = (state * 48_271) % 2_147_483_647;
    return items[state % items.length] as (typeof items)[number];
  };
}
