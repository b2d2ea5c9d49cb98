/** Opening Today in a firm with thousands of matters, and in one with fifty; for its owner, who sees all, and for a lawyer. */
import { ConvexHttpClient } from "convex/browser";
import { api, openEmptyBackend } from "./lib/backend.mjs";
import { compare, timed } from "./lib/compare.mjs";

const MATTERS = Number(process.env.BENCH_MATTERS ?? 5_000);
const FEW = 50;
const DATED_EACH = 10;
const DAY_MS = 24 * 3600_000;
const OPENED = 10;

const large = await openFirm(MATTERS);
const small = await openFirm(FEW);
try {
  for (const person of ["lawyer", "owner"]) {
    await compare(
      `Today ${OPENED} times for the ${person} in a firm of ${MATTERS} matters (aim: ratio 2)`,
      () => large.openToday(person),
      `of ${FEW}`,
      () => small.openToday(person),
      9,
    );
  }
} finally {
  await large.stop();
  await small.stop();
}

/** Half of the dated things are events, half tasks, spread over two years. The lawyer works on the first few matters. */
async function openFirm(/** @type {number} */ matterCount) {
  const { url, insert, runInternal, stop } = await openEmptyBackend();
  const person = { role: "user", accountStatus: "active" };
  const colleagues = Array.from({ length: 100 }, (_, number) => `colleague${number}`);
  const people = ["lawyer", "owner", ...colleagues].map((subject) => ({
    ...person,
    subject,
    email: `${subject}@firm.example`,
  }));
  const [lawyerId, ownerId, ...colleagueIds] = await insert("users", people);
  const firm = { name: "Firm", isPersonal: false, slug: "firm", edition: "firm" };
  const [organizationId] = await insert("organizations", [firm]);
  await insert("organizationMembers", [
    { organizationId, role: "member", status: "active", userId: lawyerId },
    { organizationId, role: "owner", status: "active", userId: ownerId },
  ]);
  const matter = { organizationId, status: "active", createdByUserId: ownerId, updatedAt: Date.now() };
  const names = Array.from({ length: matterCount }, (_, number) => ({ ...matter, name: `Matter ${number}` }));
  const matters = await insert("projects", names);
  const team = matters.slice(0, FEW / 2);
  await insert(
    "matterTeam",
    team.map((matterId) => ({ organizationId, matterId, userId: lawyerId, role: "lead_attorney" })),
  );
  /** @param {number} number of the matter */
  const authorOf = (number) =>
    number < FEW / 2 ? lawyerId : number < FEW ? ownerId : colleagueIds[number % colleagueIds.length];
  const dated = matters.flatMap((matterId, number) =>
    Array.from({ length: DATED_EACH / 2 }, (_, place) => ({
      organizationId,
      matterId,
      title: `Thing ${place} of matter ${number}`,
      // In no order, and the same in both firms.
      at: Date.now() + (((number * 7919 + place * 104_729) % 730) - 365) * DAY_MS,
    })),
  );
  await insert(
    "matterCalendarEvents",
    dated.map(({ at, ...event }) => ({
      ...event,
      startAt: Math.floor(at / DAY_MS) * DAY_MS,
      eventType: "filing_deadline",
      source: "user_entered",
    })),
  );
  await insert(
    "tasks",
    dated.map(({ at, ...task }, place) => ({
      ...task,
      dueAt: at,
      createdBy: authorOf(Math.floor(place / (DATED_EACH / 2))),
      kind: "todo",
      status: at < Date.now() ? "done" : "open",
      priority: "normal",
    })),
  );
  const paper = { organizationId, fileType: "docx", sizeBytes: 1, status: "ready", source: "generated", updatedAt: 0 };
  await insert(
    "documents",
    [...matters, ...matters].map((matterId, number) => ({
      ...paper,
      matterId,
      filename: `Draft ${number}.docx`,
      storageKey: `draft-${number}`,
      uploadedBy: ownerId,
    })),
  );
  // As every night.
  await runInternal("firmCounts:recount", { organizationId });
  /** @param {string} who */
  const openToday = (who) => {
    const client = new ConvexHttpClient(url, { skipConvexDeploymentUrlCheck: true });
    client.setAuth(who);
    return timed(async () => {
      for (let round = 0; round < OPENED; round += 1) {
        await client.query(api.home.overview, { organizationId });
      }
    });
  };
  return { openToday, stop };
}
