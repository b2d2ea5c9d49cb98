/** The engine and the bare model client on the same replies. */
import Anthropic from "@anthropic-ai/sdk";
import { z } from "zod";
import { QueryEngine } from "../engine";
import { createProxiedChatModel } from "../gateway/model";
import { buildTool } from "../tool";
import { ToolRegistry } from "../tool-registry";
import { cannedFetch } from "./canned-stream";

/** A text of its own each time, as from a file: a shared one would take no memory. */
export const readText = (): string => Buffer.from("The tenant may renew the lease once. ".repeat(50)).toString();

/** An engine as the application runs it: gateway headers, and the stream's notes listened to. */
export function createEngine(): QueryEngine {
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

export const createClient = () =>
  new Anthropic({
    apiKey: "key",
    authToken: null,
    baseURL: "http://localhost",
    maxRetries: 0,
    fetch: (...args) => fetch(...args),
  });

export async function readReply(client: Anthropic, messages: Anthropic.MessageParam[]): Promise<string> {
  let text = "";
  const request = { model: "claude-sonnet-5", max_tokens: 32_000, stream: true as const, messages };
  for await (const event of await client.messages.create(request)) {
    if (event.type === "content_block_delta" && event.delta.type === "text_delta") text += event.delta.text;
  }
  return text;
}

/** Runs the work while every request gets a canned reply, without the engine's log lines. */
export async function withReplies<T>(replyTo: Parameters<typeof cannedFetch>[0], work: () => Promise<T>): Promise<T> {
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

/** The middle of several turns of each, taken in alternation so that both meet the same machine. */
export async function compare(
  ours: () => Promise<number>,
  rival: () => Promise<number>,
  turns = 9,
): Promise<{ ours: number; rival: number }> {
  const figures: { ours: number; rival: number }[] = [];
  for (let turn = 0; turn <= turns; turn++) figures.push({ ours: await ours(), rival: await rival() });
  const middle = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
  // The first turn only warms up.
  const counted = figures.slice(1);
  return { ours: middle(counted.map((figure) => figure.ours)), rival: middle(counted.map((figure) => figure.rival)) };
}
