/*
 * Runs the video tool from its input to its result on small recordings that ffmpeg makes before
 * the first test. The programs are real and run through the real sandbox, so ffmpeg, ffprobe and
 * Python must be installed under /usr/bin. All tests share one workspace, and several check that
 * no render folder is left behind, after a success as after a refusal. The parsing of times is
 * tested on its own at the end.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { runInSandbox } from "../jail/run";
import { makeWorkspace, runTool, toolContext } from "../testing";
import { parseVideoTime } from "./video-time";
import { createViewVideoTool } from "./view-video";

const root = makeWorkspace({
  "sources/broken.mp4": "no video",
  // It would show another document's pictures as its own.
  "sources/playlist.mp4": "ffconcat version 1.0\nfile scenes.mp4\n",
});
/**
 * No hydrate function is given, so a file that is absent from the workspace stays absent and ends
 * at the hydrate stage.
 */
const tool = createViewVideoTool({ run: runInSandbox, reportCaught: () => undefined });
const view = (path: string, startTime: number | string, endTime: number | string, maxFrames = 8) =>
  runTool(tool, { path: `sources/${path}`, startTime, endTime, maxFrames }, toolContext(root));

/** Two minutes: every ten seconds another colour, or one grey picture throughout. */
function record(name: string, ...source: string[]): void {
  const args = ["-v", "error", ...source, "-pix_fmt", "yuv420p", join(root, "sources", name)];
  // With the log level at error, ffmpeg prints nothing on success, so an empty stderr shows that
  // the recording was made.
  expect(spawnSync("/usr/bin/ffmpeg", args, { encoding: "utf8" }).stderr).toBe("");
}

beforeAll(() => {
  process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";
  process.env.TOLVO_SKILL_FFMPEG = "/usr/bin/ffmpeg";
  process.env.TOLVO_SKILL_FFPROBE = "/usr/bin/ffprobe";
  // T is the time in seconds, so the brightness steps by 70 every ten seconds and wraps at 255: 0,
  // 70, 140, 210, then 25.
  const scenes = "color=gray:s=320x240:r=5:d=120,geq=lum='mod(floor(T/10)*70,255)':cb=128:cr=128";
  record("scenes.mp4", "-f", "lavfi", "-i", scenes);
  record("parked.mp4", "-f", "lavfi", "-i", "color=gray:s=320x240:r=1:d=120");
  spawnSync("/usr/bin/ffmpeg", ["-f", "lavfi", "-i", "sine=d=2", join(root, "sources/sound.mp4")]);
});

test("frames of a window come in order, stamped with their time in the whole video", async () => {
  const { images, ...result } = await view("scenes.mp4", "0:30", "00:01:30", 4);
  expect(result).toMatchObject({ durationSec: 120, window: { start: "00:00:30", end: "00:01:30" } });
  expect(result.frames).toHaveLength(4);
  // The last colour within the window begins at 80 seconds. Times counted from the window's start
  // would read 00:00:00 and 00:00:50 instead.
  expect([result.frames[0].at, result.frames[3].at]).toEqual(["00:00:30", "00:01:20"]);
  expect(images.map(({ pageNumber }: { pageNumber: number }) => pageNumber)).toEqual([1, 2, 3, 4]);
  expect(readdirSync(join(root, ".tolvo/render"))).toEqual([]);
});

test("a picture that does not change is shown once, and a window is cut to the video", async () => {
  // The end of 900 is first cut to the length of 120 seconds, so the ten-minute cap never applies
  // and adds no note.
  const result = await view("parked.mp4", 0, 900);
  expect(result).toMatchObject({
    window: { end: "00:02:00" },
    note: expect.stringContaining("Only one distinct frame"),
  });
  expect(result.images).toHaveLength(1);
});

// The rows fail at different depths: at the window's own check, against the video's length, in
// ffprobe, by the file extension, and at fetching. speech.M4A and notes.txt don't exist, which
// shows that the extension is judged before the file is looked for.
test.each([
  ["scenes.mp4", 90, "1:30", "endTime after startTime. [stage:window]"],
  ["scenes.mp4", 130, 140, "starts at 00:02:10, but sources/scenes.mp4 is only 00:02:00 long. [stage:window]"],
  ["sound.mp4", 0, 1, "has no video picture (audio only)"],
  ["broken.mp4", 0, 1, "[stage:probe]"],
  ["playlist.mp4", 0, 1, "[stage:probe]"],
  ["speech.M4A", 0, 1, "is an audio recording"],
  ["notes.txt", 0, 1, "is not a video file"],
  ["missing.mp4", 0, 1, "[stage:hydrate]"],
])("%s from %s to %s: %s", async (path, start, end, complaint) => {
  await expect(view(path, start, end)).rejects.toThrow(complaint);
  // Some refusals come before a render folder is opened, so its parent may not exist yet.
  expect(existsSync(join(root, ".tolvo/render")) ? readdirSync(join(root, ".tolvo/render")) : []).toEqual([]);
});

test("times are seconds or clock times", () => {
  // "75:00" fails on its minutes and "1:75" on its seconds, though either could be worked out as a
  // number.
  const times = [90, "90.5", "1:30", "01:01:30", "75:00", "1:75", -1, "soon"];
  expect(times.map(parseVideoTime)).toEqual([90, 90.5, 90, 3690, undefined, undefined, undefined, undefined]);
});
