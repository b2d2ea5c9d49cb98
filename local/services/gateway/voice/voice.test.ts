/*
 * Runs one gateway on a real port and checks spoken turns, typed text, dictation and tickets
 * against it. Most tests post a script to `/local/script` first, which sets what is heard,
 * answered or refused, then act as the window through `createVoiceSession` or as a bare socket.
 * Asking for the script again returns what reached the gateway. The gateway and its script are
 * shared, so the script is deleted after each test. One test leaves the gateway out and hands
 * `createConversation` a partner of its own, to decide itself when words arrive.
 */
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import type { VoiceSocket } from "../../../../renderer/voice/session/connection";
import type { VoiceTool } from "../../../../renderer/voice/session/tools";
import { createVoiceSession } from "../../../../renderer/voice/session/voice-session";
import { playedSound, SPEECH } from "../../../../renderer/voice/testing";
import type { Server } from "../../http";
import { startGateway } from "../index";
import { createConversation } from "./conversation";
import type { Partner } from "./partner";

const person = { subject: "user_1", issuer: "i", tokenIdentifier: "i|user_1" };
let gateway: Server;
beforeAll(async () => {
  // No speech service or model is passed, so a connection without a script has no partner; the
  // ticket test counts on that.
  gateway = await startGateway({ verifyToken: async (token) => (token === "token" ? person : "invalid") });
});
afterAll(() => gateway.stop());
afterEach(() => script("DELETE"));

async function script(method: "GET" | "POST" | "DELETE", entries?: object[]) {
  // Without entries this stays undefined and spreads to nothing, because `fetch` refuses a GET
  // that has a body.
  const body = entries && { body: JSON.stringify(entries) };
  return (await fetch(`${gateway.url}/local/script`, { method, ...body })).json();
}

const post = (token = "token") =>
  fetch(`${gateway.url}/v1/voice/ticket`, { method: "POST", headers: { authorization: `Bearer ${token}` } });

async function connect(path: string, ticket?: string) {
  const pass = ticket ?? (await (await post()).json()).ticket;
  // The ticket travels as the second subprotocol, after "bearer".
  const socket = new WebSocket(gateway.url.replace("http", "ws") + path, ["bearer", pass]);
  const received: string[] = [];
  // Listened for before the wait below, since a refused connection may close right after it opens,
  // and its code would be missed.
  const closed = new Promise<string>((done) => {
    socket.on("close", (code, reason) => done(`${code} ${reason}`));
  });
  socket.on("message", (data) => received.push(String(data)));
  // A failed handshake emits an error, which Node throws when nobody listens; the close that
  // follows carries the result.
  socket.on("error", () => {});
  // Either event ends the wait, so a connection that never opens doesn't hang the test.
  await new Promise((done) => socket.once("open", done).once("close", done));
  return { socket, received, closed, ticket: pass };
}

/** The window's own conversation, with a microphone to speak into and what it showed. */
async function talk(tools: VoiceTool[] = []) {
  const { microphone, speakers, createCapture, createPlayer } = playedSound();
  const session = createVoiceSession({
    gatewayUrl: `${gateway.url.replace("http", "ws")}/v1/voice/session`,
    // Fetched on demand, because a ticket opens only one connection and a session that reconnects
    // needs another.
    tokenProvider: async () => (await (await post()).json()).ticket,
    instructions: "The gateway knows.",
    liveTranscript: true,
    turnTaking: { mode: "push-to-talk" },
    tools,
    webSocketFactory: (address, protocols) => new WebSocket(address, protocols) as unknown as VoiceSocket,
    audio: { createCapture, createPlayer },
  });
  onTestFinished(() => session.stop());
  const shown: string[] = [];
  // Words still growing are marked, as in "user … Open"; the final ones read "user Open the
  // lease".
  session.on("transcript", ({ role, text, final }) => shown.push(`${role}${final ? "" : " …"} ${text}`));
  session.on("turn", ({ role, phase, interrupted }) => {
    if (role === "assistant" && phase === "end") shown.push(interrupted ? "interrupted" : "end");
  });
  await session.start();
  const speak = (ms: number) => {
    // Goes in steps of 100 and rounds up: 700 makes seven calls, 250 would make three.
    for (let at = 0; at < ms; at += 100) microphone.hear(SPEECH.subarray(0, 3200));
  };
  return { session, shown, speak, speakers };
}

test("a spoken turn is heard word by word, does what it asks for, and is answered", async () => {
  const steps = [{ tool: "go_to", input: { matter: "lease" } }, { text: "It's open." }];
  await script("POST", [{ voice: { heard: "Open the lease", steps } }]);
  const opened: unknown[] = [];
  const handler = async (input: unknown) => {
    opened.push(input);
    return { ok: true };
  };
  const tool = { name: "go_to", description: "Open a matter.", inputSchema: { type: "object" as const }, handler };
  const { session, shown, speak, speakers } = await talk([tool]);
  session.pressToTalk();
  speak(700);
  session.releaseToTalk();
  await expect.poll(() => shown.at(-1)).toBe("end");
  // Growing user lines are left out here and checked below; the assistant's growing line stays.
  expect(shown.filter((line) => !line.startsWith("user …"))).toEqual([
    "user Open the lease",
    "assistant … It's open.",
    "assistant It's open.",
    "end",
  ]);
  expect(shown.slice(0, 2)).toEqual(["user … Open", "user … Open the"]);
  // The reply has ended but its sound still plays, so the session counts as speaking until the
  // speakers finish.
  expect([opened, speakers.isPlaying, session.state]).toEqual([[{ matter: "lease" }], true, "speaking"]);
  speakers.finish();
  expect(session.state).toBe("listening");
  const { voice } = await script("GET");
  // An array must match in length too: exactly these three entries, in this order.
  expect(voice).toMatchObject([{ tools: ["go_to"] }, { words: "Open the lease" }, { result: '{"ok":true}' }]);
});

