/**
 * Keeps the local copies of matters' documents within a disk budget. Only what can be fetched again is ever evicted:
 * the assistant's papers, the texts and the Desk lie outside the folders that are looked at.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { MirrorStats } from "../../../bridge/records";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { CORPUS_ROOTS } from "../../../shared/workspace-paths";

const GIB = 1024 ** 3;
const MIB = 1024 ** 2;
const DEFAULT_BUDGET_BYTES = 20 * GIB;
/**
 * A pass that has to evict goes on down to this share of the budget, 18 of 20 GiB, so that the
 * next few downloads don't set off another one at once.
 */
const TARGET_SHARE = 0.9;
const LEDGER_WRITE_MS = 2_000;

/**
 * `key` is the matter's id, the corpus and the path below it, joined by slashes. `recordAccess`
 * has to build the same form, or the ledger's time isn't found. Times are milliseconds.
 */
type MirroredFile = { key: string; path: string; size: number; lastAccess: number };
type Meta = {
  lastEvictionAt?: number;
  lastEvictionCount?: number;
  lastEvictionFreedBytes?: number;
  lastReclaimedMatterAt?: number;
  lastReclaimSweepAt?: number;
};
type Freed = { evicted: number; freedBytes: number };

export type MirrorBudget = ReturnType<typeof createMirrorBudget>;

