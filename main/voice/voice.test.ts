/*
 * Checks the voice requests against a fetch that gives prepared answers, and the voice log against
 * a real temporary folder. `talkTo` builds a voice around a fixed token and address and hands back
 * the fetch mock too, so a test can look at both the result and what was sent. The log test works
 * through the order of one file's life: nothing written, grown too large, moved aside, begun
 * again.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { createVoiceLog } from "./log-without-words";
import { createVoice } from "./voice";

afterEach(() => vi.restoreAllMocks());

/**
 * The answer is a function because a Response body can be read only once, so each call to fetch
 * needs a fresh one.
 */
function talkTo(answer: () => Response, token: string | null = "token") {
  const fetch = vi.fn(async () => answer());
  const voice = createVoice({
    getAccessToken: async () => token,
    modelBase: () => "https://gate.example:8443/x/v1",
    fetch,
  });
  return { voice, fetch };
}
const pass = (path: string) => () => Response.json({ ticket: "t", path });

// The page of HTML has status 200, so it gets as far as response.json(), which throws; that is why
// it ends as "network" and not as "error".
test.each<[string, () => Response, object]>([
  ["a pass", pass("/v1/voice/session"), { ticket: "t", url: "wss://gate.example:8443/v1/voice/session" }],
  ["another route", pass("/v1/elsewhere"), { code: "error" }],
  ["no right", () => new Response("", { status: 403 }), { code: "not_entitled" }],
  ["no JSON", () => new Response("<html>"), { code: "network" }],
])("a connection answered with %s", async (_what, answer, outcome) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(await talkTo(answer).voice.sessionPass()).toMatchObject(outcome);
});

test("text is sent as it is, and nothing without a text or a sign-in", async () => {
  const { voice, fetch } = talkTo(() => new Response("mp3"));
  expect(await voice.speak(" Notice. ")).toEqual({ audio: new TextEncoder().encode("mp3") });
  expect(fetch.mock.lastCall).toMatchObject([
    "https://gate.example:8443/x/v1/voice/speak",
    { body: '{"text":" Notice. "}' },
  ]);
  expect(await voice.speak("  ")).toMatchObject({ code: "bad_request" });
  // Still the one call from the first text: the blank one was refused before any request.
  expect(fetch).toHaveBeenCalledOnce();
  const signedOut = talkTo(pass("/v1/voice/session"), null);
  expect(await signedOut.voice.sessionPass()).toMatchObject({ code: "unauthorized" });
  expect(signedOut.fetch).not.toHaveBeenCalled();
});

test("the log keeps no words, and starts anew when it has grown", () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-voice-"));
  const log = createVoiceLog(folder, { now: () => new Date(0) });
  const file = join(folder, "voice.log");
  // One character over the limit, so the line is dropped before the file is touched.
  log("x".repeat(20_001));
  expect(existsSync(file)).toBe(false);
  // One byte over the limit, so the next note first renames this file to voice.log.old.
  writeFileSync(file, "o".repeat(5 * 1024 ** 2 + 1));
  log('{"event":"heard","words":{"text":"Privileged"}}');
  // "Privileged" has ten letters; its length takes the place of the text, and the `words` level is
  // gone.
  expect(readFileSync(file, "utf8")).toBe('1970-01-01T00:00:00.000Z {"event":"heard","text":10}\n');
  expect(readFileSync(`${file}.old`, "utf8")).toMatch(/^o+$/);
  rmSync(folder, { recursive: true });
});
