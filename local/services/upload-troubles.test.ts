/** Whatever happens on the way: no file arrives torn, none counts as done that is not there, and a new drop completes the rest. */
import { createHash } from "node:crypto";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { putFile, putFileRange } from "../../main/files/upload";
import { createSteadyUploads } from "../../main/workspace/intake/refuse-changed-upload";
import { createBatchStore, type IntakeDeps } from "../../renderer/files/uploads/batches";
import { createUploadQueue, type IntakeItem } from "../../renderer/files/uploads/queue";
import type { UploadCallers, UploadFile } from "../../renderer/files/uploads/transfer";
import { type Chance, createChance } from "../../shared/testing/chance";
import { failedSeeds } from "../../shared/testing/seeds";
import { newData, openMatter } from "./testing/uploads";

/** More of them: `RUNS=1000 FIRST_SEED=1 npm run test:uploads` */
const RUNS = Number(process.env.RUNS ?? 4);
/**
 * Seeds count up from here, so RUNS=1 with FIRST_SEED=7 runs seed 7 alone. The timing of
 * concurrent calls can still change the order in which they draw from the chance.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const AT_ONCE = 4;
/**
 * Of the lengths that newText picks by itself, only 3,400,000 lies above the threshold; in parts
 * of 1,000,000 it makes three full ones and a last one of 400,000. The 2,500,000 stays below.
 */
const PARTS = { thresholdBytes: 3_000_000, sizeBytes: 1_000_000 };
/**
 * Calls of a killed window wait on this for good, so that no code after them runs, neither the
 * success path nor the error handling.
 */
const NEVER = new Promise<never>(() => undefined);

/**
 * All seeds share these services and this firm, and up to four run at once; what keeps them apart
 * is that each one opens a matter of its own.
 */
let firm: Awaited<ReturnType<typeof openMatter>>;
beforeAll(async () => {
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
  firm = await openMatter(newData());
});
afterAll(() => firm.services.stop());

test(`${RUNS} folders arrive whole through every trouble, from seed ${FIRST_SEED} on`, async () => {
  const run = async (seed: number) => {
    await firm.signIn();
    await dropFolder(seed);
  };
  expect(await failedSeeds({ first: FIRST_SEED, count: RUNS, atOnce: AT_ONCE }, run)).toBe("");
}, 3_600_000);

const hashOf = (bytes: Uint8Array | string) => createHash("sha256").update(bytes).digest("hex");

/**
 * Runs in two phases. First one or two windows upload the folder amid troubles, while a file may
 * be rewritten and a window killed. Then the troubles end, the surviving windows retry, and a new
 * window drops the folder again. After the first phase no content may be torn; after the second
 * the present content of every file must be there too.
 */
