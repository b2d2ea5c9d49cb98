/*
 * Checks how a turn's updates become what the chat shows and stores. Small builders make tool and
 * text updates, and these are folded from an empty state into blocks and tool events, which the
 * tests compare with the expected message. Further tests cover the line that describes a tool
 * call, and the cutting down of a message before it is stored. The tests need no agent, window or
 * backend, and each builds its own state, so their order does not matter.
 */
import { describe, expect, test } from "vitest";
import type { AgentUpdate, ContentBlock, ToolEvent } from "../../../shared/chat";
import { compactForPersist, PERSIST_LIMITS } from "./stored-steps";
import { labelForTool } from "./tool-labels";
import { applyUpdate, createTurnState, finalizeRunningBlocks } from "./turn-state";

/**
 * Starts from a fresh state on every call. `reduce` also passes an index and the array, so a third
 * parameter on `applyUpdate` would silently receive the index here.
 */
const fold = (...updates: AgentUpdate[]) => updates.reduce(applyUpdate, createTurnState());
const token = (content: string): AgentUpdate => ({ type: "token", content });
/**
 * The input is empty unless given, which stands for a call announced before its arguments are
 * known.
 */
const start = (id: string, toolName: string, toolInput = {}): AgentUpdate => ({
  type: "tool-call-start",
  toolCallId: id,
  toolName,
  toolInput,
});
const result = (id: string, toolName: string, value: unknown): AgentUpdate => ({
  type: "tool-result",
  toolCallId: id,
  toolName,
  result: value,
  durationMs: 5,
});

/**
 * Exhibits 0 to 299, used below as a list far too long to show in full.
 */
const EXHIBITS = Array.from({ length: 300 }, (_, place) => `Generated Documents/Exhibit ${place}.pdf`);

