/** The engine and the bare model client at the same work, on the same replies. */
import Anthropic from "@anthropic-ai/sdk";
import { z } from "zod";
import { QueryEngine } from "../engine";
import { createProxiedChatModel } from "../gateway/gateway-models";
import { buildTool } from "../tool";
import { ToolRegistry } from "../tool-registry";
import { cannedFetch } from "./canned-stream";

/** One long answer. */
export const streamText = {
  ours: (pieces: number) =>
    withReplies(
      () => ({ deltas: pieces }),
      () => ask(createEngine(), "Tell me all."),
    ),
  client: (pieces: number) =>
    withReplies(
      () => ({ deltas: pieces }),
      () => readReply(createClient(), [{ role: "user", content: "Tell me all." }]),
    ),
};

/** One answer after many tool calls; the client gets the same texts without anybody caring for them. */
export const takeToolSteps = {
  ours: (steps: number) => withReplies(toolSteps(steps), () => ask(createEngine(), "Read all exhibits.")),
  client: (steps: number) =>
    withReplies(toolSteps(steps), async () => {
      const client = createClient();
      const messages: Anthropic.MessageParam[] = [{ role: "user", content: "Read all exhibits." }];
      for (let step = 0; step <= steps; step++) {
        messages.push({ role: "assistant", content: await readReply(client, messages) });
        messages.push({ role: "user", content: readText() });
      }
    }),
};

/** Many questions, each with a document to read; what comes back holds the whole conversation. */
export const askMuch = {
  ours: async (questions: number) => {
    const engine = createEngine();
    await withReplies(
      (call) => ({ deltas: 5, ...(call % 2 === 0 && { tool: "readFile" }) }),
      async () => {
        for (let question = 0; question < questions; question++)
          await ask(engine, `What does exhibit ${question} say?`);
      },
    );
    return engine;
  },
  client: async (questions: number) => {
    const client = createClient();
    const messages: Anthropic.MessageParam[] = [];
    await withReplies(
      () => ({ deltas: 5 }),
      async () => {
        for (let question = 0; question < questions; question++) {
          messages.push({ role: "user", content: `What does exhibit ${question} say? ${readText()}` });
          messages.push({ role: "assistant", content: await readReply(client, messages.slice(-1)) });
        }
      },
    );
    return messages;
  },
};

const toolSteps = (steps: number) => (call: number) => ({ deltas: 5, ...(call < steps && { tool: "readFile" }) });

/** A text of its own each time, as from a file: a shared one would take no memory. */
const readText = (): string => Buffer.from("The tenant may renew the lease once. ".repeat(50)).toString();

/** An engine as the application runs it: gateway headers, and the stream's notes listened to. */
function createEngine(): QueryEngine {
  const toolRegistry = new ToolRegistry();
  toolRegistry.register(
    buildTool({
      name: "readFile",
      isReadOnly: true,
      isConcurrencySafe: true,
      prompt: () => "Reads a file.",
      inputSchema: () => z.object({ path: z.string() }),
      async *call() {
        yield { stage: "reading" };
        return readText();
      },
    }),
  );
  const model = createProxiedChatModel("anthropic/claude-sonnet-5", {
    baseURL: "http://localhost/v1",
    getToken: () => "token",
    onUpstreamPing: () => {},
  });
  const abortSignal = new AbortController().signal;
  const toolContext = { cwd: "/", projectPath: "/", projectId: "bench", abortSignal };
  return new QueryEngine({ model, toolRegistry, toolContext, systemPrompt: "You help lawyers.", maxTurns: 10_000 });
}

async function ask(engine: QueryEngine, question: string): Promise<void> {
  const updates = engine.run(question);
  while (!(await updates.next()).done);
}

function createClient(): Anthropic {
  return new Anthropic({
    apiKey: "key",
    authToken: null,
    baseURL: "http://localhost",
    maxRetries: 0,
    fetch: (...request) => fetch(...request),
  });
}

async function readReply(client: Anthropic, messages: Anthropic.MessageParam[]): Promise<string> {
  let text = "";
  const request = { model: "claude-sonnet-5", max_tokens: 32_000, stream: true as const, messages };
  for await (const event of await client.messages.create(request)) {
    if (event.type === "content_block_delta" && event.delta.type === "text_delta") text += event.delta.text;
  }
  return text;
}

/** Every request gets a canned reply, and the engine's log lines go nowhere. */
async function withReplies<T>(replyTo: Parameters<typeof cannedFetch>[0], work: () => Promise<T>): Promise<T> {
  const { fetch } = globalThis;
  const { log, warn } = console;
  globalThis.fetch = cannedFetch(replyTo);
  console.log = console.warn = () => {};
  try {
    return await work();
  } finally {
    globalThis.fetch = fetch;
    Object.assign(console, { log, warn });
  }
}
