/**
 * Plays the engine that knows the wake phrase: its model is not to be had, and whatever is said first after some silence
 * stands for the phrase. Preloaded into the application's processes, it changes nothing but that one package.
 */
import Module from "node:module";

const SPOTTED_AFTER_MS = 700;
const FORGOTTEN_AFTER_MS = 2000;
const LOUD = 0.02;

class KeywordSpotter {
  createStream() {
    const stream = {
      isNew: false,
      spokenMs: 0,
      silentMs: 0,
      /** @param {{ samples: Float32Array, sampleRate: number }} sound */
      acceptWaveform({ samples, sampleRate }) {
        const ms = (samples.length / sampleRate) * 1000;
        const isLoud = samples.some((sample) => Math.abs(sample) > LOUD);
        stream.isNew = true;
        stream.silentMs = isLoud ? 0 : stream.silentMs + ms;
        if (isLoud) stream.spokenMs += ms;
        else if (stream.silentMs > FORGOTTEN_AFTER_MS) stream.spokenMs = 0;
      },
    };
    return stream;
  }
  isReady = (stream) => stream.isNew;
  decode(stream) {
    stream.isNew = false;
  }
  getResult = ({ spokenMs }) => ({ keyword: spokenMs > SPOTTED_AFTER_MS ? "HEY TOLVO" : "" });
  reset(stream) {
    stream.spokenMs = Number.NEGATIVE_INFINITY;
  }
}

const load = Module._load;
Module._load = (request, ...others) => (request === "sherpa-onnx-node" ? { KeywordSpotter } : load(request, ...others));