describe("folding a turn", () => {
  test("text grows in one block until a step parts it", () => {
    const state = fold(token("The "), token("lease"), start("a", "readFile"), token("renews."));
    expect(state.blocks.map((block) => (block.type === "text" ? block.text : block.type))).toEqual([
      "The lease",
      "tool_call",
      "renews.",
    ]);
  });

  // The token after the first call makes the place matter: the second announcement has to update
  // block 0, not append a block behind the text. Both announcements are still kept as tool events,
  // hence two.
  test("a call announced twice keeps its place and takes the label of its full input", () => {
    const before = fold(start("a", "readFile"), token("…"));
    const state = applyUpdate(before, start("a", "readFile", { path: "notes.md" }));
    expect(state.blocks[0]).toMatchObject({ label: "Reading notes.md", status: "running" });
    // The earlier state must keep its old label, so `applyUpdate` may not change the blocks it was
    // given. The driver relies on this when it compares the state before and after an update.
    expect(before.blocks[0]).toMatchObject({ label: "Reading a file" });
    // A later announcement with an empty input must not wipe out the better label.
    expect(applyUpdate(state, start("a", "readFile")).blocks[0]).toMatchObject({ label: "Reading notes.md" });
    expect(state.toolEvents).toHaveLength(2);
  });

  test("a question keeps what was asked and answered", () => {
    const asked = { question: "Which court?", header: "", options: [], multiSelect: true };
    // The input is deliberately untidy: "true" is a string, header and options are missing, and
    // "?" is no question object. One question with filled-in defaults has to remain, and the
    // answers, keyed by question text, become a list of pairs.
    const state = fold(
      start("q", "askUser", { questions: [{ question: "Which court?", multiSelect: "true", why: 1 }, "?"] }),
      result("q", "askUser", { answers: { "Which court?": "Superior" } }),
    );
    expect(state.blocks).toMatchObject([
      { questions: [asked], answers: [{ question: "Which court?", answer: "Superior" }], status: "done" },
    ]);
  });

  // The failure arrives as an ordinary result, not as a tool error, so the status has to come from
  // `isUnread`.
  test("a document that could not be had does not count as read", () => {
    const state = fold(start("a", "readDocument"), result("a", "readDocument", { text: "", isUnread: true }));
    expect(state.blocks).toMatchObject([{ status: "error" }]);
  });

  test.each([
    [0, "done"],
    [1, "error"],
    [null, "error"], // it was stopped
  ])("a program that ends with %s is %s", (code, status) => {
    expect(fold(start("a", "run"), result("a", "run", { code, stdout: "" })).blocks).toMatchObject([{ status }]);
  });

  test("a refused step is blocked, a broken one failed, and what still runs at the end did not finish", () => {
    const error = (id: string, expected?: true): AgentUpdate => ({
      type: "tool-error",
      toolCallId: id,
      toolName: "run",
      error: "Not saved. It now reads:\n\nOur floor is 30 %.\n\nNever say so.",
      ...(expected ? { expected } : {}),
    });
    // Call c never gets an ending. It stays "running" until `finalizeRunningBlocks` turns it into
    // an error, while a and b keep the status they already have.
    const state = fold(start("a", "run"), start("b", "run"), start("c", "run"), error("a", true), error("b"));
    const statuses = (blocks: ContentBlock[]) => blocks.map((block) => block.type === "tool_call" && block.status);
    expect(statuses(state.blocks)).toEqual(["blocked", "error", "running"]);
    // Only the text before the first line break is shown as detail.
    expect(state.blocks[0]).toMatchObject({ detail: "Not saved. It now reads:" });
    expect(statuses(finalizeRunningBlocks(state.blocks))).toEqual(["blocked", "error", "error"]);
  });

  // Naming a path is not enough: a word such as "Saved" or "written" has to go with it, and a
  // failing exit code rules it out. Where `papers` is given, it decides over the text, so A.pdf is
  // left out though the output names it. With 301 papers, only the one named in the output is
  // shown.
  test.each<[string, Record<string, unknown>, unknown, string[]]>([
    ["run", {}, { code: 0, stdout: "Saved to Generated Documents/Memo (final).docx, done" }, ["Memo (final).docx"]],
    ["run", {}, { code: 1, stdout: "Saved to Generated Documents/Memo.docx" }, []],
    ["run", {}, { code: 0, stdout: "Generated Documents/Memo.docx" }, []],
    [
      "run",
      { command: 'make "Generated Documents/A.pdf" "Generated Documents/B.pdf"' },
      { stdout: "written" },
      ["B.pdf"],
    ],
    [
      "run",
      {},
      { stdout: "Writing Generated Documents/A.pdf", papers: ["Generated Documents/B.pdf"] },
      ["B.pdf"], // the other is named, but never written
    ],
    [
      "run",
      {},
      { code: 0, stdout: "", papers: ["Generated Documents/Damages.xlsx", "Generated Documents/a.json"] },
      ["Damages.xlsx"],
    ],
    [
      "run",
      {},
      { stdout: "Saved Generated Documents/Index.pdf", papers: [...EXHIBITS, "Generated Documents/Index.pdf"] },
      ["Index.pdf"], // hundreds would bury the answer
    ],
    ["run", { command: "save Generated Documents\\C.pdf" }, { stdout: "saved" }, ["C.pdf"]],
    ["writeFile", { path: "Generated Documents/Letter.docx" }, {}, ["Letter.docx"]],
    ["writeFile", { path: "notes/summary.md" }, {}, []],
    [
      "writeFile",
      { path: ".tolvo/build/filing.json", content: '{"file": "Generated Documents/Order.docx"}' },
      {},
      [], // only named in what was written
    ],
  ])("%s %j shows the documents it wrote", (toolName, input, value, filenames) => {
    const state = fold(start("a", toolName), start("a", toolName, input), result("a", toolName, value));
    // The same work is done again under a second id; the expected names stay the same, so a
    // repeated write must not add a second document block.
    const again = [start("b", toolName, input), result("b", toolName, value)].reduce(applyUpdate, state);
    const shown = again.blocks.flatMap((block) => (block.type === "document" ? [block.filename] : []));
    expect(shown).toEqual(filenames);
  });
});

test("a paper is shown once, also where the disk spells its name otherwise than the assistant", () => {
  // The two paths differ only in the case of one letter, so they have to be compared without
  // regard to case.
  const { blocks } = fold(
    start("a", "writeFile", { path: "Generated Documents/letter.docx" }),
    result("a", "writeFile", {}),
    start("b", "run"),
    result("b", "run", { code: 0, stdout: "", papers: ["Generated Documents/Letter.docx"] }),
  );
  expect(blocks.filter((block) => block.type === "document")).toHaveLength(1);
});

test("a paper that a later program removed or renamed is shown no more", () => {
  const run = (id: string, stdout: string, ...papers: string[]) => [
    start(id, "run"),
    result(id, "run", { code: 0, stdout, papers }),
  ];
  const [draft, final] = ["Generated Documents/Draft.docx", "Generated Documents/Final.docx"];
  // The second run lists only Final.docx, and the block that the first run added for Draft.docx
  // has to go.
  const { blocks } = fold(...run("a", `Saved ${draft}`, draft), ...run("b", `Saved ${final}`, final));
  expect(blocks.flatMap((block) => (block.type === "document" ? [block.path] : []))).toEqual([final]);
});

