/**
 * After “Hey Tolvo”: how long a pause ends what was said, when a silent user is asked, and when the exchange is over.
 * All by loudness.
 */
import { followFloor, QUIET_ROOM_DB } from "./room-floor";

/** How long somebody may be silent, and talk. */
const FIRST_WAIT_MS = 5000;
const FOLLOW_UP_MS = 10_000;
const END_SILENCE_MS = 1200;
const LONGEST_MS = 60_000;

const DEAF_MS = 150; // the end of the wake phrase itself
const LOOKBACK_MS = 1300; // to before the wake phrase was recognised, so that nothing said with it is lost
const GAP_MS = 300;
const PREROLL_MS = 200;
const ONSET_MS = 120;
const OVER_FLOOR_DB = 12;
const LEAST_SPEECH_DB = -50;

/** What is ignored, and how far back the user's words may reach, once the assistant has finished. */
type AfterBusy = { tailMs: number; lookbackMs: number };
const AFTER_BUSY: AfterBusy = { tailMs: 150, lookbackMs: 900 };
/** A remote desktop plays the assistant's last words late, and the microphone hears them. */
export const REMOTE_TAIL: AfterBusy = { tailMs: 1800, lookbackMs: 0 };

type WakeHandlers = {
  /** Somebody speaks, since `leadMs` ago. */
  onSpeech: (leadMs: number) => void;
  onPause: () => void;
  /** Nobody has said anything since the wake phrase. Comes once at most. */
  onPrompt: () => void;
  onEnd: () => void;
};
export type WakePhase = "armed" | "talking" | "over";
export type WakeConversation = ReturnType<typeof createWakeConversation>;

export function createWakeConversation(
  handlers: WakeHandlers,
  { floor: roomFloor = QUIET_ROOM_DB, afterBusy = AFTER_BUSY }: { floor?: number; afterBusy?: AfterBusy } = {},
) {
  let phase: WakePhase = "armed";
  let floor = roomFloor;
  let isBusy = false;
  let mayPrompt = true;
  let waitedMs = 0;
  let onsetMs = 0;
  let deafMs = DEAF_MS;
  let leadMs = LOOKBACK_MS;
  let gapMs = 0;
  let quietMs = 0;
  let talkedMs = 0;

  /** Listens for the next words; whatever was counted before is settled. */
  const rearm = (lead: number, deaf: number) => {
    waitedMs = 0;
    onsetMs = 0;
    gapMs = 0;
    leadMs = lead;
    deafMs = deaf;
  };

  const hearTalk = (frameMs: number, isSpeech: boolean) => {
    talkedMs += frameMs;
    quietMs = isSpeech ? 0 : quietMs + frameMs;
    if (quietMs < END_SILENCE_MS && talkedMs < LONGEST_MS) return;
    phase = "armed";
    mayPrompt = false;
    rearm(PREROLL_MS, deafMs);
    handlers.onPause();
  };

  const awaitSpeech = (db: number, frameMs: number, isSpeech: boolean) => {
    leadMs += frameMs;
    gapMs = isSpeech ? 0 : gapMs + frameMs;
    if (gapMs >= GAP_MS) leadMs = PREROLL_MS;
    if (deafMs > 0) {
      deafMs -= frameMs;
      return;
    }
    floor = followFloor(floor, db, frameMs, isSpeech);
    onsetMs = isSpeech ? onsetMs + frameMs : Math.max(0, onsetMs - frameMs / 2);
    if (onsetMs >= ONSET_MS) {
      phase = "talking";
      quietMs = 0;
      talkedMs = 0;
      return handlers.onSpeech(leadMs);
    }
    waitedMs += frameMs;
    if (mayPrompt && waitedMs >= FIRST_WAIT_MS) {
      mayPrompt = false;
      waitedMs = 0;
      handlers.onPrompt();
    } else if (!mayPrompt && waitedMs >= FOLLOW_UP_MS) {
      phase = "over";
      handlers.onEnd();
    }
  };

  return {
    /** One frame of the microphone. */
    feed(db: number, frameMs: number): void {
      if (phase === "over") return;
      const isSpeech = db > Math.max(LEAST_SPEECH_DB, floor + OVER_FLOOR_DB);
      if (phase === "talking") {
        floor = followFloor(floor, db, frameMs, isSpeech);
        hearTalk(frameMs, isSpeech);
      } else if (!isBusy) awaitSpeech(db, frameMs, isSpeech);
    },
    /** While the assistant thinks, speaks or works, nothing is waited for. */
    setBusy(busy: boolean): void {
      if (busy === isBusy) return;
      isBusy = busy;
      if (!busy) rearm(afterBusy.lookbackMs, afterBusy.tailMs);
    },
    cancel(): void {
      phase = "over";
    },
    phase: (): WakePhase => phase,
  };
}
