/** Microphone and speakers of one conversation. */
import { createMicrophoneCapture, type MicrophoneCapture } from "../audio/capture";
import { createPcmPlayer, type PcmPlayer } from "../audio/player";
import type { VoiceSessionConfig } from "./config";
import { micError, type VoiceSessionError } from "./errors";

type SoundOptions = {
  audio: VoiceSessionConfig["audio"];
  inputRate: number;
  outputRate: number;
  onHeard: (frame: Uint8Array) => void;
  /** All of an answer so far has been heard. */
  onDrained: () => void;
  onError: (error: VoiceSessionError) => void;
};

export class SessionSound {
  readonly #options: SoundOptions;
  #player: PcmPlayer | undefined;
  #capture: MicrophoneCapture | undefined;
  /**
   * Counts what was handed to play(), not what was heard: silence() and close() take nothing off.
   */
  #outputBytes = 0;

  constructor(options: SoundOptions) {
    this.#options = options;
  }

  get isPlaying(): boolean {
    return this.#player?.isPlaying ?? false;
  }
  get outputBytes(): number {
    return this.#outputBytes;
  }

  /**
   * Sets up the player, then the capture, with the factories from the audio settings or else the
   * built-in ones. A failed start rejects with the error from micError and leaves both fields set,
   * so close() still has to let go of them.
   */
  async open(): Promise<void> {
    const { audio = {}, inputRate, outputRate, onHeard, onDrained, onError } = this.#options;
    const { createPlayer = createPcmPlayer, createCapture = createMicrophoneCapture, deviceId } = audio;
    this.#player = createPlayer({ sampleRate: outputRate, onDrained });
    this.#capture = createCapture({
      sampleRate: inputRate,
      deviceId,
      onAudio: onHeard,
      onError: (error) => onError(micError(error)),
    });
    try {
      await this.#capture.start();
    } catch (error) {
      throw micError(error);
    }
  }

  play(pcm: Uint8Array): void {
    this.#player?.enqueue(pcm);
    this.#outputBytes += pcm.byteLength;
  }

  /** Nothing sounds any more when it returns. */
  silence(): void {
    this.#player?.stop();
  }

  async close(): Promise<void> {
    const player = this.#player;
    const capture = this.#capture;
    // Both fields are emptied before the wait, so a second close() finds nothing to stop and a
    // late play() reaches no player.
    this.#player = undefined;
    this.#capture = undefined;
    player?.stop();
    // A rejected stop of the microphone neither keeps the player open nor makes close() reject.
    await Promise.allSettled([capture?.stop(), player?.close()]);
  }
}
