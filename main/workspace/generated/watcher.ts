/** Follows the generated files of open matters, and tells of each that appears, changes, moves or goes. */
import { stat } from "node:fs/promises";
import { basename, join, relative, sep } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type ChokidarOptions, watch as watchFolder } from "chokidar";
import type { WorkspaceFileEvent } from "../../../bridge/records";
import { createLimiter } from "../../../shared/limiter";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { GENERATED_DIR } from "../../../shared/workspace-paths";
import { hashFile } from "../file-hash";
import { isLink, isPlainFile } from "../safe-paths";
import type { DeliveryGate } from "./delivery-gate";
import type { FileRecords } from "./file-records";
import { formerPath } from "./former-path";
import { hashPaper } from "./hash-paper";
import type { HostWrites } from "./host-writes";
import { isIndexable, isPassingName } from "./work-product-kinds";

const STEADY_MS = 500;
const STEADY_CHECK_MS = 100;
const POLL_MS = 2_000;
const NEW_FILE_SETTLE_MS = 2_500;
/**
 * With the default of 2,500 ms, a file that keeps changing is told of after four rounds, about 10
 * seconds, and one that stands still after the first.
 */
const NEW_FILE_SETTLE_ROUNDS = 4;
const FILES_AT_ONCE = 8;

type Notice = "add" | "change" | "unlink";
type WatchedMatter = {
  matterId: string;
  root: string;
  ready: Promise<void>;
  stop: () => Promise<void>;
  /** The content of each file by its path. A path outlives its file, so that a file under a new name is recognised. */
  hashes: Map<string, string>;
  /**
   * Absolute paths of new files that are waiting to stand still, while `hashes` goes by paths
   * relative to the root, with forward slashes.
   */
  held: Set<string>;
  /**
   * Read by `start`, so it has to be set before a restart.
   */
  isPolling: boolean;
};

