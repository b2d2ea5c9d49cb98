/** The engine of the wake phrase and nothing around it: no check of its answers, one copy of the sound. */
import { join } from "node:path";
import engine from "sherpa-onnx-node";

/** @param {string} name */
const file = (name) => join(process.env.TOLVO_WAKE_MODEL_DIR ?? "", name);
const spotter = new engine.KeywordSpotter({
  featConfig: { sampleRate: 16_000, featureDim: 80 },
  modelConfig: {
    transducer: {
      encoder: file("encoder.int8.onnx"),
      decoder: file("decoder.int8.onnx"),
      joiner: file("joiner.int8.onnx"),
    },
    tokens: file("tokens.txt"),
    numThreads: 1,
    provider: "cpu",
    debug: 0,
  },
  keywordsFile: file("keywords.txt"),
});
const stream = spotter.createStream();
process.on("message", (/** @type {{ pcm?: Uint8Array }} */ { pcm }) => {
  if (!pcm) return;
  const samples = Float32Array.from(new Int16Array(pcm.slice().buffer), (sample) => sample / 32768);
  stream.acceptWaveform({ samples, sampleRate: 16_000 });
  while (spotter.isReady(stream)) spotter.decode(stream);
});
process.send?.({ type: "ready" });
