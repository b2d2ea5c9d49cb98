/** Takes still frames from a video. Every program that reads it runs in the jail. */
import { AS_ONE_FILE } from "../../../shared/documents/recording-forms";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import type { ToolImage } from "../../agent/conversation";
import { type RenderScratch, readRenderedFile, stageError } from "../documents/render-scratch";
import { ENCODE_PY, VIEW_MAX_SIDE_PX } from "../documents/render-scripts";
import { isolatedPythonArgs } from "../jail/shipped-programs";
import type { RunInSandbox, SandboxResult, SandboxRunOptions } from "../jail/types";
import frames from "./frames.py?raw";
import { formatVideoTime } from "./video-time";

/**
 * Both sources are joined into one program text, which isolatedPythonArgs hands to Python in
 * packFrames. ENCODE_PY comes first, so whatever it defines exists before the second part runs.
 */
const FRAMES_PY = `${ENCODE_PY}\n${frames}`;
const SCENE_THRESHOLD = 0.3;
/**
 * Bounds how many stills ffmpeg writes, however many scene changes the window holds. packFrames
 * then hands these candidates on together with the number the caller wants.
 */
const MAX_CANDIDATES = 48;
const MAX_WINDOW_SEC = 600;
const STILL_WINDOW_SEC = 30;
/**
 * These names come from a program's output, so only a bare name such as f1.png or f012.jpg gets as
 * far as readRenderedFile. A slash or ".." cannot match, nor can a candidate such as c001.jpg.
 */
const FRAME_FILE = /^f\d{1,3}\.(?:png|jpg)$/;

export type VideoWindow = { start: number; end: number };
export type VideoCall = {
  /** As the model named it, for what it is told. */
  path: string;
  /** Where the video lies. */
  file: string;
  root: string;
  scratch: RenderScratch;
  run: RunInSandbox;
  signal: AbortSignal;
  reportCaught: ReportCaught;
};

/**
 * The order matters: probe refuses a file without a picture before the long extraction starts, and
 * its duration is what fitWindow cuts the window to. Each step throws a stage error on failure, so
 * a result is returned only when all of them have run. Frames lost in readBack don't fail the
 * call; they end up in the note.
 */
export async function lookAtVideo(call: VideoCall, wanted: VideoWindow, count: number) {
  const duration = await probe(call);
  const { window, note: cut } = fitWindow(call.path, wanted, duration);
  const times = await takeCandidates(call, window, count);
  const found = await packFrames(call, times, count);
  const { images, frames, notes } = await readBack(call, found);
  // A short window may well hold a single picture, so the remark is made only above 30 seconds:
  // one image from 0–120 gets it, one from 0–20 does not.
  if (images.length === 1 && window.end - window.start > STILL_WINDOW_SEC) {
    notes.push("Only one distinct frame in this window — the picture does not change (e.g. a parked camera).");
  }
  // The cut note is undefined when the window was not capped. With nothing to say the joined text
  // is empty, and the result then has no note at all.
  const note = [cut, ...notes].filter(Boolean).join(" ");
  return {
    path: call.path,
    ...(duration !== undefined && { durationSec: Math.round(duration * 10) / 10 }),
    window: { start: formatVideoTime(window.start), end: formatVideoTime(window.end) },
    frames,
    images,
    ...(note && { note }),
  };
}

/** The video's length, when it tells one. */
async function probe(call: VideoCall): Promise<number | undefined> {
  const { path, file } = call;
  const ran = await runFor(call, {
    command: "ffprobe",
    args: ["-v", "error", ...AS_ONE_FILE, "-show_entries", "format=duration:stream=codec_type", "-of", "json", file],
    timeoutMs: 30_000,
    maxOutputBytes: 256 * 1024,
  });
  if (ran.code !== 0) throw stageError("probe", `Could not read ${path} as a video ${howItEnded(ran)}`);
  let found: { streams?: { codec_type?: string }[]; format?: { duration?: string } };
  try {
    found = JSON.parse(ran.stdout);
  } catch {
    throw stageError("probe", `Could not read ${path} as a video: ffprobe output was not JSON.`);
  }
  // An audio file can be probed without error, so the exit code alone is not enough. A missing
  // stream list counts as no picture too.
  if (!found.streams?.some((stream) => stream.codec_type === "video")) {
    throw stageError("not-video", `${path} has no video picture (audio only). readDocument returns its transcript.`);
  }
  // A missing or non-numeric duration becomes NaN, which fails the comparison and gives undefined.
  // The call then goes on without a known length.
  const duration = Number(found.format?.duration);
  return duration > 0 && Number.isFinite(duration) ? duration : undefined;
}

