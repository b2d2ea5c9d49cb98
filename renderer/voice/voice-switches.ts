/** The user's voice settings on this computer: whether Tolvo may be talked with, is muted, and reads answers aloud. */
import { readStored, reportError, writeStored } from "../kit";
import { createValueStore } from "../kit/value-store";

const ENABLED = "tolvo.voice.enabled";
const MUTED = "tolvo.voice.muted";
const CHOSEN = "tolvo.voice.readAloud.chosen";

const enabled = createValueStore(readEnabled());
const muted = createValueStore(readStored(MUTED) === "1");
/** Whoever never touched the switch hears Tolvo only while they talk with it. */
const chosen = createValueStore(readStored(CHOSEN) === "1");
const live = createValueStore(false);

function readEnabled(): boolean {
  try {
    return localStorage.getItem(ENABLED) === "1";
  } catch (error) {
    reportError("voice-enabled-read", error);
    return false;
  }
}

/** Switched off in one window, the voice listens in none. */
window.addEventListener("storage", () => {
  enabled.set(readEnabled());
  muted.set(readStored(MUTED) === "1");
  chosen.set(readStored(CHOSEN) === "1");
});

export function setVoiceEnabled(on: boolean): void {
  writeStored(ENABLED, on ? "1" : null);
  enabled.set(on);
}
export const useVoiceEnabled = enabled.use;

export function setVoiceMuted(isMuted: boolean): void {
  writeStored(MUTED, isMuted ? "1" : null);
  writeStored(CHOSEN, "1");
  chosen.set(true);
  muted.set(isMuted);
}
export const voiceMuted = muted.get;
export const useVoiceMuted = muted.use;

export const useReadAloudChosen = chosen.use;

export function useReadAloudOn(): boolean {
  const isMuted = muted.use();
  const isChosen = chosen.use();
  const isLive = live.use();
  return !isMuted && (isChosen || isLive);
}

/** The mark on the page keeps an update from restarting the application in the middle of a conversation. */
export function setVoiceLive(isLive: boolean): void {
  live.set(isLive);
  if (isLive) document.documentElement.dataset.voice = "1";
  else delete document.documentElement.dataset.voice;
}
export const useVoiceLive = live.use;
