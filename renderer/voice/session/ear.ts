import { SpeechDetector } from "../audio/speech-detector";
import type { TurnTakingMode, VoiceSessionConfig } from "./config";

/** Decides what of the microphone's sound is meant for the assistant, and whether somebody speaks in it. */
export class Ear {
  mode: TurnTakingMode;
  isTalkHeld = false;
  /** Words were said of which the gateway has not shown any sign yet. */
  hasSpoken = false;
  #isMuted = false;
  readonly #speech: SpeechDetector;
  readonly #bargeIn: SpeechDetector | undefined;

  constructor({ turnTaking, audio }: VoiceSessionConfig, sampleRate: number) {
    this.mode = turnTaking?.mode ?? "open-mic";
    const { enabled = true, thresholdDb = -35, minSpeechMs = 200 } = audio?.localBargeIn ?? {};
    const options = { sampleRate, thresholdDb, minSpeechMs };
    this.#speech = new SpeechDetector(options);
    this.#bargeIn = enabled ? new SpeechDetector(options) : undefined;
  }

  get isMuted(): boolean {
    return this.#isMuted;
  }
  set isMuted(isMuted: boolean) {
    this.#isMuted = isMuted;
    if (isMuted) this.forget();
  }

  /** Nothing for sound that the assistant must not hear. A held key says that somebody speaks, however softly. */
  hear(frame: Uint8Array, isPlaying: boolean): { isSpeech: boolean; isBargeIn: boolean } | undefined {
    const isPushToTalk = this.mode === "push-to-talk";
    if (this.#isMuted || (isPushToTalk && !this.isTalkHeld)) return undefined;
    const isLoud = this.#speech.feed(frame);
    this.hasSpoken ||= isPushToTalk && isLoud;
    if (!isPlaying) this.#bargeIn?.reset();
    const isBargeIn = isPlaying && (this.#bargeIn?.feed(frame) ?? false);
    return { isSpeech: isPushToTalk || isLoud, isBargeIn };
  }

  /** What is heard next has nothing to do with what was heard before. */
  forget(): void {
    this.#speech.reset();
    this.#bargeIn?.reset();
  }
}
