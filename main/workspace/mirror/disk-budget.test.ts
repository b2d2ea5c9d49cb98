/*
 * Runs the mirror's budget against real files in a temporary folder, with a budget of 1000 bytes
 * and a clock that the tests set. Each test gets a new folder and a new budget object. One helper
 * merely puts a file there, the other also records it as fetched, and that record is what makes a
 * copy evictable. After each test nothing may have been reported as caught. The last two tests
 * leave the folder aside: they check how the setting is read, and who can have a matter taken
 * back.
 */
import { mkdirSync, mkdtempSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { budgetBytes, createMirrorBudget, type MirrorBudget } from "./disk-budget";
import { createMatterPeople, type MatterPeople } from "./people-of-this-computer";

let folder: string;
let budget: MirrorBudget;
const deleteCitationCache = vi.fn();
const reportCaught = vi.fn();

/**
 * `utimesSync` takes seconds, so a file put with 1 has a modification time of 1000 milliseconds.
 */
function put(path: string, bytes: number, modified: number): void {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, Buffer.alloc(bytes));
  utimesSync(file, modified, modified);
}

/** Seconds, as `put` takes them. */
let clock = 0;
const open = () =>
  createMirrorBudget({
    folder,
    matterRoot: (id) => join(folder, id),
    deleteCitationCache,
    reportCaught,
    now: () => clock * 1000,
  });

/**
 * The file is dated with second 1 and recorded with the same 1000 milliseconds, which makes it an
 * untouched copy. Putting it again with another date turns it into somebody's own work.
 */
function fetched(matterId: string, path: string, bytes: number, at: number): void {
  put(`${matterId}/${path}`, bytes, 1);
  clock = at;
  budget.recordAccess(matterId, path, bytes, 1000);
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "mirror-"));
  // The setting is in GiB, so this share of one comes to 1000 bytes.
  vi.stubEnv("TOLVO_MIRROR_BUDGET_GB", String(1000 / 1024 ** 3));
  vi.spyOn(console, "log").mockReturnValue();
  budget = open();
});
afterEach(() => {
  expect(reportCaught).not.toHaveBeenCalled();
  vi.unstubAllEnvs();
  vi.clearAllMocks();
});

// Four untouched copies count: 400 and three times 300, 1300 bytes in all. Removing the oldest
// leaves 900, just the target of nine tenths, so the pass stops after one file.
test("over its budget the mirror loses what was fetched longest ago, and only what can be fetched again", async () => {
  fetched("m1", "sources/oldest.pdf", 400, 2);
  fetched("m2", "Client Files/deep/old.pdf", 300, 3);
  fetched("m2", "Related Matters/Other/new.pdf", 300, 4);
  fetched("m1", "sources/old but used.pdf", 300, 5);
  put("m1/sources/a lawyer's own.pdf", 5_000, 0);
  fetched("m1", "sources/with notes.pdf", 5_000, 1);
  // Its new date no longer matches the recorded one, so it stays, though it was fetched before all
  // others.
  put("m1/sources/with notes.pdf", 5_000, 9);
  put("m1/Generated Documents/Draft.docx", 5_000, 0);
  put("m1/.tolvo/text/sources/oldest.pdf.txt", 5_000, 0);
  put("personal-draft/sources/not a matter.pdf", 5_000, 0);

  expect(await budget.stats()).toMatchObject({ cacheBytes: 1300, fileCount: 4, budgetBytes: 1000 });
  const [first, second, third] = await Promise.all([budget.enforce(), budget.enforce(), budget.enforce()]);
  expect(first).toEqual({ evicted: 1, freedBytes: 400 });
  // The second and third call share one promise. By then 6300 bytes have been fetched and there is
  // room until 6000 + 400, so no further pass is run.
  expect([second, third]).toEqual([{ evicted: 0, freedBytes: 0 }, second]);
  const paths = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  expect(paths.map((entry) => entry.name).sort()).toEqual([
    ".mirror-meta.json",
    "Draft.docx",
    "a lawyer's own.pdf",
    "new.pdf",
    "not a matter.pdf",
    "old but used.pdf",
    "old.pdf",
    "oldest.pdf.txt",
    "with notes.pdf",
  ]);
  expect((await budget.stats()).meta).toMatchObject({ lastEvictionCount: 1, lastEvictionFreedBytes: 400 });
});

