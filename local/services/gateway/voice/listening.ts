/**
 * Turns speech into text between two pauses, and decides how long a pause ends a piece and which sounds are no speech.
 */
import { goOnWith } from "../../../../shared/text/dictated";
import { wavOf } from "../../../wav";
import { type SpeechService, writeDown } from "../../texts/speech";
import { type Ear, PATIENCE_MS, PartnerTrouble } from "./partner";
import { BYTES_A_MS, HEARD_RATE, isLoud, quietestPlace } from "./sound";

const PAUSE_MS = 600;
/** Somebody who speaks on and on wants to see their words: after some seconds a breath is enough. */
const LONG_BYTES = 4000 * BYTES_A_MS;
const BREATH_MS = 200;
/** A click or a breath is no word, and services make words up for it. */
const LEAST_SPEECH_MS = 80;
/** Kept from before the first loud sound: words begin softly. */
const LEAD_BYTES = 300 * BYTES_A_MS;
/** Who doesn't even breathe is cut where it is quietest, which is hardly ever inside a word. */
const LONGEST_BYTES = 8000 * BYTES_A_MS;

export function listenWith(service: SpeechService, onWords: (text: string) => void): Ear {
  let piece: Buffer[] = [];
  let speechMs = 0;
  let quietMs = 0;
  const texts: Promise<string>[] = [];
  let failure: unknown;

  /** Somebody who speaks on begins the next piece where this one was cut. */
  const closePiece = (speaksOn = false) => {
    const all = Buffer.concat(piece);
    const end = speaksOn ? quietestPlace(all, LONG_BYTES) : all.length;
    const [sound, rest] = [all.subarray(0, end), all.subarray(end)];
    const hasSpeech = speechMs >= LEAST_SPEECH_MS;
    piece = rest.length > 0 ? [rest] : [];
    speechMs = isLoud(rest) ? rest.length / BYTES_A_MS : 0;
    quietMs = 0;
    if (!hasSpeech) return;
    const text = wordsOf(service, sound);
    texts.push(text);
    Promise.all(texts).then(
      (heard) => onWords(joined(heard)),
      (error) => {
        failure = error;
      },
    );
  };

  return {
    take(pcm) {
      // Nobody should go on speaking to a service that has stopped listening.
      if (failure) throw failure;
      const ms = pcm.length / BYTES_A_MS;
      piece.push(pcm);
      if (isLoud(pcm)) {
        speechMs += ms;
        quietMs = 0;
      } else quietMs += ms;
      if (speechMs === 0) piece = lastOf(piece, LEAD_BYTES);
      else if (quietMs >= (sizeOf(piece) < LONG_BYTES ? PAUSE_MS : BREATH_MS)) closePiece();
      else if (sizeOf(piece) >= LONGEST_BYTES) closePiece(true);
    },
    async finish() {
      closePiece();
      return joined(await Promise.all(texts));
    },
  };
}

async function wordsOf(service: SpeechService, pcm: Buffer): Promise<string> {
  const sound = new Blob([new Uint8Array(wavOf(pcm, HEARD_RATE))], { type: "audio/wav" });
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const ask = () => writeDown(service, sound, "speech.wav", signal);
  try {
    // What was said is worth a second try.
    const segments = await ask().catch(ask);
    return joined(segments.map(({ text }) => text));
  } catch (error) {
    console.error("[gateway] speech could not be written down:", error);
    throw new PartnerTrouble("The speech service doesn't answer. Try again in a moment.");
  }
}

const joined = (texts: string[]) =>
  texts.filter(Boolean).reduce((said, next) => (said ? `${said} ${goOnWith(said, next)}` : next), "");
const sizeOf = (pieces: Buffer[]) => pieces.reduce((sum, { length }) => sum + length, 0);

function lastOf(pieces: Buffer[], bytes: number): Buffer[] {
  let from = pieces.length;
  for (let kept = 0; from > 0 && kept < bytes; ) kept += pieces[--from]?.length ?? 0;
  return pieces.slice(from);
}
