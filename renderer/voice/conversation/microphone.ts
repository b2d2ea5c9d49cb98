/** The conversation's microphone, open only while it is needed. */
import { type CaptureOptions, createMicrophoneCapture, type MicrophoneCapture } from "../audio/capture";
import { gateCapture } from "../audio/microphone-gate";
import { meterMic } from "../audio/microphone-meter";
import { MICROPHONE_RATE } from "../audio/pcm";
import type { PcmPlayer, PlayerOptions } from "../audio/player";
import type { VoiceSessionConfig } from "../session/config";
import { setMicForward, tapMic } from "../wake/microphone-tap";

/** What a test gives in place of the network and of this computer's sound. */
export type VoiceEquipment = Pick<VoiceSessionConfig, "webSocketFactory"> & {
  createCapture?: (options: CaptureOptions) => MicrophoneCapture;
  createPlayer?: (options: PlayerOptions) => PcmPlayer;
};

/**
 * The default also applies when the hook passes an undefined `createCapture`.
 */
export function gatedCapture(options: CaptureOptions, create = createMicrophoneCapture): MicrophoneCapture {
  const { onAudio, onError, sampleRate } = options;
  const isTapped = sampleRate === MICROPHONE_RATE;
  // Receives `onAudio` itself, not `take`, so frames forwarded this way are not metered or tapped
  // here.
  if (isTapped) setMicForward(onAudio);
  // The meter and the tap see each frame before the session does; at any other sample rate the tap
  // is left out.
  const take = (frame: Uint8Array) => {
    meterMic(frame);
    if (isTapped) tapMic(frame);
    onAudio(frame);
  };
  // Creation is left to the gate, which supplies the device; errors of both go to the same
  // `onError`.
  return gateCapture((deviceId) => create({ sampleRate, deviceId, onAudio: take, onError }), { onError });
}
