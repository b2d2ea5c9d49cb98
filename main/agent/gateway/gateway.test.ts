/*
 * Drives the model client over real HTTP against one local gateway that all tests share, and swaps
 * in a mocked `fetch` or a bare server where exact bytes or headers matter. `play` queues scripted
 * replies that later calls use up in order, so it has to run before the call it prepares. `read`
 * then collects the streamed parts and the final outcome, or rejects with the error of the call.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import type { Reply } from "../../../local/services/gateway/scripted-replies";
import { completeOnce } from "../complete-once";
import type { ModelHandle, ModelMessage, ModelStreamPart } from "../model";
import { describeError, isTransientError } from "../run-rules/classify-model-error";
import { createProxiedChatModel } from "./gateway-models";
import type { ModelProxyOptions } from "./request";

let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  const user = { subject: "u1", issuer: "test", tokenIdentifier: "test|u1" };
  gateway = await startGateway({ verifyToken: async (token) => (token === "good" ? user : "invalid") });
});
afterAll(() => gateway.stop());

/**
 * A function, because `gateway` has no value until `beforeAll` has run. The given options are
 * spread last, so a test can replace the address or the token.
 */
const model = (options: Partial<ModelProxyOptions> = {}) =>
  createProxiedChatModel("anthropic/claude-sonnet-5.1", {
    baseURL: `${gateway.url}/v1`,
    getToken: () => "good",
    ...options,
  });

async function play(...replies: Reply[]) {
  await fetch(`${gateway.url}/local/script`, { method: "POST", body: JSON.stringify(replies) });
}

/**
 * Steps the generator by hand because `for await` would throw away its return value, and that
 * value is the outcome.
 */
async function read(handle: ModelHandle, messages: ModelMessage[] = [{ role: "user", content: "Hello" }]) {
  const stream = handle.stream({ messages, maxOutputTokens: 100 });
  const parts: ModelStreamPart[] = [];
  for (;;) {
    const next = await stream.next();
    if (next.done) return { parts, outcome: next.value };
    parts.push(next.value);
  }
}

test("a reply streams through with its calls, its usage and the gateway's notes", async () => {
  await play({ steps: [{ text: "Let me look." }, { tool: "readFile", input: { path: "a.md" } }] });
  const onContextBudget = vi.fn();
  const onServedFamily = vi.fn();
  const { parts, outcome } = await read(model({ onContextBudget, onServedFamily }));
  // The text may arrive in any number of deltas, so they are joined before comparing.
  const text = parts.flatMap((part) => (part.type === "text-delta" ? [part.text] : [])).join("");
  expect(text).toBe("Let me look.");
  expect(parts.at(-1)).toMatchObject({ type: "tool-call", toolName: "readFile", input: { path: "a.md" } });
  expect(outcome).toMatchObject({ finishReason: "tool-calls", toolCalls: [{ input: { path: "a.md" } }] });
  expect(outcome.usage?.inputTokens).toBeGreaterThan(0);
  expect(onContextBudget).toHaveBeenCalledWith(200_000);
  // The same pattern that `tellPing` demands of a tag; one that doesn't fit counts as plain
  // activity and never gets here.
  expect(onServedFamily).toHaveBeenCalledWith(expect.stringMatching(/^[0-9a-f]{6,32}$/));
});

// The first case fails before a stream begins and so has a status code. The third fails inside a
// stream that began well, so only the type in its error event tells what happened. The broken
// connection promises no fields, just an error that counts as transient.
test.each<[string, Reply["steps"], object]>([
  ["a busy provider", [{ status: 529 }], { statusCode: 529 }],
  ["a broken connection", [{ text: "Half a sen" }, { cut: true }], {}],
  ["an error in the middle", [{ text: "Half a sen" }, { status: 529 }], { type: "overloaded_error" }],
])("%s fails the call as one that may be tried again", async (_, steps, fields) => {
  await play({ steps });
  // A call that succeeds by mistake gives `undefined` here, which fails the match below.
  const error = await read(model()).then(
    () => undefined,
    (reason) => reason,
  );
  expect(error).toMatchObject(fields);
  expect(isTransientError(error)).toBe(true);
});

test("whatever a stand-in model or a proxy adds, the reply stays whole and can be sent back", async () => {
  // Puts the whole input into the opening event, as no `input_json_delta` follows; the reader must
  // take it from there.
  const call = (index: number, id: string, name: string) => ({
    type: "content_block_start",
    index,
    content_block: { type: "tool_use", id, name, input: { path: "a.md" } },
  });
  // `read:0` has a colon and `functions.readFile` a dot, neither of which the reader lets through.
  // `call-1` is well formed, but the earlier assistant message already uses it, so it needs a new
  // id too.
  const events = [
    call(0, "read:0", "functions.readFile"),
    { type: "content_block_stop", index: 0 },
    call(1, "call-1", "readFile"),
    { type: "content_block_stop", index: 1 },
    { type: "message_delta", delta: { stop_reason: "tool_use" } },
    { type: "message_stop" },
  ];
  // The unreadable ping must pass without failing the call.
  const frames = ["event: ping\ndata: no JSON", ...events.map((event) => `data: ${JSON.stringify(event)}`)];
  // The one queued chunk fills the stream's default queue, so `pull` runs only after that chunk is
  // taken. An error raised in `start` would discard the chunk. This way the connection breaks
  // after `message_stop`, when the reply is already complete. `[DONE]` is no JSON and would fail
  // the call if frames were still parsed after that event.
  const body = new ReadableStream({
    start: (stream) => stream.enqueue(new TextEncoder().encode(`${frames.join("\n\n")}\n\ndata: [DONE]\n\n`)),
    pull: (stream) => stream.error(new Error("connection reset")),
  });
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(body));
  const input = { path: "a.md" };
  const earlier = { type: "tool-call" as const, toolCallId: "call-1", toolName: "readFile", input };
  const { outcome } = await read(model(), [{ role: "assistant", content: [earlier] }]);
  expect(outcome.toolCalls).toEqual([
    { toolCallId: expect.stringMatching(/^[\w-]+$/), toolName: "functions_readFile", input },
    { toolCallId: expect.not.stringMatching("call-1"), toolName: "readFile", input },
  ]);
});

