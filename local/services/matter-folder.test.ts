/** Whatever happens to a matter's papers on two computers: in the end all agree, and nobody's version is lost. */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { writeFileInRoot } from "../../main/workspace/safe-paths";
import { createLimiter } from "../../shared/limiter";
import { type Chance, createChance } from "../../shared/testing/chance";
import { failedSeeds } from "../../shared/testing/seeds";
import { type Computer, HALF, type Troubles, turnOn } from "./testing/computer";
import { newData, openMatter } from "./testing/uploads";

/** More of them: `FOLDERS=500 FIRST_SEED=1 npx vitest run --project unit local/services/matter-folder` */
const COUNT = Number(process.env.FOLDERS ?? 6);
/**
 * A seed divisible by 3 takes the calm way with one computer, the others use two. With the
 * defaults the run begins at seed 1, so both ways get tried.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const AT_ONCE = 6;
/**
 * Keep this at 1000 or below. Steps are numbered seed * 1000 + step, so step 1000 of seed 1 would
 * get the number 2000, as step 0 of seed 2 does, and with it the same text.
 */
const STEPS = 40;
const MAX_TRIES = 80;
const GENERATED = "Generated Documents";
/**
 * Two papers share a file name in different folders, and one name begins with a space, which the
 * firm's path for it does not have: compare trims it.
 */
const NAMES = ["Memo.md", "Brief.txt", "Drafts/Memo.md", "Exhibits.csv", " Spaced.md"];

let firm: Awaited<ReturnType<typeof openMatter>>;
beforeAll(async () => {
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
  // All seeds share this one firm, and runMatter gives each a matter of its own in it.
  firm = await openMatter(newData());
});
afterAll(() => firm.services.stop());

test(`${COUNT} matters come out of everything whole, from seed ${FIRST_SEED} on`, async () => {
  const run = async (seed: number) => {
    await firm.signIn();
    await runMatter(seed);
  };
  expect(await failedSeeds({ first: FIRST_SEED, count: COUNT, atOnce: AT_ONCE }, run)).toBe("");
}, 3_600_000);

type Client = Parameters<typeof turnOn>[0]["client"];

/** One computer with what its people left on it. */
type Desk = {
  name: string;
  userData: string;
  /**
   * Changed in place and never replaced: the computer was given this very object when it was
   * turned on.
   */
  troubles: Troubles;
  chance: Chance;
  client: Client;
  windows: number;
  /**
   * A new one takes its place when reopen turns the power on again, so read it from the desk each
   * time.
   */
  computer: Computer;
  /**
   * False from losePower until the next reopen.
   */
  isOn: boolean;
  /** The last word on each path that somebody at this computer wrote and did not take back himself. */
  words: Map<string, string>;
  /** What lay here once and can be brought back, from the dustbin or a backup, with its old time. */
  former: { name: string; text: string; time: Date }[];
  /** What lay at each path when it was removed or got another name. */
  removed: Map<string, string>;
  /** Which texts were written over each text, by people who had it before them. */
  heirs: Map<string, Set<string>>;
};

/**
 * Lets a random act happen at each step, then clears all troubles, opens everything again and
 * waits until compare finds nothing wrong. A calm run skips the clearing and the reopening. A
 * failure is thrown again with the list of acts under its message, which tells how the matter got
 * there.
 */
