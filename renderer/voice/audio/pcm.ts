/** Sound as the voice carries it: 16-bit signed little-endian samples of one channel, as bytes. */

export const MICROPHONE_RATE = 16_000;
export const SPEECH_RATE = 24_000;

export function floatToPcm(samples: Float32Array): Uint8Array {
  const whole = new Int16Array(samples.length);
  for (let at = 0; at < samples.length; at++) {
    const sample = Math.max(-1, Math.min(1, samples[at] ?? 0));
    whole[at] = sample * (sample < 0 ? 32_768 : 32_767);
  }
  return new Uint8Array(whole.buffer);
}

/** A last odd byte is no sample. */
export function pcmToFloat(pcm: Uint8Array): Float32Array<ArrayBuffer> {
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  const samples = new Float32Array(pcm.byteLength >> 1);
  for (let at = 0; at < samples.length; at++) samples[at] = view.getInt16(at * 2, true) / 32_768;
  return samples;
}

export const pcmMs = (bytes: number, sampleRate: number): number => (bytes / 2 / sampleRate) * 1000;

/** How loud a piece is, in dB below full scale; minus infinity for silence. */
export function pcmLevel(pcm: Uint8Array): number {
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  const count = pcm.byteLength >> 1;
  let squares = 0;
  for (let at = 0; at < count; at++) squares += (view.getInt16(at * 2, true) / 32_768) ** 2;
  return squares === 0 ? Number.NEGATIVE_INFINITY : 10 * Math.log10(squares / count);
}

/** What a socket delivered as binary. */
export function toBytes(payload: unknown): Uint8Array | Promise<Uint8Array> {
  if (payload instanceof Uint8Array) return payload;
  if (payload instanceof ArrayBuffer) return new Uint8Array(payload);
  if (ArrayBuffer.isView(payload)) return new Uint8Array(payload.buffer, payload.byteOffset, payload.byteLength);
  if (payload instanceof Blob) return payload.arrayBuffer().then((buffer) => new Uint8Array(buffer));
  throw new TypeError(`Unsupported WebSocket binary payload: ${Object.prototype.toString.call(payload)}`);
}
