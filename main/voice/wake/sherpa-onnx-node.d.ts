/** As much of the engine as the wake phrase needs; the package brings no types. */
declare module "sherpa-onnx-node" {
  export type Stream = { acceptWaveform(sound: { samples: Float32Array; sampleRate: number }): void };
  export type KeywordSpotter = {
    createStream(): Stream;
    isReady(stream: Stream): boolean;
    decode(stream: Stream): void;
    getResult(stream: Stream): { keyword: string };
    reset(stream: Stream): void;
  };
  const engine: { KeywordSpotter: new (config: object) => KeywordSpotter };
  export default engine;
}