async function runMatter(seed: number): Promise<void> {
  const chance = createChance(seed);
  /** One computer that nothing disturbs agrees with the firm at once, not only when the matter is opened again. */
  const isCalm = seed % 3 === 0;
  const matterId = await newMatter(`Matter ${seed}`);
  const inTurn = createLimiter(1);
  const client: Client = {
    query: (...args) => firm.client.query(...args),
    action: (...args) => firm.client.action(...args),
    // Shares its turn with removeAtFirm. That act reads a document's versions and then deletes it,
    // and no change from these computers may slip in between, or a version would be deleted that
    // givenUp does not know.
    mutation: (...args) => inTurn(() => firm.client.mutation(...args)),
  };
  const log: string[] = [];
  // One map for all desks, as a text written at A may be written over at B.
  const heirs: Desk["heirs"] = new Map();
  const desks = (isCalm ? ["A"] : ["A", "B"]).map((name): Desk => {
    const userData = mkdtempSync(join(tmpdir(), "tolvo-folder-"));
    const troubles = { isOffline: false, isDiskFull: false };
    const windows = chance.pick([1, 1, 2]);
    // Each computer draws from its own source, so how often it draws does not shift what the
    // matter's own chance gives next.
    const ownChance = createChance(chance.below(2 ** 30));
    const computer = turnOn({ userData, matterId, troubles, client, windows, chance: ownChance });
    return {
      name,
      userData,
      troubles,
      chance: ownChance,
      client,
      windows,
      computer,
      isOn: true,
      words: new Map(),
      former: [],
      removed: new Map(),
      heirs,
    };
  });
  /** What was with the firm when somebody deleted it there. */
  const givenUp = new Set<string>();
  try {
    for (const { computer } of desks) await computer.openMatter();
    for (let step = 0; step < STEPS; step++) {
      // Goes into the text that the step writes: step 7 of seed 3 writes "version 3007", padded
      // with dots. So a text tells which step it came from.
      const number = seed * 1000 + step;
      // Of its own: what a step finds in the folder must not decide what the later ones do.
      const chance = createChance(number);
      const desk = chance.pick(desks);
      const act = chance.pick(isCalm ? WORK : ACTS);
      log.push(`${desk.name} ${await act({ desk, chance, matterId, inTurn, givenUp, number })}`);
      // Even a pause of 0 lets other work have a turn. Short pauses make a step arrive while the
      // computer is still busy with the one before.
      await pause(chance.once(3) ? chance.below(150) : 0);
    }
    const agree = () => eventually(() => compare(desks, matterId, givenUp));
    // The await matters: without it the finally block would turn the computer off while the check
    // still runs, and a failure would miss the catch and its log.
    if (isCalm) return await agree();
    for (const { troubles, computer, isOn } of desks) {
      // The turn act can begin several turns in a row, so this goes on ending them until none is
      // left.
      while (computer.turns.isRunning(matterId)) computer.turns.settled(matterId);
      Object.assign(troubles, { isOffline: false, isDiskFull: false });
      // A desk without power is left out here; reopen turns it on below.
      if (isOn) await computer.settled();
    }
    // Twice round, as A, B, A, B: what B sends up in the first round can reach A only in the
    // second.
    for (const desk of [...desks, ...desks]) {
      await reopen(desk, matterId);
      await desk.computer.settled();
    }
    await agree();
  } catch (error) {
    throw new Error(`${(error as Error).message}\n  ${log.join("\n  ")}`);
  } finally {
    // Reads the desks anew, so it gets the computers that reopen put in place. The power goes off
    // before the folder is removed, and powerOff must bear a second call, since a desk may have
    // lost its power already.
    for (const { computer, userData } of desks) {
      await computer.powerOff();
      rmSync(userData, { recursive: true, force: true });
    }
  }
}

/** Counted in tries, not in seconds: on a busy machine each takes as much longer as what it waits for. */
async function eventually(check: () => Promise<void>): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await check();
    } catch (error) {
      // The last try throws what it found, so the test names the differences that stayed. 80 tries
      // have 79 pauses between them, about 20 seconds besides the checks themselves.
      if (tries === MAX_TRIES) throw error;
    }
    await pause(250);
  }
}

type Act = (place: {
  desk: Desk;
  chance: Chance;
  matterId: Id<"projects">;
  /** Changes at the firm, one after another. */
  inTurn: ReturnType<typeof createLimiter>;
  givenUp: Set<string>;
  number: number;
}) => Promise<string>;

