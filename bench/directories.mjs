/**
 * The lists of a firm with 3,000 clients and 5,000 matters: the longest time between two frames while one of them is
 * opened, sorted and filtered, against the same list left alone.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openApplication } from "./lib/application.mjs";
import { openStoppedBackend } from "./lib/backend.mjs";
import { compare } from "./lib/compare.mjs";

const CLIENTS = Number(process.env.BENCH_CLIENTS ?? 3000);
const MATTERS = Number(process.env.BENCH_MATTERS ?? 5000);
/**
 * Serves both as the time watched after an act and as the pause in which the rival list comes to
 * rest.
 */
const WATCH_MS = 1500;

/** Run in the page: does something and answers the longest frame in the time after it. */
const WATCH = `async (act, ms) => {
  const frame = () => new Promise((done) => requestAnimationFrame(() => done(performance.now())));
  let last = await frame();
  let longest = 0;
  act();
  for (const end = last + ms; last < end; ) {
    const now = await frame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}`;
/** @param {string} selector */
const press = (selector) => `() => document.querySelector('${selector}').click()`;
/** @param {string} text */
const type = (text) => `() => {
  const input = document.querySelector("input[type=search]");
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(input, ${JSON.stringify(text)});
  input.dispatchEvent(new Event("input", { bubbles: true }));
}`;

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
// Has to finish before the application opens below, since both work on the same data folder.
await fill();
const { page, stop } = await openApplication({}, data);
try {
  // Stored before either list is opened in the loop, so both scopes are in place when the first
  // rows are drawn.
  await page.evaluate(
    `localStorage.setItem("tolvo.clients.scope", "firm"); localStorage.setItem("tolvo.matters.scope", "firm")`,
  );
  // The rival is the page from which each list is opened afresh.
  for (const [list, rival, label] of [
    ["clients", "matters", "Client"],
    ["matters", "clients", "Matter"],
  ]) {
    const open = `() => { location.hash = "#/${list}"; }`;
    await page.evaluate(`location.hash = "#/${list}"`);
    // The pattern matches names that `fill` makes, such as "Abernathy Litigation 0", so it waits
    // for real rows and not just for the frame of the page.
    await page
      .getByText(/Litigation \d/)
      .first()
      .waitFor({ timeout: 120_000 });
    // Watches for the same time without doing anything, which gives the longest frame the page has
    // anyway.
    const idle = () => watch("() => {}");
    await compare(`${list}: opened (aim 50 ms)`, () => fromElsewhere(rival, open), "left alone", idle);
    const sort = press(`main [aria-label^="${label}"], main [aria-label="Sort by ${label}"]`);
    await compare(`${list}: sorted (aim 50 ms)`, () => watch(sort), "left alone", idle);
    // The counter lives across the rounds, so the search grows by a letter each time: "l", "li",
    // and so on up to all 12 characters of "litigation 1", then "l" again.
    let letters = 0;
    await compare(
      `${list}: a letter typed (aim 50 ms)`,
      () => watch(type("litigation 1".slice(0, 1 + (letters++ % 12)))),
      "left alone",
      idle,
    );
    // Empties the search, so that the last typed text does not go on filtering once this list is
    // done.
    await watch(type(""));
  }
} finally {
  await stop();
}

/** @param {string} act */
async function watch(act) {
  // `act` is the source text of a function, not a function: it is pasted into the call and runs in
  // the page, so it can use nothing from this script.
  return Number(await page.evaluate(`(${WATCH})(${act}, ${WATCH_MS})`));
}

/** @param {string | undefined} place @param {string} open */
async function fromElsewhere(place, open) {
  // Leaving first is necessary, because setting the hash to its present value triggers no
  // navigation. The pause keeps the rival's own drawing out of the measured frames.
  await page.evaluate(`location.hash = "#/${place}"`);
  await page.waitForTimeout(WATCH_MS);
  return watch(open);
}

/** Starts the example firm once, and gives it its clients and matters while nobody uses it. */
async function fill() {
  // The ids of the firm and the user can be asked only while the application runs, so they are
  // fetched before it stops and the rows are inserted.
  const first = await openApplication({}, data);
  const [firm] = await first.backend.query(/** @type {any} */ ("organizations:listForUser"), {});
  const user = await first.backend.query(/** @type {any} */ ("users:me"), {});
  await first.stop(true);
  const { insert, stop: stopBackend } = await openStoppedBackend(data);
  const organizationId = firm._id;
  // The remainders mix the rows: every third client is an individual, every ninth a prospect, and
  // every fourth has no attorney, because spreading 0 adds no field. Client 27 is called
  // "Bbernathy Litigation 27".
  const clients = await insert(
    "parties",
    Array.from({ length: CLIENTS }, (_, number) => ({
      organizationId,
      name: `${String.fromCharCode(65 + (number % 26))}bernathy Litigation ${number}`,
      entityType: number % 3 ? "corporation" : "individual",
      clientStatus: number % 9 ? "active" : "prospect",
      ...(number % 4 && { relationshipAttorneyId: user._id }),
    })),
  );
  // Steps of 7 through the alphabet keep the names out of order: matters 0, 1 and 2 begin with A,
  // H and O. Clients are reused in turn, so by default matter 3000 belongs to client 0 again, and
  // each matter is an hour older than the one before.
  const matters = Array.from({ length: MATTERS }, (_, number) => ({
    organizationId,
    name: `${String.fromCharCode(65 + ((number * 7) % 26))}bernathy v. Litigation ${number}`,
    status: "active",
    matterType: ["civil", "family", "contract"][number % 3],
    clientPartyId: clients[number % CLIENTS],
    createdByUserId: user._id,
    updatedAt: Date.now() - number * 3_600_000,
  }));
  const matterIds = await insert("projects", matters);
  // The index picks the client exactly as `clientPartyId` does above; both must stay alike, or a
  // matter would name one client and list another. This relies on `insert` answering ids in the
  // order of its rows.
  await insert(
    "matterParties",
    matterIds.map((matterId, number) => ({
      organizationId,
      matterId,
      partyId: clients[number % CLIENTS],
      role: "client",
    })),
  );
  await insert(
    "matterTeam",
    matterIds.map((matterId) => ({ organizationId, matterId, userId: user._id, role: "lead_attorney" })),
  );
  await stopBackend();
}