/**
 * An unknown length counts as infinite, so no start is too late and the end stays as asked, apart
 * from the ten-minute cap.
 */
function fitWindow(path: string, { start, end }: VideoWindow, duration = Number.POSITIVE_INFINITY) {
  if (start >= duration) {
    const length = formatVideoTime(duration);
    throw stageError("window", `The window starts at ${formatVideoTime(start)}, but ${path} is only ${length} long.`);
  }
  const window = { start, end: Math.min(end, duration) };
  // The video's end is applied before the cap. Asked for 100–900 in a video of 800 seconds, the
  // end first becomes 800; 700 seconds are still too many, so it becomes 700 and the note says
  // 00:01:40–00:11:40.
  if (window.end - start <= MAX_WINDOW_SEC) return { window };
  window.end = start + MAX_WINDOW_SEC;
  const shown = `${formatVideoTime(start)}–${formatVideoTime(window.end)}`;
  return {
    window,
    note: `Windows are capped at 10 minutes — showing ${shown}. Call again with a later startTime for more.`,
  };
}

/** Leaves c001.jpg, c002.jpg, … and answers where in the video each of them stands. */
async function takeCandidates(call: VideoCall, { start, end }: VideoWindow, count: number): Promise<number[]> {
  const { path, file, scratch } = call;
  // With -ss and -t ahead of -i, ffmpeg seeks in the input and its timestamps start again near
  // zero at the window's start. showinfo writes at level info, so a quieter log level would leave
  // no times to read. The vfr mode keeps ffmpeg from filling the gaps between selected frames with
  // repeats.
  const ran = await runFor(call, {
    command: "ffmpeg",
    args: [
      "-hide_banner",
      "-nostdin",
      "-loglevel",
      "info",
      ...AS_ONE_FILE,
      "-ss",
      start.toFixed(3),
      "-t",
      (end - start).toFixed(3),
      "-i",
      file,
      "-an",
      "-sn",
      "-dn",
      "-vf",
      frameSelectFilter((end - start) / count),
      "-fps_mode",
      "vfr",
      "-frames:v",
      String(MAX_CANDIDATES),
      "-q:v",
      "2",
      `${scratch.rel}/c%03d.jpg`,
    ],
    timeoutMs: 240_000,
    maxOutputBytes: 2 * 1024 ** 2,
  });
  // Turns times within the window into times within the whole video: with a start of 30, a logged
  // 50 becomes 80. A slightly negative first timestamp is raised to zero, so no frame is dated
  // before the window.
  const times = showinfoTimes(ran.stderr).map((time) => start + Math.max(0, time));
  if (ran.code === 0 && times.length > 0) return times;
  // At level info the log is long, and the cause of a failure tends to stand at its end.
  const last = ran.stderr.trim().split("\n").slice(-4).join(" ");
  const why = ran.code === 0 ? ", no frames in that window" : "";
  throw stageError("extract", `Could not take frames from ${path} ${howItEnded({ ...ran, stderr: last }, why)}`);
}

/** Frames at changes of scene, and at even steps between them. */
export function frameSelectFilter(step: number): string {
  // A window of 60 seconds and 4 frames give a step of 15. One second and 8 frames would give
  // 0.13, which is raised to half a second.
  const seconds = Math.max(0.5, Math.round(step * 100) / 100);
  // The plus signs work as "or": the first frame, a change of scene, or enough time since the last
  // selected frame. A scene change also restarts that wait. The quotes keep the commas from being
  // read as the end of the filter.
  const wanted = `eq(n,0)+gt(scene,${SCENE_THRESHOLD})+gte(t-prev_selected_t,${seconds})`;
  // The width is only ever reduced, and -2 keeps the proportions with an even height. showinfo
  // stands behind select, so it logs the chosen frames alone.
  return `select='${wanted}',scale='min(${VIEW_MAX_SIDE_PX},iw)':-2,showinfo`;
}

