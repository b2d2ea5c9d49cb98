// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import type { VoiceSessionPass } from "../../../bridge/records";
import { setMicHeld } from "../audio/microphone-gate";
import { PlayedGateway, playedSound, SPEECH } from "../testing";
import { setVoiceMuted } from "../voice-switches";
import { isAppNote } from "./lines";
import { useTolvoVoiceConversation } from "./use-tolvo-voice-conversation";

/**
 * Answers for the next requests, handed out from the front. Once it is empty, the stub makes good
 * passes t1, t2 and so on, counted anew for each test.
 */
let passes: VoiceSessionPass[];
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  passes = [];
  let tickets = 0;
  const getSessionPass = async () =>
    passes.shift() ?? { ticket: `t${++tickets}`, url: "wss://gateway.example/session" };
  globalThis.api = { voice: { getSessionPass, log: () => {} } } as unknown as Api;
});
afterEach(() => {
  cleanup();
  // The hold is kept outside the hook, so unmounting alone would leave it set for the next test.
  setMicHeld(false);
  vi.useRealTimers();
});

function talk() {
  const gateways: PlayedGateway[] = [];
  const heard: string[] = [];
  const sound = playedSound();
  const hooks = {
    onUserPartial: (text: string) => heard.push(`partial ${text}`),
    onUserFinal: (text: string, turnId: string) => heard.push(`final ${turnId} ${text}`),
    onAssistantStart: (turnId: string) => heard.push(`answer ${turnId}`),
    onConnectionEnds: (isHeardAgain: boolean) => heard.push(isHeardAgain ? "ended, heard again" : "ended"),
  };
  const equipment = {
    ...sound,
    webSocketFactory(address: string, protocols: string[]) {
      const gateway = new PlayedGateway(address, protocols);
      gateways.push(gateway);
      return gateway;
    },
  };
  const { result, unmount } = renderHook(() => useTolvoVoiceConversation([], hooks, equipment));
  // Even with 0 ms this lets pending promises and due timers run inside `act`, so the state they
  // set is rendered before the next check.
  const wait = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
  return {
    ...sound,
    heard,
    gateways,
    unmount,
    wait,
    // Read afresh at each call: a render replaces `result.current`, and a reconnect adds a
    // gateway.
    now: () => result.current,
    gateway: () => gateways.at(-1) as PlayedGateway,
    // `started` is awaited last, because the gateway that has to accept exists only after the pass
    // has arrived.
    async start() {
      const started = result.current.start();
      await wait();
      act(() => gateways.at(-1)?.accept());
      await act(() => started);
    },
    hold: (isHeld: boolean) =>
      act(async () => {
        setMicHeld(isHeld);
        if (isHeld) result.current.pressToTalk();
        else result.current.releaseToTalk();
      }),
  };
}

type Talk = ReturnType<typeof talk>;

test("what is said shows line by line, and each turn is handed on once", async () => {
  const { start, now, gateway, gateways, heard, hold, microphone, speakers, wait, unmount } = talk();
  await start();
  expect([now().live, microphone.isOpen]).toEqual([true, false]);
  await hold(true);
  microphone.hear(SPEECH);
  act(() => gateway().says({ tolvoUserTranscript: { utteranceId: "u", text: "draft" } }));
  // Same utterance, so the longer text replaces the shorter: the line does not become "draft draft
  // the letter".
  act(() => gateway().says({ tolvoUserTranscript: { utteranceId: "u", text: "draft the letter" } }));
  expect(now().lines).toMatchObject([{ text: "draft the letter", live: true }]);
  await hold(false);
  act(() => {
    gateway().hears("Draft the letter.");
    gateway().answers("I'm on it.");
    speakers.finish();
  });
  // The leading 1 is the connection's number, counted through the whole module. The numbers 1, 2
  // and 3 hold only while no earlier test in this file opens a connection.
  expect(now().lines).toEqual([
    { role: "user", turnId: "1:user-live-1", text: "Draft the letter.", live: false, interrupted: false },
    { role: "assistant", turnId: "1:assistant-1", text: "I'm on it.", live: false, interrupted: false },
  ]);
  expect(heard).toEqual([
    "partial draft",
    "partial draft the letter",
    "final 1:user-live-1 Draft the letter.",
    "answer 1:assistant-1",
  ]);
  // One second past the 40 s idle limit: socket and microphone are closed, yet the conversation
  // stays live, and the next press connects again.
  await wait(41_000);
  expect([gateway().closedWith, microphone.isOpen, now().live]).toEqual([1000, false, true]);

  await hold(true);
  await wait();
  act(() => {
    gateway().accept();
  });
  await wait();
  act(() => gateway().answers("Anything else?"));
  // The gateway counts from assistant-1 again. Without the prefix this answer would be folded into
  // the first one's line and not be announced.
  expect(now().lines.at(-1)?.turnId).toBe("2:assistant-1");
  // The pass fetched by `start` serves one connection; its ticket is then dropped, so the second
  // has to ask for t2.
  expect(gateways.map(({ token }) => token)).toEqual(["t1", "t2"]);
  // What was hidden of one conversation hides nothing of the next.
  await act(() => now().stop());
  await start();
  await hold(true);
  await wait();
  act(() => gateway().answers("Good morning."));
  expect(now().lines).toMatchObject([{ turnId: "3:assistant-1" }]);
  // The key is still held here, so it is the unmount that must close the microphone.
  unmount();
  await vi.advanceTimersByTimeAsync(0);
  expect(microphone.isOpen).toBe(false);
});

