import { pcmLevel, pcmMs } from "./pcm";

/** Tells speech from a click or a cough by how long the sound stays loud. */
export class SpeechDetector {
  readonly #options: { sampleRate: number; thresholdDb: number; minSpeechMs: number };
  #loudMs = 0;

  constructor(options: { sampleRate: number; thresholdDb: number; minSpeechMs: number }) {
    this.#options = options;
  }

  /** True while somebody has been speaking long enough. */
  feed(pcm: Uint8Array): boolean {
    const { sampleRate, thresholdDb, minSpeechMs } = this.#options;
    this.#loudMs = pcmLevel(pcm) >= thresholdDb ? this.#loudMs + pcmMs(pcm.byteLength, sampleRate) : 0;
    return this.#loudMs >= minSpeechMs;
  }

  reset(): void {
    this.#loudMs = 0;
  }
}
