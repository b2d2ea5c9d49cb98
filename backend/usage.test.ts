/*
 * Checks the path of a model call through the books: admitted, recorded, and then read back by the
 * reports on spending. Time is faked, because months, spans and limit periods depend on the clock,
 * and some tests move it between calls. openBooks gives a test its firm, a chat and a way to make
 * calls. A default call uses 100,000 output tokens, which cost 150 cents at normal effort and 250
 * at turbo; most of the expected sums are built from these two numbers.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import { codeOf, openFirm } from "./firm.fixture";
import { splitCents } from "./lib/usage/costSums";

// Date.UTC counts months from zero, so this is noon on 20 March 2027.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 2, 20, 12) }));
afterEach(() => void vi.useRealTimers());

test("parts in whole cents add up to their total", () => {
  // Ten cents are 100,000,000 ticks here, so one cent is 10,000,000.
  const third = 33_333_333.333; // a third of ten cents
  // Each part is worth 3.33 cents. Rounded alone they would give 9, so the cent left over goes to
  // the first.
  expect(splitCents([third, third, third])).toEqual([4, 3, 3]);
  // 1.9 and 0.6 cents make 2.5, which counts as 3 in whole cents.
  expect(splitCents([19_000_000, 6_000_000])).toEqual([2, 1]);
  // Together these are worth 1.2 cents, so a single cent is given out; rounding each part by
  // itself would give two.
  expect(splitCents([6_000_000, 6_000_000], 1)).toEqual([1, 0]);
  expect(splitCents([])).toEqual([]);
});

async function openBooks() {
  const firm = await openFirm();
  const { backend, as, matterId, people, organizationId } = firm;
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  /** Opens an answer, or a part that carries the running one on. */
  const answer = (order: number, isContinued = false) =>
    backend.run(async (ctx) => {
      // Reads the answer that the driver points to now, so this has to come before the patch below
      // replaces it.
      const continuesId = isContinued ? (await ctx.db.get(chatId))?.driver?.assistantMessageId : undefined;
      const message = { chatId, matterId, role: "assistant" as const, status: "streaming" as const, content: [] };
      const assistantMessageId = await ctx.db.insert("chatMessages", {
        ...message,
        continuesId,
        orderAt: order,
        updatedAt: 1,
      });
      // From here on the new message is the running answer, which admit finds through the chat's
      // driver.
      await ctx.db.patch(chatId, { driver: { userId: people.lead, assistantMessageId } });
    });
  /** A call as the gateway makes it; gives the refusal when there is one. */
  const call = async (names: { subject?: string; effort?: string; matterId?: string }, tokens = 100_000) => {
    // The given names are spread last, so they replace the defaults: a test can call as another
    // person or with another effort.
    const admission = await backend.query(internal.usage.admit, {
      subject: "subject-lead",
      matterId,
      chatId,
      role: "chat_default",
      ...names,
    });
    // A refusal comes back as its text and a null admission as "nobody pays". In both cases
    // nothing is recorded.
    if (!admission || "refused" in admission) return admission?.refused ?? "nobody pays";
    await backend.mutation(internal.usage.record, { ...admission.account, units: { ai_output: tokens } });
    return undefined;
  };
  // The end is fixed when the books are opened. A test that moves the clock needs a later end to
  // see its later calls.
  const span = { organizationId, sinceMs: Date.UTC(2027, 2, 1), untilMs: Date.now() + 1 };
  return { ...firm, chatId, answer, call, span };
}

