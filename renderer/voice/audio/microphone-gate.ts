/**
 * A conversation lasts for minutes, and its microphone is open only while somebody talks: as long as the talk key is
 * held or the wake phrase is listened for, and a second longer, so that short holds don't open it again and again.
 */
import { errName } from "../../kit";
import { createValueStore } from "../../kit/value-store";
import { vlog } from "../voice-log";
import { onWakeWordChange, wakeWordEnabled } from "../wake-switch";
import type { MicrophoneCapture } from "./capture";
import { onVoiceDeviceChange, readVoiceDeviceId } from "./microphone-choice";
import { meterReading, resetMeter } from "./microphone-meter";

const RELEASE_TAIL_MS = 1000;

const held = createValueStore(false);

/** For as long as the talk key is down. */
export const setMicHeld = held.set;

const isNeeded = () => held.get() || wakeWordEnabled();

/** To whoever uses it, it captures from its start to its stop. */
export function gateCapture(
  make: (deviceId: string | undefined) => MicrophoneCapture,
  options: { onError?: (error: unknown) => void },
): MicrophoneCapture {
  let deviceId = readVoiceDeviceId();
  let microphone = make(deviceId);
  let isStarted = false;
  let opening: Promise<void> | undefined;
  let swapping: Promise<void> | undefined;
  let closing: ReturnType<typeof setTimeout> | undefined;
  let unsubscribes: (() => void)[] = [];

  const openMicrophone = async () => {
    const chosen = readVoiceDeviceId();
    if (chosen !== deviceId) {
      deviceId = chosen;
      microphone = make(chosen);
    }
    vlog("mic", { open: true, wake: wakeWordEnabled() });
    resetMeter();
    try {
      await microphone.start();
    } catch (error) {
      vlog("mic-failed", { error: errName(error) });
      throw error;
    } finally {
      opening = undefined;
    }
    decide(); // the key may be up again; after a failure only a new reason opens it again
  };

  const open = async (): Promise<void> => {
    while (swapping) await swapping;
    if (!isStarted || !isNeeded() || microphone.isCapturing) return;
    opening ??= openMicrophone();
    await opening;
  };

  const keepOpen = () => {
    clearTimeout(closing);
    closing = undefined;
  };

  const decide = () => {
    if (!isStarted) return;
    if (isNeeded()) {
      keepOpen();
      open().catch((error) => isStarted && options.onError?.(error));
    } else if (microphone.isCapturing && !opening && !closing) {
      closing = setTimeout(() => {
        closing = undefined;
        vlog("mic", { open: false, ...meterReading() });
        void microphone.stop();
      }, RELEASE_TAIL_MS);
    }
  };

  const changeDevice = () => {
    const isOpen = microphone.isCapturing || opening;
    if (readVoiceDeviceId() === deviceId || swapping || !isOpen) return;
    vlog("mic", { open: false, swap: true, ...meterReading() });
    keepOpen();
    const close = async () => {
      await opening?.catch(() => {}); // whoever asked for it hears of it
      await microphone.stop().catch(() => {});
      swapping = undefined;
      decide();
    };
    swapping = close();
  };

  return {
    get isCapturing() {
      return isStarted;
    },
    get sampleRate() {
      return microphone.sampleRate;
    },
    async start() {
      isStarted = true;
      unsubscribes = [held.subscribe(decide), onWakeWordChange(decide), onVoiceDeviceChange(changeDevice)];
      await open();
    },
    /** Doesn't wait for an opening under way, which may stand at a question to the user: that ends by itself. */
    async stop() {
      isStarted = false;
      for (const unsubscribe of unsubscribes.splice(0)) unsubscribe();
      keepOpen();
      await microphone.stop();
    },
  };
}
