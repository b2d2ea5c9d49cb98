/**
 * A matter's folder filled with 2,000 documents against `curl` with as many downloads at once: from a storage that
 * answers after as long as a near one does, and from one that answers at once.
 */
import { execFileSync, fork } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { runnerImport } from "vite";
import { compare, timed } from "./lib/compare.mjs";

/**
 * Both sides work through this many documents, so BENCH_FILES=200 gives a quick trial run of the
 * same comparison.
 */
const FILES = Number(process.env.BENCH_FILES ?? 2000);
/**
 * Only curl is given this number. It has to equal the number of downloads the mirror runs at once,
 * or the ratio compares different loads.
 */
const AT_ONCE = 3;
const BYTES = Buffer.alloc(100_000, "page ");
/**
 * The wait before the near storage answers, and also the wait for a download address on our side.
 */
const ANSWER_MS = 10;

// `process.send` exists only in a process that was forked, so this one script is the storage in
// the child and the benchmark in the parent. They can't share a process: `execFileSync` below
// blocks its own event loop until curl ends, and a server on that loop would never answer curl.
if (process.send) {
  // The storage is a process of its own, as everywhere.
  const storage = createServer(({ url }, response) => {
    // Only the prefix of the path counts: /near/d7 and /near/d8 get the same bytes after 10 ms,
    // /here/d7 gets them at once.
    if (url?.startsWith("/near/")) setTimeout(() => response.end(BYTES), ANSWER_MS);
    else response.end(BYTES);
  });
  // Port 0 lets the system choose a free port, so the parent has to be told which one it is.
  storage.listen(0, "localhost", () => {
    process.send?.(/** @type {import("node:net").AddressInfo} */ (storage.address()).port);
  });
} else {
  const storage = fork(fileURLToPath(import.meta.url));
  // The port is the child's only message and is sent once it listens, so no request can come too
  // early.
  const port = await new Promise((done) => storage.once("message", done));
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  try {
    await measure(join(folder, "near"), `http://localhost:${port}/near`, ANSWER_MS);
    await measure(join(folder, "here"), `http://localhost:${port}/here`, 0);
  } finally {
    // A child left running would keep its server, and the open channel to it would keep this
    // process from ending.
    storage.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** @param {string} folder @param {string} storage @param {number} answerMs */
async function measure(folder, storage, answerMs) {
  /** @param {string} path */
  const load = async (path) =>
    (await runnerImport(join(import.meta.dirname, "..", path), { configFile: false, logLevel: "warn" })).module;
  /** @type {typeof import("../main/workspace/fetch-documents")} */
  const { createMatterDocuments } = /** @type {any} */ (await load("main/workspace/fetch-documents.ts"));
  /** @type {typeof import("../main/workspace/mirror/keep-folder-in-step")} */
  const { createMirrorUpkeep } = /** @type {any} */ (await load("main/workspace/mirror/keep-folder-in-step.ts"));
  /** @type {typeof import("../main/workspace/roots")} */
  const { createWorkspaceRoots } = /** @type {any} */ (await load("main/workspace/roots.ts"));
  /** @type {typeof import("../main/files/resumable-download")} */
  const { streamToFile } = /** @type {any} */ (await load("main/files/resumable-download.ts"));

  // Spread over 50 subfolders: document 123 lies at 23/123.pdf, and 2,000 documents make 40 to a
  // folder.
  const rows = Array.from({ length: FILES }, (_, number) => ({
    id: `d${number}`,
    filename: `${number}.pdf`,
    relativePath: `${number % 50}/${number}.pdf`,
    createdAt: number,
    changedAt: number,
    status: /** @type {const} */ ("ready"),
    sizeBytes: BYTES.length,
  }));
  // Both sides count on the same number, so the folders are ours1, curl2, ours3 and so on, and no
  // run finds files of an earlier one.
  let round = 0;
  const ours = async () => {
    const roots = createWorkspaceRoots({
      userData: join(folder, `ours${++round}`),
      currentUserId: () => "anna",
      reportCaught: console.error,
    });
    const root = roots.matterWorkspaceRoot("m1");
    const documents = createMatterDocuments({
      backend: {
        loadFeeds: async () => ({ matter: rows, client: [], related: [] }),
        extractedPages: async () => [],
        async downloadUrl(id) {
          // Our side pays this wait for each address it asks for, on top of the storage's own.
          // Curl has all its addresses in the list beforehand.
          if (answerMs > 0) await new Promise((done) => setTimeout(done, answerMs));
          return `${storage}/${id}`;
        },
        renditionUrl: async () => ({}),
      },
      stream: (url, path, verifyDest) => streamToFile(url, path, { verifyDest }),
      roots,
      onFetched: () => undefined,
      reportCaught: console.error,
      reportError: console.error,
    });
    const surroundings = {
      documents,
      matterRoot: () => root,
      reportCaught: console.error,
      readFetches: async () => () => undefined,
      onFetched: () => undefined,
    };
    const time = await timed(() => createMirrorUpkeep(surroundings).hydrateAllSources("m1"));
    const count = readdirSync(root, { recursive: true }).filter((name) => String(name).endsWith(".pdf")).length;
    // A run that leaves documents out would look fast, so it ends the benchmark instead. The count
    // is taken after the clock has stopped.
    if (count !== FILES) throw new Error(`Only ${count} of ${FILES} documents came.`);
    return time;
  };

  // As many new files in as many new folders.
  const theirs = () => {
    const target = join(folder, `curl${++round}`);
    const list = `${target}.txt`;
    mkdirSync(target, { recursive: true });
    // Curl reads its config as pairs, each `url` followed by the `output` it goes to. The
    // subfolders come from `--create-dirs`, within the measured time.
    const files = rows.map(({ id, relativePath }) => `url = "${storage}/${id}"\noutput = "${target}/${relativePath}"`);
    writeFileSync(list, files.join("\n"));
    return timed(async () => {
      execFileSync(
        "curl",
        [
          "--silent",
          "--show-error",
          "--create-dirs",
          "--parallel",
          "--parallel-max",
          String(AT_ONCE),
          "--config",
          list,
        ],
        { stdio: "ignore" },
      );
    });
  };
  await compare(`a folder of ${FILES} documents, each answered after ${answerMs} ms`, ours, "curl", theirs, 3);
}
