/** Imports break off at any moment and are run again; `npm run test:imports` tries it a thousand times. */
import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import { openFirm } from "../../../backend/firm.fixture";
import { createCaseImport } from "../../../main/workspace/intake/read-chosen-case-folder";
import { makeMessyDisk } from "../../../scripts/messy-disk.mjs";
import { blockedKindFor } from "../../../shared/upload-rules";
import { decideRows } from "./ask-import-targets";
import type { BackendCalls, CaseFiles } from "./copy-case-files";
import { createImportRun } from "./import-run";
import { layoutOf, proposeRows } from "./proposed-cases";

/**
 * RUNS from the environment wins over both defaults. Without it, the npm script gets 1000 disks
 * and an ordinary test run 6.
 */
const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:imports" ? 1000 : 6));
/**
 * Seeds count upwards from here, and each stands in its test's title: FIRST_SEED=17 with RUNS=1
 * repeats disk 17 alone.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const MAX_BREAKS = 6;

beforeEach(() => {
  // What the backend plans for later, such as reading the files, is not looked at here.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const address = "http://localhost:9000";
  const storageKeys = { accessKeyId: "A", secretAccessKey: "secret", region: "local" };
  vi.stubGlobal("tolvoServices", {
    backend: address,
    gateway: address,
    web: address,
    storage: address,
    storageKeys,
    gatewayKey: "",
  });
  // Begins empty for each test but outlives a single sitting, so what one sitting stores is there
  // for the next, as after a window is opened again.
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each(Array.from({ length: RUNS }, (_, run) => FIRST_SEED + run))("an import of disk %i", async (seed) => {
  const root = mkdtempSync(join(tmpdir(), "tolvo-import-"));
  makeMessyDisk(root, { clients: 4, seed });
  const firm = await openFirm();
  const lead = firm.as("lead") as unknown as BackendCalls;
  const { organizationId } = firm;
  // All sittings of a test draw from this one generator, so each goes on in the sequence instead
  // of breaking at the same call as the one before.
  const random = randomFrom(seed);

  /** One sitting: everything is chosen and run, until `callsLeft` is used up. */
  const sit = async (callsLeft: number) => {
    const world = breakable(
      lead,
      createCaseImport(() => undefined),
      callsLeft,
      random,
    );
    world.disk.chooseRoot(root);
    const scan = await world.disk.scanRoot();
    if (!scan) throw new Error("The disk can be read.");
    // Clients and decisions are asked of `lead` directly, not of `world.client`, so choosing uses
    // up none of `callsLeft`. The breaks therefore fall into the run itself.
    const clients = await lead.query(api.clients.list, { organizationId });
    const rows = await decideRows(proposeRows(scan, layoutOf(scan), clients), organizationId, lead);
    const wanted = rows.map((row) => ({ ...row, include: true }));
    const run = createImportRun();
    await run.start(wanted, { organizationId, cases: world.files, client: world.client, team: new Map() });
    for (const row of run.get()?.rows ?? []) {
      if (row.runState !== "conflicts") continue;
      run.write(row.absPath, "Looked at: somebody else.");
      const resolved = run.resolve(row.absPath);
      // Checked before the await: the run has to count as busy as soon as `resolve` is called, not
      // just once the backend has answered.
      expect(run.isBusy()).toBe(true);
      await resolved;
    }
    // Holds for broken sittings too: failed calls must not leave the run busy.
    expect(run.isBusy()).toBe(false);
    return { rows: run.get()?.rows ?? [], isBroken: world.isBroken() };
  };

  // Up to six sittings get a budget of 1 to 60 backend calls; one that stays within it ends the
  // loop early. With seed 1 the first draw is 23097 / 65537, about 0.35, which gives 1 + 21 = 22
  // calls.
  for (let breaks = 0; breaks < MAX_BREAKS; breaks++) {
    if (!(await sit(1 + Math.floor(random() * 60))).isBroken) break;
  }
  // Infinity stays Infinity however often it is decremented, so this sitting can't break and has
  // to finish whatever the earlier ones left half done.
  const last = await sit(Number.POSITIVE_INFINITY);
  // Each note is compared with itself, so just the state is tested; the note is there to be read
  // in the output when a row isn't done.
  expect(last.rows.map(({ runState, runNote }) => [runState, runNote])).toEqual(
    last.rows.map(({ runNote }) => ["done", runNote]),
  );

  const { matters, documents, parties } = await firm.backend.run(async (ctx) => ({
    matters: (await ctx.db.query("projects").collect()).filter(({ _id }) => _id !== firm.matterId),
    documents: await ctx.db.query("documents").collect(),
    parties: await ctx.db.query("parties").collect(),
  }));
  // Compared as sorted lists, not as sets: a matter that a repeated sitting made twice would make
  // the left side longer.
  expect(matters.map(({ name }) => name).sort()).toEqual(last.rows.map(({ matterName }) => matterName).sort());
  for (const { absPath, matterName, fingerprint } of last.rows) {
    // Matters of different clients may share a name, so the fingerprint has to match as well.
    const matter = matters.find(
      ({ name, importSource }) => name === matterName && importSource?.fingerprint === fingerprint,
    );
    const there = documents.filter(({ matterId }) => matterId === matter?._id).map(({ contentHash }) => contentHash);
    // Files with the same bytes count once per matter. Hashes a, a, b in the folder ask for the
    // documents a and b, and a second document with hash a fails the test.
    expect(there.sort(), matterName).toEqual([...new Set(hashesIn(absPath))].sort());
  }
  const names = parties.map(({ name }) => name);
  expect(names.sort()).toEqual([...new Set(names)].sort());
  rmSync(root, { recursive: true, force: true });
});

