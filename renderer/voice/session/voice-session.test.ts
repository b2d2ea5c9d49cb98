/*
 * Plays whole conversations against the voice session with a scripted gateway, microphone and
 * speakers, and checks them by the states, errors, connection events and messages they leave
 * behind. `talk` starts a session up to the point where its first socket waits to be accepted;
 * `talking` goes on until start() has resolved. A test then moves the conversation by hand: the
 * microphone hears a frame, the gateway says something or drops, the clock advances. Timers run
 * only where a test advances them, so limits such as 15 seconds are reached exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PlayedGateway, playedSound, SPEECH } from "../testing";
import type { VoiceSessionConfig, VoiceSessionEvent } from "./config";
import { createVoiceSession } from "./voice-session";

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

/** A conversation whose first connection is accepted, with the microphone, the speakers and the gateway in hand. */
async function talk(config: Partial<VoiceSessionConfig> = {}) {
  const gateways: PlayedGateway[] = [];
  const states: string[] = [];
  const errors: string[] = [];
  const links: string[] = [];
  const { microphone, speakers, createCapture, createPlayer } = playedSound();
  const session = createVoiceSession({
    gatewayUrl: "ws://localhost/session",
    // The ticket is asked for before its socket exists, so the count of gateways plus one numbers
    // it: "ticket 1" for the first connection, "ticket 2" for the next.
    tokenProvider: async () => `ticket ${gateways.length + 1}`,
    instructions: "Help.",
    turnTaking: { mode: "push-to-talk" },
    webSocketFactory(address, protocols) {
      const gateway = new PlayedGateway(address, protocols);
      gateways.push(gateway);
      return gateway;
    },
    audio: { createCapture, createPlayer },
    ...config,
  });
  // The listeners are added before start(), or "connecting" would be missing from the recorded
  // states.
  session.on("state", ({ state }) => states.push(state));
  session.on("error", ({ error }) => errors.push(`${error.code}: ${error.message}`));
  session.on("connection", ({ status, reason }: VoiceSessionEvent["connection"]) => links.push(`${status} ${reason}`));
  const started = session.start();
  // Advancing by nothing still lets pending promises run: the ticket arrives and the socket is
  // made, so that `gateway()` has one to give.
  await vi.advanceTimersByTimeAsync(0);
  /** The newest connection. */
  const gateway = () => gateways.at(-1) as PlayedGateway;
  // The first advance lets a new connection get its ticket and socket, so that the newest gateway
  // is accepted and not the one before it. The second lets the session act on the acceptance.
  const accept = async () => {
    await vi.advanceTimersByTimeAsync(0);
    gateway().accept();
    await vi.advanceTimersByTimeAsync(0);
  };
  // One frame between press and release: the least that counts as a spoken question.
  const say = () => {
    session.pressToTalk();
    microphone.hear(SPEECH);
    session.releaseToTalk();
  };
  return { session, started, gateways, gateway, accept, say, states, errors, links, microphone, speakers };
}

async function talking(config: Partial<VoiceSessionConfig> = {}) {
  const all = await talk(config);
  await all.accept();
  await all.started;
  return all;
}

test("a question is heard, answered and kept", async () => {
  const { session, gateway, say, states, speakers, microphone } = await talking({ liveTranscript: true });
  // `liveTranscript` shows up as the query parameter, which the session adds to the gateway's
  // address.
  expect(gateway()).toMatchObject({ address: "ws://localhost/session?transcript=1", token: "ticket 1" });
  microphone.hear(SPEECH); // the key is up: nobody listens
  say();
  // The microphone has heard two frames by now, but the one before the key was pressed must not
  // have been sent.
  expect(gateway().heard.filter((what) => what === "sound")).toHaveLength(1);
  expect(gateway().heard.at(-1)).toBe("silence");
  gateway().says({ tolvoUserTranscript: { utteranceId: "u", text: "When is" } });
  expect(session.interim.user).toBe("When is");
  gateway().hears("When is the hearing?");
  gateway().answers("On Monday.");
  expect(session.interim.user).toBe("");
  // The answer is complete, yet the state stays "speaking" until the speakers have played it out;
  // only then comes the last "listening".
  speakers.finish();
  expect(states).toEqual(["connecting", "listening", "user-speaking", "thinking", "speaking", "listening"]);
  expect(session.transcript.map(({ text }) => text)).toEqual(["When is the hearing?", "On Monday."]);
  await session.stop();
  expect(microphone.isOpen).toBe(false);
  expect(gateway().closedWith).toBe(1000);
});

