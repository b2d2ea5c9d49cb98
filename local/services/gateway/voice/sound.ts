/** Sound as it travels: 16-bit mono samples, 16,000 a second from the microphone and 24,000 from the partner. */
export const HEARD_RATE = 16_000;
export const SPOKEN_RATE = 24_000;
export const BYTES_A_MS = (HEARD_RATE * 2) / 1000;

const SPEECH_DB = -45;

/** Louder than a quiet room. */
export const isLoud = (pcm: Buffer): boolean => 10 * Math.log10(powerOf(pcm)) > SPEECH_DB;

function powerOf(pcm: Buffer): number {
  const samples = Math.floor(pcm.length / 2);
  let sum = 0;
  for (let at = 0; at < samples; at++) sum += (pcm.readInt16LE(at * 2) / 32768) ** 2;
  return samples > 0 ? sum / samples : 0;
}

const GAP_BYTES = 60 * BYTES_A_MS;

/** Where to part words that follow each other without a pause: the middle of the softest moment after `from`. */
export function quietestPlace(pcm: Buffer, from: number): number {
  let place = pcm.length;
  let least = Number.POSITIVE_INFINITY;
  for (let at = from; at + GAP_BYTES <= pcm.length; at += GAP_BYTES / 4) {
    const power = powerOf(pcm.subarray(at, at + GAP_BYTES));
    if (power >= least) continue;
    least = power;
    place = at + GAP_BYTES / 2;
  }
  return place;
}

export const isSilent = (pcm: Buffer) => pcm.every((byte) => byte === 0);

const RELEASE_FRAME_BYTES = 1024;
const RELEASE_FRAMES = 25;
const RELEASE_MS = 400;

/**
 * Tells when the talk key was released: the window then sends half a second or more of silence at once, while a silent
 * room takes its time.
 */
export function createReleaseWatch(now = () => performance.now()) {
  let times: number[] = [];
  let isReleased = false;
  return (pcm: Buffer): boolean => {
    if (pcm.length !== RELEASE_FRAME_BYTES || !isSilent(pcm)) {
      times = [];
      isReleased = false;
      return false;
    }
    times = [...times, now()].slice(-RELEASE_FRAMES);
    const wasReleased = isReleased;
    const [first = 0] = times;
    isReleased = times.length === RELEASE_FRAMES && now() - first < RELEASE_MS;
    return isReleased && !wasReleased;
  };
}
