/** Every check on a brief of 60 pages with 150 citations, and how long any step keeps the desktop process from answering. */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { fileURLToPath } from "node:url";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

/**
 * The path ends in a slash, which `corpus` relies on when it appends `local/` directly.
 */
const root = fileURLToPath(new URL("..", import.meta.url));
/**
 * The keys become the names of the built files, so `checks` is imported below as `checks.js`.
 */
const out = await buildForBench("checks", {
  checks: "main/legal/paper-checks/index.ts",
  "check-thread": "main/legal/paper-checks/check-thread.ts",
  "draft-worker": "main/legal/citation-check/draft-worker.ts",
  testing: "main/legal/paper-checks/testing.ts",
  transport: "shared/legal/verifier/testing.ts",
  presets: "shared/legal/court-rules/presets.ts",
  gateway: "local/services/gateway/index.ts",
});
/** @type {typeof import("../main/legal/paper-checks")} */
const { createDeliverableChecks } = await import(`${out}/checks.js`);
/** @type {typeof import("../main/legal/paper-checks/testing")} */
const { paper } = await import(`${out}/testing.js`);
/** @type {typeof import("../shared/legal/verifier/testing")} */
const { transportTo } = await import(`${out}/transport.js`);
/** @type {typeof import("../shared/legal/court-rules/presets")} */
const { presetCourtFormat } = await import(`${out}/presets.js`);

// The sources answer from a process of their own, as they do for a user.
const serve = `import("${out}/gateway.js").then(({ startGateway }) => startGateway({ verifyToken: async () => "invalid", serviceKey: "bench" })).then(({ url }) => console.log(url))`;
/**
 * Standard output is piped because the address comes back through it, while errors go straight to
 * the terminal.
 */
const gateway = spawn(process.execPath, ["-e", serve], { stdio: ["ignore", "pipe", "inherit"] });
const matter = mkdtempSync(join(tmpdir(), "bench-checks-"));
try {
  // The child prints its address only after the gateway has started, so this also waits until
  // requests can be answered. The first line of the first chunk is taken.
  const [address] = await new Promise((done) => gateway.stdout.once("data", (text) => done(String(text).split("\n"))));
  const transport = transportTo(address, "bench");

  /** @param {string} name */
  const corpus = (name) =>
    readFileSync(`${root}local/services/corpus/${name}.jsonl`, "utf8")
      .split("\n")
      .filter(Boolean)
      .map((line) => JSON.parse(line));
  // 100 cases and the 50 statutes below make the 150 citations of the brief.
  const cases = corpus("case-index").slice(0, 100);
  const sections = corpus("us-statutes").slice(0, 50);
  const cites = [
    ...cases.map(({ caseName, citation, year }) => `${caseName}, ${citation} (${year}).`),
    ...sections.map(({ citation }) => `See ${citation}.`),
  ];
  const prose =
    "The tenant gave notice in writing, and Lee testified that “nobody at the office had read the letter” until May. ";
  const caption = [
    "UNITED STATES DISTRICT COURT",
    "SOUTHERN DISTRICT OF FLORIDA",
    "CASE NO. 24-1234",
    "MOTION TO DISMISS",
  ];
  // Each of the 150 paragraphs repeats the prose six times, so the same quotation stands in the
  // brief 900 times.
  const lines = cites.map((cite) => `${prose.repeat(6)}${cite}`);
  const file = join(matter, "Generated Documents/Motion.docx");
  mkdirSync(join(matter, "Generated Documents"));
  writeFileSync(file, paper([...caption, ...lines, "The police report by Alvarez was never produced."]));
  mkdirSync(join(matter, ".tolvo/text/sources"), { recursive: true });
  const [opinion] = corpus("opinions");
  // A hundred copies of one opinion serve as the matter's source texts, each opening with a page
  // mark. The quotation in the prose is meant to be missing from them.
  for (let i = 0; i < 100; i++)
    writeFileSync(join(matter, `.tolvo/text/sources/${i}.pdf.txt`), `[p.1]\n${opinion.text}`);

  const record = presetCourtFormat("us-district-flsd");
  const courtFormats = () => (record ? [record] : []);
  const checks = createDeliverableChecks({
    // Every matter resolves to the one temporary folder, which is why the id "m" passed below can
    // be arbitrary.
    matterRoot: () => matter,
    courtFormats,
    resolveInWorkspace: (_, path) => join(matter, path),
    turnSiblingsOf: async () => null,
  });
  // One full round, step after step. The scan has to come first, because its units, unit kind and
  // font feed the later checks.
  const all = async () => {
    const scan = await checks.scanDeliverableFile(file);
    // If the scan yields no units, the empty default leaves no quotation to find, and the round
    // ends in the error below instead of passing as a very quick one.
    const { units = [], unitKind = "line", docxFont } = scan;
    await checks.courtFormatCheckForFile("m", file, scan);
    const context = { fileName: "motion.docx", root: matter, courtFormats: courtFormats(), docxFont };
    await checks.evaluateRequirements(units.join("\n"), context);
    const quotes = await checks.proseQuoteReviewItems(units, unitKind, { root: matter });
    // Exactly one item is expected although the quotation occurs 900 times, so equal quotations
    // must be reported together. The test also keeps a round that skipped the work from being
    // timed as a success.
    if (quotes.length !== 1) throw new Error("The misquotation was not found.");
    await checks.absenceClaimReviewItems(units, unitKind, { root: matter, audience: "attorney" });
    await checks.citationReviewItems(units, unitKind, { transport });
  };
  // Takes the same 150 paragraphs straight from memory, without the caption, the closing sentence
  // or any reading of the file.
  const verify = () => checks.citationReviewItems(lines, "paragraph", { transport });
  // One round of each runs before the monitor is switched on, so that first-use costs count
  // neither in the times nor in the longest wait.
  await all();
  await verify();
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await compare(
    "all checks of a brief (aim: 2,000 ms)",
    () => timed(all),
    "its citations alone",
    () => timed(verify),
    9,
  );
  // The monitor records nanoseconds, so 42,000,000 prints as 42 ms. The maximum covers the rounds
  // of both sides, since it stays enabled throughout the comparison.
  console.log(`longest wait for the desktop process: ${(delay.max / 1e6).toFixed(0)} ms (aim: 50)`);
} finally {
  gateway.kill();
  rmSync(matter, { recursive: true });
}
process.exit(); // the checks' thread waits for more
