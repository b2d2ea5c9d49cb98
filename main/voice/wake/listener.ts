/** A process of its own that listens for the wake phrase, on this machine alone. */
import { join } from "node:path";
import type { KeywordSpotter } from "sherpa-onnx-node";
import type { FromListener, ToListener } from "./messages";

const SAMPLE_RATE = 16_000;

const post = (message: FromListener) => process.parentPort.postMessage(message);

void listen();

async function listen(): Promise<void> {
  try {
    const { default: engine } = await import("sherpa-onnx-node");
    const spotter = new engine.KeywordSpotter(settingsFor(process.env.TOLVO_WAKE_MODEL_DIR ?? ""));
    const spot = createSpotting(spotter);
    process.parentPort.on("message", ({ data }: { data: ToListener }) => {
      if (data?.type === "audio" && data.pcm instanceof Uint8Array) spot(data.pcm);
    });
    post({ type: "ready" });
  } catch (error) {
    console.error("[wake-word]", error);
    post({ type: "error", code: "load" });
    process.exitCode = 1;
    // The message has to be on its way before the process ends.
    setTimeout(() => process.exit(), 50);
  }
}

function createSpotting(spotter: KeywordSpotter) {
  const stream = spotter.createStream();
  return (pcm: Uint8Array) => {
    stream.acceptWaveform({ samples: samplesOf(pcm), sampleRate: SAMPLE_RATE });
    while (spotter.isReady(stream)) {
      spotter.decode(stream);
      if (!spotter.getResult(stream).keyword) continue;
      spotter.reset(stream);
      post({ type: "wake" });
    }
  };
}

function samplesOf(pcm: Uint8Array): Float32Array {
  const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  return Float32Array.from({ length: pcm.byteLength >> 1 }, (_, at) => view.getInt16(at * 2, true) / 32768);
}

function settingsFor(folder: string): object {
  const file = (name: string) => join(folder, name);
  return {
    featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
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
    // The engine's own 0.25 and 1 miss the phrase in a noisy room; from a score of 3 on, words like it count too.
    keywordsThreshold: 0.05,
    keywordsScore: 2,
    maxActivePaths: 4,
    numTrailingBlanks: 1,
  };
}
