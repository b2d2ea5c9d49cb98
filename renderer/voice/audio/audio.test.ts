// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import { setWakeWordEnabled } from "../wake-switch";
import { createMicrophoneCapture } from "./capture";
import { writeVoiceDeviceId } from "./microphone-choice";
import { gateCapture, setMicHeld } from "./microphone-gate";
import { floatToPcm, pcmToFloat } from "./pcm";
import { createPcmPlayer } from "./player";
import { SpeechDetector } from "./speech-detector";

beforeEach(() => {
  vi.useFakeTimers();
  globalThis.api = { voice: { log: () => {} } } as unknown as Api;
});
// The held key, the chosen device and the wake switch live outside any one gate, so a value left
// behind would decide whether, and on which device, the next test's microphone opens.
afterEach(() => {
  vi.useRealTimers();
  writeVoiceDeviceId(undefined);
  setMicHeld(false);
  setWakeWordEnabled(false);
});

test("samples keep their value as bytes, cut off at full scale", () => {
  // 1.5 is clamped to 1 and scaled by 32767, while negatives scale by 32768. The half that 0.5 ×
  // 32767 = 16383.5 leaves is dropped on the way into the Int16Array.
  const pcm = floatToPcm(Float32Array.of(1.5, -1.5, 0.5, -0.5));
  expect(Array.from(new Int16Array(pcm.buffer))).toEqual([32_767, -32_768, 16_383, -16_384]);
  // Bytes 2 to 4 are the second sample and one stray byte. The view starts inside its buffer, so a
  // reader that ignored the byte offset would decode the first sample instead.
  expect(Array.from(pcmToFloat(pcm.subarray(2, 5)))).toEqual([-1]);
});

test("speech is what stays loud for a while", () => {
  const detector = new SpeechDetector({ sampleRate: 16_000, thresholdDb: -35, minSpeechMs: 200 });
  // 3000 of 32768 is about -21 dB, well above the -35 dB threshold.
  const loud = new Uint8Array(new Int16Array(128).fill(3000).buffer); // 8 ms
  const hear = (frames: number) => Array.from({ length: frames }, () => detector.feed(loud)).filter(Boolean).length;
  // 24 frames make 192 ms, just short of the 200 ms needed.
  expect(hear(24)).toBe(0);
  // One silent frame sets the loud time back to zero, so the next run needs all 25 frames, 200 ms,
  // and only its last one reports speech.
  detector.feed(new Uint8Array(256));
  expect(hear(25)).toBe(1);
});

test("a microphone granted after the conversation has ended is released at once", async () => {
  let grant = (_: MediaStream) => {};
  const track = { stop: vi.fn(), addEventListener: vi.fn() };
  const capture = createMicrophoneCapture({
    onAudio: () => {},
    requestMicrophone: () => new Promise((done) => (grant = done)),
    createContext: () => {
      throw new Error("nobody listens any more");
    },
  });
  const started = capture.start();
  // Nothing has been granted yet, so this stop finds nothing to release and only marks the opening
  // as over. The track that comes later is stopped when the opening itself ends.
  await capture.stop();
  grant({ getTracks: () => [track] } as unknown as MediaStream);
  await started;
  expect(track.stop).toHaveBeenCalled();
});

test("pieces of an answer follow each other without a gap, and a stopped one is over", () => {
  const starts: number[] = [];
  const sources: { onended: (() => void) | null }[] = [];
  const context = {
    currentTime: 1,
    state: "running",
    createBuffer: (_: number, length: number, rate: number) => ({ duration: length / rate, copyToChannel() {} }),
    createBufferSource() {
      const source = {
        onended: null,
        connect() {},
        disconnect() {},
        stop() {},
        start: (at: number) => starts.push(at),
      };
      sources.push(source);
      return source;
    },
  };
  const onDrained = vi.fn();
  const player = createPcmPlayer({ onDrained, createContext: () => context as unknown as AudioContext });
  player.enqueue(new Uint8Array(1)); // no whole sample
  // 24,000 bytes are 12,000 samples, half a second at the default 24,000 per second. The two
  // pieces therefore start at 1 and 1.5, and the queue would end at 2.
  player.enqueue(new Uint8Array(24_000));
  player.enqueue(new Uint8Array(24_000));
  player.stop();
  expect(player.isPlaying).toBe(false);
  // The stopped queue must not push the next piece back to 2: it starts at the context's present
  // time, 1.2.
  context.currentTime = 1.2;
  player.enqueue(new Uint8Array(480));
  expect(starts).toEqual([1, 1.5, 1.2]);
  expect(onDrained).not.toHaveBeenCalled();
  sources.at(-1)?.onended?.();
  expect(onDrained).toHaveBeenCalledOnce();
});

