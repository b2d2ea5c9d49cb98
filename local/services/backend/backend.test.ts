import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexClient, ConvexHttpClient } from "convex/browser";
import { makeFunctionReference } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { type Backend, startBackend } from "./index";
import { countRuns, modules, schema } from "./testing/notebook";

const stops: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  for (const stop of stops.splice(0).reverse()) await stop();
});

const newFolder = () => mkdtempSync(join(tmpdir(), "backend-"));

async function start(data = newFolder()): Promise<Backend> {
  const verifyToken = async (token: string) =>
    token === "old" ? "expired" : token.startsWith("user:") ? { subject: token.slice(5) } : "invalid";
  const backend = await startBackend({ data, verifyToken, now: Date.now, modules, schema });
  stops.push(backend.stop);
  return backend;
}

function connect({ url }: Backend): ConvexClient {
  const client = new ConvexClient(url, { webSocketConstructor: WebSocket as never, logger: false });
  stops.push(() => client.close());
  return client;
}

const query = (name: string) => makeFunctionReference<"query">(`notes:${name}`);
const mutation = (name: string) => makeFunctionReference<"mutation">(`notes:${name}`);

test("one client's mutation reaches the other's subscription, and is there before its own answer", async () => {
  const backend = await start();
  const [writer, reader] = [connect(backend), connect(backend)];
  const seen: string[][] = [];
  const own: string[][] = [];
  reader.onUpdate(query("list"), { book: "a" }, (texts) => seen.push(texts));
  writer.onUpdate(query("list"), { book: "a" }, (texts) => own.push(texts));
  await vi.waitFor(() => expect(seen).toEqual([[]]));
  await vi.waitFor(() => expect(own).toEqual([[]]));
  await writer.mutation(mutation("add"), { book: "a", text: "hello" });
  expect(own).toEqual([[], ["hello"]]);
  await vi.waitFor(() => expect(seen).toEqual([[], ["hello"]]));
  const before = countRuns();
  await writer.mutation(mutation("add"), { book: "b", text: "other" });
  expect(countRuns()).toBe(before);
});

test.each([
  ["no token", undefined, null],
  ["a good token", "user:ann", "ann"],
])("a call over HTTP with %s", async (_, token, subject) => {
  const client = new ConvexHttpClient((await start()).url, { logger: false, auth: token });
  expect(await client.query(query("whoAmI"), {})).toBe(subject);
});

test.each([
  ["old", "Token expired"],
  ["forged", "InvalidAuthHeader"],
])("the token %s is refused before the function runs", async (token, text) => {
  const client = new ConvexHttpClient((await start()).url, { logger: false, auth: token });
  await expect(client.query(query("whoAmI"), {})).rejects.toThrow(text);
});

test("a failed mutation leaves nothing and says what its caller may know", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
  const backend = await start();
  const refusal = { data: { code: "CONFLICT", message: "This book is closed." } };
  for (const client of [new ConvexHttpClient(backend.url, { logger: false }), connect(backend)]) {
    await expect(client.mutation(mutation("addAndRefuse"), { book: "a" })).rejects.toMatchObject(refusal);
    const fault = await client.mutation(mutation("crash"), { book: "a" }).catch((error: Error) => error.message);
    expect(fault).toContain("Server Error");
    expect(fault).not.toContain("42");
    expect(log).toHaveBeenLastCalledWith(expect.stringContaining("notes:crash"), expect.any(Error));
    await client.mutation(mutation("addTwoKeepOne"), { book: "b" });
  }
  log.mockRestore();
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
  expect(await backend.runInternal("notes:list", { book: "b" })).toEqual(["kept", "kept"]);
});