/** Some of one size, so that a size never tells two versions apart. */
const newText = (number: number, chance: Chance) => `version ${number}`.padEnd(chance.pick([24, 24, 24, 60]), ".");
const at = ({ computer }: Desk, name: string) => join(computer.folder, name);

/** To be told before the text is there. */
function noteHeir(desk: Desk, name: string, text: string): void {
  // A path that is empty now still counts with the text that was last removed from it: whoever
  // deletes a memo and writes a new one under its name has replaced it.
  const before = readText(at(desk, name)) ?? desk.removed.get(name);
  // A text is never noted as its own heir. One text can have several, when two computers write
  // over it independently.
  if (before !== undefined && before !== text) desk.heirs.set(before, (desk.heirs.get(before) ?? new Set()).add(text));
}

function keepFormer(desk: Desk, name: string): void {
  const text = readText(at(desk, name));
  // A half-written text is no version that anybody would want back.
  if (text !== undefined && !text.startsWith(HALF))
    desk.former.push({ name, text, time: statSync(at(desk, name)).mtime });
}

const write: Act = async ({ desk, chance, number }) => {
  const [name, text] = [chance.pick(NAMES), newText(number, chance)];
  // Reads the text and the time of the present file, so it has to come before the write.
  keepFormer(desk, name);
  noteHeir(desk, name, text);
  mkdirSync(dirname(at(desk, name)), { recursive: true });
  writeFileSync(at(desk, name), text);
  // Copied from a stick, a file keeps its old time.
  if (chance.once(3)) utimesSync(at(desk, name), 1_700_000_000 + number, 1_700_000_000 + number);
  desk.words.set(name, text);
  return `writes ${name}: ${text}`;
};

const writeHalf: Act = async ({ desk, chance, number }) => {
  const [name, text] = [chance.pick(NAMES), HALF + newText(number, chance)];
  noteHeir(desk, name, text);
  // The root is the folder above, so the computer's folder must bear the name in GENERATED for
  // this to reach the same file as `at` does.
  await writeFileInRoot(dirname(desk.computer.folder), `${GENERATED}/${name}`, text);
  // Nobody is owed a half text, so the path has no last word to look for. compare lets the file
  // lie on the computer but not go up to the firm.
  desk.words.delete(name);
  return `has half of ${name} written: ${text}`;
};

const writeAsAssistant: Act = async ({ desk, chance, number }) => {
  const [name, text] = [chance.pick(NAMES), newText(number, chance)];
  noteHeir(desk, name, text);
  await writeFileInRoot(dirname(desk.computer.folder), `${GENERATED}/${name}`, text);
  desk.words.set(name, text);
  return `has the assistant write ${name}: ${text}`;
};

const saveInWord: Act = async ({ desk, chance, number }) => {
  // "Memo.md" keeps the list from being empty when this desk has no words yet.
  const name = chance.pick([...desk.words.keys(), "Memo.md"]);
  const text = newText(number, chance);
  const [fresh, old] = [at(desk, "~WRD0001.tmp"), at(desk, "~WRL0002.tmp")];
  noteHeir(desk, name, text);
  const rest = () => pause(chance.pick([0, 0, 5, 60]));
  writeFileSync(fresh, text);
  try {
    // The present file moves aside before the new one takes its name, so for up to 60 ms nothing
    // lies at the path. That must not pass for a deletion.
    renameSync(at(desk, name), old);
    await rest();
  } catch {
    // There was nothing to move aside, so the folder for the new file may be missing too.
    mkdirSync(dirname(at(desk, name)), { recursive: true });
  }
  renameSync(fresh, at(desk, name));
  await rest();
  rmSync(old, { force: true });
  desk.words.set(name, text);
  return `saves ${name} in Word: ${text}`;
};

