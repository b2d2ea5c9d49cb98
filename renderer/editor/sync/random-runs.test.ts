// @vitest-environment edge-runtime
/** People write one paper while connections break and windows end; `npm run test:drafts` tries it a thousand times. */
import { history, undo } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import { EditorState, type Transaction } from "@tiptap/pm/state";
import { collab } from "prosemirror-collab";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { openFirm } from "../../../backend/firm.fixture";
import { docToPaper, type PaperSpec } from "../../../shared/editor/paper";
import { acceptAll, rejectAll } from "../suggestions/decide";
import { createDraftSync, type DraftTransport, type PendingSteps } from "./draft-sync";
import { decideOnSomething, editorOf, moveSomething, type Random, randomFrom, write } from "./random-edits.fixture";
import { loadDocument, resend } from "./unsent-steps";

const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:drafts" ? 1000 : 12));
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const MOVES = 60;

beforeEach(() => {
  vi.useFakeTimers();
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
  vi.stubGlobal("fetch", async () => Response.json(answer));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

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
  const sections = paper.sections.map((section) => ({ ...section, content: [...section.content] }));
  const { content } = random.pick(sections.filter((section) => section.content.length > 0));
  const place = random.below(content.length);
  content[place] = (content[place] ?? "").replace(/(^|>)[^<>]*/, `$1${words}`);
  return { ...paper, sections };
}

async function openPaper() {
  const { as, matterId } = await openFirm();
  const size = { filename: "Motion.docx", sizeBytes: 500 };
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

function connect(
  { as, syncId }: Paper,
  person: "lead" | "paralegal",
  random: Random,
  line: { isBroken: boolean },
): DraftTransport {
  /** A call may fail on its way there, or its answer on the way back. */
  const carry = async <T>(call: () => Promise<T>): Promise<T> => {
    if (line.isBroken && random.chance(0.3)) throw new Error("The call is lost.");
    const answer = await call();
    if (line.isBroken && random.chance(0.3)) throw new Error("The answer is lost.");
    return answer;
  };
  return {
    getSnapshot: (upTo) => carry(() => as(person).query(api.liveDrafts.getSnapshot, { syncId, upTo })),
    getSteps: (after) => carry(() => as(person).query(api.liveDrafts.getSteps, { syncId, after })),
    submitSteps: (batch) => carry(() => as(person).mutation(api.liveDrafts.submitSteps, { syncId, ...batch })),
  };
}

async function openWindow(reliable: DraftTransport, transport: DraftTransport, clientId: string) {
  const { doc, version = 0 } = (await loadDocument(reliable)) ?? {};
  let state = EditorState.create({ doc, plugins: [history(), collab({ version, clientID: clientId })] });
  let pending: PendingSteps | undefined;
  const dispatch = (transaction: Transaction) => {
    state = state.apply(transaction);
  };
  const keepPending = (steps: PendingSteps | undefined) => {
    pending = steps;
  };
  const editor = { state: () => state, dispatch };
  return { editor, clientId, pending: () => pending, sync: createDraftSync({ editor, transport, keepPending }) };
}
type Window = Awaited<ReturnType<typeof openWindow>>;
type Connection = Record<"breaking" | "reliable", DraftTransport>;

type Typed = { word: string; clientId: string; isOwn: boolean; isSaved?: boolean; isDropped?: boolean };

const allText = (doc: Node) => JSON.stringify(doc.toJSON());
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
  const faults: unknown[] = [];
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    const random = randomFrom(seed);
    const paper = await openPaper();
    const line = { isBroken: true };
    const people = ["lead", "paralegal"] as const;
    const connections = people.map((person) => ({
      breaking: connect(paper, person, random, line),
      reliable: connect(paper, person, random, { isBroken: false }),
    })) as [Connection, Connection];
    const open = (index: number, count: number) => {
      const { reliable, breaking } = connections[index] as Connection;
      return openWindow(reliable, breaking, `${people[index]}.${count}`);
    };
    const windows: [Window, Window] = [await open(0, 0), await open(1, 0)];
    const typed: Typed[] = [];
    const forgotten: { pending: PendingSteps; transport: DraftTransport }[] = [];
    let saved = PAPER;

    for (let move = 0; move < MOVES; move++) {
      const index = random.below(2);
      const person = people[index] as (typeof people)[number];
      const window = windows[index] as Window;
      const what = random.below(25);
      if (what === 0) {
        saved = rewrite(saved, random, `Tolvo writes ${move} here.`);
        await paper.save(saved);
      } else if (what === 1) {
        // The window is killed: what was on its way lies on disk.
        await window.sync.sync().catch(() => {});
        window.sync.stop();
        const pending = window.pending();
        if (pending) forgotten.push({ pending, transport: connections[index]?.reliable as DraftTransport });
        windows[index] = await open(index, move + 1);
      } else if (what === 2) {
        await window.sync.sync().catch(() => {});
        window.sync.stop();
        const own = { documentId: paper.documentId, clientIds: [window.clientId] };
        if (await paper.as(person).mutation(api.liveDrafts.discardEdits, own)) {
          for (const each of typed) each.isDropped ||= each.clientId === window.clientId && !each.isSaved;
          windows[index] = await open(index, move + 1);
        } else window.sync.resume();
      } else if (what === 3) {
        const ofDocument = { documentId: paper.documentId };
        if ((await paper.as(person).action(api.liveDraftsNode.saveVersion, ofDocument)).superseded) continue;
        const state = await paper.as(person).query(api.liveDrafts.forDocument, ofDocument);
        const version = state?.state === "live" ? state.savedSyncVersion : 0;
        const { doc } = (await loadDocument(connections[0].reliable, version)) ?? {};
        if (!doc) continue;
        saved = docToPaper(doc, saved);
        for (const each of typed) each.isSaved ||= allText(doc).includes(each.word);
      } else if (what === 4) moveSomething(window.editor, random);
      else if (what === 5) {
        const before = allText(window.editor.state().doc);
        decideOnSomething(window.editor, random);
        const after = allText(window.editor.state().doc);
        // Somebody has seen them in a proposal and turned it down.
        for (const each of typed) each.isDropped ||= before.includes(each.word) && !after.includes(each.word);
      } else if (what < 12) await window.sync.sync().catch(() => {});
      else {
        const word = `${person[0]}${move}z`;
        const isOwn = write(window.editor, random, `<${word}>`);
        typed.push({ word, isOwn, clientId: window.clientId });
        if (random.chance(0.5)) void window.sync.sync().catch(() => {});
      }
    }
    line.isBroken = false;
    // What is still on a broken line ends first.
    for (const { sync } of windows) await sync.sync().catch(() => {});
    for (const { pending, transport } of forgotten) await resend(pending, transport);
    for (let round = 0; round < 3; round++) for (const { sync } of windows) await sync.flush().then(sync.sync);
    const stored = (await loadDocument(connections[0].reliable))?.doc;
    const texts = new Set(
      [...windows.map(({ editor }) => editor.state().doc), stored].map((doc) => doc && allText(doc)),
    );
    if (texts.size !== 1) faults.push([seed, "different texts"]);
    const words = typed.filter(({ isOwn, isDropped }) => isOwn && !isDropped).map(({ word }) => word);
    const visible = stored ? halfDecided(stored) : "";
    // The assistant may repeat what was saved; other words stand there once.
    const known = JSON.stringify(saved);
    const check = (what: string, paper: Node | undefined) => {
      const filed = paper ? JSON.stringify(docToPaper(paper, saved)) : "";
      const isRight = (word: string) =>
        filed.split(word).length === 2 || (filed.includes(word) && known.includes(word));
      const wrong = words.filter((word) => !isRight(word) && !visible.includes(word));
      if (wrong.length > 0) faults.push([seed, what, ...wrong]);
    };
    check("filed", stored);
    // However the assistant's proposals are decided, people's words stay.
    for (const decide of [acceptAll, rejectAll]) {
      let { state } = { state: windows[0].editor.state() };
      decide(editorOf({ state: () => state, dispatch: (transaction) => (state = state.apply(transaction)) }));
      check(decide.name, state.doc);
    }

    // Whoever takes back all of their own changes takes back nobody else's.
    const [own, other] = windows;
    while (undo(own.editor.state(), own.editor.dispatch)) {}
    await own.sync.flush();
    await other.sync.sync();
    const left = lettersOf(other.editor.state().doc);
    const taken = words.filter((word) => word.startsWith("p") && !left.includes(word));
    if (taken.length > 0) faults.push([seed, "undone", ...taken]);
  }
  expect(faults).toEqual([]);
});