test("without a pass nothing starts, and the reason shows", async () => {
  const { now, gateways, wait } = talk();
  passes = [{ error: "Sign in to talk with Tolvo.", code: "unauthorized" }];
  await act(() => now().start());
  expect(now()).toMatchObject({ live: false, passError: { message: "Sign in to talk with Tolvo." } });
  // Ended before the pass has come.
  let started: Promise<void> | undefined;
  // This start takes attempt 2 and the stop raises it to 3. When the pass arrives the numbers
  // differ, so `start` returns before any socket is made.
  act(() => {
    started = now().start();
  });
  await act(() => now().stop());
  await act(async () => started);
  await wait(1000);
  expect([now().passError, gateways]).toEqual([undefined, []]);
});

test("a connection that breaks off is made anew, and the user is told", async () => {
  const { start, now, gateway, wait } = talk();
  await start();
  act(() => gateway().says({ tolvoUserTranscript: { utteranceId: "u", text: "Draft the" } }));
  act(() => gateway().drops());
  await wait();
  act(() => gateway().accept());
  await wait();
  // The unfinished line is closed, not left live, since its words are not coming again; the notice
  // follows as a line of its own.
  expect(now()).toMatchObject({
    state: "listening",
    lines: [
      { text: "Draft the", live: false },
      { text: expect.stringContaining("lost for a moment"), live: false },
    ],
  });

  // The network is away for ten seconds, and the next time for good.
  const offline = { error: "Couldn't reach voice services. Check your connection.", code: "network" } as const;
  // One refusal is used up per second, as the pass is asked for again every 1000 ms. With 10, the
  // requests at 0 to 9 s fail and the one at 10 s succeeds. The 31 s stay under the idle limit, so
  // there is still a connection to drop.
  const lose = async (seconds: number) => {
    passes = Array.from({ length: seconds }, () => offline);
    await wait(31_000);
    act(() => gateway().drops());
  };
  await lose(10);
  await wait(9000);
  expect(now().state).toBe("reconnecting");
  await wait(1000);
  act(() => gateway().accept());
  await wait();
  expect(now().state).toBe("listening");
  // Sixty refusals outlast the 15 s allowed for an outage, so the last refusal's message becomes
  // the conversation's error.
  await lose(60);
  await wait(15_000);
  expect(now()).toMatchObject({ live: false, error: { message: offline.error } });
});

// Each row receives the running conversation as an argument, because it exists only once the test
// has begun.
test.each([
  ["the model finds no word in it", ({ gateway }: Talk) => act(() => gateway().hears("", "silence"))],
  ["nothing comes of it", ({ wait }: Talk) => wait(15_000)],
])("after a lost connection no more words are awaited when %s", async (_, end) => {
  const talking = talk();
  const { start, gateway, wait, hold, microphone, heard } = talking;
  await start();
  await hold(true);
  microphone.hear(SPEECH);
  await hold(false);
  act(() => gateway().drops());
  await wait();
  act(() => gateway().accept());
  await wait();
  // Speech was sent but no final text came back, so the new connection hears it again and the turn
  // stays open.
  expect(heard).toEqual(["ended, heard again"]);
  await end(talking);
  // The second entry tells whoever still waits for those words to stop waiting.
  expect(heard).toEqual(["ended, heard again", "ended"]);
});

test("a muted answer takes its time in silence", async () => {
  const { start, now, gateway, speakers } = talk();
  await start();
  setVoiceMuted(true);
  act(() => gateway().answers("Yes."));
  // Muting must not shorten the answer: the state and the speakers run on as if it were heard.
  expect([now().state, speakers.isPlaying]).toEqual(["speaking", true]);
  setVoiceMuted(false);
});

// Brackets alone are not enough: "()" has length 2 and needs more than 2, and "(ok" is never
// closed.
test.each([
  ["(That went to the chat.)", true],
  ["()", false],
  ["(ok", false],
])("%s is a note: %s", (text, is) => expect(isAppNote(text)).toBe(is));
