/**
 * A lawyer's computer with the folder of one matter: those parts of the application that keep the folder and the firm
 * in step, without its screens. It may lose its network, fill its disk, and lose its power at any moment.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { watch as watchFolder } from "chokidar";
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { streamToFile } from "../../../main/files/resumable-download";
import { putBytes, putFile } from "../../../main/files/upload";
import { type CheckedPaper, createDeliveryGate } from "../../../main/workspace/generated/delivery-gate";
import { createFileRecords } from "../../../main/workspace/generated/file-records";
import { createFirmCopies, removeFile } from "../../../main/workspace/generated/firm-copies";
import { createHostWrites } from "../../../main/workspace/generated/host-writes";
import { createPaperWriters } from "../../../main/workspace/generated/paper-writers";
import { createTurnCounts } from "../../../main/workspace/generated/turn-counts";
import { createGeneratedWatcher } from "../../../main/workspace/generated/watcher";
import { createWorkspaceRoots } from "../../../main/workspace/roots";
import { createKeyedJsonStore } from "../../../main/workspace/stores/keyed-json";
import { createWorkProductSync, type Surroundings } from "../../../renderer/matter/sync/send-papers";
import { createSyncFailures } from "../../../renderer/platform/sync-failures";
import type { Chance } from "../../../shared/testing/chance";

export type Troubles = { isOffline: boolean; isDiskFull: boolean };
export type Computer = ReturnType<typeof turnOn>;

const NEVER = new Promise<never>(() => undefined);
/** The real waits, shortened: what counts is their order. */
const STEADY = { stabilityThreshold: 25, pollInterval: 10 };
const SETTLE_MS = 40;
const FOLLOW_MS = 60;
/** The checks refuse papers that begin so. */
export const HALF = "half of ";

