/*
 * Exercises the verdict files on real temporary folders, and the debouncer that decides when a
 * failing source is told. The file tests write through one createVerdictFiles, alter what lies on
 * disk, and read again, since a cache looks at its file only when it is opened. Crash reports are
 * collected in one shared array that is emptied before each test, so a test can compare the exact
 * list. The debouncer runs on a clock that the test sets by hand.
 */
import { mkdirSync, mkdtempSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { DAY_MS } from "../../../shared/day-ms";
import { createHealthTally, createSourceHealthDebouncer } from "../../../shared/legal/verifier/source-health";
import type { CachedVerdict } from "../../../shared/legal/verifier/verdict";
import { setCrashTransport } from "../../shell/report";
import { createVerdictFiles } from "./verdict-files";

const verdict = (raw: string, daysAgo = 0): CachedVerdict => ({
  kind: "case",
  raw,
  verdict: "verified",
  source: "courtlistener",
  detail: "Smith v. Jones",
  checkedAt: Date.now() - daysAgo * DAY_MS,
});

const reports: string[] = [];
// The function returned here is run by Vitest after each test and takes the transport away again.
beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  reports.length = 0;
  setCrashTransport((message) => reports.push(message));
  return () => setCrashTransport(undefined);
});
const newFolder = () => mkdtempSync(join(tmpdir(), "verdicts-"));

test("verdicts survive a restart, and what somebody else wrote into the file is dropped", () => {
  const folder = newFolder();
  const files = createVerdictFiles(folder);
  const cache = files.open("matter1");
  for (const id of ["a", "b", "c"]) cache.set(id, verdict(id));
  // Too old to be served after a reopening, though it is still written to the file, as the list of
  // keys below shows.
  cache.set("old", verdict("old", 31));
  // Refused by setAll because it carries occurrences, so it never reaches the file.
  cache.set("spans", { ...verdict("spans"), occurrences: [] } as CachedVerdict);

  const content = JSON.parse(readFileSync(files.path("matter1"), "utf8"));
  expect(Object.keys(content.entries)).toEqual(["a", "b", "c", "old"]);
  // A changed field breaks the seal of a, and a changed id breaks the seal of the entry moved from
  // b.
  content.entries.a.v.detail = "Smith v. Brown";
  content.entries.moved = content.entries.b;
  delete content.entries.b;
  // Fields in another order, and blanks between them, are the same verdict.
  content.entries.c.v = Object.fromEntries(Object.entries(content.entries.c.v).reverse());
  writeFileSync(files.path("matter1"), JSON.stringify(content, undefined, 2));

  // A second createVerdictFiles has no key in memory and must read it from the folder, as after a
  // restart.
  const reopened = createVerdictFiles(folder).open("matter1");
  expect(["a", "b", "c", "moved", "old"].map((id) => reopened.get(id)?.raw)).toEqual([
    undefined,
    undefined,
    "c",
    undefined,
    undefined,
  ]);
  // Two entries fail their seal, but there is one report for the whole file; the expired entry
  // adds none.
  expect(reports).toEqual(["[citation-cache] mac-mismatch"]);
});

test("a file of another installation, of another form or without sense is an empty cache", () => {
  const files = createVerdictFiles(newFolder());
  files.open("m").set("a", verdict("a"));
  const foreign = createVerdictFiles(newFolder());
  foreign.open("m").set("x", verdict("x"));
  // The file is copied without its key. The other folder has made a key of its own, so the seal of
  // a does not fit there.
  writeFileSync(foreign.path("m"), readFileSync(files.path("m")));
  expect(foreign.open("m").get("a")).toBeUndefined();
  // Schemas 4 and 5 are turned away by their number, "no json" fails in parsing, and "null" parses
  // to a value without a schema.
  for (const content of ['{"schema":4,"entries":{}}', "no json", "null", '{"schema":5,"entries":{"a":null}}']) {
    writeFileSync(files.path("m"), content);
    expect(files.open("m").get("a")).toBeUndefined();
  }
  files.open("m").set("b", verdict("b"));
  expect(files.open("m").get("b")?.raw).toBe("b");
  files.remove("m");
  // Removing a file that is already gone must not throw.
  files.remove("m");
  expect(files.open("m").get("b")).toBeUndefined();
});

test("the key is for its owner's eyes, and a damaged one is replaced, not written over", () => {
  const folder = newFolder();
  const keyFile = join(folder, "Tolvo/citation-cache.key");
  mkdirSync(join(folder, "Tolvo"));
  // One digit short of the 64 that a key needs, and readable by others, so both the content and
  // the rights have to change.
  writeFileSync(keyFile, "a".repeat(63), { mode: 0o644 });
  const key = createVerdictFiles(folder).secret();
  expect(reports).toEqual(["[citation-cache-key] malformed"]);
  expect(readFileSync(keyFile, "utf8")).toBe(key.toString("hex"));
  // Windows has no such permission bits, so the mode is compared on the other platforms only.
  if (process.platform !== "win32") expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  expect(createVerdictFiles(folder).secret()).toEqual(key);
});

test("an id can't lead out of the folder", () => {
  const files = createVerdictFiles("/user");
  // Dots and slashes are stripped, which leaves x. For "../.." nothing is left, and that throws
  // instead of naming a file ".json".
  expect(files.path("../x")).toBe(join("/user", "Tolvo/citation-cache/x.json"));
  expect(() => files.path("../..")).toThrow('Invalid citation cache id: "../.."');
});

test("an outage is told once, then again with what was held back, and anew after the source had answered", () => {
  let minutes = 0;
  const evaluate = createSourceHealthDebouncer({ now: () => minutes * 60_000 });
  // Each run has a fresh tally, while evaluate keeps its state from one run to the next. A run
  // without failures counts as one answer of the source.
  const run = (at: number, failures: [code: string, status?: number][]) => {
    minutes = at;
    const health = createHealthTally();
    for (const [code, status] of failures) health.noteFailed("stattera", code, status);
    if (failures.length === 0) health.noteAnswered("stattera");
    return evaluate(health.total() ?? { entries: [], hasTotalFailure: false, cacheHits: 0 });
  };
  const outage: [string, number][] = [
    ["http_error", 503],
    ["http_error", 502],
    ["http_error", 502],
  ];
  // Three HTTP errors and one unreachable make 4 of 4; the message names the most frequent cause
  // and counts its statuses, the commoner one first.
  expect(run(0, [...outage, ["unreachable"]])).toMatchObject([
    {
      cause: "http_error",
      severity: "error",
      message: "Citation source stattera failing (http_error HTTP 502×2, 503×1): 4/4 probes unanswered",
      outageDurationMs: 0,
    },
  ]);
  // Ten minutes after the first alert the same outage is still held back.
  expect(run(10, outage)).toEqual([]);
  // The 6 failures are the 3 held back at minute 10 and the 3 of this run; the duration counts
  // from minute 0.
  expect(run(16, outage)).toMatchObject([
    { totalFailuresIncludingSuppressed: 6, suppressedRuns: 1, outageDurationMs: 16 * 60_000 },
  ]);
  expect(run(17, [])).toEqual([]);
  // Only two minutes after the last alert, yet told at once, because the answer at minute 17 ended
  // the earlier outage.
  expect(run(18, outage)).toMatchObject([{ outageDurationMs: 0, suppressedRuns: 0 }]);
  expect(run(19, [["blocked"], ["unsupported_key"]])).toEqual([]);
});
