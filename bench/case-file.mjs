/**
 * The Files page of a matter with 200,000 documents against the same page with 100: the time to the first rows. Then on
 * the large one how smoothly it scrolls, and how soon the list follows a letter typed in the search.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openApplication, typeLetter } from "./lib/application.mjs";
import { openStoppedBackend } from "./lib/backend.mjs";
import { compare, timed } from "./lib/compare.mjs";

const DOCUMENTS = Number(process.env.BENCH_DOCUMENTS ?? 200_000);
const SCROLL_MS = 4000;
/** The folders of the case file; other pages have none. */
const ROWS = "main .opens[aria-expanded]";

const SCROLL = `async (ms) => {
  let scroller = document.querySelector("main .opens").parentElement;
  while (!/auto|scroll/.test(getComputedStyle(scroller).overflowY)) scroller = scroller.parentElement;
  const times = [];
  for (let last = performance.now(), end = last + ms; last < end; ) {
    scroller.scrollBy(0, 120);
    const now = await new Promise((done) => requestAnimationFrame(done));
    times.push(now - last);
    last = now;
  }
  return times.slice(5);
}`;

/** @param {number[]} sorted @param {number} share */
const at = (sorted, share) => sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? Number.NaN;

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const { large, small } = await fill();
const { page, stop } = await openApplication({}, data);
try {
  await compare(
    `first rows of ${DOCUMENTS} documents (aim: ratio 1.5)`,
    () => openFiles(large),
    "of 100 documents",
    () => openFiles(small),
  );
  await openFiles(large);
  const whole = await timed(() => page.getByText("more are coming").waitFor({ state: "hidden", timeout: 600_000 }));
  console.log(`the whole list is there after ${(whole / 1000).toFixed(1)} s`);
  await measureSearch();
  await measureScrolling();
} finally {
  await stop();
}

/** Starts the example firm once, and puts the documents into two of its matters while nobody uses it. */
async function fill() {
  const first = await openApplication({}, data);
  const [firm] = await first.backend.query(/** @type {any} */ ("organizations:listForUser"), {});
  const user = await first.backend.query(/** @type {any} */ ("users:me"), {});
  const matters = await first.backend.query(/** @type {any} */ ("projects:list"), { organizationId: firm._id });
  const small = matters.find((/** @type {any} */ { _id }) => _id !== first.matterId)._id;
  await first.stop(true);
  const backend = await openStoppedBackend(data);
  /** @param {string} matterId @param {number} count */
  const add = (matterId, count) =>
    backend.add("documents", count, (number) =>
      paper({ organizationId: firm._id, matterId, uploadedBy: user._id }, number),
    );
  await add(first.matterId, DOCUMENTS);
  await add(small, 100);
  await backend.stop();
  return { large: first.matterId, small };
}

/** @param {{ organizationId: string, matterId: string, uploadedBy: string }} place @param {number} number */
function paper(place, number) {
  const filename = `Bates ${String(number).padStart(7, "0")} letter.pdf`;
  return {
    ...place,
    filename,
    relativePath: number % 10 === 0 ? filename : `Production ${number % 40}/Volume ${number % 200}/${filename}`,
    fileType: "pdf",
    source: "upload",
    status: "ready",
    storageKey: `bench/${place.matterId}/${number}`,
    sizeBytes: 1000,
    pageCount: 3,
    updatedAt: 0,
  };
}

/** @param {string} matterId */
async function openFiles(matterId) {
  await page.evaluate("location.hash = '#/matters'");
  await page.locator(ROWS).first().waitFor({ state: "detached" });
  return timed(async () => {
    await page.evaluate(`location.hash = "#/matters/${matterId}?section=documents"`);
    await page.locator(ROWS).first().waitFor();
  });
}

async function measureSearch() {
  const times = /** @type {number[]} */ ([]);
  const field = page.getByRole("searchbox", { name: "Search documents" });
  await field.fill("00012");
  for (const letter of "3 letter") {
    await page.waitForTimeout(300);
    times.push(await typeLetter(page, "input[type=search]", letter));
  }
  times.sort((a, b) => a - b);
  console.log(`a letter typed in the search to the changed list (aim 50 ms): ${at(times, 0.5).toFixed(0)} ms`);
  await field.fill("");
}

async function measureScrolling() {
  const frames = /** @type {number[]} */ (await page.evaluate(`(${SCROLL})(${SCROLL_MS})`));
  frames.sort((a, b) => a - b);
  const inTime = frames.filter((ms) => ms < 17.5).length / frames.length;
  console.log(
    `frames in time while scrolling (aim 99 %): ${(inTime * 100).toFixed(1)} %, 99 of 100 under ${at(frames, 0.99).toFixed(1)} ms`,
  );
}
