/** The usage report of a firm that made a million calls in a month, beside a bare sum of them in SQL. */
import { ConvexHttpClient } from "convex/browser";
import Database from "libsql";
import { api, openEmptyBackend } from "./lib/backend.mjs";
import { compare, timed } from "./lib/compare.mjs";

const CALLS = Number(process.env.BENCH_CALLS ?? 1_000_000);
const PEOPLE = 20;
const MATTERS = 50;
const ROWS_AT_ONCE = 5_000;
const DAY_MS = 24 * 3600_000;
/**
 * Months count from zero in `Date.UTC`, so 10 is November, whose 30 days are exactly the span
 * below.
 */
const START = Date.UTC(2026, 10, 1);
const SPAN_MS = 30 * DAY_MS;

const { url, insert, stop } = await openEmptyBackend();
const bare = new Database(":memory:");
try {
  const organizationId = await fill();
  const client = new ConvexHttpClient(url, { skipConvexDeploymentUrlCheck: true });
  client.setAuth("owner");
  // The SQL below includes both ends, hence the millisecond taken off: the span ends with the last
  // one of 30 November.
  const span = { organizationId, sinceMs: START, untilMs: START + SPAN_MS - 1 };
  const report = () => client.action(api.usageBilling.firmUsageReport, span);
  const sums = bare.prepare(
    "SELECT person, sum(turn) AS turns, sum(ticks) AS ticks FROM calls WHERE at >= ? AND at <= ? GROUP BY person",
  );
  const add = () => /** @type {{ ticks: number }[]} */ (sums.all(span.sinceMs, span.untilMs));

  // Ten million ticks make a cent, and rounding happens once, on the total. The report has to
  // reach the same figure before anything is timed, so a fast but wrong answer ends the run.
  const cents = Math.round(add().reduce((total, { ticks }) => total + ticks, 0) / 1e7);
  const { totalCostCents } = await report();
  if (totalCostCents !== cents) throw new Error(`The report says ${totalCostCents} cents, the calls cost ${cents}.`);
  await compare(
    `The report over ${CALLS} calls (aim: ratio 2)`,
    () => timed(report),
    "a bare sum in SQL",
    () => timed(async () => add()),
  );
} finally {
  bare.close();
  await stop();
}

async function fill() {
  const [organizationId] = await insert("organizations", [
    { name: "Firm", isPersonal: false, slug: "firm", edition: "firm" },
  ]);
  const people = await insert(
    "users",
    Array.from({ length: PEOPLE }, (_, number) => ({
      subject: number === 0 ? "owner" : `person-${number}`,
      email: `${number}@firm.example`,
      role: "user",
      accountStatus: "active",
    })),
  );
  // The first person has the subject "owner", under which the client signs in above, and is the
  // one given a membership.
  await insert("organizationMembers", [{ organizationId, userId: people[0], role: "owner", status: "active" }]);

  bare.exec(
    "CREATE TABLE calls (at INTEGER, person TEXT, turn INTEGER, ticks INTEGER); CREATE INDEX by_time ON calls (at)",
  );
  const keep = bare.prepare("INSERT INTO calls VALUES (?, ?, ?, ?)");
  /** @type {Map<string, any>} */
  const days = new Map();
  for (let from = 0; from < CALLS; from += ROWS_AT_ONCE) {
    const events = Array.from({ length: Math.min(ROWS_AT_ONCE, CALLS - from) }, (_, place) => {
      const number = from + place;
      // Calls are spread evenly and in order of time: number 500,000 of 1,000,000 falls 15 days
      // after the start. As `number` stays below CALLS, none reaches the end of the span.
      const at = START + Math.floor((number / CALLS) * SPAN_MS);
      // 7919 and 4000 share no factor, so 4,000 calls in a row take every multiple from 1 to 4,000
      // once. Call 0 costs 15,000 ticks; call 1 has the remainder 3919 and costs 3,920 * 15,000 =
      // 58,800,000.
      const ticks = 15_000 * (1 + ((number * 7919) % 4000));
      const costs = [{ category: "ai_output", units: ticks / 15_000, ticks }];
      // Remainders by 20 and by 50 repeat together after 100 calls, which makes 100 pairs of
      // person and matter. Over 30 days the default run thus ends with 3,000 daily sums.
      const work = { organizationId, userId: people[number % PEOPLE], matterId: `matter-${number % MATTERS}` };
      return { ...work, role: "chat_default", effort: "normal", at, turn: number % 4 === 0, ticks, costs };
    });
    // One transaction for each batch; otherwise SQLite would commit every row by itself.
    bare.exec("BEGIN");
    for (const event of events) {
      const { at, turn, ticks, costs, ...work } = event;
      keep.run(at, event.userId, turn ? 1 : 0, ticks);
      // Rounds down to midnight UTC, the day that the sum is kept under.
      const day = Math.floor(at / DAY_MS) * DAY_MS;
      const key = `${day} ${event.userId} ${event.matterId}`;
      const sum = days.get(key) ?? {
        ...work,
        day,
        turns: 0,
        ticks: 0,
        costs: [{ category: "ai_output", units: 0, ticks: 0 }],
      };
      sum.turns += turn ? 1 : 0;
      sum.ticks += ticks;
      sum.costs[0].units += costs[0]?.units ?? 0;
      sum.costs[0].ticks += ticks;
      days.set(key, sum);
    }
    bare.exec("COMMIT");
    await insert("usageEvents", events);
  }
  // The daily sums can go in only after the last batch, since a day may stretch over several
  // batches.
  await insert("usageDays", [...days.values()]);
  return organizationId;
}