const rename: Act = async ({ desk, chance }) => {
  const [from, to] = [chance.pick([...desk.words.keys(), "Memo.md"]), chance.pick(NAMES)];
  const text = readText(at(desk, from));
  if (text === undefined || from === to) return "finds nothing to rename";
  mkdirSync(dirname(at(desk, to)), { recursive: true });
  // The rename replaces what lies at the new name, and that text gets an heir. The moved text
  // needs none, as it lives on at its new path.
  noteHeir(desk, to, text);
  renameSync(at(desk, from), at(desk, to));
  // A later write at the old name then counts as written over this text.
  desk.removed.set(from, text);
  desk.words.delete(from);
  desk.words.set(to, text);
  return `renames ${from} to ${to}`;
};

const swap: Act = async ({ desk, chance }) => {
  const [one, other] = [chance.pick(NAMES), chance.pick(NAMES)];
  const texts = [readText(at(desk, one)), readText(at(desk, other))] as const;
  if (one === other || texts[0] === undefined || texts[1] === undefined) return "finds nothing to swap";
  const rest = chance.pick([0, 0, 60]);
  // Both notes come before the first rename, while each path still holds its own text.
  noteHeir(desk, one, texts[1]);
  noteHeir(desk, other, texts[0]);
  for (const [from, to] of [
    [one, "Between.md"],
    [other, one],
    ["Between.md", other],
  ] as const) {
    // With a at `one` and b at `other`: a goes to Between.md, b to `one`, a to `other`. Between.md
    // has a paper's ending, so for a moment it can be taken for a paper of its own.
    renameSync(at(desk, from), at(desk, to));
    await pause(rest);
  }
  desk.words.set(one, texts[1]).set(other, texts[0]);
  return `swaps ${one} and ${other}`;
};

const renameFolder: Act = async ({ desk, chance }) => {
  // The last two pairs change only the case of a letter. That is one and the same folder where the
  // file system ignores case, and two folders where it does not.
  const [from = "", to = ""] = chance.pick([
    ["Drafts", "Filed"],
    ["Filed", "Drafts"],
    ["Drafts", "drafts"],
    ["drafts", "Drafts"],
  ]);
  try {
    renameSync(at(desk, from), at(desk, to));
  } catch {
    // Happens when the first folder does not exist, or the second does and has files in it.
    // Nothing has moved then, so the words stay as they are.
    return `can't rename ${from} to ${to}`;
  }
  // Goes through a copy, because the loop takes entries out of the map and puts new ones in. From
  // Drafts to Filed, "Drafts/Memo.md" becomes "Filed" and "/Memo.md".
  for (const [name, text] of Array.from(desk.words)) {
    if (!name.startsWith(`${from}/`)) continue;
    desk.removed.set(name, text);
    desk.words.delete(name);
    desk.words.set(to + name.slice(from.length), text);
  }
  return `renames the folder ${from} to ${to}`;
};

const bringBack: Act = async ({ desk, chance }) => {
  if (desk.former.length === 0) return "finds nothing to bring back";
  const { name, text, time } = chance.pick(desk.former);
  // An old text can become the heir of a newer one here, so the heirs may form a circle.
  noteHeir(desk, name, text);
  mkdirSync(dirname(at(desk, name)), { recursive: true });
  writeFileSync(at(desk, name), text);
  // The text changes while the time goes back, so a newer time can't be the only sign of a change.
  utimesSync(at(desk, name), time, time);
  desk.words.set(name, text);
  return `brings ${name} back: ${text}`;
};

const remove: Act = async ({ desk, chance }) => {
  const name = chance.pick(NAMES);
  keepFormer(desk, name);
  const text = readText(at(desk, name));
  // If nothing lies there, the earlier entry stays.
  if (text !== undefined) desk.removed.set(name, text);
  rmSync(at(desk, name), { force: true });
  desk.words.delete(name);
  return `deletes ${name}`;
};

