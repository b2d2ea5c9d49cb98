/**
 * Keeps the local copies of matters' documents within a disk budget, 20 GB unless set otherwise. Only what can be
 * fetched again is ever evicted: the assistant's papers, the texts and the Desk lie outside the folders that are looked
 * at, and people's own files in these are passed over.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { mkdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { MirrorStats } from "../../../bridge/records";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { takeTurns } from "../../../shared/slices";
import { CORPUS_ROOTS } from "../../../shared/workspace-paths";
import { walkFiles } from "../files-on-disk";
import { type FindFetch, isFetchedCopy } from "./fetched-copy";
import { createAccessLedger } from "./last-fetched";

const GIB = 1024 ** 3;
const MIB = 1024 ** 2;
const DEFAULT_BUDGET_BYTES = 20 * GIB;
/**
 * Evicting somewhat more than needed, down to 18 of 20 GiB, leaves room for further downloads
 * before the next pass.
 */
const TARGET_SHARE = 0.9;
const LOOKS_AT_ONCE = 16;
/** Sorted all at once, the files of a large mirror would hold up everybody else. */
const FILES_PER_SORT = 10_000;

/**
 * `written` is the modification time seen while listing, and is compared again just before the
 * removal. `lastAccess` is when the copy was fetched, in milliseconds.
 */
type MirroredFile = { key: string; path: string; size: number; written: number; lastAccess: number };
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
  const ledger = createAccessLedger(join(folder, ".access-ledger.json"), reportCaught);
  /** What each copy was dated with when it was fetched. */
  const dates = createAccessLedger(join(folder, ".copy-dates.json"), reportCaught);
  const metaFile = join(folder, ".mirror-meta.json");
  // Grows with each recorded fetch and isn't lowered by evictions; `roomUntil` is moved up
  // instead. Both start at zero, so the first call of `enforce` measures the mirror.
  let fetchedBytes = 0;
  /** Until so much has been fetched, the mirror can't have reached its budget: a large one takes long to measure. */
  let roomUntil = 0;
  let running: Promise<Freed> | undefined;
  let next: Promise<Freed> | undefined;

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
      await writeFile(metaFile, JSON.stringify({ ...(await readMeta()), ...news }));
    } catch {
      // Only the settings screen reads it.
    }
  }

  function listLocalMatterIds(): string[] {
    try {
      return readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isDirectory() && isMatterFolder(entry.name))
        .map((entry) => entry.name);
    } catch (error) {
      if (errorCode(error) !== "ENOENT") reportCaught("mirror-list-matters", errorCode(error));
      return [];
    }
  }

  // Reads both ledgers once for many lookups. Undefined means that no fetch is on record, so the
  // file counts as somebody's own. A fetch without a date is possible too, and `isFetchedCopy`
  // then compares with the time of the fetch.
  async function readFetches(): Promise<FindFetch> {
    const [times, dated] = await Promise.all([ledger.read(), dates.read()]);
    return (matterId, path) => {
      const key = `${matterId}/${path}`;
      const at = times.get(key);
      return at === undefined ? undefined : { at, dated: dated.get(key) };
    };
  }

  // Both ledgers go together, or a path would keep half a record.
  async function forgetFetches(isGone: (key: string) => boolean): Promise<void> {
    await Promise.all([ledger.forget(isGone), dates.forget(isGone)]);
  }

  async function listMirrored(): Promise<MirroredFile[]> {
    const files: MirroredFile[] = [];
    const findFetch = await readFetches();
    const report = (reason: string) => reportCaught("mirror-walk", reason);
    for (const matterId of listLocalMatterIds()) {
      for (const corpus of CORPUS_ROOTS) {
        const root = join(matterRoot(matterId), corpus);
        // The sixteen loops below draw on this one walk, each taking the next name when it is done
        // with its last, so that a slow file holds up only one of them.
        const names = walkFiles(root, report);
        const look = async () => {
          for await (const name of names) {
            // A download under way is not there yet.
            const found = name.endsWith(".part") ? undefined : await stat(join(root, name)).catch(() => undefined);
            const fetch = findFetch(matterId, `${corpus}/${name}`);
            // Left out are downloads under way, files that have vanished, files without a recorded
            // fetch and copies written into since. They count neither towards the total nor as
            // something to evict.
            if (!found || !fetch || !isFetchedCopy(found.mtimeMs, fetch)) continue;
            const key = `${matterId}/${corpus}/${name}`;
            const { size, mtimeMs: written } = found;
            files.push({ key, path: join(root, name), size, written, lastAccess: fetch.at });
          }
        };
        await Promise.all(Array.from({ length: LOOKS_AT_ONCE }, look));
      }
    }
    return files;
  }

  async function runPass(): Promise<Freed> {
    try {
      // Taken before the listing. What is fetched during the walk may be missing from the total,
      // and so still has to count against the room.
      const fetchedBefore = fetchedBytes;
      const files = await listMirrored();
      const budget = budgetBytes();
      let total = sumOf(files);
      // With 6300 bytes fetched so far, a budget of 1000 and 1300 on disk this gives 6000, which
      // is already passed. Evicting 400 then raises it to 6400, and 100 more bytes can come before
      // the next pass.
      roomUntil = fetchedBefore + budget - total;
      if (total <= budget) return { evicted: 0, freedBytes: 0 };

      const freed: Freed = { evicted: 0, freedBytes: 0 };
      const gone = new Set<string>();
      for await (const { key, path, size, written } of byLastAccess(files)) {
        if (total <= budget * TARGET_SHARE) break;
        try {
          // A large mirror takes long to look through, and somebody may have written into the copy meanwhile.
          if ((await stat(path)).mtimeMs !== written) continue;
          // Synchronous, so that nothing else in this process can run between the comparison of
          // the dates and the removal.
          rmSync(path);
          // Gathered here and forgotten in one go after the loop, instead of going through the
          // ledgers for each file.
          gone.add(key);
          total -= size;
          freed.evicted += 1;
          freed.freedBytes += size;
        } catch (error) {
          reportCaught("mirror-evict", errorCode(error));
        }
      }
      roomUntil += freed.freedBytes;
      await forgetFetches((key) => gone.has(key));
      if (freed.evicted > 0) {
        const megabytes = Math.round(freed.freedBytes / MIB);
        console.log(`[mirrorBudget] evicted ${freed.evicted} file(s), freed ${megabytes} MB`);
        await noteMeta({
          lastEvictionAt: now(),
          lastEvictionCount: freed.evicted,
          lastEvictionFreedBytes: freed.freedBytes,
        });
      }
      // Copies that were skipped because somebody wrote into them still count here, as do those
      // whose removal failed.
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
  async function enforce(): Promise<Freed> {
    if (fetchedBytes < roomUntil) return { evicted: 0, freedBytes: 0 };
    if (running) {
      // A pass under way may have missed this caller's file, so its result isn't handed on. The
      // later call checks the room again, and may find that no pass is needed.
      next ??= running.then(() => {
        next = undefined;
        return enforce();
      });
      return next;
    }
    // Set before anything is awaited, so that a second call in the same moment finds it.
    running = runPass().finally(() => {
      running = undefined;
    });
    return running;
  }

  return {
    enforce,

    // Has to be called for each fetched copy: without it the copy is taken for somebody's own and
    // stays, and its bytes don't bring the next pass nearer. `dated` is the copy's modification
    // time in whole milliseconds, and `path` starts with the corpus.
    recordAccess(matterId: string, path: string, bytes: number, dated: number): void {
      ledger.note(`${matterId}/${path}`, now());
      dates.note(`${matterId}/${path}`, dated);
      fetchedBytes += bytes;
    },

    readFetches,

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
      // Everything below the root is removed, so it has to be a direct child of the mirror's
      // folder. A matter without a local folder gives false too.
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
      // Comes after the removal: if that fails, the records stay, and the copies still count as
      // fetched. The slash keeps "m10" out when "m1" goes.
      await forgetFetches((key) => key.startsWith(`${matterId}/`));
      await noteMeta({ lastReclaimedMatterAt: now() });
      console.log(`[mirrorBudget] reclaimed local mirror for matter ${matterId}`);
      return true;
    },
  };
}