export function createGeneratedWatcher({
  matterRoot,
  records,
  gate,
  hostWrites,
  isTurnRunning,
  onGone,
  onUnwatched,
  send,
  reportCaught,
  settleMs = NEW_FILE_SETTLE_MS,
  watch = watchFolder,
}: {
  matterRoot: (matterId: string) => string;
  records: FileRecords;
  gate: DeliveryGate;
  hostWrites: HostWrites;
  isTurnRunning: (matterId: string) => boolean;
  /** Forgets what was kept of a file that is gone. */
  onGone: (matterId: string, path: string) => void;
  onUnwatched?: (matterId: string) => void;
  send: (event: WorkspaceFileEvent) => void;
  reportCaught: ReportCaught;
  settleMs?: number;
  watch?: typeof watchFolder;
}) {
  const matters = new Map<string, WatchedMatter>();
  const toPath = (root: string, absPath: string) => relative(root, absPath).replaceAll(sep, "/");

  /** Ready when every later change will be heard of. */
  function start(matter: WatchedMatter): Promise<void> {
    const { matterId, root, isPolling } = matter;
    const folder = join(root, GENERATED_DIR);
    const options: ChokidarOptions = {
      // The folder itself is exempt: if its own name were ignored, nothing in it would be watched.
      ignored: (path) => path !== folder && isPassingName(basename(path)),
      ignoreInitial: true,
      followSymlinks: false,
      awaitWriteFinish: { stabilityThreshold: STEADY_MS, pollInterval: STEADY_CHECK_MS },
      ...(isPolling && { usePolling: true, interval: POLL_MS, binaryInterval: POLL_MS }),
    };
    const watcher = watch(folder, options);
    // Settles on the first of three: ready, an error, or a stop. Whoever awaits `watch` is
    // therefore not left hanging by a watcher that failed or was closed early.
    const ready = new Promise<void>((done) => {
      watcher.once("ready", done);
      watcher.once("error", () => done());
      matter.stop = () => {
        done();
        return watcher.close();
      };
    });
    watcher.on("add", (path) => void (isPolling ? emit(matter, "add", path) : announceNew(matter, path)));
    // A held file is told of as an addition once it stands still, and is described as it is then,
    // so changes in between need no notice.
    watcher.on("change", (path) => {
      if (!matter.held.has(path)) void emit(matter, "change", path);
    });
    watcher.on("unlink", (path) => void emit(matter, "unlink", path));
    if (isPolling) {
      watcher.on("error", (error) => {
        console.error(`[matter-watcher] polling fallback error for ${matterId}:`, error);
        reportCaught("watcher-fallback-death", errorCode(error), { matterId });
      });
      return ready;
    }
    // Not awaited, so that opening a matter doesn't wait until its papers are read. A restart in
    // polling mode skips this and keeps the hashes that the matter already has.
    void ready.then(() => learnHashes(matter, watcher.getWatched()));
    watcher.on("error", (error) => {
      console.error(`[matter-watcher] watcher error for ${matterId}:`, error);
      reportCaught("watcher-death", errorCode(error), { matterId });
      // A second error from the same watcher finds `isPolling` set and rebuilds nothing. Nor does
      // one that comes after the matter was closed or opened anew, when the map holds no entry or
      // another one.
      if (matter.isPolling || matters.get(matterId) !== matter) return;
      // The stop comes first because `start` replaces `matter.stop`: afterwards the old watcher
      // could no longer be reached.
      void matter.stop();
      matter.isPolling = true;
      void start(matter);
      console.warn(`[matter-watcher] ${matterId}: rebuilt in polling mode after watcher death`);
    });
    return ready;
  }

  async function learnHashes({ root, hashes }: WatchedMatter, watched: Record<string, string[]>): Promise<void> {
    for (const [folder, names] of Object.entries(watched)) {
      for (const name of names.filter(isIndexable)) {
        const path = toPath(root, join(folder, name));
        const hash = hashes.has(path) ? undefined : await hashPaper(join(folder, name)).catch(() => undefined);
        // Asked again after the wait: a notice may have stored a newer hash while this one was
        // being worked out, and that one has to stay.
        if (hash && !hashes.has(path)) hashes.set(path, hash);
      }
    }
  }

  /** While the assistant works, a new name may be one in passing: it is told of only when the file stands still. */
  async function announceNew(matter: WatchedMatter, absPath: string): Promise<void> {
    if (!isIndexable(absPath) || !isTurnRunning(matter.matterId)) return emit(matter, "add", absPath);
    // One wait for each path is enough: a second addition meanwhile is covered by the first.
    if (matter.held.has(absPath)) return;
    matter.held.add(absPath);
    const isLasting = await outlastsWork(absPath, settleMs);
    matter.held.delete(absPath);
    if (isLasting) return emit(matter, "add", absPath);
    reportCaught("workproduct-passing-name", "dropped", { matterId: matter.matterId });
  }

  /** A whole folder may arrive at once, and each paper is read into memory to be judged. */
  const inTurn = createLimiter(FILES_AT_ONCE);
  // Drops what is no work product before it takes one of the eight places. `tell` catches what
  // fails while it describes a file.
  const emit = async (matter: WatchedMatter, notice: Notice, absPath: string): Promise<void> => {
    if (isIndexable(absPath)) await inTurn(() => tell(matter, notice, absPath));
  };

  // Turns a notice into an event for the window. A removal leaves the file's hash in place on
  // purpose: if an addition with the same content follows, `formerPath` can find the old name by
  // it.
  async function tell(matter: WatchedMatter, notice: Notice, absPath: string): Promise<void> {
    const { matterId, root, hashes } = matter;
    const path = toPath(root, absPath);
    if (notice === "unlink") {
      gate.forget(matterId, path);
      onGone(matterId, path);
      return send({ matterId, event: notice, relativePath: path, fileName: basename(absPath) });
    }
    const written = hostWrites.take(matterId, path);
    try {
      if (!isPlainFile(absPath)) return;
      // Somebody may have changed the file since: that is no write of this process.
      if (written && written === (await hashFile(absPath))) {
        // Known all the same, so that the file is recognised under its next name.
        hashes.set(path, written);
        return;
      }
      // Describing one paper may clear others. These are told of as changed through the limiter,
      // without waiting, since this call still holds a place in it.
      const record = await records.describe(matterId, absPath, "fresh", (cleared) => {
        for (const other of cleared) void emit(matter, "change", join(root, other));
      });
      // The record may come without a hash. If the file can't be hashed here either, the event
      // still goes out, but with neither `renamedFrom` nor `byPerson`.
      const hash = record.hash || (await hashPaper(absPath).catch(() => undefined));
      const renamedFrom =
        hash && notice === "add" ? formerPath(hashes, path, hash, (other) => join(root, other)) : undefined;
      // The old name is given up, so that a further copy with the same content isn't taken for a
      // move from it.
      if (renamedFrom) hashes.delete(renamedFrom);
      // Compared before the new hash is stored, or the two would always be equal. If "a1" is
      // stored and "b2" is found, with no former name and no turn behind it, a person wrote it. A
      // later recheck finds "b2" on both sides and leaves the mark out.
      const byPerson = hash && hashes.get(path) !== hash && !renamedFrom && !record.byTurn;
      if (hash) hashes.set(path, hash);
      send({
        matterId,
        event: notice,
        ...record,
        ...(renamedFrom && { renamedFrom }),
        ...(isTurnRunning(matterId) && { agentTurnRunning: true }),
        ...(byPerson && { byPerson }),
      });
    } catch (error) {
      reportCaught("workproduct-watch-emit", errorCode(error));
    }
  }

  return {
    /** Tells of papers as if they had changed: what the checks say of them has. */
    recheck(matterId: string, paths: readonly string[]): void {
      const matter = matters.get(matterId);
      if (matter) for (const path of paths) void emit(matter, "change", join(matter.root, path));
    },

    async watch(matterId: string): Promise<void> {
      const known = matters.get(matterId);
      if (known) return known.ready;
      const root = matterRoot(matterId);
      // A folder that is a link is reported and not watched; the call still resolves.
      if (isLink(join(root, GENERATED_DIR))) {
        reportCaught("workproduct-watch", "symlink", { matterId });
        return;
      }
      const matter: WatchedMatter = {
        matterId,
        root,
        isPolling: false,
        hashes: new Map(),
        held: new Set(),
        stop: async () => undefined,
        ready: Promise.resolve(),
      };
      // Entered before the first wait, so that a second call finds this entry and waits for the
      // same watcher instead of starting another.
      matters.set(matterId, matter);
      matter.ready = start(matter);
      await matter.ready;
    },

    async unwatch(matterId: string): Promise<void> {
      const matter = matters.get(matterId);
      // Taken out before the watcher closes: an error during closing then finds no entry and can't
      // start a polling watcher for a closed matter.
      matters.delete(matterId);
      gate.forget(matterId);
      onUnwatched?.(matterId);
      await matter?.stop();
    },

    unwatchAll: async (): Promise<void> => {
      // Copied first, since clearing the map would leave nothing to stop. Unlike `unwatch`, this
      // tells neither the gate nor `onUnwatched`.
      const all = [...matters.values()];
      matters.clear();
      await Promise.all(all.map((matter) => matter.stop()));
    },
  };
}

/** False when the file goes again; one that never stands still counts after the last round. */
async function outlastsWork(absPath: string, settleMs: number): Promise<boolean> {
  const stamp = async () => {
    const found = await stat(absPath).catch(() => undefined);
    return found && `${found.size}:${found.mtimeMs}`;
  };
  let before = await stamp();
  for (let round = 1; ; round++) {
    await pause(settleMs);
    const now = await stamp();
    // Has to come before the comparison: for a file that was missing both times the two stamps are
    // equal, and it would pass as standing still. With sizes 100, 250 and 250 the second round
    // returns true.
    if (!now) return false;
    if (now === before || round >= NEW_FILE_SETTLE_ROUNDS) return true;
    before = now;
  }
}
