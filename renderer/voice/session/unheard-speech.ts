/**
 * What the user says with the talk key held, until the gateway has written it down: since when, and its sound. A lost
 * connection has taken its words with it, and the next one hears them again.
 */
import { MICROPHONE_RATE, pcmLevel, pcmMs } from "../audio/pcm";

type Utterance = {
  beganAt: number;
  frames: Uint8Array[];
  bytes: number;
  /** How many frames the connection has been sent. */
  sent: number;
  /** How long it has been loud by now. */
  loudMs: number;
  /** Nothing but zeros is no sound of a room, and nobody answers it. */
  hasSound: boolean;
  overAt?: number;
  isEndSent: boolean;
};

/** Words begin softly, and the sound of the first may have been under way when the key counted as held. */
const ONSET_MS = 300;
const SPEECH_DB = -45;
/** The click of the key that is held is no word. */
const WORD_MS = 60;
/** Ten minutes of sound; of somebody who talks on, only the rest is heard. */
const MAX_KEPT_BYTES = 10 * 60_000 * 32;
/** By then the gateway has written it down, or found no word in it. */
const WRITTEN_MS = 15_000;

export class UnheardSpeech {
  /** The oldest first: the gateway writes them down in their order. */
  #utterances: Utterance[] = [];
  #lastBeganAt = 0;

  /** `leadMs`: how far back sound reaches that is still to be replayed. */
  begin(leadMs = 0): void {
    this.end();
    const now = Date.now();
    this.#utterances = this.#utterances.filter(
      ({ isEndSent, overAt = now }) => !isEndSent || now - overAt < WRITTEN_MS,
    );
    this.#utterances.push({
      beganAt: now - Math.max(leadMs, ONSET_MS),
      frames: [],
      bytes: 0,
      sent: 0,
      loudMs: leadMs > 0 ? WORD_MS : 0,
      hasSound: false,
      isEndSent: false,
    });
  }

  add(frame: Uint8Array): void {
    const utterance = this.#utterances.at(-1);
    if (!utterance || utterance.overAt !== undefined) return;
    utterance.frames.push(frame);
    utterance.bytes += frame.byteLength;
    utterance.hasSound ||= frame.some((byte) => byte !== 0);
    if (utterance.loudMs >= WORD_MS) return;
    const ms = pcmMs(frame.byteLength, MICROPHONE_RATE);
    utterance.loudMs = Math.max(0, utterance.loudMs + (pcmLevel(frame) < SPEECH_DB ? -ms : ms));
    if (utterance.loudMs >= WORD_MS) utterance.beganAt = Date.now() - ONSET_MS;
  }

  end(): void {
    const utterance = this.#utterances.at(-1);
    if (utterance) utterance.overAt ??= Date.now();
  }

  /** What the connection is still to hear: pieces of sound, and where the key was released. */
  *unsent(): Generator<Uint8Array | "end"> {
    for (const utterance of this.#utterances) {
      while (utterance.sent < utterance.frames.length) yield utterance.frames[utterance.sent++] as Uint8Array;
      if (utterance.bytes > MAX_KEPT_BYTES) Object.assign(utterance, { frames: [], sent: 0 });
      if (utterance.overAt === undefined || utterance.isEndSent) continue;
      utterance.isEndSent = true;
      yield "end";
    }
    this.#utterances = this.#utterances.filter(({ isEndSent, hasSound }) => !isEndSent || hasSound);
  }

  /**
   * The gateway has written down the oldest; not every gateway tells of a key that was only pressed to silence an
   * answer. Answers with when its first sound was heard: no later than that.
   */
  written(): number {
    const utterance = this.#utterances.find(({ loudMs }) => loudMs >= WORD_MS) ?? this.#utterances[0];
    if (utterance) this.#lastBeganAt = utterance.beganAt;
    this.#forget(utterance);
    return this.#lastBeganAt;
  }

  /** The gateway has found no word in the oldest. */
  wordless(): void {
    this.#forget(this.#utterances[0]);
  }

  /** With all before it. Somebody who still speaks is heard on. */
  #forget(utterance: Utterance | undefined): void {
    if (!utterance) return;
    const after = this.#utterances.slice(this.#utterances.indexOf(utterance) + 1);
    const isOver = utterance.overAt !== undefined;
    this.#utterances = isOver ? after : [Object.assign(utterance, { frames: [], bytes: 0, sent: 0 }), ...after];
  }

  /** Has the next connection hear everything from its beginning, as far as that is kept. Answers with whether there is anything to hear. */
  repeat(): boolean {
    const whole = this.#utterances.filter(({ bytes }) => bytes <= MAX_KEPT_BYTES);
    for (const utterance of whole) Object.assign(utterance, { sent: 0, isEndSent: false });
    return whole.some(({ hasSound }) => hasSound);
  }

  /** Nobody waits for words any more. */
  settle(): void {
    this.#utterances = this.#utterances.filter(({ isEndSent }) => !isEndSent);
  }

  clear(): void {
    this.#utterances = [];
  }
}
