/** Plays pieces of sound one right after the other. */
import { pcmToFloat, SPEECH_RATE } from "./pcm";

export type PlayerOptions = {
  sampleRate?: number;
  /** All that was queued has been heard. */
  onDrained?: () => void;
  createContext?: (sampleRate: number) => AudioContext;
};

export type PcmPlayer = {
  readonly isPlaying: boolean;
  enqueue: (pcm: Uint8Array) => void;
  /** Silent when it returns; `onDrained` hears nothing of it. */
  stop: () => void;
  close: () => Promise<void>;
};

export function createPcmPlayer(options: PlayerOptions = {}): PcmPlayer {
  const { sampleRate = SPEECH_RATE, createContext = (rate) => new AudioContext({ sampleRate: rate }) } = options;
  // Pieces that are scheduled as well as the one being heard; each leaves when it ends or is
  // stopped.
  const sounding = new Set<AudioBufferSourceNode>();
  let context: AudioContext | undefined;
  // Where the queue ends, on the context's own clock in seconds.
  let endsAt = 0;

  const stop = () => {
    for (const source of sounding) {
      // Taken off first, because a stopped source also fires `ended`, which could report a drained
      // queue.
      source.onended = null;
      try {
        source.stop();
      } catch {
        // It has ended by itself.
      }
      source.disconnect();
    }
    sounding.clear();
    endsAt = context?.currentTime ?? 0;
  };

  return {
    get isPlaying() {
      return sounding.size > 0;
    },
    enqueue(pcm) {
      const samples = pcmToFloat(pcm);
      // An empty or one-byte piece would give a buffer of no length, which the context refuses.
      if (samples.length === 0) return;
      context ??= createContext(sampleRate);
      if (context.state === "suspended") context.resume().catch(() => {});
      const buffer = context.createBuffer(1, samples.length, sampleRate);
      buffer.copyToChannel(samples, 0);
      const source = context.createBufferSource();
      source.buffer = buffer;
      source.connect(context.destination);
      source.onended = () => {
        sounding.delete(source);
        if (sounding.size === 0) options.onDrained?.();
      };
      // With the queue ending at 1.5 and the clock at 1, the piece waits until 1.5. Once the queue
      // has run dry, `endsAt` lies in the past and the piece starts now.
      const startsAt = Math.max(context.currentTime, endsAt);
      source.start(startsAt);
      endsAt = startsAt + buffer.duration;
      sounding.add(source);
    },
    stop,
    async close() {
      stop();
      const closing = context;
      // Forgotten before the wait, so a piece that arrives meanwhile gets a new context, whose
      // clock starts again at zero.
      context = undefined;
      endsAt = 0;
      if (closing && closing.state !== "closed") await closing.close();
    },
  };
}