test("every call is billed once, to its person, matter and kind of work, and an answer is one turn", async () => {
  const { backend, as, people, organizationId, matterId, answer, call, span } = await openBooks();
  await answer(1);
  await call({});
  // This message continues the first, so the calls on both sides of it share one reply id. With
  // the third answer that makes two turns out of three calls.
  await answer(2, true);
  await call({});
  await answer(3);
  await call({ effort: "turbo" });
  await call({ subject: "subject-support" }); // has no business here, so nobody pays for it
  await call({ subject: "subject-guest" }); // may look at the matter, and not ask in it
  // Storage belongs to no person, which is why it shows up under a null user with no turns. 1.5
  // units cost 15 cents.
  const record = { organizationId, role: "storage", effort: "" as const, units: { storage_gb_month: 1.5 } };
  await backend.mutation(internal.usage.record, record);

  const usage = await as("owner").action(api.usageBilling.firmUsageReport, span);
  // 300,000 units are the three calls of the lead: those of support and the guest left nothing in
  // this firm's books.
  expect(usage).toMatchObject({
    turns: 2,
    totalCostCents: 150 + 150 + 250 + 15,
    byUser: [
      { userId: people.lead, name: "lead", turns: 2, costCents: 550 },
      { userId: null, turns: 0, costCents: 15 },
    ],
    byCategory: { ai_output: { units: 300_000, costCents: 550 }, storage_gb_month: { units: 1.5, costCents: 15 } },
  });
  // The two normal calls are added up in one row of 300 cents, while turbo has its own. Storage
  // stays apart at the level of the firm.
  expect(await as("owner").action(api.spendLimits.firmMatterCosts, span)).toMatchObject({
    matters: [
      {
        matterId,
        sellingCents: 550,
        byFeature: [
          { role: "chat_default", effort: "normal", sellingCents: 300 },
          { role: "chat_default", effort: "turbo", sellingCents: 250 },
        ],
      },
    ],
    firmLevel: { sellingCents: 15 },
    totalSellingCents: 565,
  });
  expect(await as("owner").action(api.spendLimits.firmClientCosts, span)).toMatchObject({
    clients: [{ name: "Harlow Freight Lines", matterCount: 1, sellingCents: 550 }],
  });
  expect(await as("owner").query(api.usageBilling.matterCostBreakdown, { organizationId })).toMatchObject([
    { name: "Harlow v. Ostrava", monthCents: 550 },
    { name: "Outside matters", monthCents: 15 },
  ]);
  // Working on the matter does not open the report: the lead is refused like the stranger and the
  // support person.
  for (const who of ["lead", "stranger", "support"] as const) {
    expect(await codeOf(as(who).action(api.usageBilling.firmUsageReport, span))).toBe("FORBIDDEN");
  }
  // The support person who was just refused may read the same report once an active grant stands
  // in the table.
  const grant = { organizationId, staffUserId: people.support, initiatedBy: "staff" as const, reason: "a bill" };
  await backend.run((ctx) => ctx.db.insert("supportGrants", { ...grant, status: "active" }));
  expect((await as("support").action(api.usageBilling.firmUsageReport, span)).turns).toBe(2);
});

test("a span counts what happened in it, to the millisecond", async () => {
  // The firm is set up in February, before the first of the calls that follow.
  vi.setSystemTime(Date.UTC(2027, 1, 20));
  const { as, call, ...books } = await openBooks();
  const span = { ...books.span, untilMs: Date.UTC(2027, 2, 20) };
  // `first` is the last millisecond of February in UTC, so `first + 1` is the very start of March.
  // `last` is 2 March at 08:00.
  const [first, last] = [Date.UTC(2027, 1, 28, 23, 59, 59, 999), Date.UTC(2027, 2, 2, 8)];
  for (const at of [first, first + 1, last, last + 1]) {
    vi.setSystemTime(at);
    await call({});
  }
  vi.setSystemTime(span.untilMs);
  const cents = async (sinceMs: number, untilMs: number) =>
    (await as("owner").action(api.usageBilling.firmUsageReport, { ...span, sinceMs, untilMs })).totalCostCents;
  // Leaves out the call in February and counts the other three, among them the one exactly at the
  // start of the span.
  expect(await cents(span.sinceMs, span.untilMs)).toBe(450);
  expect(await cents(span.sinceMs, last)).toBe(300);
  // Both ends belong to the span, so a span of a single millisecond still finds its call.
  expect(await cents(last, last)).toBe(150);
  // Ends one millisecond before March and so holds the February call alone.
  expect(await cents(0, span.sinceMs - 1)).toBe(150);
  expect(await cents(first, last + 1)).toBe(600);
  expect(await cents(last + 2, span.untilMs)).toBe(0);
});