test("a copy that a lawyer writes into while the mirror is looked through stays", async () => {
  fetched("m1", "sources/with notes.pdf", 600, 1);
  fetched("m1", "sources/new.pdf", 600, 2);
  // Only `setImmediate` is held back, which stops the pass at its rest. `setTimeout` stays real,
  // so that the loop below can wait for that.
  vi.useFakeTimers({ toFake: ["setImmediate"] });
  try {
    const freed = budget.enforce();
    // The pass has looked at every copy, and rests before it removes one.
    while (vi.getTimerCount() === 0) await new Promise((goOn) => setTimeout(goOn));
    put("m1/sources/with notes.pdf", 700, 9);
    vi.runAllTimers();
    // The older copy is skipped for its new date and still counts with 600 of the 1200 bytes.
    // Removing the other one brings the total to 600, below the target of 900.
    expect(await freed).toEqual({ evicted: 1, freedBytes: 600 });
  } finally {
    vi.useRealTimers();
  }
  expect(readdirSync(join(folder, "m1/sources"))).toEqual(["with notes.pdf"]);
});

test("a mirror exactly at its budget loses nothing", async () => {
  put("m1/sources/a.pdf", 1000, 1);
  expect(await budget.enforce()).toEqual({ evicted: 0, freedBytes: 0 });
});

test("a matter that is taken back leaves with everything, and no other folder can be named", async () => {
  put("m1/Generated Documents/Draft.docx", 10, 1);
  put("m2/sources/a.pdf", 10, 1);
  put("Keep_1/sources/a.pdf", 10, 1);
  expect(budget.listLocalMatterIds().sort()).toEqual(["m1", "m2"]);
  // The first two names break the pattern of matter ids; "m3" fits it but has no folder.
  for (const id of ["Keep_1", "../m2", "", "m3"]) expect(await budget.reclaim(id)).toBe(false);
  expect(await budget.reclaim("m1")).toBe(true);
  expect(readdirSync(folder).sort()).toEqual([".mirror-meta.json", "Keep_1", "m2"]);
  expect(deleteCitationCache.mock.calls).toEqual([["m1"]]);
});

test.each([
  ["0.5", 536_870_912],
  ["abc", 21_474_836_480],
  ["0", 21_474_836_480],
  ["-3", 21_474_836_480],
  ["", 21_474_836_480],
  ["Infinity", 21_474_836_480],
])("the setting %j gives %d bytes", (setting, bytes) => expect(budgetBytes(setting)).toBe(bytes));

test("a closed matter is taken back from its own people only, an erased one from everybody", async () => {
  const known: Record<string, MatterPeople> = {};
  const load = async (matterId: string) => (known[matterId] ??= {});
  let userId = "anna";
  const people = createMatterPeople({ load, save: async () => undefined }, () => userId);
  const removed: string[] = [];
  // Switches the user first. The callback notes the matter and answers true, as `push` returns the
  // new length.
  const reclaimAs = (id: string, matterId: string, isErased = false) => {
    userId = id;
    return people.reclaim(matterId, isErased, async () => removed.push(matterId) > 0);
  };
  await people.noteOpened("m1");
  await people.noteOpened("erased");
  expect(await reclaimAs("ben", "m1")).toBe(false);
  await people.noteOpened("m1");
  // Ben's claim is settled, but Anna has opened the matter too, so nothing is removed until she
  // gives it back.
  expect(await reclaimAs("ben", "m1")).toBe(true);
  expect(removed).toEqual([]);
  expect(await reclaimAs("anna", "m1")).toBe(true);
  await reclaimAs("ben", "erased", true);
  // Nobody was noted as having opened this one, so it goes at the first request.
  await reclaimAs("ben", "from before");
  expect(removed).toEqual(["m1", "erased", "from before"]);
});
