/** Conversations by script: what the model does goes in, what the window and the next request see comes out. */
import { beforeEach, expect, test, vi } from "vitest";
import { z } from "zod";
import type { EngineMessage, QueryEngineOptions, QueryUpdate } from "./conversation";
import { QueryEngine } from "./engine";
import { expectedToolFailure } from "./failure-marks";
import { createScriptedModel, createTestClock, pause, type ScriptedReply } from "./testing";
import { buildTool, type Tool } from "./tool";
import { ToolRegistry } from "./tool-registry";

beforeEach(() => {
  // `as const` keeps the three names as literal types, which `spyOn` needs to accept them as
  // methods of the console. The empty implementation matters too: a bare spy would still print.
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

/**
 * One clock serves the tools, the scripted model and the engine, so a tool's wait and the engine's
 * own timing are measured on the same time.
 */
const clock = createTestClock();

const tools = [
  tool("readFile", { isReadOnly: true, isConcurrencySafe: true }, async ({ path }) => `text of ${path}`),
  tool("slowRead", { isReadOnly: true, isConcurrencySafe: true }, async (_, signal) => pause(clock, 60_000, signal)),
  tool("writeFile", {}, async ({ path }) => ({ path, bytes: 5 })),
  tool("slowWrite", {}, async () => pause(clock, 5000).then(() => "written")),
  tool("askUser", { isReadOnly: true, pausesForInput: true }, async () => "asked"),
  tool("useSkill", {}, async () => ({ allowedTools: ["readFile", "run"] })),
  tool("webFetch", { isReadOnly: true }, async () => {
    // This error carries the mark that `isExpectedToolFailure` looks for; the plain one in
    // `broken` does not, so a script can play either kind of failure.
    throw expectedToolFailure("The site turned us away.");
  }),
  tool("broken", { isReadOnly: true }, async () => {
    throw new Error("disk on fire");
  }),
];

/**
 * The flags are spread last, so they win over the two `false` defaults: a tool counts as writing
 * and not concurrency-safe unless its entry says otherwise.
 */
function tool(
  name: string,
  flags: Partial<Tool>,
  work: (input: { path?: string }, signal: AbortSignal) => Promise<unknown>,
) {
  return buildTool({
    name,
    isReadOnly: false,
    isConcurrencySafe: false,
    inputSchema: () => z.object({ path: z.string().optional() }),
    async *call(input, context) {
      yield { stage: "working" };
      // Work that resolves to nothing still gives the result "done". The signal is handed on so
      // that a long wait can be cut.
      return (await work(input, context.abortSignal)) ?? "done";
    },
    ...(flags as object),
  });
}

/**
 * Each call builds its own registry, model and engine, so histories and token totals do not mix.
 * The options are spread last and replace the defaults, even the clock.
 */
function converse(
  replies: ScriptedReply[] | Parameters<typeof createScriptedModel>[0],
  options: Partial<QueryEngineOptions> = {},
) {
  const toolRegistry = new ToolRegistry();
  // The engine copies the tool list in its constructor, so a tool registered after that would be
  // unknown to it.
  for (const each of tools) toolRegistry.register(each);
  const model = createScriptedModel(replies, clock);
  const abort = new AbortController();
  const engine = new QueryEngine({
    model,
    toolRegistry,
    toolContext: { cwd: "/m", projectPath: "/m", projectId: "m1", abortSignal: abort.signal },
    systemPrompt: "You help lawyers.",
    clock,
    ...options,
  });
  // A run moves only while its updates are read, and the lines come back once it has ended. To act
  // in the middle of a run, a test must hold the promise and await it later.
  const say = async (message: string) => {
    const updates: QueryUpdate[] = [];
    for await (const update of engine.run(message)) updates.push(update);
    return updates.map(show).filter((line) => line !== undefined);
  };
  return { engine, model, say, history: () => engine.getMessages().map(showMessage) };
}

/** Costs and progress go with every call; their own tests look at them. */
function show(update: QueryUpdate): string | undefined {
  switch (update.type) {
    case "token":
      return `“${update.content}”`;
    case "tool-call-start":
      // An empty input prints as `readFile()`, and `{ path: "a.md" }` as `readFile(a.md)`.
      return `${update.toolName}(${Object.values(update.toolInput).join()})`;
    case "tool-result":
      return `${update.toolName} ✓`;
    case "tool-error":
      return `${update.toolName} ${update.expected ? "refused" : "✗"}: ${update.error}`;
    case "completed":
      return `END ${update.stopReason}: ${update.text}`;
    case "error":
      return `FAILED ${update.stopReason}: ${update.error}`;
    case "interjected":
      return `heard ${update.note}`;
    case "model_activity":
      return "…";
    case "compaction":
      return "compacted";
    default:
      return undefined;
  }
}

function showMessage({ role, content }: EngineMessage): string {
  if (typeof content === "string") return `${role}: ${content}`;
  const blocks = content.map((block) => {
    if (block.type === "text") return block.text;
    return block.type === "tool-call" ? `→${block.toolName}` : `${block.toolName}→ ${block.content}`;
  });
  return `${role}: ${blocks.join(" ")}`;
}

test("a tool step and an answer", async () => {
  const { engine, say, history } = converse([
    {
      steps: [{ text: "I look. " }, { tool: "readFile", input: { path: "a.md" } }],
      usage: { inputTokens: 100, outputTokens: 7 },
    },
    { steps: [{ text: "It " }, { text: "says so." }], usage: { inputTokens: 200, outputTokens: 9, cost: 0.5 } },
  ]);
  expect(await say("What does it say?")).toEqual([
    "“I look. ”",
    "readFile()",
    "readFile(a.md)",
    "readFile ✓",
    "“It ”",
    "“says so.”",
    "END end_turn: It says so.",
  ]);
  expect(history()).toEqual([
    "user: What does it say?",
    "assistant: I look.  →readFile",
    "user: readFile→ text of a.md",
    "assistant: It says so.",
  ]);
  // Usage adds up over both replies: 100 + 200 in, 7 + 9 out. The first names no cost, so the
  // total stays at 0.5.
  expect(engine.getTokenUsage()).toEqual({ inputUsed: 300, outputUsed: 16, providerCostUsed: 0.5 });
  expect([engine.getTurnCount(), engine.getStopReason()]).toEqual([2, "end_turn"]);
});
