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
import { recordStep } from "../../../shared/editor/record-step";
import { createDraftSync, type DraftTransport, type PendingSteps } from "./draft-sync";
import { loadDocument, resend } from "./unsent-steps";

const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:drafts" ? 1000 : 12));
const FIRST_SEED = Number(process.env.SEED ?? 1);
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
  vi.stubGlobal("fetch", async () => Response.json({ pages: [""], pageCount: 1 }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function randomFrom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
  const below = (end: number) => Math.floor(next() * end);
  return {
    below,
    chance: (share: number) => next() < share,
    pick: <T>(items: readonly T[]) => items[below(items.length)] as T,
  };
}
type Random = ReturnType<typeof randomFrom>;

const caption = { court: ["COURT"], first: { names: ["ANN"], label: "Plaintiff" }, caseLines: ["CASE 1"] };
const specOf = (sentences: string[]) =>
  JSON.stringify({
    sections: [
      { heading: "MOTION", content: sentences, caption },
      { heading: "Facts", content: ["End."] },
    ],
  });

async function openPaper() {
  const { as, matterId } = await openFirm();
  const size = { filename: "Motion.docx", sizeBytes: 500 };
  const save = async (sentences: string[]) => {
    const upload = { ...size, contentType: "application/x", kind: "generated" as const };
    const { storageKey, fileType } = await as("lead").action(api.storage.requestUploadUrl, { matterId, ...upload });
    const file = { ...size, fileType, storageKey, sourcePath: "Generated Documents/Motion.docx" };
    await as("lead").mutation(api.documents.createGenerated, {
      matterId,
      ...file,
      draftStructure: { spec: specOf(sentences) },
    });
  };
  await save(["One two three.", "Four five six."]);
  const [row] = await as("lead").query(api.documents.listGenerated, { matterId });
  const documentId = row?._id as Id<"documents">;
  await as("lead").action(api.liveDraftsNode.openForEditing, { documentId });
  await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
  const state = await as("lead").query(api.liveDrafts.forDocument, { documentId });
  const syncId = state?.state === "live" ? state.syncId : "";
  return { as, syncId, save };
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
  return { editor, pending: () => pending, sync: createDraftSync({ editor, transport, keepPending }) };
}
type Window = Awaited<ReturnType<typeof openWindow>>;
type Connection = Record<"breaking" | "reliable", DraftTransport>;

/** Nobody types into another's word here, so that each can be looked for. */
function textPlaces(doc: Node): number[] {
  const places: number[] = [];
  doc.descendants((node, position) => {
    const text = node.isTextblock ? `>${node.textContent}` : "";
    for (let at = 0; at < text.length; at++) {
      if (text.lastIndexOf("<", at) < text.lastIndexOf(">", at)) places.push(position + 1 + at);
    }
  });
  return places;
}

/** Something that a person does; the word is theirs alone. */
function edit({ editor }: Window, random: Random, word: string): void {
  const { doc, tr } = editor.state();
  const place = random.pick(textPlaces(doc));
  const block = doc.child(0);
  if (random.chance(0.25) && block.type.name === "courtCaption") {
    const { data } = block.attrs;
    const names = random.chance(0.5)
      ? [...data.first.names, word]
      : [`${data.first.names[0]}${word}`, ...data.first.names.slice(1)];
    const step = recordStep(0, data, { ...data, first: { ...data.first, names } });
    if (step) editor.dispatch(tr.step(step));
  } else if (random.chance(0.15)) editor.dispatch(tr.insertText(word, place).split(place));
  else editor.dispatch(tr.insertText(word, place));
}

const allText = (doc: Node) => JSON.stringify(doc.toJSON());
const lettersOf = (doc: Node) => {
  let text = "";
  doc.descendants((node) => {
    text += node.text ?? (node.attrs.data ? JSON.stringify(node.attrs.data) : "");
  });
  return text;
};

test("everybody ends with the same text, and no word is lost", { timeout: 2000 * RUNS + 20_000 }, async () => {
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
    const typed: string[] = [];
    const forgotten: { pending: PendingSteps; transport: DraftTransport }[] = [];
    const sentences = ["One two three.", "Four five six."];

    for (let move = 0; move < MOVES; move++) {
      const index = random.below(2);
      const window = windows[index] as Window;
      const what = random.below(20);
      if (what === 0) {
        sentences[random.below(2)] = `Tolvo writes ${move} here.`;
        await paper.save([...sentences]);
      } else if (what === 1) {
        // The window is killed: what was on its way lies on disk.
        await window.sync.sync().catch(() => {});
        window.sync.stop();
        const pending = window.pending();
        if (pending) forgotten.push({ pending, transport: connections[index]?.reliable as DraftTransport });
        windows[index] = await open(index, move + 1);
      } else if (what < 7) await window.sync.sync().catch(() => {});
      else {
        const word = `<${people[index]?.[0]}${move}>`;
        typed.push(word);
        edit(window, random, word);
        if (random.chance(0.5)) void window.sync.sync().catch(() => {});
      }
    }
    line.isBroken = false;
    // What is still on a broken line ends first.
    for (const { sync } of windows) await sync.sync().catch(() => {});
    for (const { pending, transport } of forgotten) await resend(pending, transport);
    for (let round = 0; round < 3; round++) for (const { sync } of windows) await sync.flush().then(sync.sync);
    const stored = (await loadDocument(connections[0].reliable))?.doc;
    const texts = windows.map(({ editor }) => allText(editor.state().doc));
    expect([seed, ...texts]).toEqual([seed, ...texts.map(() => stored && allText(stored))]);
    const text = stored ? lettersOf(stored) : "";
    expect([seed, typed.filter((word) => text.split(word).length !== 2)]).toEqual([seed, []]);

    // Whoever takes back all of their own changes takes back nobody else's.
    const [own, other] = windows;
    while (undo(own.editor.state(), own.editor.dispatch)) {}
    await own.sync.flush();
    await other.sync.sync();
    const left = lettersOf(other.editor.state().doc);
    expect([seed, typed.filter((word) => word.startsWith("<p") && !left.includes(word))]).toEqual([seed, []]);
  }
});