const removeAtFirm: Act = ({ chance, matterId, inTurn, givenUp }) =>
  inTurn(async () => {
    const documents = await firm.client.query(api.documents.listGenerated, { matterId });
    const document = documents.length > 0 && chance.pick(documents);
    if (!document) return "finds nothing to delete at the firm";
    // Taken before the delete, and with the older versions too, so that compare counts none of
    // them as lost.
    for (const text of await versionsOf(document._id)) givenUp.add(text);
    // Uses the firm's own client. The desk's client would wait for the turn that this act is
    // holding, and never get it.
    await firm.client.mutation(api.documents.deleteDocument, { documentId: document._id });
    return `deletes ${document.sourcePath} at the firm`;
  });

const turn: Act = async ({ desk, chance, matterId }) => {
  const { turns } = desk.computer;
  if (chance.once(2)) {
    turns.started(matterId);
    return "begins a turn";
  }
  // May come when no turn has begun.
  turns.settled(matterId);
  return "ends a turn";
};

const trouble: Act = async ({ desk, chance }) => {
  const kind = chance.pick(["isOffline", "isDiskFull"] as const);
  // A trouble lasts through the following steps, until this act hits it again or runMatter clears
  // it at the end.
  desk.troubles[kind] = !desk.troubles[kind];
  return `${kind}: ${desk.troubles[kind]}`;
};

const reopenMatter: Act = async ({ desk, matterId }) => {
  await reopen(desk, matterId);
  return "opens the matter again";
};

const closeMatter: Act = async ({ desk }) => {
  await desk.computer.closeMatter();
  return "closes the matter";
};

const losePower: Act = async ({ desk }) => {
  await desk.computer.powerOff();
  // Later acts still change the files in this desk's folder. The next computer turned on there
  // finds them changed while nothing was watching.
  desk.isOn = false;
  return "loses its power";
};

/**
 * An act that stands here more often is picked more often: write has 3 of these 15 places, and 3
 * of the 24 in ACTS.
 */
const WORK = [
  write,
  write,
  write,
  writeAsAssistant,
  writeAsAssistant,
  saveInWord,
  saveInWord,
  rename,
  rename,
  remove,
  writeHalf,
  swap,
  renameFolder,
  bringBack,
  bringBack,
];
/**
 * What disturbs the connection, the power or the firm belongs here and not in WORK, since a calm
 * run draws from WORK alone and is checked without being opened again.
 */
const ACTS = [...WORK, removeAtFirm, turn, turn, trouble, trouble, reopenMatter, reopenMatter, closeMatter, losePower];

async function reopen(desk: Desk, matterId: Id<"projects">): Promise<void> {
  const { userData, troubles, client, windows, chance } = desk;
  // The same userData as before, so the new computer starts with what the old one left on the
  // disk.
  if (!desk.isOn) desk.computer = turnOn({ userData, matterId, troubles, client, windows, chance });
  desk.isOn = true;
  await desk.computer.openMatter();
}

/**
 * Gathers everything that is wrong before it throws, so the last try reports it all at once. It
 * changes nothing and can be called again and again.
 */
