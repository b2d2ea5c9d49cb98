/** A matter of 200,000 documents: how long any step holds up everybody else at most, and what memory it keeps. */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { load } from "./lib/built.mjs";

const DOCUMENTS = Number(process.env.BENCH_DOCUMENTS ?? 200_000);
const AIM_MS = 50;

/** @type {typeof import("../main/workspace/document-catalog")} */
const { buildCatalog, toCatalogDocument } = await load("main/workspace/document-catalog.ts");
/** @type {typeof import("../main/workspace/mirror/keep-folder-in-step")} */
const { createMirrorUpkeep } = await load("main/workspace/mirror/keep-folder-in-step.ts");
/** @type {typeof import("../main/workspace/mirror/disk-budget")} */
const { createMirrorBudget } = await load("main/workspace/mirror/disk-budget.ts");

const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
try {
  await measureMatter();
} finally {
  // The last access times are written a while after.
  await new Promise((done) => setTimeout(done, 3000));
  rmSync(folder, { recursive: true, force: true });
}

async function measureMatter() {
  // Taken before the rows are made, so the figure printed below covers the rows as well as the
  // catalog built from them.
  const before = memory();
  /** @type {import("../main/workspace/document-catalog").CatalogDocument[]} */
  const matter = [];
  for (let number = 0; number < DOCUMENTS; number++) {
    // The backend hands them out in pages, not all in one breath.
    if (number % 150 === 0) await new Promise((done) => setImmediate(done));
    const filename = `Bates ${String(number).padStart(7, "0")} letter.pdf`;
    // Document 250 becomes Production 10/Volume 50/Bates 0000250 letter.pdf. As 40 divides 200, a
    // volume belongs to one production, which makes 200 folders with 1,000 documents each at the
    // default count.
    const relativePath = `Production ${number % 40}/Volume ${number % 200}/${filename}`;
    // Three documents to a millisecond, so many times nearly coincide and most are fractions. That
    // is why they are rounded wherever they are used below.
    const createdAt = Date.UTC(2026, 0) + number / 3;
    const row = { _id: `k17${number}`, filename, relativePath, createdAt, sizeBytes: 0, status: "ready" };
    matter.push(toCatalogDocument(/** @type {any} */ (row)));
  }
  const catalog = await longestHold("the catalog", () => buildCatalog({ matter, client: [], related: [] }));
  console.log(`memory of the catalog: ${memory() - before} MB`);
  // The number belongs to a document, but folder and name don't match it.
  await longestHold("a path that names none", () => catalog.index.explainMiss("sources/Letter of Smith 0001234.pdf"));

  const root = join(folder, "m1");
  const paths = [...catalog.index.paths.values()];
  // The set names each folder once, which saves a call to `mkdirSync` for every further document
  // in it.
  for (const path of new Set(paths.map((path) => path.slice(0, path.lastIndexOf("/"))))) {
    mkdirSync(join(root, path), { recursive: true });
  }
  for (const { id, createdAt } of matter) {
    const file = join(root, catalog.index.paths.get(id) ?? "");
    writeFileSync(file, "x");
    // `utimesSync` takes seconds, the rows hold milliseconds.
    utimesSync(file, Math.round(createdAt) / 1000, Math.round(createdAt) / 1000);
  }
  const surroundings = { matterRoot: () => root, onFetched: () => undefined, reportCaught: console.error };
  // Downloads do nothing here, so the steps below measure the search through the folder and not
  // the network.
  const documents = { catalogs: { get: async () => catalog }, downloadTo: async () => undefined };
  const upkeep = createMirrorUpkeep({
    ...surroundings,
    readFetches: async () => () => undefined,
    documents: /** @type {any} */ (documents),
  });
  await longestHold("looking for leftovers", () => upkeep.pruneStaleMirrors("m1"));
  await longestHold("looking for what is missing", () => upkeep.hydrateAllSources("m1"));

  const budget = createMirrorBudget({ ...surroundings, folder, deleteCitationCache: () => undefined });
  for (const { id, createdAt } of matter) {
    // Each document counts as one byte, the size of the file written above.
    budget.recordAccess("m1", catalog.index.paths.get(id) ?? "", 1, Math.round(createdAt));
  }
  // The step only waits: whatever holds up the loop in these four seconds is the budget's own
  // delayed writing.
  await longestHold("writing down what was fetched", () => new Promise((done) => setTimeout(done, 4000)));
  // One percent too little: 200,000 documents take 200,000 bytes, and the budget is 198,000,
  // written in GB. It is set before the second budget is created, which then has about 2,000 files
  // too many to deal with.
  process.env.TOLVO_MIRROR_BUDGET_GB = String((DOCUMENTS * 0.99) / 1024 ** 3);
  const again = createMirrorBudget({ ...surroundings, folder, deleteCitationCache: () => undefined });
  await longestHold("a mirror over its budget", again.enforce);
}

/**
 * @template T
 * @param {string} what
 * @param {() => Promise<T>} run
 */
async function longestHold(what, run) {
  let longest = 0;
  let isOver = false;
  const begun = performance.now();
  // Begun before the step, so that work it does before its first `await` falls into the first lap.
  const watch = (async () => {
    for (let last = performance.now(); !isOver; last = performance.now()) {
      await new Promise((done) => setImmediate(done));
      longest = Math.max(longest, performance.now() - last);
    }
  })();
  const result = await run();
  isOver = true;
  // The last lap is still under way and may hold the longest stretch, so it is waited for before
  // printing.
  await watch;
  const seconds = ((performance.now() - begun) / 1000).toFixed(1);
  console.log(`${what}: holds up others for ${longest.toFixed(0)} ms at most (aim ${AIM_MS}), ${seconds} s in all`);
  return result;
}

function memory() {
  // Present only if Node was started with `--expose-gc`; otherwise garbage not yet collected is
  // part of the figure.
  globalThis.gc?.();
  return Math.round(process.memoryUsage().heapUsed / 1e6);
}