export function showinfoTimes(log: string): number[] {
  const lines = log.matchAll(/\[Parsed_showinfo_\d+ @ \w+\] n: *\d+ pts: *-?\d+ pts_time:(-?[\d.]+)/g);
  return [...lines].map(([, seconds]) => Number(seconds));
}

/**
 * The fields are unknown because they are parsed from a program's output; readBack checks them
 * before use.
 */
type FoundFrame = { t?: unknown; file?: unknown; mediaType?: unknown };

async function packFrames(call: VideoCall, times: number[], count: number): Promise<FoundFrame[]> {
  const { path, scratch } = call;
  const ran = await runFor(call, {
    command: "python3",
    args: isolatedPythonArgs(FRAMES_PY, scratch.rel, String(count), JSON.stringify(times)),
    timeoutMs: 120_000,
    maxOutputBytes: 1024 ** 2,
  });
  const failure = `Could not prepare frames from ${path}`;
  // A non-zero exit and an unreadable last line are treated alike. A script that ends normally may
  // still report an error of its own, which is handled separately below.
  const report = ran.code === 0 ? lastJsonLine(ran.stdout) : undefined;
  if (!report) throw stageError("frames", `${failure} ${howItEnded(ran)}`);
  if (report.error) throw stageError("frames", `${failure}: ${report.error}`, report.errorClass);
  return report.frames ?? [];
}

/**
 * Only the last line counts, so anything printed earlier does no harm. Empty output makes
 * JSON.parse throw and gives undefined.
 */
function lastJsonLine(text: string): { frames?: FoundFrame[]; error?: string; errorClass?: string } | undefined {
  try {
    return JSON.parse(text.trim().split("\n").at(-1) ?? "");
  } catch {
    return undefined;
  }
}

async function readBack({ root, scratch, reportCaught }: VideoCall, found: FoundFrame[]) {
  const images: ToolImage[] = [];
  const frames: { frame: number; at: string }[] = [];
  let oversize = 0;
  let unreadable = 0;
  for (const { file, t, mediaType } of found) {
    if (typeof file !== "string" || !FRAME_FILE.test(file) || typeof t !== "number") continue;
    try {
      const data = await readRenderedFile(root, scratch, file);
      if (data === "oversize") {
        oversize++;
        continue;
      }
      // Numbered by what was read back, not by position in the list: if the second of three frames
      // is too large, the others become 1 and 2. This keeps "frames" and the images' pageNumber in
      // step.
      const frame = images.length + 1;
      const type = mediaType === "image/png" ? "image/png" : "image/jpeg";
      images.push({ mediaType: type, data: data.toString("base64"), pageNumber: frame });
      frames.push({ frame, at: formatVideoTime(t) });
    } catch (error) {
      // One unreadable frame must not cost the others, so the error is reported by its code and
      // the loop goes on.
      reportCaught("tool-view-video", `read-frame:${errorCode(error)}`);
      unreadable++;
    }
  }
  const notes = [
    ...(oversize ? [`${oversize} frame(s) were too large to attach even after downscaling.`] : []),
    ...(unreadable ? [`${unreadable} frame(s) were taken but could not be read back — call again to see them.`] : []),
  ];
  return { images, frames, notes };
}

/**
 * Starts each of the three programs under the same root, abort signal and ban on forking. Their
 * time limits of 30, 240 and 120 seconds add up to 390, which has to stay below the tool's own
 * 400.
 */
const runFor = ({ run, root, signal }: VideoCall, options: Omit<SandboxRunOptions, "root">) =>
  run({ root, signal, denyFork: true, ...options });

function howItEnded({ code, killedReason, stderr }: SandboxResult, why = ""): string {
  const ending = `(exit ${code ?? "none"}${killedReason ? `, ${killedReason}` : ""}${why})`;
  const said = stderr.trim().slice(-400);
  return said ? `${ending}: ${said}` : ending;
}