export function turnOn({
  userData,
  client,
  matterId,
  troubles,
  windows,
  chance,
}: {
  userData: string;
  client: Pick<ConvexHttpClient, "query" | "mutation" | "action">;
  matterId: Id<"projects">;
  troubles: Troubles;
  /** How many of them show the matter. */
  windows: number;
  /** Decides what takes long here. */
  chance: Chance;
}) {
  let isOn = true;
  let busy = 0;
  /** What has begun and comes to its end also when the power goes. */
  const begun = new Set<Promise<unknown>>();
  const begin = <T>(job: () => Promise<T>): Promise<T> => {
    const work = job();
    const end = () => void begun.delete(work);
    begun.add(work);
    work.then(end, end);
    return work;
  };
  /** Whoever waits for an answer when the power goes never gets it; what was asked may have been done. */
  const whileOn = async <T>(job: () => Promise<T>): Promise<T> => {
    if (!isOn) return NEVER;
    busy++;
    try {
      const answer = await job();
      // Long enough for the folder to change meanwhile.
      if (chance.once(5)) await pause(chance.below(60));
      return isOn ? answer : await NEVER;
    } catch (error) {
      if (!isOn) return await NEVER;
      throw error;
    } finally {
      busy--;
    }
  };
  const atHome =
    <Args extends unknown[], Answer>(job: (...args: Args) => Promise<Answer>) =>
    (...args: Args) =>
      whileOn(() => begin(() => job(...args)));
  const overNetwork = async <T>(job: () => Promise<T>) => {
    requireNetwork(troubles);
    const answer = await job();
    requireNetwork(troubles);
    return answer;
  };

  const report = () => undefined;
  const roots = createWorkspaceRoots({ userData, currentUserId: () => "anna", reportCaught: report });
  const { root, generated: folder } = roots.ensureWorkspace(matterId);
  const matterRoot = () => root;
  const hostWrites = createHostWrites();
  const firmCopies = createFirmCopies({
    store: createKeyedJsonStore({
      // Below a file no folder can be made, nor on a full disk.
      dir: () => join(userData, troubles.isDiskFull ? "full/saved" : "saved"),
      empty: () => ({}),
      area: "saved",
      reportCaught: report,
    }),
    roots,
    hostWrites,
    isTurnRunning: (id) => turns.isRunning(id),
    paperWriters: createPaperWriters(),
    download: (url, path, options) =>
      streamToFile(url, path, {
        ...options,
        attempts: 1,
        onProgress() {
          requireNetwork(troubles);
          if (troubles.isDiskFull || !isOn) throw Object.assign(new Error("no space left"), { code: "ENOSPC" });
        },
      }),
    uploadBytes: (url, headers, bytes) => overNetwork(() => putBytes(url, headers, bytes, { attempts: 1 })),
    uploadFile: (url, headers, path) => overNetwork(() => putFile(url, headers, path, { attempts: 1 })),
  });
  writeFileSync(join(userData, "full"), "");

  const gate = createDeliveryGate({
    checks: [{ needs: "file", run: refuseHalves(chance) }],
    matterRoot,
    reportError: report,
  });
  const records = createFileRecords({
    matterRoot,
    gate,
    savedAt: firmCopies.savedAt,
    formerPath: firmCopies.formerPath,
    removeOutsideLinks: async () => false,
    reportCaught: report,
    docTypeFor: async () => undefined,
    provenanceFor: async () => undefined,
    isTurnsWork: async () => true,
    isTurnRunning: (id) => turns.isRunning(id),
  });
  const turns = createTurnCounts(report);
  const watcher = createGeneratedWatcher({
    matterRoot,
    records,
    gate,
    hostWrites,
    reportCaught: report,
    settleMs: SETTLE_MS,
    watch: (path, options) => watchFolder(path, { ...options, awaitWriteFinish: STEADY }),
    isTurnRunning: turns.isRunning,
    onGone: report,
    send: (event) => void (isOn && whileOn(() => Promise.all(open.map((sync) => sync.handleEvent(event))))),
  });

  const failures = createSyncFailures();
  const places = new Map<string, Promise<unknown>>();
  const surroundings = {
    matterId,
    failures,
    isFirstReport: () => false,
    onSaved: report,
    onKeptBeside: report,
    pause: () => pause(5),
    client: {
      action: atHome((reference: never, args: never) => overNetwork(() => client.action(reference, args))),
      mutation: atHome((reference: never, args: never) => overNetwork(() => client.mutation(reference, args))),
    },
    files: {
      readVersion: atHome(firmCopies.read),
      sendVersion: atHome(firmCopies.send),
      exists: atHome((_id: string, path: string) =>
        readFile(join(root, path)).then(
          () => true,
          () => false,
        ),
      ),
      listGenerated: atHome((id: string) => records.list(id)),
      pullCloudFile: atHome(firmCopies.pull),
      savedCopy: atHome(firmCopies.savedCopy),
      noteSending: atHome(firmCopies.noteSending),
      noteSaved: atHome(firmCopies.noteSaved),
      forgetSaved: atHome(firmCopies.forgetSaved),
      deleteFile: atHome((_id: string, path: string, hash?: string) => removeFile(join(root, path), hash)),
    },
    /** One window: what the browser's own locks do among several. */
    alone(place: string, work: () => Promise<unknown>) {
      const answer = (places.get(place) ?? Promise.resolve()).then(work);
      places.set(
        place,
        answer.catch(() => undefined),
      );
      return answer;
    },
  } as unknown as Surroundings;

  let open: ReturnType<typeof createWorkProductSync>[] = [];

  /** What the live list of documents does for the matter's screen. */
  async function follow(opened: typeof open): Promise<void> {
    while (isOn && open === opened) {
      await pause(FOLLOW_MS);
      if (troubles.isOffline) continue;
      const cloud = await client.query(api.documents.listGeneratedForReconcile, { matterId }).catch(() => undefined);
      if (cloud && isOn && open === opened) await Promise.all(opened.map((sync) => sync.follow(cloud.live)));
    }
  }

  return {
    folder,
    turns,
    failures,

    /** As the matter's screen does: follow the folder, then compare it with the firm's list as soon as that arrives. */
    async openMatter(): Promise<void> {
      await watcher.unwatch(matterId);
      const opened = Array.from({ length: windows }, () => createWorkProductSync(surroundings));
      open = opened;
      await watcher.watch(matterId);
      void whileOn(async () => {
        while (isOn && open === opened) {
          const cloud = await client
            .query(api.documents.listGeneratedForReconcile, { matterId })
            .catch(() => undefined);
          if (cloud && !troubles.isOffline) return Promise.all(opened.map((sync) => sync.reconcile(cloud)));
          await pause(10);
        }
      }).then(() => follow(opened));
    },

    async closeMatter(): Promise<void> {
      open = [];
      await watcher.unwatch(matterId);
    },

    /** Until nothing has been under way for a moment. */
    async settled(): Promise<void> {
      for (let quiet = 0; quiet < 3; quiet = busy > 0 ? 0 : quiet + 1) await pause(SETTLE_MS);
    },

    /** What lay half written when the power went stays so. */
    async powerOff(): Promise<void> {
      isOn = false;
      open = [];
      await watcher.unwatchAll();
      mkdirSync(folder, { recursive: true });
      for (const name of ["Memo.md.part", ".Memo.md.0a1b.part"]) writeFileSync(join(folder, name), "half a");
      // The next life must not meet them.
      while (begun.size > 0) await Promise.allSettled(begun);
    },
  };
}

/** What was cut off in the middle is no paper; and checks take their time, in which a paper may change. */
const refuseHalves =
  (chance: Chance) =>
  async ({ absPath }: CheckedPaper) => {
    const text = await readFile(absPath, "utf8");
    await pause(chance.below(40));
    const renderDefect = { code: "cut", detail: "The end is missing." };
    return { scanned: true, ...(text.startsWith(HALF) && { renderDefect }) };
  };

function requireNetwork({ isOffline }: Troubles): void {
  if (isOffline) throw new TypeError("fetch failed");
}
