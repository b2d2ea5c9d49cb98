import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import type { Server } from "../../http";
import { startGateway } from "../index";

const person = { subject: "user_1", issuer: "i", tokenIdentifier: "i|user_1" };
let gateway: Server;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async (token) => (token === "token" ? person : "invalid") });
});
afterAll(() => gateway.stop());
afterEach(() => script("DELETE"));

type Body = Record<string, string>;

async function script(method: "GET" | "POST" | "DELETE", entries?: object[]) {
  const body = entries && { body: JSON.stringify(entries) };
  return (await fetch(`${gateway.url}/local/script`, { method, ...body })).json();
}

const post = (token = "token") =>
  fetch(`${gateway.url}/v1/voice/ticket`, { method: "POST", headers: { authorization: `Bearer ${token}` } });

async function connect(path: string, ticket?: string) {
  const pass = ticket ?? (await (await post()).json()).ticket;
  const socket = new WebSocket(gateway.url.replace("http", "ws") + path, ["bearer", pass]);
  const received: string[] = [];
  const closed = new Promise<string>((done) => {
    socket.on("close", (code, reason) => done(`${code} ${reason}`));
  });
  socket.on("message", (data) => received.push(String(data)));
  socket.on("error", () => {});
  await new Promise((done) => socket.once("open", done).once("close", done));
  return { socket, received, closed, ticket: pass };
}

/** A window that talks: what it got, one line for each event that counts. */
async function talk() {
  const connection = await connect("/v1/voice/session?transcript=1");
  const send = (name: string, body: object) => connection.socket.send(JSON.stringify({ event: { [name]: body } }));
  const sound = (pcm: Buffer) => send("audioInput", { content: pcm.toString("base64") });
  const events = () =>
    connection.received.flatMap((text) => Object.entries(JSON.parse(text).event as Record<string, Body>));
  return {
    ...connection,
    send,
    speak: (ms: number) => {
      for (let at = 0; at < ms; at += 20) sound(Buffer.alloc(640, Buffer.from([0, 32, 0, 224])));
    },
    release: () => {
      for (let at = 0; at < 50; at++) sound(Buffer.alloc(1024));
    },
    toolUse: () => events().find(([name]) => name === "toolUse")?.[1],
    lines: () =>
      events().flatMap(([name, { text, role, content, stopReason }]) => {
        if (name === "tolvoUserTranscript") return `hears ${text}`;
        if (name === "textOutput") return `${role} ${content}`;
        return stopReason && stopReason !== "PARTIAL_TURN" ? stopReason : [];
      }),
  };
}

test("a spoken turn is heard word by word, does what it asks for, and is answered", async () => {
  await script("POST", [
    {
      voice: {
        heard: "Open the lease",
        steps: [{ tool: "go_to", input: { matter: "lease" } }, { text: "It's open." }],
      },
    },
  ]);
  const window = await talk();
  window.speak(650);
  window.release();
  await expect.poll(window.toolUse).toMatchObject({ toolName: "go_to", content: '{"matter":"lease"}' });
  const toolUseId = window.toolUse()?.toolUseId;
  window.send("contentStart", { contentName: "r", role: "TOOL", toolResultInputConfiguration: { toolUseId } });
  window.send("toolResult", { contentName: "r", content: '{"ok":true}' });
  await expect
    .poll(window.lines)
    .toEqual([
      "hears Open",
      "hears Open the",
      "hears Open the lease",
      "USER Open the lease",
      "ASSISTANT It's open.",
      "ASSISTANT It's open.",
      "END_TURN",
    ]);
  expect((await script("GET")).voice).toMatchObject([{ words: "Open the lease" }, { result: '{"ok":true}' }]);
  window.socket.close();
});

test("somebody who speaks up cuts the reply short", async () => {
  const steps = [{ text: "First." }, { wait: 60_000 }, { text: "Never said." }];
  await script("POST", [{ voice: { heard: "Read it", steps } }, { voice: { heard: "Stop", steps: [] } }]);
  const window = await talk();
  window.speak(100);
  window.release();
  await expect.poll(window.lines).toContain("ASSISTANT First.");
  window.speak(300);
  await expect.poll(window.lines).toContain("INTERRUPTED");
  window.release();
  await expect.poll(() => window.lines().slice(-2)).toEqual(["USER Stop", "END_TURN"]);
  expect(window.lines()).not.toContain("ASSISTANT Never said.");
  window.socket.close();
});

test("dictated words grow, and are whole at the end", async () => {
  await script("POST", [{ voice: { heard: "I move to dismiss" } }]);
  const { socket, received, closed } = await connect("/v1/voice/dictate?matter=m");
  socket.send(Buffer.alloc(9600));
  socket.send("end");
  expect(await closed).toBe("1000 ");
  expect(received.map((text) => JSON.parse(text))).toEqual([
    { text: "I", done: false },
    { text: "I move to dismiss", done: true },
  ]);
});

test("a ticket needs a sign-in and opens one connection; a script refuses and breaks others", async () => {
  expect((await post("nobody")).status).toBe(401);
  const alone = await connect("/v1/voice/session");
  expect(await alone.closed).toMatch(/^4003 .*need a speech service/);
  expect(await (await connect("/v1/voice/session", alone.ticket)).closed).toMatch(/^4001 /);
  await script("POST", [
    { voice: { ticket: 503 } },
    { voice: { connect: { close: 4029, reason: "Busy." } } },
    { voice: { connect: { cutAfter: 10 } } },
  ]);
  expect((await post()).status).toBe(503);
  expect(await (await connect("/v1/voice/session")).closed).toBe("4029 Busy.");
  expect(await (await connect("/v1/voice/session")).closed).toBe("1006 ");
});
