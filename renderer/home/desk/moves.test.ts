/** Chats move to a matter while windows end and connections break; `npm run test:moves` tries it a thousand times. */
import { existsSync, linkSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { openFirm } from "../../../backend/firm.fixture";
import type { GeneratedFileEntry, SavedVersion } from "../../../bridge/records";
import { moveToMatter } from "../../../main/workspace/desk/desk-files";
import { hashBytes, measureFile } from "../../../main/workspace/file-hash";
import { listDeskFiles } from "../../../main/workspace/generated/file-records";
import { createWorkProductSync } from "../../matter/sync/send-papers";
import { createSyncFailures } from "../../platform/sync-failures";
import { createDraftsSync, type DeskSurroundings } from "./drafts-sync";

/**
 * An explicit RUNS wins over both defaults: without it, the npm script test:moves gives 1000 runs
 * and any other way of starting the tests gives 15.
 */
const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:moves" ? 1000 : 15));
/**
 * A failed run shows its seed in the compared object. FIRST_SEED=412 with RUNS=1 repeats just the
 * run of seed 412.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
/**
 * How many times the desk is started under bad conditions before the last, calm start.
 */
const LIVES = 5;

// These stubs are in place before each test opens its backend. Only setTimeout is faked, so work
// that is scheduled with it stays pending, while promises and the file system go on as usual.
beforeEach(() => {
  // What the backend would do later, such as reading the papers, has no part in this.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const address = "http://localhost:9000";
  const storageKeys = { accessKeyId: "A", secretAccessKey: "secret", region: "local" };
  vi.stubGlobal("tolvoServices", { backend: address, gateway: address, storage: address, storageKeys, gatewayKey: "" });
  // Every direct fetch succeeds with an empty answer. The content of the papers doesn't travel
  // this way: the fake send functions below put it into the stored map.
  vi.stubGlobal("fetch", async () => new Response());
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * A small generator with its own state, so that one seed gives the same row of numbers each time.
 * Math.random could not repeat a failed run.
 */
function randomFrom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    // The bitwise or keeps the state a signed 32-bit integer, also on the first step, where the
    // product of the seed may be larger than that.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by zero makes the number unsigned, and dividing by 2 to the power of 32 gives a
    // value from 0 up to but not including 1. So chance(0) is never true and chance(1) always is.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
  return { chance: (share: number) => next() < share };
}

/**
 * Stands for the end of the window. It is thrown together with life.isOver, so that later calls of
 * the same life fail too, unlike a plain Error for a lost connection.
 */
class Killed extends Error {}

/**
 * Each name tries something else: Memo.md clashes with the matter's memo.md, the .docx has an
 * editor structure, one lies in a subfolder, and the .rtf is not taken by the firm.
 */
const DRAFTS = ["Memo.md", "Letter.docx", "Letters/Second letter.txt", "Notes.rtf"];
const GENERATED = "Generated Documents/";

/** One computer with a desk and a matter's folder, and the firm's backend. */
async function openComputer(random: ReturnType<typeof randomFrom>) {
  const { as, organizationId, matterId, backend } = await openFirm();
  const person = as("lead");
  const folder = mkdtempSync(join(tmpdir(), "moves-"));
  const [desk, matter] = [join(folder, "desk"), join(folder, "matter")];
  mkdirSync(desk);
  mkdirSync(matter);
  const write = (root: string, path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  };
  // Which chat a draft on the desk belongs to, by its path. The map outlives each life, as a
  // record on disk would, and listIn reads it for every file that it lists.
  const chatOf = new Map<string, string>();
  // What was sent to storage, by the decoded path of the upload address.
  const stored = new Map<string, string>();
  // The last version of each path that is known to match the firm's. The move from the desk and
  // the matter's own sync write to the same record, so each sees what the other has noted.
  const saved: Record<string, SavedVersion> = {};
  // A saved time counts only while the file still has the saved hash. After an edit the hashes
  // differ and the answer is undefined, which marks the file as changed.
  const savedAt = (path: string, hash: string) => (saved[path]?.hash === hash ? saved[path].cloudUpdatedAt : undefined);
  const noteSaved = async (path: string, version: SavedVersion) => {
    saved[path] = version;
  };
  const report = () => {};
  const listIn = (root: string) => listDeskFiles(root, async (path) => chatOf.get(path), report);

  // isOver makes every risky call fail until startDesk begins a new life; isCalm switches all the
  // chances off.
  const life = { isOver: false, isCalm: false };
  /** A call may not arrive, its answer may not, or the window ends before or after it. */
  const risky =
    <Args extends unknown[], Answer>(call: (...args: Args) => Promise<Answer>) =>
    async (...args: Args): Promise<Answer> => {
      // Marks the life as over before it throws, so that code which catches the error and tries
      // again gets nowhere.
      const end = () => {
        life.isOver = true;
        throw new Killed();
      };
      // The order decides what has happened by the time of the error. The two chances before the
      // call leave nothing done; the two after it leave the work done without the caller knowing,
      // so a repeat must not do it twice. A call that would succeed gets its answer through in
      // 0.94 × 0.95 × 0.95 × 0.94 of the cases, about 80 in 100.
      if (life.isOver) throw new Killed();
      if (!life.isCalm && random.chance(0.06)) throw new Error("No connection");
      if (!life.isCalm && random.chance(0.05)) end();
      const answer = await call(...args);
      if (!life.isCalm && random.chance(0.05)) end();
      if (!life.isCalm && random.chance(0.06)) throw new Error("The answer was lost");
      return answer;
    };

  const client = {
    query: risky(person.query as never),
    mutation: risky(person.mutation as never),
    action: risky(person.action as never),
  } as unknown as DeskSurroundings["client"];
  // Waiting between tries takes no time here, which also keeps it clear of the faked setTimeout.
  const pause = async () => {};
  // The upload address may have more in front of the key, so the end of the path is compared. The
  // result is undefined while nothing was sent under that key.
  const contentOf = (storageKey: string) => [...stored].find(([path]) => path.endsWith(storageKey))?.[1];

  const files = {
    listPersonalGenerated: risky(() => listIn(desk)),
    measurePersonalFile: risky(async (_firm: string, path: string) => ({
      ...(await measureFile(join(desk, path))),
      ...(path.endsWith(".docx") && { editorStructure: { spec: readFileSync(join(desk, path), "utf8") } }),
    })),
    sendPersonalFile: risky(async (_firm: string, path: string, _hash: string, url: string) => {
      stored.set(decodeURIComponent(new URL(url).pathname), readFileSync(join(desk, path), "utf8"));
      return { ok: true, status: 200 };
    }),
    movePersonalToMatter: risky(
      async (
        _firm: string,
        _matter: string,
        paths: string[],
        renamed: Record<string, string> = {},
        versions: Record<string, SavedVersion> = {},
      ) => {
        // In three of ten moves the window ends halfway: at most the first two papers are moved,
        // and the caller never hears which.
        const isCutOff = !life.isCalm && random.chance(0.3);
        const some = isCutOff ? paths.slice(0, 2) : paths;
        const filing = { desk, matter, renamed, saved: versions, noteSaved, reportCaught: report };
        const moved = await moveToMatter(some, filing);
        const [first] = moved;
        // A paper may get another name in the matter, so the file to look for goes by the renamed
        // entry, and by its own path where there is none.
        const target = first && join(matter, renamed[first] ?? first);
        if (isCutOff) {
          // Killed between the file's second name and the end of its first one.
          if (first && target && existsSync(target) && random.chance(0.5)) linkSync(target, join(desk, first));
          life.isOver = true;
          throw new Killed();
        }
        // Reached only by a move that was not cut off. After a cut the map still names the chat of
        // papers that have left the desk, and the next life has to cope with that.
        for (const path of moved) chatOf.delete(path);
        return { moved };
      },
    ),
  };

  const documents = () =>
    backend.run(async (ctx) =>
      (await ctx.db.query("documents").collect()).map(({ _id, sourcePath = "", storageKey, ...row }) => ({
        _id,
        path: sourcePath,
        text: contentOf(storageKey),
        storageKey,
        updatedAt: row.contentUpdatedAt ?? row._creationTime,
      })),
    );
  /** The matter's screen fetches what is missing, and gives the firm what it has not got. */
  const openMatter = async () => {
    for (const { path, text = "", updatedAt } of await documents()) {
      // A file that is already in the folder is left as it is, even if its text differs; reconcile
      // below deals with the difference.
      if (existsSync(join(matter, path))) continue;
      write(matter, path, text);
      // Noting the fetched version at once gives it a cloudUpdatedAt in version(), so that it
      // doesn't look like a local change.
      await noteSaved(path, { hash: hashBytes(Buffer.from(text)), cloudUpdatedAt: updatedAt });
    }
    const version = (path: string) => {
      const bytes = readFileSync(join(matter, path));
      const hash = hashBytes(bytes);
      // base is the last saved version even if the file has changed since, while cloudUpdatedAt is
      // there only for an unchanged file. Together they tell an edited paper from one that was
      // never saved.
      return { sizeBytes: bytes.length, hash, cloudUpdatedAt: savedAt(path, hash), base: saved[path] };
    };
    // This side calls person directly and not through risky, so the matter's screen never breaks
    // off. The chances apply to the desk's calls alone.
    const sync = createWorkProductSync({
      matterId,
      client: { action: person.action, mutation: person.mutation } as never,
      files: {
        listGenerated: async () =>
          (await listIn(matter)).map((file): GeneratedFileEntry => {
            const { hash, cloudUpdatedAt } = version(file.relativePath);
            // The key is left out, not set to undefined, when the file has no matching saved
            // version.
            return { ...file, hash, ...(cloudUpdatedAt !== undefined && { cloudUpdatedAt }) };
          }),
        readVersion: async (_matter: string, path: string) => version(path),
        sendVersion: async (_matter: string, path: string, _hash: string, url: string) => {
          stored.set(decodeURIComponent(new URL(url).pathname), readFileSync(join(matter, path), "utf8"));
          return { ok: true, status: 200 };
        },
        exists: async (_matter: string, path: string) => existsSync(join(matter, path)),
        noteSaved: (_matter: string, path: string, known: SavedVersion) => noteSaved(path, known),
        noteSending: async () => {},
        forgetSaved: async (_matter: string, path: string) => {
          const known = saved[path];
          delete saved[path];
          return known;
        },
        pullCloudFile: async (_matter: string, path: string) => {
          const text = (await documents()).find((document) => document.path === path)?.text ?? "";
          write(matter, path, text);
          return { bytes: text.length, hash: hashBytes(Buffer.from(text)) };
        },
        deleteFile: async (_matter: string, path: string) => rmSync(join(matter, path), { force: true }),
      } as never,
      failures: createSyncFailures(),
      alone: (_place, work) => work(),
      isFirstReport: () => true,
      onSaved: () => {},
      onChangedTwice: () => {},
      onRenamed: () => {},
      onSavedAs: () => {},
      pause,
    });
    await sync.reconcile(await person.query(api.documents.listGeneratedForReconcile, { matterId }));
  };
  // A new life starts with a new sync object, so anything the last one held in memory is gone.
  // What remains is in the folders, the maps and the backend.
  const startDesk = () => {
    life.isOver = false;
    return createDraftsSync({ organizationId, client, files, pause } as DeskSurroundings);
  };
  const newChat = (title: string) => person.mutation(api.chats.createDeskChat, { organizationId, title });
  // The drafts are finished before the chat is filed, and the papers follow after that. Any of the
  // three steps may throw, which leaves the move for a later life to complete.
  const fileChat = async (desk: ReturnType<typeof startDesk>, chatId: Id<"chats">) => {
    await desk.finish(chatId);
    await client.action(api.deskNode.fileToMatter, { chatId, matterId });
    await desk.follow();
  };
  const deskRows = () => person.query(api.workProduct.listDesk, { organizationId });
  const versions = () => backend.run(async (ctx) => (await ctx.db.query("documentVersions").collect()).length);
  /** What the editor opens, by the names of the papers. */
  const editable = () =>
    backend.run(async (ctx) => {
      const rows = await ctx.db.query("editorStructures").collect();
      const papers = rows.map(async ({ documentId, spec }) => [(await ctx.db.get(documentId))?.filename, spec]);
      return Object.fromEntries(await Promise.all(papers));
    });
  // Counts the entries for a filed chat, to show that repeated tries put the move on record once.
  const moves = () =>
    backend.run(async (ctx) => {
      const entries = await ctx.db.query("auditEntries").collect();
      return entries.filter(({ action }) => action === "chat.filed").length;
    });
  const inFolder = async (root: string) =>
    Object.fromEntries(
      (await listIn(root)).map(({ relativePath }) => [relativePath, readFileSync(join(root, relativePath), "utf8")]),
    );
  return {
    desk,
    matter,
    life,
    chatOf,
    write,
    startDesk,
    newChat,
    fileChat,
    openMatter,
    documents,
    deskRows,
    versions,
    editable,
    moves,
    inFolder,
    close: () => rmSync(folder, { recursive: true }),
  };
}

test(`${RUNS} random runs: a moved draft is never lost and never doubled`, async () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    // The same generator drives the computer's failures and the choices of the loop below, so the
    // seed fixes the whole run. One more draw anywhere changes all that follow it.
    const random = randomFrom(seed);
    const computer = await openComputer(random);
    const { life, write, desk, matter } = computer;
    const [moving, staying] = [await computer.newChat("Moves"), await computer.newChat("Stays")];
    const expected: Record<string, string> = {};
    // Also called to write a draft again: the folder and expected then change together, so the end
    // is compared with the newest text.
    const draft = (name: string, text: string) => {
      write(desk, GENERATED + name, text);
      computer.chatOf.set(GENERATED + name, moving);
      expected[name] = text;
    };
    for (const name of DRAFTS) draft(name, `${name}, first`);
    write(desk, `${GENERATED}Other.md`, "of the other chat");
    computer.chatOf.set(`${GENERATED}Other.md`, staying);
    // The matter has a paper of that name already.
    write(matter, `${GENERATED}memo.md`, "the matter's own");
    // Gives the firm the matter's own memo.md, so exactly one document exists before any draft is
    // sent. The check for isOnDesk relies on that number.
    await computer.openMatter();

    for (let count = 0; count < LIVES; count++) {
      const drafts = computer.startDesk();
      if (random.chance(0.5)) await drafts.reconcile(new AbortController().signal);
      // The letter is rewritten only while it is still recorded on the desk and no draft has
      // reached the firm. A later edit would bring a second version, and the end expects one for
      // each document.
      const isOnDesk = computer.chatOf.get(`${GENERATED}Letter.docx`) && (await computer.documents()).length === 1;
      if (isOnDesk && random.chance(0.4)) draft("Letter.docx", "Letter.docx, again");
      // A life that breaks off is part of the test, so its error is dropped; only the state after
      // the calm life is judged.
      if (random.chance(0.8)) await computer.fileChat(drafts, moving).catch(() => {});
      if (random.chance(0.4)) await computer.openMatter();
    }
    // Without further failures one last life must bring the move to its end, from whatever state
    // the five before it have left.
    life.isCalm = true;
    const drafts = computer.startDesk();
    await computer.fileChat(drafts, moving);
    await drafts.reconcile(new AbortController().signal);
    await computer.openMatter();

    // Memo.md and the matter's memo.md differ only in case, which counts as the same name, so the
    // draft arrives as "Memo (2).md".
    const named = (name: string) => GENERATED + (name === "Memo.md" ? "Memo (2).md" : name);
    const papers: Record<string, string> = {
      [`${GENERATED}memo.md`]: "the matter's own",
      ...Object.fromEntries(Object.entries(expected).map(([name, text]) => [named(name), text])),
    };
    // The firm takes no such files; it stays on this computer.
    const { [`${GENERATED}Notes.rtf`]: _, ...known } = papers;
    // The documents are keyed by path here, which would hide two rows with the same path. That is
    // why their number is taken separately.
    const found = {
      seed,
      onDesk: await computer.inFolder(desk),
      inMatter: await computer.inFolder(matter),
      documents: Object.fromEntries((await computer.documents()).map(({ path, text }) => [path, text])),
      documentCount: (await computer.documents()).length,
      versionCount: await computer.versions(),
      editable: await computer.editable(),
      deskRows: (await computer.deskRows()).map(({ fileName }) => fileName),
      movesOnRecord: await computer.moves(),
    };
    // Four drafts and the matter's own memo make five papers in the folder. Without Notes.rtf the
    // firm has four documents with one version each, however often the calls were repeated.
    expect(found).toEqual({
      seed,
      onDesk: { [`${GENERATED}Other.md`]: "of the other chat" },
      inMatter: papers,
      documents: known,
      documentCount: Object.keys(known).length,
      versionCount: Object.keys(known).length,
      editable: { "Letter.docx": expected["Letter.docx"] },
      deskRows: [`${GENERATED}Other.md`],
      movesOnRecord: 1,
    });
    computer.close();
  }
});