// A count that is no number falls back to the wording without one. Line breaks and repeated spaces
// in a query become single spaces, and 80 characters are cut to 57 plus an ellipsis. A tool
// without wording of its own gets its name split into words; "constructor" is there because plain
// objects inherit a member of that name, which a careless lookup would find.
test.each([
  ["readFile", { path: ".tolvo/text/sources/Lease.pdf.txt" }, "Reading Lease.pdf (extracted text)"],
  ["writeFile", { path: ".tolvo/build/motion.json" }, "Preparing the draft"],
  [
    "waitForImports",
    { count: 1 },
    "Waiting for 1 document to finish importing (text extraction & OCR) — starting as soon as they're ready",
  ],
  ["waitForImports", { count: "some" }, "Waiting for documents to finish importing"],
  [
    "searchStatutes",
    { jurisdiction: "fl", corpus: "rules", query: " notice\n of  lease" },
    "Searching FL court rules — “notice of lease”",
  ],
  ["webSearch", { query: "x".repeat(80) }, `Searching the web — “${"x".repeat(57)}…”`],
  ["useSkill", { name: "lease-audit" }, "Preparing the lease audit format"],
  ["proposeFilingForm", {}, "Propose filing form"],
  ["constructor", {}, "Constructor"],
])("%s %j reads as a line", (toolName, input, label) => expect(labelForTool(toolName, input)).toBe(label));

describe("what one stored message holds", () => {
  const write = (content: ContentBlock[], toolEvents: ToolEvent[]) => compactForPersist({ content, toolEvents });
  const call = (input: unknown): ToolEvent => ({ kind: "call", id: "a", name: "run", input });

  test("the newest steps and events stay, and a mark counts the rest", () => {
    const steps = Array.from({ length: 1200 }, (_, index): ContentBlock => {
      return { type: "tool_call", id: `${index}`, toolName: "run", status: "done", label: "" };
    });
    const events = Array.from({ length: 2500 }, (): ToolEvent => ({ kind: "result", id: "a", durationMs: 1 }));
    const row = write([{ type: "text", text: "first" }, ...steps, { type: "text", text: "last" }], events);
    // The first text, the mark, 1000 steps and the last text make 1003. Texts do not count towards
    // the limit on steps, and id "200" directly after the mark shows that the oldest steps were
    // the ones dropped.
    expect(row.content).toHaveLength(1003);
    expect(row.content.slice(0, 3)).toMatchObject([
      { text: "first" },
      { id: "compacted-steps", label: "200 earlier steps not shown" },
      { id: "200" },
    ]);
    expect(row.toolEvents[0]).toEqual({ kind: "truncated", dropped: 500 });
    // One mark plus the 2000 events that are kept.
    expect(row.toolEvents).toHaveLength(2001);
  });

  test("inputs are shortened to what the backend takes", () => {
    const nested = { a: { b: { c: { d: { e: { f: { g: 1, h: "text" } } } } } } };
    const input = { text: "x".repeat(10_000), list: Array(250).fill(0), nested, $ref: "é", "Où?": 1 };
    const [event] = write([], [call(input)]).toolEvents;
    const stored = (event?.kind === "call" ? event.input : {}) as Record<string, unknown>;
    // Of 10,000 characters 4000 stay, and the mark counts the other 6000. In the same way the list
    // of 250 ends with a mark for 50.
    expect(stored.text).toBe(`${"x".repeat(4000)}…[+6000 chars]`);
    expect((stored.list as unknown[]).at(-1)).toBe("[+50 more]");
    expect(JSON.stringify(stored.nested)).toContain('{"f":"[…]"}');
    // The first three keys are text, list and nested. A leading "$" gets a dot before it, and a
    // character outside ASCII becomes "?".
    expect(Object.keys(stored).slice(3)).toEqual([".$ref", "O??"]);
  });

  test("the oldest inputs go first when the row is too large", () => {
    // Each input is exactly as long as a text may be, so none is shortened by itself; only the 1.2
    // million characters together are too many.
    const events = Array.from({ length: 300 }, () => call("y".repeat(4000)));
    const { toolEvents } = write([], events);
    const dropped = toolEvents.filter((event) => event.kind === "call" && event.input === "[dropped: row size]").length;
    // The number of dropped inputs serves as the index of the first one kept, which holds only if
    // they were dropped from the front without gaps.
    expect(toolEvents[dropped]).toMatchObject({ input: "y".repeat(4000) });
    expect(JSON.stringify(toolEvents).length).toBeLessThanOrEqual(PERSIST_LIMITS.maxBytes);
    // One event takes a little over 4000 characters, so ending within 5000 of the limit shows that
    // no more inputs were dropped than needed.
    expect(JSON.stringify(toolEvents).length).toBeGreaterThan(PERSIST_LIMITS.maxBytes - 5000);
  });
});
