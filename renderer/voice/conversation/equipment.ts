/** The conversation's microphone, open only while it is needed, and its speakers, which can be silent and go on. */
import { type CaptureOptions, createMicrophoneCapture, type MicrophoneCapture } from "../audio/capture";
import { gateCapture } from "../audio/microphone-gate";
import { meterMic } from "../audio/microphone-meter";
import { MICROPHONE_RATE } from "../audio/pcm";
import { createPcmPlayer, type PcmPlayer, type PlayerOptions } from "../audio/player";
import type { VoiceSessionConfig } from "../session/config";
import { holdingWithoutCut, silenceChunk } from "../voice-switches";
import { setMicForward, tapMic } from "../wake/microphone-tap";

/** What a test gives in place of the network and of this computer's sound. */
export type VoiceEquipment = Pick<VoiceSessionConfig, "webSocketFactory"> & {
  createCapture?: (options: CaptureOptions) => MicrophoneCapture;
  createPlayer?: (options: PlayerOptions) => PcmPlayer;
};

export function gatedCapture(options: CaptureOptions, create = createMicrophoneCapture): MicrophoneCapture {
  const { onAudio, onError, sampleRate } = options;
  const isTapped = sampleRate === MICROPHONE_RATE;
  if (isTapped) setMicForward(onAudio);
  const take = (frame: Uint8Array) => {
    meterMic(frame);
    if (isTapped) tapMic(frame);
    onAudio(frame);
  };
  return gateCapture((deviceId) => create({ sampleRate, deviceId, onAudio: take, onError }), { onError });
}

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