test("somebody who speaks up cuts the reply short", async () => {
  // The wait far outlasts the test, so the last text could show only if the interruption failed to
  // drop the remaining steps.
  const steps = [{ text: "First." }, { wait: 60_000 }, { text: "Never said." }];
  await script("POST", [{ voice: { heard: "Read it", steps } }, { voice: { heard: "Stop", steps: [] } }]);
  const { session, shown, speak } = await talk();
  session.pressToTalk();
  speak(100);
  session.releaseToTalk();
  await expect.poll(() => shown).toContain("assistant First.");
  session.pressToTalk();
  speak(300);
  session.releaseToTalk();
  await expect.poll(() => shown).toContain("user Stop");
  await expect.poll(() => session.state).toBe("listening");
  expect(shown.join()).toContain("interrupted");
  expect(shown.join()).not.toContain("Never");
});

test("a noise without words is answered without a word, and nothing is waited for", async () => {
  await script("POST", [{ voice: { heard: "" } }]);
  const { session, shown, speak } = await talk();
  session.pressToTalk();
  speak(300);
  session.releaseToTalk();
  // Checked without polling: the reply is owed from the moment of release, before the gateway has
  // answered.
  expect(session.isOwed).toBe(true);
  await expect.poll(() => session.isOwed).toBe(false);
  expect([session.state, shown]).toEqual(["listening", ["end"]]);
});

test("what was said first is answered first, however long it takes to write down", async () => {
  // Holds the resolvers in the order in which the turns finished, so the test can complete them in
  // another.
  const written: ((words: string) => void)[] = [];
  const answered: string[] = [];
  const partner: Partner = {
    listen: () => ({ take() {}, finish: () => new Promise((done) => written.push(done)) }),
    async *answer({ said }) {
      answered.push(said);
      yield { say: said };
    },
    async *speak() {},
  };
  const line = { send() {}, close() {}, cut() {}, fail: (error: unknown) => expect.unreachable(String(error)) };
  const { receive } = createConversation({ line, partner, wantsLiveWords: false, note() {} });
  const hear = (sound: Buffer) =>
    receive(JSON.stringify({ event: { audioInput: { content: sound.toString("base64") } } }));
  for (let turn = 0; turn < 2; turn++) {
    hear(Buffer.from(SPEECH.buffer));
    // Fifty silent frames at once are 51,200 bytes, or 1.6 seconds of sound; `createReleaseWatch`
    // reports a release at the 25th within 400 ms.
    for (let frame = 0; frame < 50; frame++) hear(Buffer.alloc(1024));
  }
  // The second turn is written down first. Both turns must have finished listening by now: a
  // missing resolver is skipped silently, and the poll below would time out.
  written[1]?.("No, the other one.");
  written[0]?.("Open the lease.");
  await expect.poll(() => answered).toEqual(["Open the lease.", "No, the other one."]);
});

test("what the application types is answered too, after a broken connection on the next one", async () => {
  // The first entry breaks its connection after the reply; the second serves the reopened one.
  await script("POST", [
    { voice: { steps: [{ text: "Noted." }, { cut: true }] } },
    { voice: { steps: [{ text: "Still here." }] } },
  ]);
  const { session, shown, speakers } = await talk();
  const links: string[] = [];
  session.on("connection", ({ status, reason }) => links.push(`${status} ${reason}`));
  session.sendText("The lease is signed.");
  await expect.poll(() => shown).toContain("assistant Noted.");
  await expect.poll(() => links).toEqual(["reopening recover", "open recover"]);
  speakers.finish();
  session.sendText("Are you there?");
  await expect.poll(() => shown).toContain("assistant Still here.");
  const { voice } = await script("GET");
  // The new connection was told what had been typed on the broken one.
  expect(voice).toContainEqual({ history: "The lease is signed.", role: "USER" });
});

test("dictated words grow, and are whole at the end", async () => {
  await script("POST", [{ voice: { heard: "I move to dismiss" } }]);
  const { socket, received, closed } = await connect("/v1/voice/dictate?matter=m");
  socket.send(Buffer.alloc(9600));
  socket.send("end");
  // Code and reason are joined by a blank, so a normal close without a reason ends in one.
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
  // The refused connection has already spent the ticket, so using it again fails with another
  // code.
  expect(await (await connect("/v1/voice/session", alone.ticket)).closed).toMatch(/^4001 /);
  // Any page may ask this machine for a socket at an address that is none.
  expect(await (await connect("//")).closed).toBe("1006 ");
  await script("POST", [
    { voice: { ticket: 503 } },
    { voice: { connect: { close: 4029, reason: "Busy." } } },
    { voice: { connect: { cutAfter: 10 } } },
  ]);
  expect((await post()).status).toBe(503);
  expect(await (await connect("/v1/voice/session")).closed).toBe("4029 Busy.");
  expect(await (await connect("/v1/voice/session")).closed).toBe("1006 ");
});
