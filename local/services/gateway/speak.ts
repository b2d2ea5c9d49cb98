/** Speaks a text: by the speech service that was given, else by a program of this machine. */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { HttpError } from "../http";
import { MissingProgram, runProgram } from "../texts/programs/run-program";
import { type SpeechService, speechFrom } from "../texts/speech";

export type Sound = { type: string; bytes: Buffer };

const SPEAKING_MODEL = "tts-1";
/**
 * Covers the whole exchange in speakText, including the reading of the sound after the headers
 * have come.
 */
const PATIENCE_MS = 14_000;
const WORDS_A_MINUTE = 165;

export async function speakText(text: string, variables = process.env): Promise<Sound> {
  const service = speechFrom(variables);
  if (!service) return speakHere(text);
  const response = await askForSpeech(service, text, "mp3", AbortSignal.timeout(PATIENCE_MS), variables);
  // Whatever status the service refused with, callers see 502. A timeout isn't caught here and
  // rejects with its own error.
  if (!response.ok) throw new HttpError(502, "The speech service refused.", "speech_refused");
  return { type: "audio/mpeg", bytes: Buffer.from(await response.arrayBuffer()) };
}

/** Sound in the form asked for: "pcm" has 24,000 samples a second. */
export function askForSpeech(
  service: SpeechService,
  text: string,
  response_format: "mp3" | "pcm",
  signal: AbortSignal,
  { TOLVO_SPEECH_VOICE: voice = "alloy" } = process.env,
): Promise<Response> {
  // Without a key the authorization header is left out altogether.
  return fetch(`${service.url}/v1/audio/speech`, {
    method: "POST",
    headers: { "content-type": "application/json", ...(service.key && { authorization: `Bearer ${service.key}` }) },
    body: JSON.stringify({ model: SPEAKING_MODEL, voice, input: text, response_format }),
    signal,
  });
}

async function speakHere(text: string): Promise<Sound> {
  // A folder for each call keeps two texts spoken at once from writing the same file.
  const folder = await mkdtemp(join(tmpdir(), "tolvo-speech-"));
  const file = join(folder, "speech.wav");
  try {
    // The text goes in through standard input, so one that begins with "-" isn't taken for an
    // option.
    const { code, problem } = await runProgram(
      "espeak-ng",
      ["-v", "en-us", "-s", String(WORDS_A_MINUTE), "-w", file, "--stdin"],
      { input: text, seconds: 10 },
    );
    if (code !== 0) throw new Error(`espeak-ng failed: ${problem}`);
    // Waiting here matters: the folder is removed in `finally`, so the file must have been read by
    // then.
    return { type: "audio/wav", bytes: await readFile(file) };
  } catch (error) {
    // Only a missing program becomes the 503 with advice; a failed run, such as the error thrown
    // above, passes through unchanged.
    if (!(error instanceof MissingProgram)) throw error;
    throw new HttpError(503, "Reading aloud needs a speech service or the program espeak-ng.", "voice_unavailable");
  } finally {
    // With `force`, a folder that is already gone raises no error that would replace the result.
    await rm(folder, { recursive: true, force: true });
  }
}
