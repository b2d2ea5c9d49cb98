/**
 * Lets the detector of the wake phrase hear what a conversation's microphone hears, and keeps the last seconds: what
 * was said together with the phrase belongs to the conversation.
 */
import { MICROPHONE_RATE, pcmLevel, pcmMs } from "../audio/pcm";
import { followFloor, QUIET_ROOM_DB } from "./room-floor";

const BYTES_PER_MS = (MICROPHONE_RATE * 2) / 1000;
const BATCH_BYTES = 100 * BYTES_PER_MS;
const REPLAY_BYTES = 3000 * BYTES_PER_MS;
const SILENCE_DB = -120; // silence has no level, and a room's floor has to stay a number

let isFeeding = false;
let batch: Uint8Array[] = [];
let recent: Uint8Array[] = [];
let recentBytes = 0;
let forward: ((frame: Uint8Array) => void) | undefined;
let floor = QUIET_ROOM_DB;
const frameListeners = new Set<(frame: Uint8Array) => void>();
const levelListeners = new Set<(db: number, ms: number) => void>();

/** Turned on or off, it forgets what it heard before. */
export function setWakeListening(on: boolean): void {
  if (on === isFeeding) return;
  isFeeding = on;
  batch = [];
  takeRecent(0);
  if (on) api.voice.wake.start();
  else api.voice.wake.stop();
}

/** Where replayed sound goes: into the conversation, as if the microphone had just heard it. */
export const setMicForward = (take: ((frame: Uint8Array) => void) | undefined): void => {
  forward = take;
};

export function tapMic(heard: Uint8Array): void {
  if (!isFeeding) return;
  const frame = heard.slice();
  recent.push(frame);
  recentBytes += frame.byteLength;
  for (let [oldest] = recent; oldest && recentBytes - oldest.byteLength >= REPLAY_BYTES; [oldest] = recent) {
    recentBytes -= oldest.byteLength;
    recent.shift();
  }
  for (const listener of Array.from(frameListeners)) listener(frame);

  batch.push(frame);
  if (bytesOf(batch) >= BATCH_BYTES) {
    api.voice.wake.audio(joined(batch));
    batch = [];
  }

  const db = levelDb(frame);
  const ms = pcmMs(frame.byteLength, MICROPHONE_RATE);
  floor = followFloor(floor, db, ms, false);
  for (const listener of Array.from(levelListeners)) listener(db, ms);
}

/** Hands the last moments to the conversation; they are gone here afterwards. */
export function replayRecent(ms: number): void {
  for (const frame of takeRecent(ms)) forward?.(frame);
}

/** Oldest first. */
export function takeRecent(ms: number): Uint8Array[] {
  const heard = recent;
  recent = [];
  recentBytes = 0;
  let at = heard.length;
  let bytes = 0;
  while (at > 0 && bytes < ms * BYTES_PER_MS) bytes += heard[--at]?.byteLength ?? 0;
  return heard.slice(at);
}

export const onMicFrame = (listener: (frame: Uint8Array) => void): (() => void) => subscribe(frameListeners, listener);
export const onMicLevel = (listener: (db: number, ms: number) => void): (() => void) =>
  subscribe(levelListeners, listener);
export const roomFloor = (): number => floor;
const levelDb = (frame: Uint8Array): number => Math.max(SILENCE_DB, pcmLevel(frame));

function subscribe<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

const bytesOf = (frames: readonly Uint8Array[]): number => frames.reduce((sum, frame) => sum + frame.byteLength, 0);

function joined(frames: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(bytesOf(frames));
  let at = 0;
  for (const frame of frames) {
    all.set(frame, at);
    at += frame.byteLength;
  }
  return all;
}
