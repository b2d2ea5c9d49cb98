/** Which microphone Tolvo listens to on this computer. */
import { errName, readStored, reportCaught, writeStored } from "../../kit";

const KEY = "tolvo.voice.inputDeviceId";

const listeners = new Set<() => void>();
const tell = () => {
  for (const listener of Array.from(listeners)) listener();
};

/** Nothing for the system's own choice. */
export const readVoiceDeviceId = (): string | undefined => readStored(KEY) || undefined;

export function writeVoiceDeviceId(deviceId: string | undefined): void {
  writeStored(KEY, deviceId || null);
  tell();
}

/** Hears of a choice made here or in another window. */
export function onVoiceDeviceChange(listener: () => void): () => void {
  const hearStorage = ({ key }: StorageEvent) => key === KEY && listener();
  listeners.add(listener);
  window.addEventListener("storage", hearStorage);
  return () => {
    listeners.delete(listener);
    window.removeEventListener("storage", hearStorage);
  };
}

export async function listAudioInputs(): Promise<{ deviceId: string; label: string }[]> {
  const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => undefined)) ?? [];
  return devices
    .filter(({ kind }) => kind === "audioinput")
    .map(({ deviceId, label }, place) => ({ deviceId, label: inputName(label) || `Microphone ${place + 1}` }));
}

/** Without the maker's and the product's number, which only programs need: "Yeti Stereo (046d:0ab7)". */
const inputName = (label: string): string => label.replace(/\s*\([\da-f]{4}:[\da-f]{4}\)\s*$/i, "").trim();

/** Asks for the microphone once, as devices keep their names to themselves until then. */
export async function primeMicrophonePermission(): Promise<boolean> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch (error) {
    reportCaught("voice-permission", errName(error));
    return false;
  }
}