test("whoever speaks over an answer is heard at once, and hears no more of it", async () => {
  const { session, gateway, speakers } = await talking();
  gateway().hears("Read the lease.");
  gateway().answers("The lease begins", false);
  session.pressToTalk();
  expect([speakers.isPlaying, session.state]).toEqual([false, "user-speaking"]);
  // Sound of the answer that was cut may still be under way. The session drops it by its turn,
  // both before and after the gateway confirms the interruption.
  gateway().sounds();
  gateway().says({ contentEnd: { contentId: "text", stopReason: "INTERRUPTED" } });
  gateway().sounds();
  expect(speakers.isPlaying).toBe(false);
  expect(session.transcript.at(-1)).toMatchObject({ text: "The lease begins", interrupted: true });
  gateway().answers("Shall I go on?");
  session.pressToTalk(); // only to have it silent
  session.releaseToTalk();
  expect(session.state).toBe("user-speaking");
  // The key was pressed without a word, so nothing will be written down. The session has to stop
  // waiting by itself within these five seconds.
  await vi.advanceTimersByTimeAsync(5000);
  expect(session.state).toBe("listening");
});

test("a link rests when nobody talks, and the first words of the next question wait for it", async () => {
  const { session, gateways, gateway, accept, say, links, microphone } = await talking({
    connection: { idleCloseMs: 40_000, preRollMs: 6000 },
  });
  session.pressToTalk();
  microphone.hear(SPEECH);
  // One second past the idle limit of 40, but a held key counts as busy and the link stays open.
  await vi.advanceTimersByTimeAsync(41_000);
  expect(gateways).toHaveLength(1); // a long thought, with the key held
  session.releaseToTalk();
  gateway().hears("Thanks.");
  gateway().answers("Gladly.");
  // Silences the answer. Sound that is playing counts as busy too, and would keep the link from
  // resting.
  session.interrupt();
  await vi.advanceTimersByTimeAsync(40_000);
  expect(gateway().closedWith).toBe(1000);
  // Spoken and typed while no link is there: both have to be kept until the next one is accepted.
  say();
  session.sendText("And the lease?");
  await accept();
  expect(gateway().token).toBe("ticket 2");
  const { heard } = gateway();
  // The typed words go once: as a question, not as history too.
  expect(heard.filter((what) => what.includes("lease"))).toEqual(["textInput And the lease?"]);
  // The new connection knows nothing of the earlier talk, so the finished turns are sent to it
  // again as text.
  expect(heard).toContain("textInput Thanks.");
  expect(heard.slice(heard.indexOf("textInput And the lease?")).slice(0, 3)).toEqual([
    "textInput And the lease?",
    "sound",
    "silence", // the question had ended before the link was there
  ]);
  expect(links).toEqual(["open start", "dormant idle", "reopening wake", "open wake"]);
});

test("a link is replaced between two turns, never within a sentence", async () => {
  const { session, gateways, gateway, accept, speakers, microphone, links } = await talking({
    connection: { idleCloseMs: 0, rotateAfterMs: 1000 },
  });
  session.pressToTalk();
  microphone.hear(SPEECH);
  // The link is due for replacement after 1000 ms, but the key is still held.
  await vi.advanceTimersByTimeAsync(1500);
  session.releaseToTalk();
  // Now the key is up, but the words are not written down yet, and the link has to wait for them
  // as well.
  await vi.advanceTimersByTimeAsync(2000);
  gateway().hears("When?");
  gateway().answers("Today.");
  expect(gateways).toHaveLength(1);
  // The end of the playback is the pause in which the overdue replacement happens.
  speakers.finish();
  await accept();
  expect(gateways).toHaveLength(2);
  session.sendNote("(The user opened the lease.)");
  await accept();
  expect(gateway().heard).toContain("textInput (The user opened the lease.)");
  // The question and its answer. The note reached the model but is no turn of the transcript.
  expect(session.transcript).toHaveLength(2);
  expect(links.slice(1)).toEqual(["reopening rotation", "open rotation", "reopening note", "open note"]);
});