/**
 * A gate around fake microphones that need 100 ms to open. The log shows the real openings and
 * closings behind the gate, which its own `isCapturing` does not tell.
 */
function gate() {
  const log: string[] = [];
  const make = (deviceId = "default") => {
    let isCapturing = false;
    return {
      get isCapturing() {
        return isCapturing;
      },
      sampleRate: 16_000,
      async start() {
        await new Promise((done) => setTimeout(done, 100));
        log.push(`open ${deviceId}`);
        isCapturing = true;
      },
      async stop() {
        if (isCapturing) log.push(`close ${deviceId}`);
        isCapturing = false;
      },
    };
  };
  const onError = vi.fn();
  return { log, onError, capture: gateCapture(make, { onError }) };
}

test("the microphone is open while the key is held and a second longer", async () => {
  const { capture, log } = gate();
  await capture.start();
  await vi.advanceTimersByTimeAsync(5000);
  // The gate counts as capturing from its start, though no microphone has been opened without a
  // need.
  expect([capture.isCapturing, log]).toEqual([true, []]);
  for (const isHeld of [true, false, true, false]) {
    setMicHeld(isHeld); // the first hold ends before the microphone is there
    await vi.advanceTimersByTimeAsync(50);
  }
  // The last release came at 150 ms after the first press, so the microphone closes at 1150. This
  // wait ends at 1140, the next one at 1240.
  await vi.advanceTimersByTimeAsync(940);
  expect(log).toEqual(["open default"]);
  await vi.advanceTimersByTimeAsync(100);
  expect(log).toEqual(["open default", "close default"]);

  setWakeWordEnabled(true);
  await vi.advanceTimersByTimeAsync(9000);
  await capture.stop();
  // A stopped gate no longer listens to the key, so this hold opens nothing.
  setMicHeld(true);
  await vi.advanceTimersByTimeAsync(9000);
  expect(log.slice(2)).toEqual(["open default", "close default"]);
});

test("another microphone takes over while one is open", async () => {
  const { capture, log } = gate();
  setMicHeld(true);
  // The start waits for the 100 ms of the fake opening, so the clock has to move alongside it;
  // awaited alone it would never finish.
  await Promise.all([capture.start(), vi.advanceTimersByTimeAsync(200)]);
  writeVoiceDeviceId("desk");
  await vi.advanceTimersByTimeAsync(200);
  setMicHeld(false);
  // The swap closes "desk" at once and cancels the pending close. With nobody needing a microphone
  // then, "room" is never opened.
  writeVoiceDeviceId("room"); // in the second after the key is up
  await vi.advanceTimersByTimeAsync(5000);
  expect(log).toEqual(["open default", "close default", "open desk", "close desk"]);
  await capture.stop();
});

test("a microphone that can't be opened is asked for once, and the conversation hears why", async () => {
  const start = vi.fn(() => Promise.reject(new Error("in use")));
  const onError = vi.fn();
  const capture = gateCapture(() => ({ isCapturing: false, sampleRate: 16_000, start, stop: async () => {} }), {
    onError,
  });
  // Resolves although the microphone would refuse, as nothing needs it yet. The refusal comes with
  // the key press below and reaches `onError`, since that opening has no caller to throw to.
  await capture.start();
  setMicHeld(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(start).toHaveBeenCalledOnce();
  expect(onError).toHaveBeenCalledWith(new Error("in use"));
  await capture.stop();
});
