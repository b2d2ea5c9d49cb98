/** What the voice panel says: which state is worth telling, which lines, and what went wrong. */
import { isAppNote, type VoiceLine } from "../conversation/lines";
import type { VoiceSessionState } from "../session/config";
import type { VoiceErrorCode, VoiceSessionError } from "../session/errors";
import { stripWakePhrase } from "../words/requests-to-the-app";

const MOST_LINES = 8;

export const holdToTalk = (shortcut: string): string => `Hold ${shortcut} to talk`;
export const waitingText = (shortcut: string, isWakeWordOn: boolean): string =>
  isWakeWordOn ? `Hold ${shortcut} or say "Hey Tolvo"` : holdToTalk(shortcut);

const STATES: Partial<Record<VoiceSessionState, string>> = {
  connecting: "Connecting…",
  thinking: "Thinking…",
  speaking: "Tolvo is speaking",
  reconnecting: "Reconnecting…",
};

export function stateLabel(facts: {
  state: VoiceSessionState;
  isHot: boolean;
  isToolRunning: boolean;
  /** It has been thinking for so long that the user may as well speak. */
  isStale: boolean;
  waiting: string;
}): string {
  if (facts.isHot) return "Listening";
  if (facts.isToolRunning) return "Working on it…";
  return (!facts.isStale && STATES[facts.state]) || facts.waiting;
}

export function shownLines(lines: readonly VoiceLine[], hidden: ReadonlySet<string>): VoiceLine[] {
  const shown: VoiceLine[] = [];
  for (const line of lines) {
    const plain = line.text.replace(/\\/g, " ").replace(/\s+/g, " ").trim();
    const text = line.role === "user" ? stripWakePhrase(plain) : plain;
    if (!text || hidden.has(line.turnId) || (line.role === "user" && isAppNote(text))) continue;
    // Two parts of one answer may say the same.
    const before = shown.slice(shown.findLastIndex(({ role }) => role === "user") + 1);
    if (line.role === "assistant" && before.some((earlier) => earlier.text.includes(text))) continue;
    shown.push({ ...line, text });
  }
  return shown.slice(-MOST_LINES);
}

const STOPPED = "Voice stopped. Try again.";
const TROUBLE: Partial<Record<VoiceErrorCode, string>> = {
  "mic-permission": "Tolvo can’t hear you. Allow Tolvo Law to use the microphone, then try again.",
  "mic-device": "The microphone doesn’t work. Choose another one in Settings, under Voice.",
  network: "The connection to voice was lost. Check your network, then try again.",
};

/** The gateway sends whole sentences for the user; what a program says of itself helps nobody. */
export function troubleText(error: Pick<VoiceSessionError, "code" | "message"> | undefined): string {
  if (!error) return STOPPED;
  const isSentence = /^\p{Lu}.*[.!?]$/su.test(error.message);
  return isSentence && !error.code.startsWith("mic-") ? error.message : (TROUBLE[error.code] ?? STOPPED);
}
