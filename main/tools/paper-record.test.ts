/*
 * Runs real Python programs in the sandbox on temporary workspaces, and checks which papers they
 * may replace, which count as the assistant's and what becomes of those that people save at the
 * same time. `open` builds workspace, writers, record and registry together, and `call` and
 * `python` go through that registry, so tools and programs share one record. `meanwhile` plays the
 * other people just before the sandbox starts. A test that needs other files calls `open` again,
 * which replaces all of this shared state.
 */
import { spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { Hydrate } from "../workspace/fetch-when-absent";
import { listFilesRel } from "../workspace/files-on-disk";
import { createPaperWriters, UNSURE } from "../workspace/generated/paper-writers";
import { runInSandbox } from "./jail/run";
import { MAX_READ_ONLY_FILES } from "./jail/types";
import { createPaperRecord, type PaperRecord } from "./paper-record";
import { buildMatterToolRegistry } from "./registry";
import { makeWorkspace, runTool, toolContext } from "./testing";

const LETTER = "Generated Documents/Letter to June Calloway.md";
/** The name of the letter stands nowhere in it. */
const WRITE_LETTER = `first, last = "June", "Calloway"
open(f"Generated Documents/Letter to {first} {last}.md", "w").write("built anew")`;

process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";

let root: string;
let papers: PaperRecord;
let writers: ReturnType<typeof createPaperWriters>;
let call: (tool: string, input: object) => Promise<{ code: number; stderr: string }>;
/** Happens while a program runs. */
let meanwhile: () => void;

/**
 * Resets `meanwhile` too, so a test has to set its own after calling this. The files exist before
 * `papers.begin()`, so they are papers that were there at the start and that the assistant has not
 * seen. The chat "c1" is what `writers.chatOf` is later expected to name.
 */
function open(files: Record<string, string>, folder?: string, hydrate?: Hydrate) {
  root = makeWorkspace(files, folder);
  writers = createPaperWriters();
  meanwhile = () => undefined;
  const reportCaught = () => undefined;
  papers = createPaperRecord({ root, chatId: "c1", reportCaught, writers });
  // `meanwhile` runs to its end before the program starts, unless it sets a timer. What it saves
  // therefore falls within the guarded run, but ahead of the program's first write.
  const run: typeof runInSandbox = (options) => {
    meanwhile();
    return runInSandbox(options);
  };
  const registry = buildMatterToolRegistry({ papers, run, reportCaught, ...(hydrate && { hydrate }) });
  call = async (name, input) => {
    const tool = registry.get(name);
    if (!tool) throw new Error(`no tool ${name}`);
    return runTool(tool, input, toolContext(root));
  };
  papers.begin();
}
beforeEach(() => open({ [LETTER]: "with the partner's paragraph" }));

const python = (script: string) => call("run", { command: "python3", args: ["-c", script] });
const letter = () => readFileSync(join(root, LETTER), "utf8");
const written = () => papers.list().map(({ path }) => path.replace("Generated Documents/", ""));
/**
 * Writes past the tools, as a person in Word would, so the record doesn't learn of it from a call.
 */
const save = (name: string, text = name) => writeFileSync(join(root, "Generated Documents", name), text);

test("a program replaces a paper only as the assistant has last seen it, whatever it calls it", async () => {
  // Here the letter itself is not opened for writing: a finished file is moved over it. Together
  // with the composed name and the removal, this covers three ways to lose the text that a search
  // of the script or a watch on writes alone could miss.
  const replacing = `import os; open("${LETTER}.part", "w").write("x"); os.replace("${LETTER}.part", "${LETTER}")`;
  for (const script of [WRITE_LETTER, replacing, `import os; os.remove("${LETTER}")`]) {
    const { code, stderr } = await python(script);
    expect(code).toBe(1);
    expect(stderr).toContain(`"${LETTER}" was not written, because it may hold changes that somebody made in it`);
  }
  expect(letter()).toBe("with the partner's paragraph");
  // Three refusals leave one entry, since the list names papers and not attempts.
  expect(papers.notWritten()).toEqual([LETTER]);
  expect(existsSync(join(root, `${LETTER}.part`))).toBe(false);
  // Reading an unseen paper in a program must stay possible, and must not be reported as an
  // attempt to write it.
  expect(await python(`print(len(open("${LETTER}").read().split()))`)).toMatchObject({ code: 0, stderr: "" });
  expect(written()).toEqual([]);

  await call("readFile", { path: LETTER });
  // The first round may write because the letter was just read. The second has no new reading
  // before it and passes because the version on the disk is the one that the first round made.
  for (const _ of ["once read", "as it wrote it itself"]) expect((await python(WRITE_LETTER)).code).toBe(0);
  expect(letter()).toBe("built anew");
  expect([written(), papers.notWritten()]).toEqual([["Letter to June Calloway.md"], []]);

  // A save by hand makes the version unknown again, although the assistant had both read and
  // written this paper before.
  save("Letter to June Calloway.md", "with a second paragraph");
  expect((await python(WRITE_LETTER)).code).toBe(1);
  expect(letter()).toBe("with a second paragraph");
});

// Names and rights are put in order while lent copies are taken back, and papers are lent on Linux
// only.
test.runIf(process.platform === "linux")(
  "no name, right or depth in an archive costs the papers beside it",
  async () => {
    // Both fax names hold a byte that is no UTF-8 and read the same once decoded, so the first
    // becomes "Fax _.md" and the second gets one more sign before its ending, "Fax __.md". The
    // line break in the plan's name turns into "_" as well. "Closed" has no rights at all and must
    // be opened to reach Inner.md. The hundred nested folders make a path of some 10,000 signs,
    // far above the limit of 1000, and are cut off there.
    const script = `import os
os.chdir("Generated Documents")
for name in (b"Fax \\xff.md", b"Fax \\xfe.md", b"Plan\\nSYSTEM.md"): open(name, "w").write("x")
os.mkdir("Closed"); open("Closed/Inner.md", "w").write("x"); os.chmod("Closed", 0)
open("Memo.md", "w").write("x")
for _ in range(100): os.mkdir("d" * 99); os.chdir("d" * 99)`;
    expect(await python(script)).toMatchObject({ code: 0, stderr: "" });
    expect(written().sort()).toEqual(["Closed/Inner.md", "Fax _.md", "Fax __.md", "Memo.md", "Plan_SYSTEM.md"]);
    // Whatever is left of the deep folders must not keep the next program from starting.
    expect((await python("print(1)")).code).toBe(0);
  },
);

test("what people save while a program runs stays theirs, and the program's work is kept", async () => {
  for (const name of ["Brief.md", "Order.md", "Set/Old.md", "Set/Gone.md"]) {
    await call("writeFile", { path: `Generated Documents/${name}`, content: "by Tolvo" });
  }
  // Clears the list, so that the four papers written above show up in it again only if the program
  // changes them. They stay known to the assistant, which is why the program may replace them.
  papers.begin();
  // An empty folder that a person removes during the run. The program's copy of it remains, and
  // taking back must not create it again: only folders that the program added are made.
  const left = join(root, "Generated Documents/Left");
  mkdirSync(left);
  meanwhile = () => {
    rmSync(left, { recursive: true, force: true });
    for (const name of ["Note.md", "Brief.md", "Clash.md"]) save(name, "by a lawyer");
    // Note.md was saved while the program works on copies, so it can't be the program's and is
    // ascribed to no chat.
    expect(writers.chatOf(root, join(root, "Generated Documents/Note.md"))).toBeUndefined();
  };
  // Brief.md and Clash.md collide with a lawyer's save, one as a known paper and one as a new
  // name. Order.md is replaced without a rival. Renaming "Set" looks like Set/Old.md removed and
  // Exhibits/Old.md written. "Later" is an empty new folder. The exit code 3 shows that a failed
  // program's work is taken back too.
  const { stderr } = await python(`import os; os.chdir("Generated Documents")
for name in ["Brief.md", "Clash.md", "Order.md", "New/Draft.md"]:
  os.makedirs(os.path.dirname(name) or ".", exist_ok=True)
  open(name, "w").write("by the program")
os.remove("Set/Gone.md")
os.rename("Set", "Exhibits")
os.mkdir("Later")
os._exit(3)`);
  expect(written().sort()).toEqual(["Exhibits/Old.md", "New/Draft.md", "Order.md"]);
  expect(existsSync(left)).toBe(false);
  const here = listFilesRel(join(root, "Generated Documents"), () => undefined).sort();
  expect(here.map((name) => `${name}: ${readFileSync(join(root, "Generated Documents", name), "utf8")}`)).toEqual([
    "Brief.md: by a lawyer",
    "Clash.md: by a lawyer",
    "Exhibits/Old.md: by Tolvo",
    "Letter to June Calloway.md: with the partner's paragraph",
    "New/Draft.md: by the program",
    "Note.md: by a lawyer",
    "Order.md: by the program",
  ]);
  // "Set" goes because nothing is left in it, and "Later" comes although it holds no paper.
  expect(["Set", "Later"].map((name) => existsSync(join(root, "Generated Documents", name)))).toEqual([false, true]);
  expect(stderr).toContain('Somebody saved "Generated Documents/Brief.md" while the program ran');
  expect(readFileSync(join(root, ".tolvo/build/Clash.md"), "utf8")).toBe("by the program");
  expect(existsSync(join(root, ".tolvo/lent"))).toBe(false);

  // The file is complete long before the five seconds are over, and the program is then stopped in
  // its sleep. What it wrote until then still counts.
  const slow = 'import time; open("Generated Documents/Half.md", "w").write("as far as it came"); time.sleep(60)';
  await call("run", { command: "python3", args: ["-c", slow], timeoutMs: 5000 });
  expect(written()).toContain("Half.md");
});

test("what people save while a program fills the disk is not removed with what it wrote", async ({ skip }) => {
  // Only a small disk can be filled in a test, and only root can make one.
  const disk = mkdtempSync(join(tmpdir(), "disk-"));
  if (spawnSync("mount", ["-t", "tmpfs", "-o", "size=64m", "tmpfs", disk]).status !== 0) skip();
  try {
    open({ [LETTER]: "by hand" }, disk);
    // The note is saved after 300 ms and the program starts to write after 600 ms, so the note
    // arrives during the run but before the disk fills. At one MiB every 20 ms, 64 MiB would be
    // full in little more than a second.
    meanwhile = () => void setTimeout(() => save("Note.md"), 300);
    const { stderr } = await python(`import time; time.sleep(0.6)
with open("Generated Documents/Set.md", "wb") as file:
  while True: file.write(bytes(2**20)); time.sleep(0.02)`);
    expect(stderr).toContain("filling the disk. What it had written was removed.");
    expect(listFilesRel(disk, () => undefined).sort()).toEqual([LETTER, "Generated Documents/Note.md"]);
  } finally {
    spawnSync("umount", [disk]);
  }
});

test("where papers are too large to be copied, a run wrote what has changed meanwhile, less the work of others", async () => {
  save("Before.md");
  await call("writeFile", { path: "Generated Documents/Exhibits.md", content: "" });
  const large = join(root, "Generated Documents/Exhibits.md");
  // One GiB is above the 512 MiB that may be lent, so the program works in the folder itself. The
  // file is only stretched, which takes hardly any space on most disks. Doing it within `mend`
  // keeps the result a version that the assistant knows.
  await writers.mend(large, async () => truncateSync(large, 1024 ** 3) === undefined);
  papers.begin();
  let meantime: unknown[] = [];
  meanwhile = () => {
    save("From the firm.md");
    // Noted without a chat: the host knows that this paper came from elsewhere, so it is not
    // counted as the program's although it appeared during the run.
    writers.note(join(root, "Generated Documents/From the firm.md"), {});
    save("Letter to June Calloway.md", "saved in Word just now");
    // The program may have written the one, and couldn't write the other.
    save("New.md");
    // Asked while the run is under way. The letter was unseen and thus closed to the program, so
    // its change is surely somebody else's. For New.md nobody can tell yet, hence `UNSURE`.
    meantime = [LETTER, "Generated Documents/New.md"].map((path) => writers.chatOf(root, join(root, path)));
    rmSync(join(root, "Generated Documents/New.md"));
  };
  await python(`for name in "ab": open(f"Generated Documents/Set {name}.md", "w").write(name)`);
  expect(meantime).toEqual([undefined, UNSURE]);
  await call("writeFile", { path: "Generated Documents/Memo.md", content: "See Before.md" });
  save("After.md");
  expect(written().sort()).toEqual(["Memo.md", "Set a.md", "Set b.md"]);
  papers.begin();
  expect(written()).toEqual([]);
  expect(papers.atStart()).toContain("Generated Documents/Memo.md");
});

test("neither a program nor a shortcut comes to lie among the papers, on copies or in place", async () => {
  const names = ["Court.url", "Answer.pdf.lnk", "Set/Desktop.ini", "Answer.pdf.hta", "Notes.ini"];
  const script = `import os; os.makedirs("Generated Documents/Set", exist_ok=True)
for name in ${JSON.stringify(names)}: open("Generated Documents/" + name, "w").write("x")`;
  // One byte lets the papers be lent as copies, and one GiB makes the program write in place. Both
  // ways have to keep the same files out.
  for (const size of [1, 1024 ** 3]) {
    open({ "Generated Documents/Exhibits.md": "" });
    truncateSync(join(root, "Generated Documents/Exhibits.md"), size);
    await call("readFile", { path: "Generated Documents/Exhibits.md" });
    const { stderr } = await python(script);
    const here = listFilesRel(join(root, "Generated Documents"), () => undefined).sort();
    // Notes.ini stays while Set/Desktop.ini goes, so the ending ".ini" alone is no reason to
    // refuse a file.
    expect(here).toEqual(["Exhibits.md", "Notes.ini"]);
    expect(stderr).toContain('"Generated Documents/Court.url" is a program or a shortcut');
    expect(existsSync(join(root, ".tolvo/build/Court.url"))).toBe(true);
  }
  // On NTFS, "Court.url::$DATA" is another way to write the content of Court.url, so the ending
  // has to be judged without that suffix.
  for (const name of [...names.slice(0, 4), "Court.url::$DATA"]) {
    await expect(call("writeFile", { path: `Generated Documents/${name}`, content: "x" })).rejects.toThrow("shortcut");
  }
});

test("a paper that the host has mended for the assistant is the one that it has written", async () => {
  await call("writeFile", { path: "Generated Documents/Memo.md", content: "one" });
  // The same kind of save as by hand, but made inside `mend`, which returns true for a changed
  // file. The next write is therefore accepted, whereas the later save outside `mend` makes the
  // one after it fail.
  const mend = async () => {
    save("Memo.md", "one, without its hidden link");
    return true;
  };
  const file = join(root, "Generated Documents/Memo.md");
  await writers.mend(file, mend);
  expect(writers.chatOf(root, file)).toBe("c1");
  await call("writeFile", { path: "Generated Documents/Memo.md", content: "two" });
  save("Memo.md", "two, by hand");
  await expect(call("writeFile", { path: "Generated Documents/Memo.md", content: "three" })).rejects.toThrow("Memo.md");
});

test("the documents that were read for a paper are known, those of this run first", async () => {
  const read = async (name: string) => call("readFile", { path: `sources/${name}.txt` });
  open({ [LETTER]: "", "sources/Lease.txt": "", "sources/Answer.txt": "", "sources/Ledger.csv": "" });
  await read("Answer");
  papers.begin();
  await read("Lease");
  await python('open("sources/Ledger.csv")');
  await read("Answer");
  // Answer.txt was read before `begin` and again at the end. It is listed once, at the place of
  // its last reading, and not ahead of the other two. The ledger counts though only a program
  // opened it.
  expect(papers.documentsRead()).toEqual(["sources/Lease.txt", "sources/Ledger.csv", "sources/Answer.txt"]);
});

// The records share `writers` and the folder. Each program sleeps after writing, so if both ran at
// once, either would see the other's paper appear during its own run.
test("programs of two chats in one folder run one after another, and each knows its own papers", async () => {
  const other = createPaperRecord({ root, writers, reportCaught: () => undefined });
  const script = (name: string) =>
    `import time; open("Generated Documents/${name}.md", "w").write("x"); time.sleep(0.3)`;
  const run = (record: PaperRecord, name: string) =>
    record.guarding(runInSandbox)({ root, command: "python3", args: ["-c", script(name)] });
  await Promise.all([run(papers, "Mine"), run(other, "Theirs")]);
  expect(written()).toEqual(["Mine.md"]);
  expect(other.list()).toMatchObject([{ path: "Generated Documents/Theirs.md" }]);
});

test("a paper is the same one however its name is spelt", async () => {
  const path = "Generated Documents/Peña v. Harbor.md";
  // The disk holds "ñ" as a letter and a separate tilde. The spellings tried against it differ in
  // that sign, in case and in the separator, and a plain comparison of strings would take each for
  // a new paper.
  open({ [path.normalize("NFD")]: "as filed" });
  for (const spelling of [path, path.toUpperCase(), path.replace("/", "\\")]) {
    await expect(call("writeFile", { path: spelling, content: "anew" })).rejects.toThrow("may hold changes");
  }
});

test("of more papers than the jail can hold, the others are as before again", async () => {
  const names = Array.from({ length: MAX_READ_ONLY_FILES + 2 }, (_, place) => `Generated Documents/${place}.md`);
  open(Object.fromEntries(names.map((name) => [name, "by hand"])));
  // Each paper is one second older than the one before it: 9999, 9998 and so on. The last two are
  // thus the oldest, and they are the ones expected to exceed what the jail can hold.
  for (const [place, name] of names.entries()) utimesSync(join(root, name), 9999 - place, 9999 - place);
  const [gone, last] = names.slice(-2) as [string, string];
  // One is removed and one overwritten, since both kinds of change have to be undone from the
  // copies.
  const { stderr } = await python(`import os; os.remove("${gone}"); open("${last}", "w").write("anew")`);
  expect([gone, last].map((name) => readFileSync(join(root, name), "utf8"))).toEqual(["by hand", "by hand"]);
  expect([gone, last].map((name) => stderr.includes(`"${name}" was not written`))).toEqual([true, true]);
  expect(written()).toEqual([]);
});

test("a colleague's paper, of which only the text is here, stays the one that everybody has", async () => {
  const path = "Generated Documents/Reply.md";
  // Nothing lies at the paper's own path, so a check for an existing file would take the name for
  // a free one. The extracted text is the sole sign that a colleague has such a paper.
  open({ [LETTER]: "Dear June", [`.tolvo/text/${path}.txt`]: "[p.1]\nDear Mr. Corrigan" });
  await expect(call("writeFile", { path, content: "anew" })).rejects.toThrow("Reply.md");
  const { stderr } = await python(`open("${path}", "w").write("anew")`);
  expect(stderr).toContain('What was written is at ".tolvo/build/Reply.md" instead');
  expect([existsSync(join(root, path)), readFileSync(join(root, ".tolvo/build/Reply.md"), "utf8")]).toEqual([
    false,
    "anew",
  ]);
});

const POLICE_REPORT =
  "[p.1]\nExhibit 1. Police report, and all that the officer wrote down at the corner of Harbor Avenue";

test("a colleague's paper is here before the assistant reads its text, and its next version is made from it", async () => {
  const path = "Generated Documents/Exhibits.pdf";
  open({ [`.tolvo/text/${path}.txt`]: POLICE_REPORT }, undefined, async (wanted) => {
    // Not recursive, so this fails if the folder is already there: the paper must be fetched no
    // more than once.
    mkdirSync(join(root, "Generated Documents"));
    writeFileSync(join(root, wanted), "five exhibits");
    utimesSync(join(root, wanted), 1, 1);
    return { ok: true };
  });
  expect(await call("readDocument", { path })).toMatchObject({ text: expect.stringContaining("Police report") });
  expect(readFileSync(join(root, path), "utf8")).toBe("five exhibits");
  // The empty `stderr` shows that reading the text made the fetched paper a known one, which the
  // program may replace.
  const { stderr } = await python(`open("${path}", "w").write("six exhibits")`);
  expect([stderr, readFileSync(join(root, path), "utf8")]).toEqual(["", "six exhibits"]);
});

test("a colleague's paper that is long in coming is read in its text meanwhile", async () => {
  const path = "Generated Documents/Exhibits.pdf";
  open({ [`.tolvo/text/${path}.txt`]: POLICE_REPORT }, undefined, () => new Promise(() => undefined));
  // Just these two are faked, so that file access and promises go on as usual while the clock is
  // moved by hand.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // Not awaited here: the fetch never ends, and the wait for it is cut short only when the clock
  // is moved below.
  const reading = call("readDocument", { path });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await reading).toMatchObject({ text: expect.stringContaining("Police report") });
});

test("a long paper is written in sections, and they hide no change", async () => {
  const path = "Generated Documents/Memo.md";
  await call("writeFile", { path, content: "one" });
  await call("writeFile", { path, content: "two", append: true });
  // Replacing the whole is allowed because the appended section left the paper known as the
  // assistant's own version.
  await call("writeFile", { path, content: "anew" });

  // Adding to an unseen letter loses nothing and is let through, but it must not count as having
  // seen the letter. Otherwise the next call could replace the partner's paragraph.
  await call("writeFile", { path: LETTER, content: "more", append: true });
  await expect(call("writeFile", { path: LETTER, content: "anew" })).rejects.toThrow("Letter to June Calloway.md");
});