async function compare(desks: Desk[], matterId: Id<"projects">, givenUp: Set<string>): Promise<void> {
  const documents = await firm.client.query(api.documents.listGenerated, { matterId });
  const { deleted } = await firm.client.query(api.documents.listGeneratedForReconcile, { matterId });
  const versions = new Map<string, string[]>();
  for (const { _id, sourcePath = "" } of documents) versions.set(sourcePath, await versionsOf(_id));
  const wrong: string[] = [];
  for (const [path, texts] of versions) {
    for (const text of texts) if (text.startsWith(HALF)) wrong.push(`${path} went up though it is "${text}"`);
  }
  // Every text that can still be found: at the firm in any version, given up there, or, after the
  // next loop, on any computer.
  const everywhere = new Set([...givenUp, ...[...versions.values()].flat()]);
  for (const { name, computer } of desks) {
    for (const path of papersIn(computer.folder)) {
      const text = readText(join(computer.folder, path)) ?? "";
      everywhere.add(text);
      // " Spaced.md" in the folder is "Generated Documents/Spaced.md" at the firm.
      const place = `${GENERATED}/${path.trim()}`;
      const current = versions.get(place)?.[0];
      // Changed here after it was deleted there: it stays here, and nobody's decision is undone.
      const isKept = current === undefined && deleted.some(({ sourcePath }) => sourcePath === place);
      if (current !== text && !isKept && !text.startsWith(HALF))
        wrong.push(`${path} is "${text}" on ${name}, and "${current}" at the firm`);
    }
  }
  // Needs a loop of its own after all folders are read, because a word of A may by now lie only on
  // B.
  for (const { name, words } of desks) {
    for (const [path, text] of words) if (!everywhere.has(text)) wrong.push(`${path} of ${name} is lost: "${text}"`);
  }
  const current = new Set([...versions.values()].map(([newest]) => newest));
  for (const [path, [, ...older]] of versions) {
    for (const text of older) {
      // An older version is accounted for if it is the newest text of another paper, as after a
      // rename, if it was given up, or if something written over it can still be found.
      if (!current.has(text) && !givenUp.has(text) && !hasHeir(text, desks[0]?.heirs, everywhere))
        wrong.push(`${path} is not "${text}" any more, and nobody has written over that`);
    }
  }
  // With one computer nobody can disagree, so no paper should have been set aside under such a
  // name.
  const isAlone = desks.length === 1;
  for (const path of versions.keys()) if (isAlone && path.includes("’s version")) wrong.push(`${path} has no reason`);
  if (wrong.length > 0) throw new Error(wrong.join("\n"));
}

function hasHeir(text: string, heirs: Desk["heirs"] = new Map(), everywhere: Set<string>, seen = new Set<string>()) {
  // Stops at a text it has met before, or a circle of heirs would never end.
  if (seen.has(text)) return false;
  seen.add(text);
  // Follows the heirs as far as they go: if b was written over a and c over b, finding c is enough
  // for a.
  return [...(heirs.get(text) ?? [])].some(
    (heir): boolean => everywhere.has(heir) || hasHeir(heir, heirs, everywhere, seen),
  );
}

/**
 * Leaves out names that begin with a dot or a tilde, such as the files that saveInWord uses on its
 * way, and cuts the folder off each path.
 */
const papersIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /^[^.~].*\.(?:md|txt|csv)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1));

function readText(path: string): string | undefined {
  try {
    // Any failure to read counts as no file, which is what the acts go by when they find nothing
    // to do.
    return readFileSync(path, "utf8");
  } catch {
    return undefined;
  }
}

/** The texts that the firm keeps of a paper, the newest first. */
async function versionsOf(documentId: Id<"documents">): Promise<string[]> {
  const versions = await firm.client.query(api.documents.listVersions, { documentId });
  // The texts arrive in any order, but Promise.all gives them back in the order of the versions,
  // so the newest stays first.
  return Promise.all(
    versions.map(async ({ _id: versionId }) => {
      const { downloadUrl } = await firm.client.action(api.storage.requestVersionDownloadUrl, { versionId });
      return (await fetch(downloadUrl)).text();
    }),
  );
}

async function newMatter(name: string): Promise<Id<"projects">> {
  // The new matter borrows the office and the client of the example matter, as it can't be made
  // without them.
  const known = await firm.client.query(api.projects.get, { matterId: firm.matterId });
  if (!known?.clientPartyId) throw new Error("The example matter has no client.");
  const { organizationId, clientPartyId } = known;
  const made = await firm.client.mutation(api.projects.create, { organizationId, clientPartyId, name });
  if (!("matterId" in made)) throw new Error("The matter has conflicts.");
  return made.matterId;
}
