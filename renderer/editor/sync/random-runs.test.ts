// @vitest-environment edge-runtime
/** People write one paper while connections break and windows end; `npm run test:drafts` tries it a thousand times. */
import { history, undo } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import { EditorState, type Transaction } from "@tiptap/pm/state";
import { collab } from "prosemirror-collab";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { openFirm, type Person } from "../../../backend/firm.fixture";
import { docToPaper, type PaperSpec } from "../../../shared/editor/paper";
import { acceptAll, rejectAll } from "../suggestions/decide";
import { createDraftSync, type DraftTransport, type PendingSteps } from "./draft-sync";
import { type Fate, holdCalls } from "./held-line.fixture";
import {
  decideOnSomething,
  editorOf,
  moveSomething,
  type Random,
  randomFrom,
  removeCaption,
  write,
} from "./random-edits.fixture";
import { loadDocument, resend } from "./unsent-steps";

const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:drafts" ? 1000 : 12));
/**
 * A fault names its seed: with that as FIRST_SEED and RUNS at 1, the one run is repeated alone.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const MOVES = 80;
/**
 * One is picked by chance, so four calls of six arrive. After "answer lost" the backend has done
 * the work and the window doesn't know it, so the same steps are sent again.
 */
const FATES: Fate[] = ["arrives", "arrives", "arrives", "arrives", "call lost", "answer lost"];

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 9) });
  const address = "http://localhost:9000";
  const keys = { accessKeyId: "A", secretAccessKey: "secret", region: "local" };
  const services = {
    backend: address,
    gateway: address,
    web: address,
    storage: address,
    storageKeys: keys,
    gatewayKey: "",
  };
  vi.stubGlobal("tolvoServices", services);
  const answer = { pages: [""], pageCount: 1, sizeBytes: 900, failures: [] };
  // Every request gets this one answer. Only the building of a paper can be held up, which is how
  // a save is stopped halfway.
  vi.stubGlobal("fetch", async (address: string) => {
    if (address.endsWith("/build-paper")) await whileBuilding?.();
    return Response.json(answer);
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Set by beginSave and cleared at the first build, so that one build is held and others pass.
 */
let whileBuilding: (() => Promise<void>) | undefined;

/** Begins to save, and answers what ends it: people go on writing in between. */
async function beginSave({ as, documentId }: Paper, person: Person): Promise<() => Promise<boolean>> {
  let end = () => {};
  let saving: Promise<{ superseded: boolean }> | undefined;
  // Resolves once the save has asked for its build. An action that ended before that would leave
  // this waiting.
  await new Promise<void>((isBuilding) => {
    whileBuilding = () => {
      whileBuilding = undefined;
      isBuilding();
      return new Promise((done) => (end = done));
    };
    saving = as(person).action(api.liveDraftsNode.saveVersion, { documentId });
  });
  // Lets the build finish. True when the save counted, false when it was superseded.
  return async () => {
    end();
    return !(await saving)?.superseded;
  };
}

/**
 * The caption and the numbered list are there for the edits that need them: names to write into,
 * items to split or sink. Only the first section has paragraphs that rewrite can pick.
 */
const caption = { court: ["COURT"], first: { names: ["ANN"], label: "Plaintiff" }, caseLines: ["CASE 1"] };
const TABLE = { headers: ["Day", "Sum"], rows: [["May 1", "$2"]] };
const PAPER: PaperSpec = {
  sections: [
    { heading: "MOTION", content: ["One two three.", "Four five six."], caption },
    { heading: "Facts", content: [], numbered: ["First.", "Second."], table: { ...TABLE, caption: "Sums" } },
  ],
};

/** The assistant writes something else between the words that people have saved. */
function rewrite(paper: PaperSpec, random: Random, words: string): PaperSpec {
  // Copied down to the paragraphs, since PAPER itself is the first one passed in and serves every
  // seed.
  const sections = paper.sections.map((section) => ({ ...section, content: [...section.content] }));
  const { content } = random.pick(sections.filter((section) => section.content.length > 0));
  const place = random.below(content.length);
  // Only the stretch before the first bracket is exchanged: "One ᐸxᐳ two." keeps "ᐸxᐳ two." behind
  // the new words.
  content[place] = (content[place] ?? "").replace(/(^|ᐳ )[^ᐸᐳ]*/, `$1${words}`);
  return { ...paper, sections };
}

/** No word may pass for a corrected form of another, and none comes apart: its brackets are letters, too. */
const wordOf = (person: Person, move: number) => `${person[0]}${String.fromCharCode(0x3400 + move).repeat(3)}${move}`;

async function openPaper() {
  const { as, matterId } = await openFirm();
  const size = { filename: "Motion.docx", sizeBytes: 500 };
  // Handed out as well, because a later version by the assistant comes in the same way.
  const save = async (spec: PaperSpec) => {
    const upload = { ...size, contentType: "application/x", kind: "generated" as const };
    const { storageKey, fileType } = await as("lead").action(api.storage.requestUploadUrl, { matterId, ...upload });
    const file = { ...size, fileType, storageKey, sourcePath: "Generated Documents/Motion.docx" };
    await as("lead").mutation(api.documents.createGenerated, {
      matterId,
      ...file,
      draftStructure: { spec: JSON.stringify(spec) },
    });
  };
  await save(PAPER);
  const [row] = await as("lead").query(api.documents.listGenerated, { matterId });
  const documentId = row?._id as Id<"documents">;
  await as("lead").action(api.liveDraftsNode.openForEditing, { documentId });
  await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
  const state = await as("lead").query(api.liveDrafts.forDocument, { documentId });
  const syncId = state?.state === "live" ? state.syncId : "";
  return { as, syncId, documentId, save };
}
type Paper = Awaited<ReturnType<typeof openPaper>>;

function connect({ as, syncId }: Paper, person: Person): DraftTransport {
  return {
    getSnapshot: (upTo) => as(person).query(api.liveDrafts.getSnapshot, { syncId, upTo }),
    getSteps: (after) => as(person).query(api.liveDrafts.getSteps, { syncId, after }),
    submitSteps: (batch) => as(person).mutation(api.liveDrafts.submitSteps, { syncId, ...batch }),
  };
}

/**
 * The count makes the client id new each time a person opens a window. Steps of the window before,
 * which may still arrive, are then received as somebody else's and not taken for a confirmation of
 * its own.
 */
async function openWindow(paper: Paper, person: Person, count: number) {
  const clientId = `${person}.${count}`;
  const transport = connect(paper, person);
  // Loaded past the held line, so opening can't be lost. The version has to belong to this text,
  // for the sync asks for the steps after it.
  const { doc, version = 0 } = (await loadDocument(transport)) ?? {};
  let state = EditorState.create({ doc, plugins: [history(), collab({ version, clientID: clientId })] });
  let pending: PendingSteps | undefined;
  const line = holdCalls(transport);
  const editor = {
    state: () => state,
    dispatch(transaction: Transaction) {
      state = state.apply(transaction);
    },
  };
  // Takes the place of the disk: what was noted last is what outlives a killed window.
  const keepPending = (steps: PendingSteps | undefined) => {
    pending = steps;
  };
  const sync = createDraftSync({ editor, transport: line.transport, keepPending });
  // Doesn't wait, since the call lies in the line until it is released. A lost call rejects here
  // and is made good by a later go.
  const go = () => void sync.sync().catch(() => {});
  return { person, clientId, transport, editor, sync, go, release: line.release, pending: () => pending };
}
type Window = Awaited<ReturnType<typeof openWindow>>;

async function releaseAll(window: Window): Promise<void> {
  while (await window.release()) {}
}

/** Until nobody has anything to send or to receive. */
async function settle(windows: readonly Window[]): Promise<void> {
  // The first window sends, the second receives that and sends its own, and the first gets those
  // in the second round. If receiving makes it put swallowed words back, the other needs the third
  // round to see them.
  for (let round = 0; round < 3; round++) {
    for (const window of windows) {
      window.go();
      await releaseAll(window);
    }
  }
}

/**
 * Saved words survive a discard; dropped ones are no longer looked for at the end.
 */
type Typed = { word: string; clientId: string; isSaved?: boolean; isDropped?: boolean };

const allText = (doc: Node) => JSON.stringify(doc.toJSON());
/**
 * Joins the text nodes, so a word that marks have divided is still found whole. The caption keeps
 * its names in an attribute, and without that they would seem lost.
 */
const lettersOf = (doc: Node) => {
  let text = "";
  doc.descendants((node) => {
    text += node.text ?? (node.attrs.data ? JSON.stringify(node.attrs.data) : "");
  });
  return text;
};

/** One person may divide a proposed block while another decides on it: the other half is still shown as proposed. */
function halfDecided(doc: Node): string {
  let text = "";
  doc.forEach((block) => {
    let hasMarks = false;
    block.descendants(({ marks }) => {
      hasMarks ||= marks.length > 0;
    });
    if (block.attrs.suggestion === "insert" || (block.attrs.suggestion === "delete" && !hasMarks))
      text += block.textContent;
  });
  return text;
}

test("everybody ends with the same text, and no word is lost", { timeout: 2000 * RUNS + 20_000 }, async () => {
  // Gathered over all seeds and compared once at the end, so one bad run doesn't hide the others.
  const faults: unknown[] = [];
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    const random = randomFrom(seed);
    const paper = await openPaper();
    const windows: [Window, Window] = [await openWindow(paper, "lead", 0), await openWindow(paper, "paralegal", 0)];
    const typed: Typed[] = [];
    const forgotten: { pending: PendingSteps; transport: DraftTransport }[] = [];
    let saved = PAPER;
    let saving: (() => Promise<boolean>) | undefined;

    for (let move = 1; move <= MOVES; move++) {
      const index = random.below(2);
      const window = windows[index] as Window;
      const { person, editor, clientId } = window;
      // Of 34 numbers, 6 to 19 release a call and 20 to 33 type a word; each rarer event has a
      // single one.
      const what = random.below(34);
      if (what === 0) {
        saved = rewrite(saved, random, `Tolvo writes ${move} here.`);
        await paper.save(saved);
      } else if (what === 1) {
        // The window is killed: what was on its way may arrive or not, and lies on disk.
        if (random.chance(0.5)) await window.release("answer lost");
        window.sync.stop();
        // Read from the last note and not from the editor, as a new start would find it. It is
        // sent again only after all moves, when the text has gone far beyond its version.
        const pending = window.pending();
        if (pending) forgotten.push({ pending, transport: window.transport });
        windows[index] = await openWindow(paper, person, move);
      } else if (what === 2) {
        // The same order as when a draft is dropped: nothing new is sent, what is on its way
        // arrives, and then the backend is asked to discard.
        window.sync.stop();
        await releaseAll(window);
        const own = { documentId: paper.documentId, clientIds: [clientId] };
        if (await paper.as(person).mutation(api.liveDrafts.discardEdits, own)) {
          // Only words of this client id go. Those that the same person typed in an earlier window
          // stay expected.
          for (const each of typed) each.isDropped ||= each.clientId === clientId && !each.isSaved;
          windows[index] = await openWindow(paper, person, move);
        } else window.sync.resume();
      } else if (what === 3) {
        const endSave = saving;
        // The first such move begins a save and the next one ends it, perhaps by the other person,
        // with writing in between. A move that only begins one, or ends a superseded one, stops at
        // the next line.
        saving = endSave ? undefined : await beginSave(paper, person);
        if (!(await endSave?.())) continue;
        const state = await paper.as(person).query(api.liveDrafts.forDocument, { documentId: paper.documentId });
        const version = state?.state === "live" ? state.savedSyncVersion : 0;
        // Loaded at the version that was saved and not at the newest, because words typed during
        // the build are not in the file.
        const { doc } = (await loadDocument(window.transport, version)) ?? {};
        if (!doc) continue;
        saved = docToPaper(doc, saved);
        for (const each of typed) each.isSaved ||= allText(doc).includes(each.word);
      } else if (what === 4) moveSomething(editor, random);
      else if (what === 5) {
        const before = allText(editor.state().doc);
        if (random.chance(0.1)) removeCaption(editor);
        else decideOnSomething(editor, random);
        const after = allText(editor.state().doc);
        // Somebody has seen them, in a proposal or in the caption, and wanted them gone.
        for (const each of typed) each.isDropped ||= before.includes(each.word) && !after.includes(each.word);
      } else if (what < 20) await window.release(random.pick(FATES));
      else {
        const word = wordOf(person, move);
        write(editor, random, ` ᐸ${word}ᐳ `);
        typed.push({ word, clientId });
      }
      // Looked up again, as the move may have put a new window in this place.
      windows[index]?.go();
    }
    // A save still held is let go, so that it doesn't reach into the next seed.
    await saving?.();
    await settle(windows);
    // Only after the windows agree, so these old steps meet a text that has moved on; the second
    // settling brings them to both windows.
    for (const { pending, transport } of forgotten) await resend(pending, transport);
    await settle(windows);
    const stored = (await loadDocument(windows[0].transport))?.doc;
    // Both windows and the backend's copy must give one text. A missing copy counts as a text of
    // its own and so as a fault.
    const texts = new Set(
      [...windows.map(({ editor }) => editor.state().doc), stored].map((doc) => doc && allText(doc)),
    );
    if (texts.size !== 1) faults.push([seed, "different texts"]);
    const words = typed.filter(({ isDropped }) => !isDropped).map(({ word }) => word);
    const visible = stored ? halfDecided(stored) : "";
    // The assistant may repeat what was saved; other words stand there once.
    const known = JSON.stringify(saved);
    const check = (what: string, paper: Node | undefined) => {
      const filed = paper ? JSON.stringify(docToPaper(paper, saved)) : "";
      // Split by a word that stands there once, the paper falls into two parts; none gives one
      // part, twice gives three. More than once is right only for words that the saved paper
      // holds.
      const isRight = (word: string) =>
        filed.split(word).length === 2 || (filed.includes(word) && known.includes(word));
      const wrong = words.filter((word) => !isRight(word) && !visible.includes(word));
      if (wrong.length > 0) faults.push([seed, what, ...wrong]);
    };
    check("filed", stored);
    // However the assistant's proposals are decided, people's words stay.
    for (const decide of [acceptAll, rejectAll]) {
      // A state of its own, so both decisions start from the same text and the window's editor
      // stays as it was for the undoing below.
      let { state } = { state: windows[0].editor.state() };
      decide(editorOf({ state: () => state, dispatch: (transaction) => (state = state.apply(transaction)) }));
      check(decide.name, state.doc);
    }

    // Whoever takes back all of their own changes takes back nobody else's.
    const [own, other] = windows;
    // Runs until undo answers false, when the history is empty. It comes after the checks because
    // it changes the text for everybody.
    while (undo(own.editor.state(), own.editor.dispatch)) {}
    await settle(windows);
    const left = lettersOf(other.editor.state().doc);
    // A word begins with the first letter of its writer's role, so these are the paralegal's. The
    // lead's own may be gone.
    const taken = words.filter((word) => word.startsWith("p") && !left.includes(word));
    if (taken.length > 0) faults.push([seed, "undone", ...taken]);
  }
  expect(faults).toEqual([]);
});
