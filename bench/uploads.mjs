/** A folder of 1,000 files and 2 GB into a matter against `curl` with as many connections, and the page's memory. */
import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { api } from "../backend/_generated/api.js";
import { openApplication } from "./lib/application.mjs";
import { compare, timed } from "./lib/compare.mjs";

/**
 * By default a round is 1,000 files of 2,000,000 bytes, 2 GB in all, written anew for either side.
 */
const FILES = Number(process.env.BENCH_FILES ?? 1000);
const BYTES = Number(process.env.BENCH_BYTES ?? 2_000_000);
const CONNECTIONS = 3;
const ROUNDS = 3;
/**
 * Source text, not a regular expression, as the page evaluates it. It is used as it stands and
 * with a `!` before it, so it has to remain one expression that can be negated that way.
 */
const IS_UPLOADING = "/Uploading \\d+ of/.test(document.body.textContent)";

const scratch = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const { page, backend, matterId, stop } = await openApplication({ TOLVO_SCRIPTED: "1" });
let round = 0;
try {
  await page.evaluate(`location.hash = "#/matters/${matterId}?section=documents"`);
  const before = await memory();
  await compare(
    `${FILES} files of ${BYTES / 1e6} MB into a matter (aim: ratio 1.2)`,
    uploadWithWindow,
    `curl with ${CONNECTIONS} connections`,
    uploadWithCurl,
    ROUNDS,
  );
  console.log(`the page's memory grew by ${((await memory()) - before).toFixed(0)} MB`);
} finally {
  // The application ends before the scratch folder goes, since it may still have files from there
  // open.
  await stop();
  rmSync(scratch, { recursive: true, force: true });
}

/** Fresh content each time: what is on file already is not sent again. */
function newFolder() {
  // The number keeps the rounds apart, both on the disk and in `countFiles`, which looks for this
  // name at the start of each path.
  const folder = join(scratch, `Round ${round++}`);
  mkdirSync(folder);
  const content = randomBytes(BYTES);
  const files = Array.from({ length: FILES }, (_, number) => {
    // One random block serves the whole round. Writing the file's number over its first four bytes
    // makes each file differ from the others without drawing 2 GB of random data. The block can be
    // reused because `writeFileSync` is done with it before the next number goes in.
    content.writeUInt32LE(number);
    const path = join(folder, `${number}.mov`);
    writeFileSync(path, content);
    return path;
  });
  return { folder, files };
}

async function uploadWithWindow() {
  const { folder } = newFolder();
  // The reply to the folder dialog has to be in place before the click that opens it: one reply,
  // holding a list of one path.
  const order = { answer: "showOpenDialog", replies: [[folder]] };
  await page.request.post(`${new URL(page.url()).origin}/__shell/direct`, { data: order });
  await page.getByRole("button", { name: "Drop or choose a folder" }).click();
  await page.getByRole("button", { name: "Process" }).waitFor({ timeout: 600_000 });
  await allRead();
  const time = await timed(async () => {
    await page.getByRole("button", { name: "Process" }).click();
    // First the upload has to be seen to begin. Right after the click the text is not there yet,
    // and the negated condition below would hold at once and time nothing.
    await untilPage(IS_UPLOADING);
    await untilPage(`!${IS_UPLOADING}`);
  });
  // Counted after the clock has stopped, so the check costs the window no time.
  const count = await countFiles(basename(folder));
  if (count !== FILES) throw new Error(`Only ${count} of ${FILES} files were there when the window called them done.`);
  rmSync(folder, { recursive: true });
  return time;
}

async function uploadWithCurl() {
  const { folder, files } = newFolder();
  // On a busy machine the round before may outlast a token.
  backend.setAuth(String(await page.evaluate("api.auth.getSession().then((session) => session.accessToken)")));
  const lines = [];
  // Tickets are fetched one after another before the clock starts, so curl's time holds the bare
  // transfers and not the requests for their addresses.
  for (const path of files) {
    const request = { matterId, filename: "curl.mov", contentType: "video/quicktime", sizeBytes: BYTES };
    const ticket = await backend.action(/** @type {any} */ ("storage:requestUploadUrl"), request);
    lines.push(
      `url = "${ticket.uploadUrl}"`,
      `upload-file = "${path}"`,
      `header = "content-type: video/quicktime"`,
      "next",
    );
  }
  // In a curl config, `next` separates one transfer's options from the following one's. The last
  // is cut off, as no transfer comes after it.
  const config = join(scratch, "curl.txt");
  writeFileSync(config, lines.slice(0, -1).join("\n"));
  const args = ["--no-progress-meter", "--parallel", "--parallel-max", String(CONNECTIONS), "--config", config];
  await allRead();
  const time = await timed(
    () => new Promise((done) => spawn("curl", args, { stdio: ["ignore", "ignore", "inherit"] }).once("exit", done)),
  );
  rmSync(folder, { recursive: true });
  return time;
}

/**
 * A locator would notice the end up to half a second late.
 * @param {string} condition
 */
async function untilPage(condition) {
  // The polling runs inside the page, so `setTimeout` here is the browser's own and not the
  // promise version imported above. The end is noticed about 20 ms late at most while the page is
  // responsive.
  await page.evaluate(`new Promise((done) => {
    const look = () => (${condition} ? done() : setTimeout(look, 20));
    look();
  })`);
}

/** @param {string} folder */
async function countFiles(folder) {
  let count = 0;
  let isDone = false;
  /** @type {string | null} */
  let cursor = null;
  while (!isDone) {
    /** @type {{ numItems: number, cursor: string | null }} */
    const paginationOpts = { numItems: 1000, cursor };
    const found = await backend.query(api.documents.listLite, { matterId, paginationOpts });
    // The slash closes the folder's name: without it "Round 1" would also count the files of
    // "Round 10".
    count += found.page.filter(({ relativePath }) => relativePath?.startsWith(`${folder}/`)).length;
    ({ isDone, continueCursor: cursor } = found);
  }
  return count;
}

/** The documents of the round before are read first, so that this disturbs neither side. */
async function allRead() {
  const { forMatter } = api.ingestProgress;
  while ((await backend.query(forMatter, { matterId })).length > 0) await setTimeout(200);
}

async function memory() {
  const cdp = await page.context().newCDPSession(page);
  // Garbage is collected first, so that the difference between two readings shows what the page
  // holds on to and not what merely awaits collection.
  await cdp.send("HeapProfiler.collectGarbage");
  const { usedSize } = await cdp.send("Runtime.getHeapUsage");
  await cdp.detach();
  return usedSize / 1e6;
}
