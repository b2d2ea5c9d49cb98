/** What was typed into drafts and has not reached the backend yet, kept on disk for each open editor. */
import { EditorState, type Transaction } from "@tiptap/pm/state";
import { Step } from "@tiptap/pm/transform";
import { collab } from "prosemirror-collab";
import { paperSchema } from "../../../shared/editor/schema";
import { errKind, errName, reportCaught, reportOnly } from "../../kit";
import { type Durability, type TextStore, textsOnDisk } from "../../platform/kept-on-disk";
import { createDraftSync, type DraftTransport, type PendingSteps } from "./draft-sync";
import { unsentKey } from "./unsent-keys";

type UnsentSteps = {
  keep: (pending: PendingSteps | undefined, durability?: Durability) => Promise<void>;
  /** Gives up the place, so that another editor may send what is left. */
  release: () => void;
};

/** The place of one editor. While it is held, no other window takes these steps for forgotten ones. */
export function openUnsentSteps(syncId: string, clientId: string): UnsentSteps {
  const key = unsentKey(syncId, clientId);
  let release = () => {};
  const held = new Promise<void>((done) => (release = done));
  void navigator.locks?.request(key, () => held);
  return {
    keep: (pending, durability) => textsOnDisk.keep(key, pending && JSON.stringify(pending), durability),
    release,
  };
}

/** Words that were typed in an earlier window and have no place in the draft any more. */
export type StrandedWords = { text: string; drop: () => void };

/** Sends what this person typed into the draft in a window that was closed or ended too early. */
export async function sendForgottenSteps(
  syncId: string,
  userId: string,
  transport: DraftTransport,
  texts: TextStore = textsOnDisk,
): Promise<StrandedWords[]> {
  const stranded: StrandedWords[] = [];
  const left = await readKept(texts, unsentKey(syncId, userId));
  for (const key of left.keys()) {
    await navigator.locks.request(key, { ifAvailable: true }, async (lock) => {
      // Another window may have sent them meanwhile.
      const text = lock ? (await readKept(texts, key)).get(key) : undefined;
      if (!text) return;
      const kept = parseKept(text);
      if (!kept) return;
      const drop = () => void texts.keep(key, undefined).catch(reportOnly("live-draft-unsent"));
      try {
        if (await resend(kept, transport)) drop();
      } catch (error) {
        // The others may still find their place.
        reportCaught("live-draft-unsent", errKind(error));
        const words = kept.steps.flatMap((step) => wordsIn(JSON.parse(step))).join(" ");
        if (words.trim()) stranded.push({ text: words, drop });
        else drop();
      }
    });
  }
  return stranded;
}

/** A damaged entry stays for whoever can still read it, and the draft opens without it. */
function parseKept(text: string): PendingSteps | undefined {
  try {
    const kept: PendingSteps = JSON.parse(text);
    for (const step of kept.steps) JSON.parse(step);
    return kept;
  } catch (error) {
    reportCaught("live-draft-unsent", errName(error));
    return undefined;
  }
}

/** The words of a step: text of the paper, or a value of a court block. */
function wordsIn(value: unknown, isText = false): string[] {
  if (typeof value === "string") return isText ? [value] : [];
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, part]) => wordsIn(part, isText || key === "text" || key === "after"));
}

/** Without its store the computer keeps nothing, and the draft opens all the same. */
async function readKept(texts: TextStore, prefix: string): Promise<Map<string, string>> {
  try {
    return await texts.read(prefix);
  } catch (error) {
    reportCaught("live-draft-unsent", errName(error));
    return new Map();
  }
}

/**
 * An editor without a window: begins where the steps were made and brings them up to date as any editor does. False when
 * the draft can't be read now, as after signing out: then the steps have to wait.
 */
export async function resend({ version, clientId, steps }: PendingSteps, transport: DraftTransport): Promise<boolean> {
  const { doc } = (await loadDocument(transport, version)) ?? {};
  if (!doc) return false;
  let state = EditorState.create({ doc, plugins: [collab({ version, clientID: clientId })] });
  const change = state.tr;
  for (const step of steps) change.step(Step.fromJSON(paperSchema, JSON.parse(step)));
  state = state.apply(change);
  const dispatch = (transaction: Transaction) => {
    state = state.apply(transaction);
  };
  const editor = { state: () => state, dispatch };
  await createDraftSync({ editor, transport, keepPending: () => {} }).flush();
  return true;
}

/** The text as it is now, or as it was at that version. */
export async function loadDocument(transport: DraftTransport, wanted?: number) {
  const snapshot = await transport.getSnapshot(wanted);
  if (!snapshot) return undefined;
  let doc = paperSchema.nodeFromJSON(JSON.parse(snapshot.content));
  let { version } = snapshot;
  while (wanted === undefined || version < wanted) {
    const { steps } = await transport.getSteps(version);
    if (steps.length === 0) break;
    const next = steps.slice(0, wanted === undefined ? undefined : wanted - version);
    for (const step of next) doc = Step.fromJSON(paperSchema, JSON.parse(step)).apply(doc).doc ?? doc;
    version += next.length;
  }
  return { doc, version };
}
