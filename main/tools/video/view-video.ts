/** The assistant's tool that looks at still frames of a video: at most 12 a call, from ten minutes at most. */
import { extname } from "node:path";
import { z } from "zod";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { ensureLocal, type Hydrate } from "../../workspace/fetch-when-absent";
import { resolveInRoot } from "../../workspace/safe-paths";
import { closeRenderScratch, openRenderScratch, stageError } from "../documents/render-scratch";
import type { RunInSandbox } from "../jail/types";
import { lookAtVideo, type VideoWindow } from "./extract-frames";
import { parseVideoTime } from "./video-time";

const DEFAULT_FRAMES = 8;
const MAX_FRAMES = 12;
/** Longer than its three programs may take together. */
const TIMEOUT_MS = 400_000;

/**
 * Lower case with the dot, as refuseWhatIsNoVideo compares the lowered result of extname against
 * it.
 */
const VIDEO_EXTS: ReadonlySet<string> = new Set([
  ".mp4",
  ".mov",
  ".m4v",
  ".avi",
  ".mkv",
  ".webm",
  ".wmv",
  ".mpg",
  ".mpeg",
  ".3gp",
  ".mts",
  ".m2ts",
  ".flv",
]);
/**
 * These are refused like any other file that is no video; the list only serves to point the model
 * to the transcript instead.
 */
const AUDIO_EXTS: ReadonlySet<string> = new Set([
  ".mp3",
  ".m4a",
  ".wav",
  ".aac",
  ".flac",
  ".ogg",
  ".opus",
  ".wma",
  ".aif",
  ".aiff",
  ".amr",
]);

/**
 * The frame counts come from the constants that the schema uses too. The 10 minutes are written
 * out by hand and must agree with MAX_WINDOW_SEC in extract-frames.ts.
 */
const PROMPT = `Look at what a video shows: still frames from a time window, each stamped with its time. For silent dashcam, surveillance, body-camera or phone recordings and for events on screen. What is said comes from the transcript: read it first with readDocument, and let its "[HH:MM:SS]" lines tell you where to look.
startTime and endTime are required (seconds or HH:MM:SS), with at most 10 minutes between them. Frames come from changes of scene and from even steps (default ${DEFAULT_FRAMES}, max ${MAX_FRAMES}); a narrower window shows a moment more closely. "frames" gives the time of each image, in order.
Cite a frame as [filename.mp4 @ HH:MM:SS], with its time and no quote, and describe what the footage appears to show, never more than the frame supports.`;

/**
 * A string is checked here for its length alone. Whether it is a time is decided by
 * parseVideoTime, in readWindow.
 */
const time = () =>
  z.union([z.number().min(0), z.string().min(1).max(20)]).describe('Seconds (90) or a timestamp ("00:01:30", "1:30")');

export const createViewVideoTool = ({
  run,
  hydrate,
  reportCaught,
}: {
  run: RunInSandbox;
  /**
   * Handed to ensureLocal as it is; without it the tool can still view files that already lie in
   * the workspace.
   */
  hydrate?: Hydrate;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "viewVideo",
    userFacingName: () => "View video",
    isReadOnly: true,
    // Each call brings many pictures; one after another, the oldest ones are dropped first.
    isConcurrencySafe: false,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        path: z.string().describe("Workspace-relative video path, e.g. 'sources/dashcam.mp4'"),
        startTime: time(),
        endTime: time(),
        maxFrames: z
          .number()
          .int()
          .min(1)
          .max(MAX_FRAMES)
          .optional()
          .describe(`Frames to return (default ${DEFAULT_FRAMES}, max ${MAX_FRAMES})`),
      }),
    async *call({ path, startTime, endTime, maxFrames = DEFAULT_FRAMES }, { projectPath: root, abortSignal }) {
      // The path, the extension and the window are checked before the first progress event, so a
      // call that can't succeed fetches no file and opens no folder.
      const file = resolveInRoot(root, path);
      refuseWhatIsNoVideo(path);
      const window = readWindow(startTime, endTime);
      yield { type: "view", stage: "rendering", path };
      const local = await ensureLocal(root, path, hydrate);
      if (!local.ok) throw stageError("hydrate", `Cannot view ${path}: not materialized locally (${local.reason}).`);
      // Opened only once the file is there, and outside the try block, since a folder that failed
      // to open needs no closing. The error is retold with its code alone.
      const scratch = await openRenderScratch(root, reportCaught).catch((error) => {
        const code = errorCode(error);
        throw stageError("clear", `Could not prepare a render folder under .tolvo/render for ${path} (${code}).`);
      });
      // The folder is closed on success, on an error and when the generator is ended early. By
      // then the images are held as base64 in the result, so nothing still needs the files.
      try {
        const call = { path, file, root, scratch, run, signal: abortSignal, reportCaught };
        const result = await lookAtVideo(call, window, maxFrames);
        yield { type: "view", stage: "done", path };
        return result;
      } finally {
        await closeRenderScratch(scratch, reportCaught);
      }
    },
  });

function refuseWhatIsNoVideo(path: string): void {
  const extension = extname(path).toLowerCase();
  if (VIDEO_EXTS.has(extension)) return;
  const why = AUDIO_EXTS.has(extension)
    ? "is an audio recording — there is nothing to look at. readDocument returns its transcript."
    : "is not a video file. Use viewDocument for PDFs and photos, readDocument for text.";
  throw stageError("not-video", `${path} ${why}`);
}

/**
 * Both forms become seconds before they are compared, so 90 and "1:30" are equal and refused as an
 * empty window. The video's length is not known yet; fitWindow checks the start against it later.
 */
function readWindow(startTime: number | string, endTime: number | string): VideoWindow {
  const [start, end] = [parseVideoTime(startTime), parseVideoTime(endTime)];
  if (start !== undefined && end !== undefined && end > start) return { start, end };
  throw stageError(
    "window",
    "startTime and endTime must be times (seconds or HH:MM:SS), with endTime after startTime.",
  );
}