test("a link is not replaced while a long sentence is still being written down", async () => {
  const { session, gateways, gateway, say } = await talking({ connection: { rotateAfterMs: 1000 } });
  say();
  await vi.advanceTimersByTimeAsync(6000);
  gateway().says({ tolvoUserTranscript: { utteranceId: "u", text: "When is" } });
  // Makes 15 seconds since the release, after which a silent link would be given up. The partial
  // text at 6 seconds was a sign of life, so at this point only 9 have passed.
  await vi.advanceTimersByTimeAsync(9000);
  expect([gateways.length, session.isOwed]).toEqual([1, true]);
  gateway().hears("When is the hearing?");
  expect(session.transcript.at(-1)?.text).toBe("When is the hearing?");
});

// Each row gives the name, what the gateway does, the state it must lead to and the errors told.
// Being hung up with code 1000 is an ordinary end and tells none.
test.each<[string, (gateway: PlayedGateway) => void, string, string[]]>([
  ["is hung up", (gateway) => gateway.drops(1000), "ended", []],
  ["is refused", (gateway) => gateway.drops(4029, "Busy."), "error", ["capacity: Busy."]],
  [
    "speaks another language",
    (gateway) => gateway.onmessage?.({ data: "<html>" }),
    "error",
    ["protocol: the gateway sent a frame that is not JSON"],
  ],
])("a connection that %s ends the conversation and closes the microphone", async (_how, end, state, errors) => {
  const all = await talking();
  end(all.gateway());
  await vi.advanceTimersByTimeAsync(0);
  expect(all).toMatchObject({ session: { state }, errors, microphone: { isOpen: false } });
});

test("a lost connection is made anew once, with all that was said", async () => {
  const { session, gateway, accept, states, errors, microphone } = await talking();
  gateway().hears("When?");
  // An answer that breaks off after its first word, with no end of its content.
  gateway().says({ contentStart: { contentId: "text", role: "ASSISTANT", type: "TEXT" } });
  gateway().says({ textOutput: { contentId: "text", content: "On", role: "ASSISTANT" } });
  gateway().drops();
  await accept();
  expect(states.slice(-2)).toEqual(["reconnecting", "listening"]);
  expect(gateway().heard).toContain("textInput When?");
  // A second loss 29 seconds after the first is not mended again but ends the conversation.
  await vi.advanceTimersByTimeAsync(29_000);
  gateway().drops();
  await vi.advanceTimersByTimeAsync(0);
  expect(errors).toEqual(["network: connection lost (1006)"]);
  expect([session.state, microphone.isOpen]).toEqual(["error", false]);
});

test("what was said into a lost connection is heard again by the next, whole and once", async () => {
  const { session, gateway, accept, microphone } = await talking();
  const began: (number | undefined)[] = [];
  session.on("transcript", ({ role, beganAt }) => role === "user" && began.push(beganAt));
  const speak = (frames: number) => {
    for (let frame = 0; frame < frames; frame++) microphone.hear(SPEECH);
  };
  // Pressed only to have it silent, the key is followed by no words.
  session.pressToTalk();
  // Bytes of 1 and 0 in turn make the smallest sample above zero: not pure silence, so the
  // utterance is kept, but far too quiet to count as words.
  microphone.hear(SPEECH.map((_, at) => (at + 1) % 2));
  session.releaseToTalk();
  await vi.advanceTimersByTimeAsync(1000);
  session.pressToTalk();
  speak(1);
  session.releaseToTalk();
  const answeredAt = Date.now();
  await vi.advanceTimersByTimeAsync(1000);
  session.pressToTalk();
  await vi.advanceTimersByTimeAsync(2000);
  // At 32 bytes per millisecond these 1000 bytes last about 31 ms, short of the 60 that make a
  // word. The 200 ms of silence after them take the count back to 0, so the beginning is not set
  // by the click.
  microphone.hear(SPEECH.subarray(0, 1000)); // the click of the key, and a thought before the first word
  microphone.hear(new Uint8Array(6400));
  await vi.advanceTimersByTimeAsync(500);
  speak(1);
  const spokeAt = Date.now();
  // The first words come late, when the next are being said.
  await vi.advanceTimersByTimeAsync(1000);
  // Belongs to the second press. `written` passes over the first, which was never loud enough, and
  // forgets it together with the second; the third goes on.
  gateway().hears("When?");
  speak(1);
  gateway().drops();
  await vi.advanceTimersByTimeAsync(0);
  speak(40); // more than the moments that wait for a connection otherwise
  session.releaseToTalk();
  await accept();
  expect(gateway().heard).toContain("textInput When?");
  // Only the third press is repeated: the click, the silence, one frame each before and after
  // "When?", and the 40 spoken without a connection.
  expect(gateway().heard.filter((what) => what === "sound")).toHaveLength(43);
  expect(gateway().heard.at(-1)).toBe("silence");
  gateway().hears("And where?");
  // Each beginning lies 300 ms before the first loud frame. The second question was spoken 1000 +
  // 2000 + 500 ms after the first, which gives 3200.
  expect(began.map((at = 0) => at - answeredAt)).toEqual([-300, spokeAt - answeredAt - 300]);
  gateway().drops();
  await vi.advanceTimersByTimeAsync(0);
  expect(session.state).toBe("error");
});

