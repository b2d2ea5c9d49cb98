/*
 * Runs the wake host against real child processes, so it needs Electron's main process.
 * `startHost` writes a small script to the shared temporary folder, starts it as the listener and
 * collects in one list both what windows are told and what is reported. The order in that list is
 * part of what the tests check. Restarts wait only milliseconds here, and since processes answer
 * in their own time, most expectations poll.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { utilityProcess } from "electron";
import { afterAll, expect, test } from "vitest";
import { createWakeHost } from "./restart-listener";

const folder = mkdtempSync(join(tmpdir(), "tolvo-wake-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Hears the phrase in every sound that is loud enough, and ends on a sound of one byte. */
const LISTENER = `
  process.parentPort.on("message", ({ data: { pcm } }) => {
    if (pcm.length === 1) process.exit(7);
    if (pcm[0] > 100) process.parentPort.postMessage({ type: "wake" });
  });
  process.parentPort.postMessage({ type: "ready" });`;

function startHost(listener: string, model: string | undefined = "model") {
  const file = join(folder, `${Math.random()}.mjs`);
  writeFileSync(file, listener);
  const heard: string[] = [];
  const host = createWakeHost<string>({
    findModel: () => model,
    startListener: () => utilityProcess.fork(file),
    tell: (window, what) => heard.push(`${window}: ${what}`),
    report: (reason) => heard.push(reason),
    restartAfterMs: 1,
  });
  return { host, heard };
}

test("the window that listens hears the phrase, again after a crash, and nobody else ends it", async () => {
  const { host, heard } = startHost(LISTENER);
  // Sends sound on every poll because the host drops what arrives before the listener is ready.
  // The sound from "other" must never count.
  const sayUntil = (count: number) =>
    expect
      .poll(() => {
        host.take("other", new Uint8Array([200, 0]));
        host.take("one", new Uint8Array([200, 0]));
        return heard.filter((each) => each === "one: wake").length;
      })
      .toBeGreaterThan(count);
  host.start("one");
  await sayUntil(0);
  host.stop("other");
  // A single byte makes the script exit with code 7, which stands in for a crash.
  host.take("one", new Uint8Array(1));
  await expect.poll(() => heard).toContain("worker_exit_7");
  // The list holds the earlier wakes and the exit report, so getting past its length takes new
  // wakes from the restarted process.
  await sayUntil(heard.length);
  host.stop("one");
  const before = heard.length;
  host.take("one", new Uint8Array([200, 0]));
  // Leaves time for a late wake to arrive, which would make the list longer.
  await new Promise((done) => setTimeout(done, 100));
  expect(heard).toHaveLength(before);
});

test("a listener that cannot start is tried four times, a missing model never; the window is told of both", async () => {
  const broken = startHost("process.exit(1)");
  broken.host.start("one");
  // One start and three restarts make four exits, and only then is the window told.
  await expect.poll(() => broken.heard).toEqual([...Array(4).fill("worker_exit_1"), "one: unavailable"]);
  const modelless = startHost(LISTENER, "");
  modelless.host.start("one");
  expect(modelless.heard).toEqual(["model_missing", "one: unavailable"]);
});
