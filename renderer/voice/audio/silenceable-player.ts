import { createPcmPlayer, type PcmPlayer, type PlayerOptions } from "./player";
import { holdingWithoutCut, silenceChunk } from "./when-silenced";

/** Muted it plays silence of the same length: whoever waits for the end of an answer waits as long as ever. */
export function silenceablePlayer(
  options: PlayerOptions,
  create: (options: PlayerOptions) => PcmPlayer = createPcmPlayer,
): PcmPlayer & { isSounding: () => boolean } {
  const player = create(options);
  return {
    /** A press of the talk key cuts off only what plays. */
    get isPlaying() {
      return !holdingWithoutCut() && player.isPlaying;
    },
    isSounding: () => player.isPlaying,
    enqueue: (pcm) => player.enqueue(silenceChunk() ? new Uint8Array(pcm.byteLength) : pcm),
    stop: player.stop,
    close: player.close,
  };
}
