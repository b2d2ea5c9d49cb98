/*
 * Runs the drain with the real ffmpeg and ffprobe against a backend made of one temporary folder
 * and a few arrays. Downloads and uploads become file copies, while attempts, handoffs and reports
 * are collected for the assertions. The clock is a variable that the tests move by hand, so hours
 * of waiting pass at once. The folder outlives each test: the first one makes the two recordings
 * that the second needs, so their order matters.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { run } from "./ffmpeg";
import { createSidecarDrain, type Handoff, type SidecarBackend } from "./make-speech-files";

const HOUR_MS = 60 * 60_000;
const folder = mkdtempSync(join(tmpdir(), "recordings-"));
const programs = { ffmpeg: "ffmpeg", ffprobe: "ffprobe" };

let handoffs: Handoff[];
let attempts: string[];
let reports: { area: string; step?: string }[];
let time: number;

const backend: SidecarBackend = {
  // A recording leaves the queue once it is handed over, so later passes see only the broken one.
  listWaiting: async () =>
    ["broken", "hearing"]
      .filter((id) => !handoffs.some(({ documentId }) => documentId === id))
      .map((documentId) => ({ documentId, sizeBytes: 1 })),
  recordAttempt: async (id) => attempts.push(id),
  downloadUrl: async (id) => join(folder, `${id}.mp4`),
  download: async (url, path) => copyFileSync(url, path),
  // The storage key is the plain file name, so an upload lands beside the recordings, where
  // ffprobe can read it afterwards.
  uploadTicket: async ({ filename }) => ({ uploadUrl: "", storageKey: filename, requiredHeaders: {} }),
  upload: async (ticket, path) => {
    writeFileSync(join(folder, ticket.storageKey), readFileSync(path));
    return { ok: true, status: 200 };
  },
  handOff: async (handoff) => handoffs.push(handoff),
};

const open = (more: Partial<SidecarBackend> = {}) =>
  createSidecarDrain({
    backend: { ...backend, ...more },
    programs: () => programs,
    tempFolder: join(folder, "work"),
    reportCaught: (area, reason) => reports.push({ area, step: reason }),
    reportError: (area, _error, ids) => reports.push({ area, ...(ids?.step && { step: ids.step }) }),
    now: () => time,
  });

beforeEach(() => {
  handoffs = [];
  attempts = [];
  reports = [];
  time = 0;
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
});

test("a recording gets its speech file, and a broken one beside it only waits longer each time", async () => {
  const film = "-v error -f lavfi -i sine=duration=3 -f lavfi -i color=duration=3:size=64x64 -y".split(" ");
  execFileSync("ffmpeg", [...film, join(folder, "hearing.mp4")]);
  // A playlist, of what somebody else has on this computer.
  const list = ["#EXTM3U", "#EXT-X-TARGETDURATION:9", "#EXTINF:3,", `file://${folder}/hearing.mp4`, "#EXT-X-ENDLIST"];
  writeFileSync(join(folder, "broken.mp4"), list.join("\n"));
  const drain = open();
  await drain.drainMatter("m1");
  expect(handoffs).toEqual([
    { documentId: "hearing", audioKeys: ["hearing.ogg"], segmentOffsetsSec: [0], durationMs: expect.any(Number) },
  ]);
  expect(handoffs[0]?.durationMs).toBeGreaterThan(2_900);
  const probe = "-v error -show_entries stream=codec_name,sample_rate,channels -of csv=p=0".split(" ");
  const stream = execFileSync("ffprobe", [...probe, join(folder, "hearing.ogg")], { encoding: "utf8" });
  expect(stream.trim()).toMatch(/^opus,\d+,1$/);
  expect(reports).toEqual([{ area: "sidecar-drain-doc", step: "probe" }]);
  expect(existsSync(join(folder, "work/hearing"))).toBe(false);

  // Ten hours in half-hour steps. The waits of 10, 20, 40, 60 and 60 minutes put the attempts at
  // 0, 0.5, 1, 2, 3 and 4 hours; after the sixth the drain leaves the recording alone.
  for (let pass = 0; pass < 20; pass++) {
    time += HOUR_MS / 2;
    await drain.drainMatter("m1");
  }
  expect(attempts.filter((id) => id === "broken")).toHaveLength(6);
});

test("a refused upload is not handed over; a queue that fails is asked less often", async () => {
  // A new drain has no memory of earlier failures, so the broken recording is tried again and
  // reports its step before the refused upload.
  await open({ upload: async () => ({ ok: false, status: 403 }) }).drainMatter("m1");
  expect(reports.map(({ step }) => step)).toEqual(["probe", "upload"]);
  expect(handoffs).toEqual([]);

  const listWaiting = vi.fn(async () => {
    throw new Error("down");
  });
  const drain = open({ listWaiting });
  // The loop variable is the drain's own clock. Of 18 passes, ten minutes apart, only those at 0,
  // 20, 60 and 120 minutes reach the backend.
  for (time = 0; time < 3 * HOUR_MS; time += HOUR_MS / 6) await drain.drainMatter("m1");
  expect(listWaiting).toHaveBeenCalledTimes(4);
});

test("a recording that this disk has no room for waits for another computer", async () => {
  // No disk has this much room. The empty list of attempts matters most: a full disk must not use
  // up the recording's tries.
  const listWaiting = async () => [{ documentId: "hearing", sizeBytes: Number.MAX_SAFE_INTEGER }];
  await open({ listWaiting }).drainMatter("m1");
  expect([attempts, reports]).toEqual([[], [{ area: "sidecar-drain-doc", step: "disk-full" }]]);
});

test("a program that hangs is ended", async () => {
  await expect(run("sleep", ["30"], 50)).rejects.toThrow("sleep timed out");
  await expect(run("sh", ["-c", "echo why >&2; exit 3"], 5_000)).rejects.toThrow("sh exited 3: why");
});
