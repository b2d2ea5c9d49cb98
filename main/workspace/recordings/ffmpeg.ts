/** Makes the small speech file of a recording, in several parts when the recording is longer than four hours. */
import { spawn } from "node:child_process";
import { readdir } from "node:fs/promises";
import { basename, join, win32 } from "node:path";
import { AS_ONE_FILE } from "../../../shared/documents/recording-forms";

const PROBE_LIMIT_MS = 60_000;
const CONVERSION_LIMIT_MS = 60 * 60_000;
const MAX_JOB_SECONDS = 14_400;
const SEGMENT_SECONDS = 12_600;
const SPEECH = "-vn -ac 1 -ar 16000 -c:a libopus -b:a 24k".split(" ");
const KEPT_OUTPUT_CHARS = 500;

export type MediaPrograms = { ffmpeg: string; ffprobe: string };

/** The length in seconds. */
export async function probeDuration({ ffprobe }: MediaPrograms, file: string): Promise<number> {
  const order = "-v error -show_entries format=duration -of default=noprint_wrappers=1:nokey=1".split(" ");
  const seconds = Number.parseFloat((await run(ffprobe, [...AS_ONE_FILE, ...order, file], PROBE_LIMIT_MS)).trim());
  if (!Number.isFinite(seconds) || seconds <= 0) throw new Error(`ffprobe returned no duration for ${file}`);
  return seconds;
}

/** Makes the small speech files of a recording: one, or several when it is very long. */
export async function extractSpeech(
  { ffmpeg }: MediaPrograms,
  source: string,
  seconds: number,
  folder: string,
): Promise<string[]> {
  const convert = (...target: string[]) =>
    run(ffmpeg, ["-y", ...AS_ONE_FILE, "-i", source, ...SPEECH, ...target], CONVERSION_LIMIT_MS);
  if (seconds <= MAX_JOB_SECONDS) {
    await convert(join(folder, "sidecar.ogg"));
    return [join(folder, "sidecar.ogg")];
  }
  await convert("-f", "segment", "-segment_time", String(SEGMENT_SECONDS), join(folder, "sidecar_%03d.ogg"));
  const parts = (await readdir(folder)).filter((name) => /^sidecar_\d+\.ogg$/.test(name)).sort();
  if (parts.length === 0) throw new Error("ffmpeg produced no segments");
  return parts.map((name) => join(folder, name));
}

/** Gives the standard output. A program that hangs would hold up the recordings of every matter. */
export function run(program: string, args: string[], limitMs: number): Promise<string> {
  const name = basename(win32.basename(program));
  return new Promise((done, fail) => {
    const child = spawn(program, args, { stdio: ["ignore", "pipe", "pipe"] });
    let isLate = false;
    const stop = () => child.kill("SIGKILL");
    const limit = setTimeout(() => {
      isLate = true;
      stop();
    }, limitMs);
    // It would go on for an hour after the application.
    process.once("exit", stop);
    const release = () => {
      clearTimeout(limit);
      process.off("exit", stop);
    };
    let output = "";
    let problems = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (problems = (problems + text).slice(-KEPT_OUTPUT_CHARS)));
    child.on("error", (error) => {
      release();
      fail(error);
    });
    child.on("close", (code) => {
      release();
      if (code === 0) return done(output);
      fail(new Error(isLate ? `${name} timed out` : `${name} exited ${code}: ${problems}`));
    });
  });
}