test("two colleagues who bring the same disk in at once make nothing twice", async () => {
  const root = mkdtempSync(join(tmpdir(), "tolvo-import-"));
  makeMessyDisk(root, { clients: 4, seed: FIRST_SEED });
  const { as, organizationId, backend, matterId } = await openFirm();
  const sittings = (["lead", "owner"] as const).map(async (person) => {
    const client = as(person) as unknown as BackendCalls;
    const disk = createCaseImport(() => undefined);
    disk.chooseRoot(root);
    const scan = await disk.scanRoot();
    if (!scan) throw new Error("The disk can be read.");
    const proposed = proposeRows(scan, layoutOf(scan), await client.query(api.clients.list, { organizationId }));
    return { rows: await decideRows(proposed, organizationId, client), client, disk };
  });
  // Both colleagues have finished scanning and deciding before either run starts, so neither's
  // rows know of the other's matters. The runs then go side by side, as `map` doesn't wait for the
  // first.
  const runs = (await Promise.all(sittings)).map(async ({ rows, client, disk }) => {
    const run = createImportRun();
    const cases = { ...disk, uploadFile: async () => ({ ok: true, status: 200 }) };
    const wanted = rows.map((row) => ({ ...row, include: true }));
    await run.start(wanted, { organizationId, cases, client, team: new Map() });
    return run.get()?.rows ?? [];
  });
  const notes = (await Promise.all(runs)).flat().map(({ runNote = "" }) => runNote);
  // At least one row must have met the other colleague's work; otherwise the runs didn't get in
  // each other's way and the checks below would show little.
  expect(notes.filter((note) => note.includes("meanwhile — choose the folders again")).length).toBeGreaterThan(0);

  const { matters, parties } = await backend.run(async (ctx) => ({
    matters: (await ctx.db.query("projects").collect()).filter(({ _id }) => _id !== matterId),
    parties: await ctx.db.query("parties").collect(),
  }));
  const isOnce = (values: unknown[]) => expect(values.sort()).toEqual([...new Set(values)].sort());
  isOnce(matters.map(({ name, importSource }) => `${name} ${importSource?.fingerprint}`));
  isOnce(parties.map(({ name }) => name));
  rmSync(root, { recursive: true, force: true });
});

/** The backend and the disk as a window has them that ends, or loses one of them, after some calls. */
function breakable(
  backend: BackendCalls,
  disk: ReturnType<typeof createCaseImport>,
  callsLeft: number,
  random: () => number,
) {
  let left = callsLeft;
  // In about one sitting of five the disk goes instead of the window: backend calls keep working
  // then, and the file functions fail.
  const isDiskLost = random() < 0.2;
  const isBroken = () => left <= 0;
  const call =
    (name: keyof BackendCalls) =>
    async (...args: unknown[]) => {
      if (isBroken() && !isDiskLost) throw new Error("The window is gone.");
      // Backend calls alone are counted, not file work. The call that brings `left` to 0 is itself
      // hit: with a budget of 1, the first call already fails, before or after reaching the
      // backend.
      left--;
      // What was under way may have arrived, with nobody left to hear of it.
      if (isBroken() && !isDiskLost && random() < 0.5) throw new Error("The window is gone.");
      const answer = await (backend[name] as (...args: unknown[]) => Promise<unknown>)(...args);
      // Here the backend has done its work but the caller hears of a failure, so the next sitting
      // must cope with records it was never told about.
      if (isBroken() && !isDiskLost) throw new Error("The window is gone.");
      return answer;
    };
  const isGone = () => isBroken() && isDiskLost;
  // A lost disk answers with null, no hashes or a failed upload rather than throwing. Uploads read
  // nothing from the disk and otherwise succeed.
  const files: CaseFiles = {
    scanFolder: async (path) => (isGone() ? null : disk.scanFolder(path)),
    hashFiles: async (path, paths) => (isGone() ? {} : disk.hashFiles(path, paths)),
    uploadFile: async () => (isGone() ? { ok: false, status: 0 } : { ok: true, status: 200 }),
  };
  const client = { query: call("query"), mutation: call("mutation"), action: call("action") } as BackendCalls;
  return { client, files, disk, isBroken };
}

/** What of a folder has to arrive. */
function hashesIn(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.name.startsWith("~$")) return [];
    // A subfolder that can't be listed throws inside this try and counts as empty, while its
    // siblings still count. The listing of the case folder itself is outside, so its failure fails
    // the test.
    try {
      if (entry.isDirectory()) return hashesIn(path);
      const bytes = readFileSync(path);
      const isWanted = bytes.length > 0 && !blockedKindFor(entry.name);
      return isWanted ? [createHash("sha256").update(bytes).digest("hex")] : [];
    } catch {
      return []; // locked
    }
  });
}

function randomFrom(seed: number): () => number {
  let state = (seed * 40503) % 65537;
  return () => {
    // The remainder is at most 65536, so results lie from 0 up to but not including 1, and the
    // products stay small enough to be exact. Seed 1 starts at 40503 and goes on to 23097.
    state = (state * 75 + 74) % 65537;
    return state / 65537;
  };
}
