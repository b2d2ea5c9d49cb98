/** Two short sounds: Tolvo begins to listen, Tolvo has stopped. */
import { readStored, writeStored } from "../kit";

/**
 * Shared by reading and writing, so that a choice made once holds for later cues.
 */
const KEY = "tolvo.voice.cues";
const GLIDE_S = 0.07;
const RISE_S = 0.012;
const FADE_S = 0.09;
const SILENCE = 0.0001;

/**
 * Only a stored "off" silences the cues: without a choice they sound.
 */
export const cuesEnabled = (): boolean => readStored(KEY) !== "off";
export const setCuesEnabled = (on: boolean): void => void writeStored(KEY, on ? "on" : "off");

let output: AudioContext | undefined;

function readyOutput(): AudioContext | undefined {
  try {
    // One context serves cue after cue. A closed one can't be resumed, so it is replaced.
    if (!output || output.state === "closed") output = new AudioContext();
    if (output.state === "suspended") output.resume().catch(() => {});
    return output;
  } catch {
    return undefined; // without a sound device there are no cues
  }
}

/** Makes the next cue sound without delay. */
export function primeCueAudio(): void {
  if (cuesEnabled()) readyOutput();
}

export const playStartCue = (): void => play({ from: 680, to: 1020, loudness: 0.45 });
export const playStopCue = (): void => play({ from: 560, to: 400, loudness: 0.14 });

function play({ from, to, loudness }: { from: number; to: number; loudness: number }): void {
  const context = cuesEnabled() ? readyOutput() : undefined;
  if (!context) return;
  const now = context.currentTime;
  const tone = new OscillatorNode(context, { type: "triangle", frequency: from });
  // Pins where the glide begins: a ramp runs on from the event before it.
  tone.frequency.setValueAtTime(from, now);
  tone.frequency.exponentialRampToValueAtTime(to, now + GLIDE_S);
  // An exponential ramp can't reach zero, so the envelope rises from near silence and falls back
  // to it.
  const envelope = new GainNode(context, { gain: SILENCE });
  envelope.gain.setValueAtTime(SILENCE, now);
  envelope.gain.exponentialRampToValueAtTime(loudness, now + RISE_S);
  envelope.gain.exponentialRampToValueAtTime(SILENCE, now + FADE_S);
  tone.connect(envelope).connect(context.destination);
  tone.start(now);
  // The envelope is down at 0.0001 after 0.09 s, so the tone ends 0.01 s later without a click.
  tone.stop(now + 0.1);
}
