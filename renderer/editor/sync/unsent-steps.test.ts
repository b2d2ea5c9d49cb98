// @vitest-environment happy-dom
import type { Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { paperSchema } from "../../../shared/editor/schema";
import type { TextStore } from "../../platform/kept-on-disk";
import type { DraftTransport } from "./draft-sync";
import { sendForgottenSteps } from "./unsent-steps";

// Each lock is granted at once with a truthy lock object, so an entry gets read and not passed
// over as one that another window holds.
beforeEach(() => {
  const request = (_key: string, _options: object, run: (lock: object) => unknown) => run({});
  vi.stubGlobal("navigator", { locks: { request } });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const kept = new Map<string, string>();
const texts: TextStore = {
  async keep(key, text) {
    if (text === undefined) kept.delete(key);
    else kept.set(key, text);
  },
  read: async (prefix) => new Map([...kept].filter(([key]) => key.startsWith(prefix))),
};

const doc = paperSchema.topNodeType.createAndFill() as Node;
/**
 * Stores one insertion the way an open editor leaves it: for editor "1" the key ends in
 * "draft.me.1" and the client id is "me.1".
 */
function keep(editor: string, words: string): void {
  const steps = new Transform(doc).insert(1, paperSchema.text(words)).steps.map((step) => JSON.stringify(step));
  const pending = { version: 0, clientId: `me.${editor}`, steps };
  kept.set(`tolvo-law.draft-steps.draft.me.${editor}`, JSON.stringify(pending));
}

test("a damaged entry keeps no draft shut, and stays", async () => {
  // The text breaks off inside a string, so parsing fails before anything is sent, and nothing
  // drops the entry.
  kept.set("tolvo-law.draft-steps.draft.me.0", '{"version":0,"steps":["{');
  keep("1", "Whole");
  const transport: DraftTransport = {
    getSnapshot: async () => ({ version: 0, content: JSON.stringify(doc) }),
    getSteps: async () => ({ steps: [], clientIds: [] }),
    submitSteps: async () => ({ ok: true, version: 1 }),
  };
  expect(await sendForgottenSteps("draft", "me", transport, texts)).toEqual([]);
  expect([...kept.keys()]).toEqual(["tolvo-law.draft-steps.draft.me.0"]);
  kept.clear();
});

test("words that can't be sent stay on disk, and those that don't fit are shown", async () => {
  keep("1", "First");
  keep("2", "Second");
  const sent: string[] = [];
  let snapshot: { version: number; content: string } | null = null;
  const transport: DraftTransport = {
    getSnapshot: async () => snapshot,
    getSteps: async () => ({ steps: [], clientIds: [] }),
    async submitSteps({ clientId, steps }) {
      // Only the first editor's steps are refused; the second entry must still get its turn.
      if (clientId === "me.1") throw new Error("It doesn't fit.");
      sent.push(...steps);
      return { ok: true, version: 1 };
    },
  };
  // Signed out, nobody can read the draft.
  expect(await sendForgottenSteps("draft", "me", transport, texts)).toEqual([]);
  // Without a snapshot the resending reports false, which neither drops an entry nor strands its
  // words.
  expect(kept.size).toBe(2);

  snapshot = { version: 0, content: JSON.stringify(doc) };
  const [stranded, ...others] = await sendForgottenSteps("draft", "me", transport, texts);
  // "Second" is sent as one step and its entry erased; the one entry left on disk belongs to
  // "First".
  expect([stranded?.text, others, sent.length, kept.size]).toEqual(["First", [], 1, 1]);
  // Nothing waits for the drop, but this store deletes before it first yields, so the size can be
  // checked right away.
  stranded?.drop();
  expect(kept.size).toBe(0);
});
