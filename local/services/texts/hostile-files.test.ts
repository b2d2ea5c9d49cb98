import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { cutToPages } from "./cut-to-pages";
import { refuse } from "./programs/problems";
import { fileOwner, runProgram, runScript } from "./programs/run-program";
import { unlessTooMuch } from "./programs/too-much";
import { createTurns } from "./programs/turns";
import { runApart } from "./word/work-on-word";

const folder = mkdtempSync(join(tmpdir(), "tolvo-hostile-"));
afterAll(() => rmSync(folder, { recursive: true }));
afterEach(() => void vi.useRealTimers());

test("a file that takes too long or too much memory is given up, while everybody else is served", async () => {
  const run = (work: string) => {
    const file = join(folder, `${work.length}.mjs`);
    writeFileSync(file, `import { parentPort } from "node:worker_threads";\n${work}`);
    return runApart(pathToFileURL(file), { name: "html", input: [] }, { seconds: 5, megabytes: 50 });
  };
  let ticks = 0;
  const clock = setInterval(() => ticks++, 10);
  await expect(run("for (;;);")).rejects.toMatchObject({ code: "too_large" });
  expect(ticks).toBeGreaterThan(20);
  clearInterval(clock);
  const hoard = "const all = []; for (;;) all.push(Array(1000).fill(all.length));";
  await expect(run(hoard)).rejects.toMatchObject({ code: "too_large" });
  await expect(run('throw new TypeError("A fault of ours");')).rejects.toThrow("A fault of ours");
  expect(await run('parentPort.postMessage("read");')).toBe("read");
});

test("a photograph is no program that reads and deletes what others have opened", async () => {
  const opened = join(folder, "Settlement.txt");
  writeFileSync(opened, "We accept 4,200,000 dollars at most.");
  const program = `%!PS-Adobe-3.0 EPSF-3.0
%%BoundingBox: 0 0 1200 400
%%EndComments
/Helvetica findfont 24 scalefont setfont 20 360 moveto (${opened}) dup (r) file 200 string readline pop show deletefile showpage`;
  const head = Buffer.alloc(30);
  head.set([0xc5, 0xd0, 0xd3, 0xc6]);
  head.writeUInt32LE(head.length, 4);
  head.writeUInt32LE(program.length, 8);
  head.writeUInt16LE(0xffff, 28);
  const photo = join(folder, "photo.jpg");
  writeFileSync(photo, Buffer.concat([head, Buffer.from(program)]));
  const env = { TMPDIR: folder, TEMP: folder, TMP: folder };
  const drawn = await runScript("scans/pictures.py", ["page", photo, "1", join(folder, "drawn.png")], {
    settings: env,
  });
  expect([drawn.code === 0, existsSync(opened)]).toEqual([false, true]);
});

test("pictures are opened in the same forms by every script, of which some run where no other file is", () => {
  const scripts = [
    "local/services/texts/scans/pictures.py",
    "main/tools/documents/image.py",
    "resources/skills/evidence-packet/assemble_packet.py",
  ];
  const texts = scripts.map((path) => readFileSync(join(import.meta.dirname, "../../..", path), "utf8"));
  const forms = texts.map((text) => /^FORMATS = .+$/m.exec(text)?.[0]);
  expect(forms).toEqual(Array(3).fill(expect.stringContaining(" PNG ")));
  expect(new Set(forms).size).toBe(1);
  for (const text of texts) expect(text).not.toMatch(/Image\.open\((?!.*formats=FORMATS)/);
});

test("a line of a million blanks holds up nobody", () => {
  const start = performance.now();
  expect(cutToPages(`a${" \t".repeat(500_000)}b \nc`).at(-1)).toBe("c");
  expect(performance.now() - start).toBeLessThan(5000);
});

test("a file that took too much isn't tried again for a while, whatever its name", async () => {
  vi.useFakeTimers();
  const objects = { find: async (key: string) => ({ contentType: "", etag: "", size: 1, contentHash: key.slice(-1) }) };
  let tries = 0;
  const read = (key: string) =>
    unlessTooMuch(objects, key, "html", async () => {
      tries++;
      return key.endsWith("bad") ? refuse("too_large") : "words";
    });
  for (const key of ["a/bad", "b/bad"]) await expect(read(key)).rejects.toMatchObject({ code: "too_large" });
  expect(tries).toBe(1);
  expect(await read("a/good!")).toBe("words");
  vi.advanceTimersByTime(11 * 60_000);
  await expect(read("a/bad")).rejects.toMatchObject({ code: "too_large" });
  expect(tries).toBe(3);
});

test("whoever brings many files takes turns with everybody else", () => {
  vi.useFakeTimers();
  const turns = createTurns(1, 6000);
  expect(turns.take("large")).toBe(0);
  expect([1, 2, 3].map(() => turns.take("large"))).toEqual([6000, 12_000, 18_000]);
  vi.advanceTimersByTime(1000);
  // Nobody waits for the whole import of another.
  expect(turns.take("small")).toBe(6000);
  vi.advanceTimersByTime(5000);
  turns.end("large");
  expect(turns.take("large")).toBe(0);
  turns.end("large");
  expect(turns.take("large")).toBeGreaterThan(0);
  expect(turns.take("small")).toBe(0);
  turns.end("small");
  expect(turns.take("large")).toBe(0);
});

test("slow files of one matter leave room for the programs that read another one's", async () => {
  let ended = 0;
  const slow = fileOwner.run("hostile", () =>
    Array.from({ length: 30 }, () => runProgram("sleep", ["1"]).then(() => ended++)),
  );
  await fileOwner.run("other", () => runProgram("true", []));
  expect(ended).toBeLessThan(20);
  await Promise.all(slow);
});

test("owners whose files take minutes leave a turn for everybody else", () => {
  vi.useFakeTimers();
  const turns = createTurns(2, 6000);
  const hostile = ["first", "second"];
  expect(hostile.map((owner) => turns.take(owner))).toEqual([0, 0]);
  for (const owner of hostile) expect(turns.take(owner)).toBeGreaterThan(0);
  vi.advanceTimersByTime(60_000);
  hostile.forEach(turns.end);
  expect(hostile.map((owner) => turns.take(owner) === 0)).toEqual([true, false]);
  for (let file = 0; file < 3; file++) {
    expect(turns.take("other")).toBe(0);
    vi.advanceTimersByTime(6000);
    turns.end("other");
  }
  turns.end("first");
  expect(turns.take("second")).toBe(0);
  vi.advanceTimersByTime(6000);
  turns.end("second");
  // Whose next file is as quick as others' is treated like them.
  expect([turns.take("first"), turns.take("second")]).toEqual([0, 0]);
});

test("one owner never has all the turns", () => {
  const turns = createTurns(2, 6000);
  expect(turns.take("hostile")).toBe(0);
  expect(turns.take("hostile")).toBeGreaterThan(0);
  expect(turns.take("other")).toBe(0);
  expect(turns.take("third")).toBeGreaterThan(0);
});
