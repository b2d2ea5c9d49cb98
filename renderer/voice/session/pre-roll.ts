/** Keeps the newest words that the microphone heard while there was no connection to take them. */
export class PreRoll {
  readonly #maxBytes: number;
  #frames: Uint8Array[] = [];
  #bytes = 0;

  constructor(sampleRate: number, maxMs: number) {
    this.#maxBytes = Math.max(0, Math.floor((sampleRate * 2 * maxMs) / 1000));
  }

  push(frame: Uint8Array): void {
    if (this.#maxBytes === 0) return;
    this.#frames.push(frame);
    this.#bytes += frame.byteLength;
    while (this.#bytes > this.#maxBytes && this.#frames.length > 1) {
      this.#bytes -= this.#frames.shift()?.byteLength ?? 0;
    }
  }

  /** Oldest first; nothing is left. */
  drain(): Uint8Array[] {
    const frames = this.#frames;
    this.clear();
    return frames;
  }

  clear(): void {
    this.#frames = [];
    this.#bytes = 0;
  }
}