test("what a matter has cost over all months is the same before and after older months are summed up", async () => {
  const { backend, as, call, organizationId, matterId } = await openBooks();
  // 1e9 ticks are 100 cents. These rows lack the mark isInAll, as months do that are not summed up
  // yet.
  const months = ["2026-12", "2027-01", "2027-03"].map((month) => ({ organizationId, matterId, month, ticks: 1e9 }));
  await backend.run(async (ctx) => {
    for (const month of months) await ctx.db.insert("usageTotals", month);
  });
  const costs = () => as("owner").query(api.usageBilling.matterCostBreakdown, { organizationId });
  await call({});
  // The month holds the 100 cents of the March row and the new call; the lifetime holds all three
  // rows and the call.
  expect(await costs()).toMatchObject([{ monthCents: 100 + 150, lifetimeCents: 300 + 150 }]);
  await backend.mutation(internal.usage.sumUpMonths, {});
  await call({});
  // By this moment it is April in every time zone, so the month starts again while the lifetime
  // goes on growing: 300 + 450 = 750 cents.
  vi.setSystemTime(Date.UTC(2027, 3, 2));
  await call({});
  expect(await costs()).toMatchObject([{ monthCents: 150, lifetimeCents: 300 + 3 * 150 }]);
});

test("a member's limit holds back Deep analysis only, and only until the next period", async () => {
  const { as, people, organizationId, call } = await openBooks();
  const limit = { organizationId, userId: people.lead, capCents: 300 };
  await as("owner").mutation(api.spendLimits.setUserCap, limit);
  expect(await call({ effort: "turbo" })).toBeUndefined();
  // 250 of 300 cents are spent. The limit looks at what was spent before the call, so this one
  // passes and brings the sum to 500.
  expect(await call({ effort: "turbo" })).toBeUndefined(); // the limit was not reached yet
  expect(await call({ effort: "turbo" })).toContain("monthly limit of $3.00 for Deep analysis");
  expect(await call({ effort: "normal" })).toBeUndefined();
  // With the 21st as anchor day, moving the clock to 21 March opens a new period in which nothing
  // is spent yet.
  await as("owner").mutation(api.organizations.setBillingAnchorDay, { organizationId, anchorDay: 21 });
  vi.setSystemTime(Date.UTC(2027, 2, 21));
  expect(await call({ effort: "turbo" })).toBeUndefined();
  // A cap of zero is a real limit and not the lack of one.
  await as("owner").mutation(api.spendLimits.setUserCap, { ...limit, capCents: 0 });
  expect(await call({ effort: "turbo" })).toContain("$0.00");
});

test("each day a firm pays a day's part of the month for what it has stored", async () => {
  const { backend, as, people, organizationId, span } = await openBooks();
  await backend.run(async (ctx) => {
    const file = { organizationId, filename: "a.pdf", fileType: "pdf" as const, storageKey: "a", updatedAt: 1 };
    const place = { status: "ready" as const, source: "upload" as const, uploadedBy: people.lead };
    // Together 310 GB, and March has 31 days: one day's part is 10 units, at 10 cents each.
    for (const sizeBytes of [300e9, 10e9]) await ctx.db.insert("documents", { ...file, ...place, sizeBytes });
  });
  // This only schedules the weighing, so the scheduled functions have to finish before the report
  // is read.
  await backend.mutation(internal.usage.chargeStorage, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const untilNow = { ...span, untilMs: Date.now() + 1000 };
  const { byCategory } = await as("owner").action(api.usageBilling.firmUsageReport, untilNow);
  expect(byCategory).toEqual({ storage_gb_month: { units: 10, costCents: 100 } });
});