test("nobody waits for a connection that has gone dead without a word", async () => {
  const { gateway, accept, say, states, errors } = await talking();
  say();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(states.at(-1)).toBe("reconnecting");
  await accept();
  gateway().hears("Hello?");
  // The second connection wrote the question down but did not answer it. That silence is given up
  // on as well, and this time for good.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(errors).toEqual(["network: the gateway did not answer"]);
});

test("a tool's result reaches the model over whichever connection is there", async () => {
  // Replaced when the handler of "work" runs, so that the test decides when the background job is
  // done.
  let finish = (_: unknown) => {};
  const { session, gateway, accept, states } = await talking({
    connection: { rotateAfterMs: 1000 },
    tools: [
      { name: "slow", description: "Slow.", inputSchema: { type: "object" }, handler: () => "soon" },
      {
        name: "work",
        description: "Works.",
        inputSchema: { type: "object" },
        mode: "background",
        handler: () => new Promise((done) => (finish = done)),
      },
    ],
  });
  gateway().says({ toolUse: { toolUseId: "1", toolName: "slow", content: "{}" } });
  // "slow" names no mode and is waited for: the state is "thinking" until something comes back.
  expect(states.at(-1)).toBe("thinking");
  gateway().says({ toolUse: { toolUseId: "2", toolName: "work", content: "{}" } });
  await vi.advanceTimersByTimeAsync(0);
  expect(gateway().heard.at(-1)).toBe('toolResult {"result":"soon"}');
  gateway().answers("I'm on it.");
  session.interrupt();
  // The link is replaced although "work" is still running in the background.
  await vi.advanceTimersByTimeAsync(1000);
  await accept();
  finish({ ok: true });
  await vi.advanceTimersByTimeAsync(0);
  // The new connection never asked for this tool, so the result reaches it as text that names the
  // earlier request, not as a `toolResult`.
  expect(gateway().heard.at(-1)).toBe('textInput (The result of the earlier work request: {"ok":true})');
});

test("a conversation that is ended while it begins ends quietly; one that cannot begin says why", async () => {
  const stopped = await talk();
  // Stopped before the socket was accepted: start() has to resolve, not reject, and no error is
  // told.
  await stopped.session.stop();
  await expect(stopped.started).resolves.toBeUndefined();
  expect(stopped).toMatchObject({ session: { state: "ended" }, errors: [], microphone: { isOpen: false } });

  const slow = await talk();
  // The expectation is attached before the clock moves, so that the rejection finds a handler when
  // it comes.
  const refusal = expect(slow.started).rejects.toMatchObject({ code: "network", retryable: true });
  // The time a connection has by default when `connectTimeoutMs` is not set.
  await vi.advanceTimersByTimeAsync(10_000);
  await refusal;
  expect(slow.errors).toEqual(["network: the gateway did not answer"]);

  const deaf = await talk({
    audio: {
      createCapture: () => ({
        isCapturing: false,
        sampleRate: 16_000,
        start: () => Promise.reject(new DOMException("Permission denied", "NotAllowedError")),
        stop: async () => {},
      }),
      createPlayer: () => ({ isPlaying: false, enqueue() {}, stop() {}, close: async () => {} }),
    },
  });
  const denied = expect(deaf.started).rejects.toMatchObject({ code: "mic-permission", message: "Permission denied" });
  // The microphone opens only after the connection stands, so the refusal cannot show before this.
  await deaf.accept();
  await denied;
});
