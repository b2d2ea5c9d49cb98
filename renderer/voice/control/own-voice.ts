/** Tells the assistant's own words, as the microphone hears them from the speakers, from those of the user. */
import type { VoiceLine } from "../conversation/lines";
import { repeatsWhatWasSaid } from "../words/compare-heard-names";

const WINDOW_MS = 4000;
const TAIL_MS = 400;
/** A remote desktop plays the assistant's last words late. */
const REMOTE_TAIL_MS = 1800;

export function createOwnVoice() {
  let isSpeaking = false;
  let spokeAt = 0;
  let userBeganAt = 0;
  return {
    noteSpeaking(isOn: boolean): void {
      if (isSpeaking && !isOn) spokeAt = Date.now();
      isSpeaking = isOn;
    },
    userBegins(): void {
      userBeganAt = Date.now();
    },
    isIn(heard: string, lines: readonly VoiceLine[]): boolean {
      const silentAt = spokeAt + (api.app.remoteSession ? REMOTE_TAIL_MS : TAIL_MS);
      if (!isSpeaking && (Date.now() - spokeAt >= WINDOW_MS || userBeganAt >= silentAt)) return false;
      const spoken = lines.filter(({ role }) => role === "assistant").slice(-3);
      return repeatsWhatWasSaid(
        heard,
        spoken.map(({ text }) => text),
      );
    },
  };
}