test("half a character, left where a text was cut, stays here", async () => {
  const request = vi.spyOn(globalThis, "fetch");
  await read(model(), [{ role: "user", content: "See you \ud83d 😀" }]);
  expect(request.mock.lastCall?.[1]?.body).toContain('"See you \ufffd 😀"');
});

test("a refusal says why, with the gateway's code", async () => {
  // The sentence in `error` becomes the message. The code reaches the error only inside the kept
  // response body.
  const body = { code: "matter", error: "You have no access to this matter." };
  await play({ steps: [{ status: 403, body }] });
  const error = await read(model()).catch((reason) => reason);
  expect(describeError(error)).toBe("You have no access to this matter. [code:matter]");
  expect(isTransientError(error)).toBe(false);
});

test("without a token nothing is asked, and the call fails with the reason", async () => {
  // The token is awaited before `fetch`, so its rejection ends the call with the original error.
  const getToken = () => Promise.reject(new Error("Not signed in."));
  await expect(read(model({ getToken }))).rejects.toThrow("Not signed in.");
});

test("a stopped call ends at once", async () => {
  // Without the abort, the reply would hang for a minute after its first text.
  await play({ steps: [{ text: "One" }, { wait: 60_000 }] });
  const stop = new AbortController();
  const request = { system: "s", prompt: "p", abortSignal: stop.signal };
  const reply = completeOnce(model(), request);
  setTimeout(() => stop.abort(), 50);
  await expect(reply).rejects.toThrow();
});

test("a single completion is tried again while the provider is busy, and not when it refuses", async () => {
  const ask = () => completeOnce(model(), { system: "s", prompt: "p" }, [1]);
  // The first reply breaks off, so the second try must return its own text alone, without "Half"
  // in front.
  await play({ steps: [{ text: "Half" }, { cut: true }] }, { steps: [{ text: "Whole" }] });
  expect(await ask()).toBe("Whole");
  // The refused call must leave the second reply in the queue. The next `ask` receiving "Too late"
  // proves that only one request was sent.
  await play({ steps: [{ status: 400 }] }, { steps: [{ text: "Too late" }] });
  await expect(ask()).rejects.toThrow("not valid");
  expect(await ask()).toBe("Too late");
});

test("every request carries our headers and none of the client's key", async () => {
  // The throwing listener below makes `quietly` write a warning, which would clutter the test
  // output.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const seen: Record<string, unknown>[] = [];
  const server = createServer((request, response) => {
    seen.push({ url: request.url, ...request.headers });
    response.writeHead(426).end('{"error":{"minVersion":"2.0.0","message":"Too old"}}');
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
  const baseURL = `http://localhost:${(server.address() as AddressInfo).port}/v1`;
  // Throws on purpose: the call must still fail with the 426 and not with this error.
  const onClientUpdateRequired = vi.fn(() => {
    throw new Error("a listener's own trouble");
  });
  const options = {
    baseURL,
    role: "critic",
    matterId: "m1",
    threadId: "c1",
    clientHeader: "desktop/1.0.0 (linux; x64)",
    // The repeated tag must be sent once, giving `aaaaaa,bbbbbb`.
    reviewExclude: () => ["aaaaaa", "bbbbbb", "aaaaaa"],
    // Never called here; that it exists is enough to send `x-tolvo-reasoning`.
    onUpstreamReasoning: () => {},
    onClientUpdateRequired,
  };
  await expect(read(model({ ...options, effort: () => "turbo" }))).rejects.toMatchObject({ statusCode: 426 });
  // An effort function that throws must not stop the request, which then goes out as "normal".
  const failing = () => {
    throw new Error("no turn");
  };
  // An empty exclude list joins to an empty string, and headers without a value are left out
  // altogether.
  await expect(read(model({ baseURL, effort: failing, reviewExclude: () => [] }))).rejects.toThrow("Too old");
  server.close();

  expect(seen[0]).toMatchObject({
    url: "/v1/messages",
    authorization: "Bearer good",
    "x-tolvo-role": "critic",
    "x-tolvo-effort": "turbo",
    "x-tolvo-matter": "m1",
    "x-tolvo-thread": "c1",
    "x-tolvo-client": "desktop/1.0.0 (linux; x64)",
    "x-tolvo-reasoning": "1",
    "x-tolvo-review-exclude": "aaaaaa,bbbbbb",
  });
  expect(seen[1]).toMatchObject({ "x-tolvo-effort": "normal" });
  for (const name of ["x-api-key", "x-tolvo-review-exclude", "x-tolvo-reasoning"])
    expect(seen[1]).not.toHaveProperty(name);
  expect(seen[0]).not.toHaveProperty("x-api-key");
  expect(onClientUpdateRequired).toHaveBeenCalledWith({ minVersion: "2.0.0", message: "Too old" });
});

test("a model of another provider is refused before anything is sent", () => {
  // The refusal comes while the handle is being made, not from its stream, so this checks a plain
  // throw and needs no server.
  expect(() => createProxiedChatModel("openai/gpt", { baseURL: "http://localhost/v1", getToken: () => "" })).toThrow(
    "supports Anthropic models only — got 'openai/gpt'",
  );
});
