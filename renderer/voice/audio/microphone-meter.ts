/** Measures how loud the open microphone is: for the voice's log, and for whoever talks into one that gives no sound. */
import { MICROPHONE_RATE, pcmMs } from "./pcm";

/** Some seconds: whoever holds the key for less may have thought better of it. */
const TALK_MS = 2000;
/** Far below a whisper. A microphone that is switched off may still hum. */
const SILENT_PEAK = 32;

let frames = 0;
let peak = 0;
let talk: { ms: number; peak: number } | undefined;

export function resetMeter(): void {
  frames = 0;
  peak = 0;
}

export function meterMic(pcm: Uint8Array): void {
  frames++;
  const loudest = peakOf(pcm);
  peak = Math.max(peak, loudest);
  if (talk) talk = { ms: talk.ms + pcmMs(pcm.byteLength, MICROPHONE_RATE), peak: Math.max(talk.peak, loudest) };
}

function peakOf(pcm: Uint8Array): number {
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  let loudest = 0;
  // Every eighth sample tells enough of how loud it was.
  for (let at = 0; at + 1 < pcm.byteLength; at += 16) loudest = Math.max(loudest, Math.abs(view.getInt16(at, true)));
  return loudest;
}

export const meterReading = (): { frames: number; peak: number } => ({
  frames,
  peak: Math.round((peak / 32_768) * 100),
});

/** Somebody begins to talk. */
export function beginTalk(): void {
  talk = { ms: 0, peak: 0 };
}

/** Whether the microphone was open all the while and gave no sound. */
export function endTalk(): boolean {
  const isSilent = talk !== undefined && talk.ms >= TALK_MS && talk.peak < SILENT_PEAK;
  talk = undefined;
  return isSilent;
}
