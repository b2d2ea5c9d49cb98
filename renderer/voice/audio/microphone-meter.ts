/** Tells the voice's log whether an open microphone heard anything: numbers, never sound. */
let frames = 0;
let peak = 0;

export function resetMeter(): void {
  frames = 0;
  peak = 0;
}

export function meterMic(pcm: Uint8Array): void {
  frames++;
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  // Every eighth sample tells enough of how loud it was.
  for (let at = 0; at + 1 < pcm.byteLength; at += 16) peak = Math.max(peak, Math.abs(view.getInt16(at, true)));
}

export const meterReading = (): { frames: number; peak: number } => ({
  frames,
  peak: Math.round((peak / 32_768) * 100),
});
