/** A partner made of services: one that hears and speaks, and a model that thinks. */
import { firstSignal } from "../../../../shared/first-signal";
import type { SpeechService } from "../../texts/speech";
import type { Used } from "../billing";
import type { Provider } from "../provider";
import { askForSpeech } from "../speak";
import { listenWith } from "./listening";
import { PATIENCE_MS, type Partner, PartnerTrouble } from "./partner";

const NO_SPEECH = "Talking and dictating need a speech service. Ask whoever set up this computer to add one.";
const NO_MODEL = "Talking with Tolvo needs a model, and none is set up on this computer.";

/** Somebody to talk with, or to dictate to, or why there is nobody. */
export function partnerFrom(
  purpose: "talk" | "dictate",
  speech: SpeechService | undefined,
  provider: Provider | undefined,
  record: (used: Used) => void,
): Partner | string {
  if (!speech) return NO_SPEECH;
  if (purpose === "talk" && !provider) return NO_MODEL;
  return {
    listen: (onWords) => listenWith(speech, onWords),
    answer: provider ? thinkWith(provider, record) : async function* () {},
    speak: (text, signal) => speakWith(speech, text, signal),
  };
}

/** The model's client takes as long to load as everything else that the services need for their start. */
function thinkWith(...options: Parameters<typeof import("./thinking").createThinking>): Partner["answer"] {
  const thinking = import("./thinking").then(({ createThinking }) => createThinking(...options));
  return async function* (turn) {
    yield* (await thinking)(turn);
  };
}

/** Passes the sound on as it comes, in whole samples. */
async function* speakWith(service: SpeechService, text: string, signal: AbortSignal): AsyncGenerator<Buffer> {
  const stalled = new AbortController();
  const patience = setTimeout(() => stalled.abort(), PATIENCE_MS);
  try {
    const response = await askForSpeech(service, text, "pcm", firstSignal(signal, stalled.signal));
    if (!response.ok || !response.body) throw new Error(`it answered ${response.status}`);
    let rest: Buffer = Buffer.alloc(0);
    for await (const chunk of response.body) {
      patience.refresh();
      const sound = Buffer.concat([rest, chunk]);
      const whole = sound.length & ~1;
      if (whole > 0) yield sound.subarray(0, whole);
      rest = sound.subarray(whole);
    }
  } catch (error) {
    if (signal.aborted) throw error;
    console.error("[gateway] the speech service doesn't speak:", error);
    throw new PartnerTrouble("The speech service doesn't speak. Try again in a moment.");
  } finally {
    clearTimeout(patience);
  }
}
