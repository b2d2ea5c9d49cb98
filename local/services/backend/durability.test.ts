/*
 * Checks what remains on disk when a backend ends, by being killed or by being stopped. Each test
 * keeps one folder of records and opens it again with another backend, then compares what is
 * stored with what clients were told. A kill needs a process of its own, so a small program is
 * built once and run as a child; the other tests stop their backends within this process. Raw
 * sockets are used where the exact messages matter.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { callOnce, mutation, newFolder, start, stopAll, tokenFor } from "./testing/start";

// Inside the project, so that the built program finds the installed packages.
const built = mkdtempSync(fileURLToPath(new URL("../../../node_modules/.backend-test-", import.meta.url)));

beforeAll(async () => {
  const entry = fileURLToPath(new URL("./testing/killed-process.ts", import.meta.url));
  await build({ configFile: false, logLevel: "error", build: { ssr: entry, outDir: built, emptyOutDir: true } });
});

afterEach(stopAll);
afterAll(() => rmSync(built, { recursive: true, force: true }));

test("every acknowledged write survives a kill, and none is there by half", async () => {
  const data = newFolder();
  // Shared by the three rounds, so the limits 10, 40 and 90 count acknowledged writes in total:
  // the second round adds about 30, the third about 50.
  const acknowledged: string[] = [];
  // The kill always meets three writers in the middle of a mutation.
  for (const [round, deadAfter] of [10, 40, 90].entries()) {
    const { child, url } = await startChild(data);
    const writers = Array.from({ length: 4 }, async (_, writer) => {
      const client = callOnce({ url });
      for (let count = 0; ; count++) {
        const text = `${round}-${writer}-${count}`;
        await client.mutation(mutation("addPair"), { book: "a", text });
        // `push` gives the new length, which reaches each limit once. The kill makes the pending
        // calls fail, and only that ends these endless loops, hence `allSettled` below.
        if (acknowledged.push(text) === deadAfter) child.kill("SIGKILL");
      }
    });
    await Promise.allSettled(writers);
  }

  const backend = await start({ data });
  const stored = (await backend.runInternal("notes:list", { book: "a" })) as string[];
  const counts = new Map<string, number>();
  for (const text of stored) counts.set(text, (counts.get(text) ?? 0) + 1);
  // `addPair` stores each text twice, so a count of 1 would be half a mutation. A text that was
  // stored but never acknowledged is allowed; the reverse is not.
  expect(new Set(counts.values())).toEqual(new Set([2]));
  expect(acknowledged.filter((text) => !counts.has(text))).toEqual([]);
});

test("a mutation sent again after a lost connection runs once, also over a restart", async () => {
  const data = newFolder();
  // Sends the same session and request id on a new socket each time, as a client does that never
  // saw its answer. Only a new request id, 1 at the end, runs the mutation again.
  const send = async (url: string, requestId: number) => {
    const socket = new WebSocket(`${url.replace("http", "ws")}/api/1.0/sync`);
    await once(socket, "open");
    const args = [{ book: "a", text: "once" }];
    socket.send(JSON.stringify({ type: "Connect", sessionId: "s", connectionCount: 0, lastCloseReason: null }));
    socket.send(JSON.stringify({ type: "Mutation", requestId, udfPath: "notes:add", args }));
    const [answer] = await once(socket, "message");
    socket.terminate();
    return JSON.parse(String(answer)) as { result: string };
  };
  const first = await start({ data });
  const { result } = await send(first.url, 0);
  expect(await send(first.url, 0)).toMatchObject({ success: true, result });
  await first.stop();

  const second = await start({ data });
  expect(await send(second.url, 0)).toMatchObject({ success: true, result });
  expect(await second.runInternal("notes:list", { book: "a" })).toEqual(["once"]);
  await send(second.url, 1);
  expect(await second.runInternal("notes:list", { book: "a" })).toEqual(["once", "once"]);
});

test("what a window sends in its last moment is stored, also when everything ends with it", async () => {
  const data = newFolder();
  // The slow check keeps the sign-in pending while both mutations and the close arrive. The stored
  // texts must still begin with "ann: ", so the mutations have to wait for it, and `stop` has to
  // wait for them.
  const verifyToken = async () => {
    await new Promise((done) => setTimeout(done, 100));
    return { subject: "ann", exp: Infinity };
  };
  const backend = await start({ data, verifyToken });
  const socket = new WebSocket(`${backend.url.replace("http", "ws")}/api/1.0/sync`);
  await once(socket, "open");
  const texts = ["ann: one", "ann: two"];
  socket.send(JSON.stringify({ type: "Connect", sessionId: "s", connectionCount: 0, lastCloseReason: null }));
  socket.send(JSON.stringify({ type: "Authenticate", tokenType: "User", value: tokenFor("ann"), baseVersion: 0 }));
  for (const [requestId, text] of ["one", "two"].entries()) {
    socket.send(JSON.stringify({ type: "Mutation", requestId, udfPath: "notes:sign", args: [{ book: "a", text }] }));
  }
  socket.close();
  await once(socket, "close");
  await backend.stop();
  expect(await (await start({ data })).runInternal("notes:list", { book: "a" })).toEqual(texts);
});

test("a folder of records serves one backend at a time", async () => {
  const data = newFolder();
  const first = await start({ data });
  await expect(start({ data })).rejects.toThrow("Another running copy");
  // Stopping gives the folder free again, so the next start succeeds.
  await first.stop();
  await start({ data });
});

async function startChild(data: string): Promise<{ child: ChildProcess; url: string }> {
  const child = spawn(process.execPath, [`${built}/killed-process.js`, data], { stdio: ["ignore", "pipe", "inherit"] });
  // The child's first output is its address, so by then it can be called.
  const [url] = await once(child.stdout, "data");
  return { child, url: String(url).trim() };
}