async function dropFolder(seed: number): Promise<void> {
  const chance = createChance(seed);
  const matterId = await newMatter(`Uploads ${seed}`);
  const folder = mkdtempSync(join(tmpdir(), "tolvo-drop-"));
  /** Every state that any file ever had, by its hash. */
  const states = new Set<string>();
  // The hash is noted in the same synchronous step as the write, so no upload can bring a content
  // that the set does not know yet.
  const write = (name: string, text: string) => {
    mkdirSync(join(folder, name, ".."), { recursive: true });
    writeFileSync(join(folder, name), text);
    states.add(hashOf(text));
  };
  const names = Array.from({ length: 2 + chance.below(6) }, (_, place) => `${chance.pick(["", "Sub/"])}${place}.txt`);
  for (const name of names) write(name, newText(chance));

  try {
    // The windows share this object and read the rate at every call. Setting it to 0 further down
    // therefore ends the troubles in windows that are already open.
    const troubles = { rate: 2 + chance.below(8) };
    const windows = Array.from({ length: chance.pick([1, 1, 2]) }, () =>
      openWindow(matterId, folder, chance, troubles),
    );
    // Not awaited here, so that the rewriting and the killing below can hit uploads that are under
    // way. Two windows drop the same names, which is one way for a content to arrive twice.
    const drops = windows.map((window) => window.drop(names));
    if (chance.once(2)) {
      await pause(chance.below(150));
      // A person goes on working in a file that is on its way. Both states may have the same length.
      const name = chance.pick(names);
      // A text of the old length makes a change that the file's size alone does not show.
      write(name, newText(chance, chance.once(2) ? statSync(join(folder, name)).size : undefined));
    }
    if (chance.once(3)) {
      await pause(chance.below(80));
      // The drop of a killed window still resolves, because its waiting loops end once isOpen is
      // false; otherwise the Promise.all below would hang.
      windows[0]?.kill();
    }
    await Promise.all(drops);
    for (const window of windows) if (window.isOpen()) window.verify();

    // From here on no failure is made up, so whatever still fails in the last drop counts against
    // the code under test.
    troubles.rate = 0;
    for (const window of windows) await window.retryAll();
    await checkStored(matterId, states);

    // A new window has an empty queue and knows nothing of earlier attempts, like the application
    // after a restart.
    const last = openWindow(matterId, folder, chance, troubles);
    await last.drop(names);
    expect(last.failures()).toEqual([]);
    const stored = await checkStored(matterId, states);
    // Compares with what the disk holds now. An older state passes checkStored, but it does not
    // stand in for the file's latest content.
    const missing = names.filter((name) => !stored.includes(hashOf(readFileSync(join(folder, name)))));
    expect(missing).toEqual([]);
    // The candidates may appear some time after the upload, so the count is polled until it fits.
    await vi.waitFor(() => checkCopies(matterId, stored), { interval: 200 });
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * A number and its blank are at least two characters, so half the length in repetitions is always
 * enough before the cut: for 500 characters 250 repetitions give 500 or more. The text is plain
 * ASCII, so characters and bytes count the same.
 */
const newText = (chance: Chance, length = chance.pick([1, 500, 30_000, 2_500_000, 3_400_000])): string =>
  `${chance.below(1_000_000)} `.repeat(Math.ceil(length / 2)).slice(0, length);

/** A window of the application with its own uploads; what it calls fails as networks and servers do. */
function openWindow(matterId: Id<"projects">, folder: string, chance: Chance, troubles: { rate: number }) {
  let isOpen = true;
  // Looks at isOpen before and after the job. A killed window starts no new call and never learns
  // the answer to a running one, though that call may still take effect in the backend.
  const alive = async <T>(job: () => Promise<T>): Promise<T> => {
    if (!isOpen) return NEVER;
    const answer = await job();
    return isOpen ? answer : NEVER;
  };
  const happens = () => troubles.rate > 0 && chance.once(troubles.rate);
  /** A call that is lost on its way, or whose answer is. */
  const shaky =
    <Args, Answer>(job: (args: Args) => Promise<Answer>) =>
    (args: Args) =>
      alive(async () => {
        if (happens()) throw new Error("Connection lost while action was in flight");
        const answer = await job(args);
        // Here the job is already done and only its answer is lost. The caller sees the same error
        // as above, so a retry repeats a call that has had its effect.
        if (happens()) throw new Error("Connection lost while action was in flight");
        return answer;
      });
  const { client } = firm;
  const steadily = createSteadyUploads();
  // The size that each file had when it was taken, by absolute path. The native uploads pass it on
  // with every request, even if the file has changed since.
  const sizes = new Map<string, number>();

  /** 429, 503 and a full storage are answers; a cut line and an expired address are failures on the way. */
  const meetTrouble = async (url: string): Promise<number | undefined> => {
    // Undefined means that nothing went wrong and the real upload should go ahead. A number is the
    // status to report instead, with 0 for a line that broke before any answer.
    if (!happens()) return undefined;
    const trouble = chance.pick([429, 503, 507, "expired", "cut"] as const);
    if (trouble === "cut") await sendHalf(url);
    // The extra character spoils the address, and the status reported is the one that the storage
    // itself gives.
    if (trouble === "expired") return (await fetch(`${url}0`, { method: "PUT", body: "late" })).status;
    return typeof trouble === "number" ? trouble : 0;
  };
  const callers: UploadCallers = {
    requestUpload: shaky((args) => client.action(api.storage.requestUploadUrl, args)),
    startMultipart: shaky((args) => client.action(api.storage.startMultipartUpload, args)),
    signPart: shaky((args) => client.action(api.storage.signUploadPart, args)),
    completeMultipart: shaky((args) => client.action(api.storage.completeMultipartUpload, args)),
    abortMultipart: shaky((args) => client.action(api.storage.abortMultipartUpload, args)),
    // The live connection repeats a change until it has its answer.
    createDocument: (args) => alive(() => client.mutation(api.documents.create, args)),
    nativePut: ({ absPath, url, headers, start, end }) =>
      alive(async () => {
        const status = await meetTrouble(url);
        if (status !== undefined) return { ok: false, status, etag: null };
        // One attempt for each call, which leaves repeating to the queue, where the troubles are
        // drawn anew.
        const once = { attempts: 1 };
        const fileSize = sizes.get(absPath) ?? 0;
        // Without a range the whole file goes in one request and no etag is reported. With a range
        // the result of putFileRange is passed on as it is.
        if (start === undefined || end === undefined) {
          const sent = await steadily(absPath, { start: 0, fileSize }, () => putFile(url, headers, absPath, once));
          return { ...sent, etag: null };
        }
        return steadily(absPath, { start, fileSize }, () => putFileRange(url, headers, absPath, start, end, once));
      }),
  };
  const queue = createUploadQueue({
    // A few milliseconds at most between attempts, so that many failures in a row don't stretch a
    // run.
    wait: () => pause(chance.below(5)),
    refusal: () => null,
    parts: PARTS,
    // Unlike nativePut this reports trouble by throwing. Made-up and real refusals use the same
    // wording, so the queue can't tell them apart.
    put: (url, body, headers) =>
      alive(async () => {
        const status = await meetTrouble(url);
        if (status !== undefined) throw new Error(`S3 upload failed (${status})`);
        const answer = await fetch(url, { method: "PUT", headers, body });
        if (!answer.ok) throw new Error(`S3 upload failed (${answer.status})`);
        return answer.headers.get("etag") ?? undefined;
      }),
  });
  const batches = createBatchStore();
  const deps: IntakeDeps = {
    // A native file is read from disk at this moment, not when it was taken, so the hash may
    // belong to a later state than the size noted in take.
    hash: (file) => alive(async () => hashOf(await bytesOf(file))),
    checkDuplicates: (contentHashes) =>
      alive(() => client.query(api.documents.checkDuplicates, { matterId, contentHashes })),
    enqueueUploads: queue.enqueueUploads,
    enqueueNotices: queue.enqueueUploadNotices,
  };

  /** Half the files are picked in the system's dialog, the others dropped on the page, which keeps their state. */
  const take = (name: string): IntakeItem => {
    // A native entry keeps only path and size, and later reads see whatever the disk holds by
    // then. The File object carries the bytes read here, so rewriting the file does not reach it.
    const absPath = join(folder, name);
    const bytes = readFileSync(absPath);
    const fileName = name.slice(name.lastIndexOf("/") + 1);
    sizes.set(absPath, bytes.length);
    const file: UploadFile = chance.once(2)
      ? { native: true, absPath, name: fileName, size: bytes.length, type: "" }
      : new File([bytes], fileName);
    return { file, relativePath: `Drop/${name}` };
  };
  const settled = async () => {
    while (isOpen && queue.getCloseGuardCount() > 0) await pause(5);
  };
  const failures = () => queue.getUploads().filter((row) => row.status === "error");

  return {
    isOpen: () => isOpen,
    kill: () => {
      isOpen = false;
    },
    failures,
    async drop(names: readonly string[]): Promise<void> {
      const id = batches.startBatch(matterId, names.map(take), {}, deps, callers);
      // confirmBatch is asked again until it accepts; the hashes and the search for duplicates run
      // asynchronously and can fail on the way.
      while (isOpen && !batches.confirmBatch(id)) await pause(2);
      await settled();
    },
    verify() {
      // Troubles may leave failed rows behind, but each of them has to name an error and allow
      // another try.
      for (const row of failures()) {
        expect(row.error).toBeTruthy();
        expect(queue.canRetryUpload(row.id)).toBe(true);
      }
    },
    async retryAll(): Promise<void> {
      queue.retryUploads(failures().map((row) => row.id));
      await settled();
    },
  };
}

const bytesOf = async (file: UploadFile) =>
  "native" in file ? readFileSync(file.absPath) : new Uint8Array(await file.arrayBuffer());

/** The line breaks off in the middle of the body. */
async function sendHalf(url: string): Promise<void> {
  const stop = new AbortController();
  // Hands out one chunk and aborts the request a millisecond later, before the stream is ever
  // closed. A streamed body needs the duplex option in fetch.
  const body = new ReadableStream({
    async pull(controller) {
      controller.enqueue(new TextEncoder().encode("half of it"));
      await pause(1);
      stop.abort();
    },
  });
  const request = { method: "PUT", body, duplex: "half", signal: stop.signal } as RequestInit;
  // The abort rejects the fetch, which is the purpose here and no error of the test.
  await fetch(url, request).catch(() => undefined);
}

/** Every document's content is one state that its file had; answers their hashes. */
async function checkStored(matterId: Id<"projects">, states: ReadonlySet<string>): Promise<string[]> {
  const documents = await list(matterId);
  const hashes = await Promise.all(
    documents.map(async ({ _id }) => {
      const { downloadUrl } = await firm.client.action(api.storage.requestDownloadUrl, { documentId: _id });
      const answer = await fetch(downloadUrl);
      // A download that fails gives a text that is no known hash, so a document without content is
      // caught by the same check as a torn one.
      return answer.ok ? hashOf(new Uint8Array(await answer.arrayBuffer())) : `missing (${answer.status})`;
    }),
  );
  const torn = documents.filter((_, place) => !states.has(hashes[place] ?? ""));
  expect(torn.map(({ filename }, place) => `${filename}: ${hashes[place]}`)).toEqual([]);
  return hashes;
}

/** What arrived twice is offered as a duplicate, all but one of each. */
async function checkCopies(matterId: Id<"projects">, stored: readonly string[]): Promise<void> {
  const candidates = await firm.client.query(api.intake.dedup.listDuplicateCandidates, { matterId });
  const copies = candidates.filter(({ type }) => type === "duplicate_of");
  // With stored hashes A, A and B there are 3 documents and 2 different contents, which leaves 1
  // duplicate to be offered.
  expect(copies).toHaveLength(stored.length - new Set(stored).size);
}

const list = async (matterId: Id<"projects">) =>
  (await firm.client.query(api.documents.listLite, { matterId, paginationOpts: { numItems: 150, cursor: null } })).page;

async function newMatter(name: string): Promise<Id<"projects">> {
  // The example matter lends its organization and client, as a new matter is created with both.
  const known = await firm.client.query(api.projects.get, { matterId: firm.matterId });
  if (!known?.clientPartyId) throw new Error("The example matter has no client.");
  const { organizationId, clientPartyId } = known;
  const made = await firm.client.mutation(api.projects.create, { organizationId, clientPartyId, name });
  // The answer carries a matterId only if the matter was made, and this check also narrows the
  // type for the return.
  if (!("matterId" in made)) throw new Error("The matter has conflicts.");
  return made.matterId;
}
