/*
 * Plays frames through the tap with a fake bridge, checking what reaches the detector and what
 * returns to the conversation; the steps build on one module state, so their order matters.
 */
import { expect, test } from "vitest";
import type { Api } from "../../../bridge/channels";
import { replayRecent, setMicForward, setWakeListening, takeRecent, tapMic } from "./microphone-tap";

test("the detector hears the microphone in pieces of 100 ms, and the last words come back to the conversation", () => {
  const sent: number[] = [];
  const wake = { start() {}, stop() {}, audio: (pcm: Uint8Array) => sent.push(pcm.byteLength) };
  globalThis.api = { voice: { wake } } as unknown as Api;
  const forwarded: number[] = [];
  setMicForward(([first = 0]) => forwarded.push(first));
  const hear = (frames: number, bytes = 256) => {
    for (let at = 0; at < frames; at++) tapMic(new Uint8Array(bytes).fill(at % 251));
  };

  hear(13); // nobody listens for the phrase yet
  setWakeListening(true);
  hear(400);
  // A batch leaves with the frame that fills 3200 bytes: 13 times 256 is 3328, and 400 frames make
  // 30 batches with 10 frames over.
  expect(sent).toEqual(Array(30).fill(3328));
  replayRecent(1300);
  expect([forwarded.length, forwarded.at(-1)]).toEqual([163, 399 % 251]);
  expect(takeRecent(3000)).toEqual([]);

  hear(500);
  expect(takeRecent(60_000)).toHaveLength(375); // three seconds, not more
  hear(1);
  setWakeListening(false);
  expect(takeRecent(3000)).toEqual([]);
});
