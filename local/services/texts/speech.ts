/** Has a recording written down by a speech service, a piece at a time: one may last for ten hours. */
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Heard } from "../../../backend/lib/reading/readingService";
import { AS_ONE_FILE } from "../../../shared/documents/recording-forms";
import { isRecord } from "../../../shared/is-record";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";
import { outputOf } from "./programs/problems";
import { runProgram } from "./programs/run-program";
import { withCopy } from "./programs/work-copy";

/** A service of the widespread `/v1/audio` form. */
export type SpeechService = { url: string; key?: string | undefined; model: string };

/** Ten minutes of speech are some 2 MB in this form, which every service takes. */
const PIECE_S = 600;
/**
 * One channel at 32 kilobits a second: 600 seconds make 2.4 million bytes. Pictures in the
 * recording are dropped.
 */
const SOUND = ["-vn", "-ac", "1", "-ar", "16000", "-b:a", "32k"];
const PATIENCE_MS = 240_000;

/**
 * Without an address there is no service. Slashes at its end go, since the path added later begins
 * with one.
 */
export function speechFrom(variables: Record<string, string | undefined>): SpeechService | undefined {
  const { TOLVO_SPEECH_URL: url, TOLVO_SPEECH_KEY: key, TOLVO_SPEECH_MODEL: model = "whisper-1" } = variables;
  return url ? { url: url.replace(/\/+$/, ""), key, model } : undefined;
}

/**
 * Hears one piece for each call. The caller comes back with `next` as `fromSecond` until an answer
 * has no `next`.
 */
export async function transcribe(
  objects: Objects,
  storageKey: string,
  fromSecond: number,
  service = speechFrom(process.env),
): Promise<Heard> {
  if (!service) return { state: "no_service" };
  return withCopy(objects, storageKey, async (path, folder) => {
    const { hasSound, seconds } = await probe(path);
    if (!hasSound) return { state: "no_sound" };
    const piece = join(folder, `${randomUUID()}.mp3`);
    // Placed before the input, the start and the length apply to reading it, so what lies before
    // the piece needn't be converted.
    const part = [...AS_ONE_FILE, "-ss", String(fromSecond), "-t", String(PIECE_S), "-i", path];
    outputOf(await runProgram("ffmpeg", ["-v", "error", "-y", ...part, ...SOUND, piece], { seconds: 300 }));
    const sound = new Blob([await readFile(piece)], { type: "audio/mpeg" });
    const segments = await writeDown(service, sound, "recording.mp3", AbortSignal.timeout(PATIENCE_MS));
    const end = fromSecond + PIECE_S;
    // A lone segment is kept, not held back: had it begun with the piece, `next` would be the
    // second this call started from, and the caller would never get on.
    const isLastPiece = end >= seconds;
    // The cut goes through somebody's words: what began last is heard again, whole, in the next piece.
    const cut = isLastPiece || segments.length < 2 ? undefined : segments.pop();
    const lines = segments.map(({ start, text }) => ({ second: Math.floor(fromSecond + start), text }));
    // From second 600, a last segment that starts at 590.5 is left out and `next` is 1190.5; with
    // nothing held back it is 1200.
    return { state: "heard", lines, ...(!isLastPiece && { next: cut ? fromSecond + cut.start : end }) };
  });
}

async function probe(path: string): Promise<{ hasSound: boolean; seconds: number }> {
  const fields = ["-show_entries", "format=duration:stream=codec_type", "-of", "json"];
  const found = JSON.parse(outputOf(await runProgram("ffprobe", ["-v", "error", ...AS_ONE_FILE, ...fields, path])));
  const streams: { codec_type?: string }[] = found.streams ?? [];
  return {
    hasSound: streams.some((stream) => stream.codec_type === "audio"),
    seconds: Number(found.format?.duration) || 0,
  };
}

type Segment = { start: number; text: string };

/**
 * The starts it answers with count from the beginning of the sound it was given; `transcribe` adds
 * where the piece lies in the recording.
 */
export async function writeDown(
  { url, key, model }: SpeechService,
  sound: Blob,
  name: string,
  signal: AbortSignal,
): Promise<Segment[]> {
  const form = new FormData();
  form.set("file", sound, name);
  form.set("model", model);
  // This form of answer has the segments with their times; the plain one would have the text
  // alone.
  form.set("response_format", "verbose_json");
  form.append("timestamp_granularities[]", "segment");
  // No content type is set here: `fetch` writes it itself, with the boundary that separates the
  // fields of the form.
  const response = await fetch(`${url}/v1/audio/transcriptions`, {
    method: "POST",
    headers: key ? { authorization: `Bearer ${key}` } : {},
    body: form,
    signal,
  });
  if (!response.ok) throw new HttpError(502, `The speech service answered ${response.status}.`);
  const answer: unknown = await response.json();
  // An answer without a list of segments counts as silence, not as a failure.
  const segments = isRecord(answer) && Array.isArray(answer.segments) ? answer.segments : [];
  return segments.flatMap((segment: unknown) => {
    // The answer comes from outside, so an entry without a text or a start in numbers is passed
    // over, and the others still count.
    if (!isRecord(segment) || typeof segment.text !== "string" || typeof segment.start !== "number") return [];
    const text = segment.text.replace(/\s+/g, " ").trim();
    return text ? [{ start: segment.start, text }] : [];
  });
}