export function createMirrorBudget({
  folder,
  matterRoot,
  deleteCitationCache,
  reportCaught,
  now = Date.now,
}: {
  /** Holds one folder for each matter. */
  folder: string;
  matterRoot: (matterId: string) => string;
  deleteCitationCache: (matterId: string) => void;
  reportCaught: ReportCaught;
  now?: () => number;
}) {
  const ledgerFile = join(folder, ".access-ledger.json");
  const metaFile = join(folder, ".mirror-meta.json");
  // Undefined until it is first needed. From then on this object leads, and the file merely
  // follows it.
  let ledger: Record<string, number> | undefined;
  let isLedgerDue = false;
  let running: Promise<Freed> | undefined;
  let next: Promise<Freed> | undefined;

  // Hands out the live object, which callers change in place. The first read is synchronous, so
  // two callers can't end up with different ledgers.
  function accessTimes(): Record<string, number> {
    ledger ??= readLedger();
    return ledger;
  }

  function readLedger(): Record<string, number> {
    try {
      return JSON.parse(readFileSync(ledgerFile, "utf8"));
    } catch (error) {
      // A missing ledger is normal at first. Anything else, broken JSON included, is reported, and
      // the ledger starts empty: files then count as last used when they were modified.
      if (errorCode(error) !== "ENOENT") reportCaught("mirror-ledger", errorCode(error));
      return {};
    }
  }

  function writeLedgerSoon(): void {
    if (isLedgerDue) return;
    isLedgerDue = true;
    setTimeout(async () => {
      // Cleared before the write, not after it, so that an access noted during the write plans
      // another one.
      isLedgerDue = false;
      try {
        await mkdir(folder, { recursive: true });
        await writeFile(ledgerFile, JSON.stringify(accessTimes()));
      } catch (error) {
        reportCaught("mirror-ledger", errorCode(error));
      }
    }, LEDGER_WRITE_MS);
  }

  async function readMeta(): Promise<Meta> {
    try {
      return JSON.parse(await readFile(metaFile, "utf8"));
    } catch {
      return {};
    }
  }

  async function noteMeta(news: Meta): Promise<void> {
    try {
      await mkdir(folder, { recursive: true });
      // Merged over what is there, so that noting a sweep keeps the figures of the last eviction.
      // Fields of the same name are replaced.
      await writeFile(metaFile, JSON.stringify({ ...(await readMeta()), ...news }));
    } catch {
      // Only the settings screen reads it.
    }
  }

  function listLocalMatterIds(): string[] {
    try {
      // The ledger and meta files lie in this folder too, and are left out because they are no
      // directories.
      return readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isDirectory() && isMatterFolder(entry.name))
        .map((entry) => entry.name);
    } catch (error) {
      if (errorCode(error) !== "ENOENT") reportCaught("mirror-list-matters", errorCode(error));
      return [];
    }
  }

  async function listMirrored(): Promise<MirroredFile[]> {
    const files: MirroredFile[] = [];
    const times = accessTimes();
    async function walk(path: string, key: string): Promise<void> {
      // A matter needn't have every corpus, so a missing folder counts as empty. One that can't be
      // read is reported, and the walk goes on with the others.
      const entries = await readdir(path, { withFileTypes: true }).catch((error) => {
        if (errorCode(error) !== "ENOENT") reportCaught("mirror-walk", errorCode(error));
        return [];
      });
      for (const entry of entries) {
        const child = { path: join(path, entry.name), key: `${key}/${entry.name}` };
        if (entry.isDirectory()) await walk(child.path, child.key);
        // A download under way is not there yet.
        if (!entry.isFile() || entry.name.endsWith(".part")) continue;
        const found = await stat(child.path).catch(() => undefined);
        // A file that vanished since its folder was listed is left out. One that the ledger
        // doesn't know is as old as its last modification.
        if (found) files.push({ ...child, size: found.size, lastAccess: times[child.key] ?? found.mtimeMs });
      }
    }
    for (const matterId of listLocalMatterIds()) {
      for (const corpus of CORPUS_ROOTS) await walk(join(matterRoot(matterId), corpus), `${matterId}/${corpus}`);
    }
    return files;
  }

  // A failure is reported and answered with zeros instead of a rejection, so that whoever waits
  // for the pass can go on.
  async function runPass(): Promise<Freed> {
    try {
      const files = await listMirrored();
      const budget = budgetBytes();
      let total = sumOf(files);
      if (total <= budget) return { evicted: 0, freedBytes: 0 };

      const freed: Freed = { evicted: 0, freedBytes: 0 };
      for (const { key, path, size } of files.toSorted((a, b) => a.lastAccess - b.lastAccess)) {
        // Looked at before each removal, oldest first. With a budget of 20 GiB and 21 GiB on disk,
        // files go until at most 18 GiB are left; the last one may take the total somewhat below
        // that.
        if (total <= budget * TARGET_SHARE) break;
        try {
          await rm(path);
          // Reached only once the file is gone. One that can't be removed keeps its entry and its
          // share of the total, so newer files go in its place.
          delete accessTimes()[key];
          total -= size;
          freed.evicted += 1;
          freed.freedBytes += size;
        } catch (error) {
          reportCaught("mirror-evict", errorCode(error));
        }
      }
      writeLedgerSoon();
      if (freed.evicted > 0) {
        const megabytes = Math.round(freed.freedBytes / MIB);
        console.log(`[mirrorBudget] evicted ${freed.evicted} file(s), freed ${megabytes} MB`);
        await noteMeta({
          lastEvictionAt: now(),
          lastEvictionCount: freed.evicted,
          lastEvictionFreedBytes: freed.freedBytes,
        });
      }
      // With every file tried, only failed removals can leave the total this high.
      if (total > budget) {
        const overByMB = String(Math.round((total - budget) / MIB));
        reportCaught("mirror-budget", "still over budget after eviction pass", { overByMB });
      }
      return freed;
    } catch (error) {
      console.error("[mirrorBudget] pass failed", error);
      reportCaught("mirror-budget", "budget pass failed", { errorName: (error as Error).name });
      return { evicted: 0, freedBytes: 0 };
    }
  }

  /** However many ask while a pass runs, one more pass serves them all. */
  function enforce(): Promise<Freed> {
    if (running) {
      // The pass under way may have listed the files before this caller's was there, so its result
      // won't do. `next` is cleared before the new call, so that callers during that later pass
      // can line up another.
      next ??= running.then(() => {
        next = undefined;
        return enforce();
      });
      return next;
    }
    // The promise kept is the one after `finally`, so `running` is already empty when those who
    // waited for it go on.
    running = runPass().finally(() => {
      running = undefined;
    });
    return running;
  }

  return {
    enforce,

    recordAccess(matterId: string, path: string): void {
      accessTimes()[`${matterId}/${path}`] = now();
      writeLedgerSoon();
    },

    async stats(): Promise<MirrorStats> {
      const files = await listMirrored();
      return {
        cacheBytes: sumOf(files),
        fileCount: files.length,
        budgetBytes: budgetBytes(),
        meta: await readMeta(),
      };
    },

    listLocalMatterIds,
    markReclaimSweep: () => noteMeta({ lastReclaimSweepAt: now() }),

    /** Removes everything of a matter that this person may no longer open, drafts included. */
    async reclaim(matterId: string): Promise<boolean> {
      if (!isMatterFolder(matterId)) return false;
      const root = matterRoot(matterId);
      // The matter's root has to lie directly in the mirror's folder, since everything below it is
      // removed.
      if (dirname(root) !== folder || !existsSync(root)) return false;
      try {
        await rm(root, { recursive: true });
      } catch (error) {
        console.error("[mirrorBudget] reclaim failed", matterId, error);
        const { name: errorName } = error as Error;
        reportCaught("mirror-reclaim", "local matter reclaim failed", { matterId, errorName });
        return false;
      }
      deleteCitationCache(matterId);
      const times = accessTimes();
      // The slash keeps matter "m1" from taking the entries of "m10" along.
      for (const key of Object.keys(times)) if (key.startsWith(`${matterId}/`)) delete times[key];
      writeLedgerSoon();
      await noteMeta({ lastReclaimedMatterAt: now() });
      console.log(`[mirrorBudget] reclaimed local mirror for matter ${matterId}`);
      return true;
    },
  };
}

export function budgetBytes(setting = process.env.TOLVO_MIRROR_BUDGET_GB): number {
  // An unset variable becomes NaN and gives the default, as do words, zero, negative numbers and
  // infinity. Fractions count: 0.5 gives 536,870,912 bytes.
  const gigabytes = Number(setting);
  return Number.isFinite(gigabytes) && gigabytes > 0 ? gigabytes * GIB : DEFAULT_BUDGET_BYTES;
}

const sumOf = (files: MirroredFile[]) => files.reduce((sum, { size }) => sum + size, 0);
/**
 * Lower-case letters and digits alone, so a name with a dot or a slash can't lead out of the
 * folder.
 */
const isMatterFolder = (name: string) => /^[a-z0-9]+$/.test(name);