export function budgetBytes(setting = process.env.TOLVO_MIRROR_BUDGET_GB): number {
  // Anything but a finite number above zero gives the default, since infinity would switch
  // eviction off and zero would empty the mirror.
  const gigabytes = Number(setting);
  return Number.isFinite(gigabytes) && gigabytes > 0 ? gigabytes * GIB : DEFAULT_BUDGET_BYTES;
}

/**
 * Sorts in parts and merges them as the caller asks for files. 25,000 files make parts of 10,000,
 * 10,000 and 5,000, and each step compares three ends. A caller that stops early saves the rest of
 * the merging.
 */
async function* byLastAccess(files: readonly MirroredFile[]): AsyncGenerator<MirroredFile> {
  const parts: MirroredFile[][] = [];
  for (let start = 0; start < files.length; start += FILES_PER_SORT) {
    // The oldest last, where it is taken from.
    parts.push(files.slice(start, start + FILES_PER_SORT).sort((a, b) => b.lastAccess - a.lastAccess));
    await takeTurns();
  }
  for (;;) {
    // A part that has run out counts as infinitely young, so it isn't chosen while another still
    // has files.
    const ageOf = (part: MirroredFile[]) => part.at(-1)?.lastAccess ?? Number.POSITIVE_INFINITY;
    // `pop` takes the file out of its part, so none comes twice. Without any files the empty array
    // stands in, `pop` gives undefined, and the generator ends.
    const oldest = parts.reduce((best, part) => (ageOf(part) < ageOf(best) ? part : best), parts[0] ?? []).pop();
    if (!oldest) return;
    yield oldest;
  }
}

const sumOf = (files: MirroredFile[]) => files.reduce((sum, { size }) => sum + size, 0);
/**
 * At least one character, and no dots, slashes, dashes or capitals. Both the listing and `reclaim`
 * go by this, so a folder that isn't listed can't be removed either.
 */
const isMatterFolder = (name: string) => /^[a-z0-9]+$/.test(name);
