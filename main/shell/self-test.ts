/**
 * The release self-test: started with `--smoke`, the application proves that this build starts and makes documents,
 * and ends itself with a status that a release gate reads. Imported first, so that it sees every failure and so that
 * no other module computes a path under the user's own data.
 */
import { appendFileSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { app, type BrowserWindow } from "electron";

const SMOKE_TIMEOUT_MS = 60_000;
const SMOKE_WORK_TIMEOUT_MS = 240_000;
const FLUSH_LIMIT_MS = 1_000;

/** What the status tells: 0 is a good build. */
const STATUS = { process: 1, window: 2, work: 3 } as const;

export const isSmoke = process.argv.includes("--smoke");

if (isSmoke) isolate();

/** Adds a line of the start's own to what the release gate reads. */
export function smokeNote(line: string): void {
  if (isSmoke) say(`${line}\n`);
}

/** Watches the window's first load, then has the work done and ends the process. */
export function armSmokeWatch(window: BrowserWindow | undefined): void {
  if (!isSmoke || !window) return;
  const loading = setTimeout(
    () => fail(STATUS.window, "timeout", `the main window did not finish loading within ${SMOKE_TIMEOUT_MS} ms`),
    SMOKE_TIMEOUT_MS,
  );
  window.webContents.on("did-fail-load", (_event, code, description, address, isMainFrame) => {
    if (!isMainFrame) return;
    clearTimeout(loading);
    fail(STATUS.window, "did-fail-load", `${code} ${description} while loading ${address}`);
  });
  window.webContents.once("did-finish-load", () => {
    clearTimeout(loading);
    say("smoke boot ok\n");
    void proveWork();
  });
}

async function proveWork(): Promise<void> {
  const limit = setTimeout(
    () => fail(STATUS.work, "work-timeout", `the work steps did not finish within ${SMOKE_WORK_TIMEOUT_MS} ms`),
    SMOKE_WORK_TIMEOUT_MS,
  );
  try {
    // Loaded only now: no other run needs it.
    const { runSmokeWork } = await import("./self-test-work");
    const steps = await runSmokeWork({
      skillsFolder: app.isPackaged
        ? join(process.resourcesPath, "skills")
        : join(import.meta.dirname, "../../resources/skills"),
      matterFolder: process.env.TOLVO_SMOKE_MATTER_DIR || undefined,
      onMatter: (folder) => say(`smoke: work matter at ${folder}\n`),
    });
    clearTimeout(limit);
    for (const { step, ok, ms, detail } of steps) {
      say(`smoke step ${step} ${ok ? "ok" : "FAILED"} (${ms} ms)${detail ? `: ${detail}` : ""}\n`);
    }
    const failed = steps.find(({ ok }) => !ok);
    if (failed) fail(STATUS.work, "work", `step ${failed.step} failed`);
    else if (steps.length === 0) fail(STATUS.work, "work", "no work steps ran");
    else {
      say("smoke ok\n");
      exitAfterFlush(0);
    }
  } catch (error) {
    clearTimeout(limit);
    fail(STATUS.work, "work", describe(error));
  }
}

function isolate(): void {
  for (const event of ["uncaughtException", "unhandledRejection"] as const) {
    process.on(event, (error: unknown) => {
      const stack = error instanceof Error ? `\n${error.stack}` : "";
      fail(STATUS.process, event, describe(error) + stack);
    });
  }
  try {
    const folder = mkdtempSync(join(tmpdir(), "tolvo-law-smoke-"));
    app.setPath("userData", folder);
    app.setPath("sessionData", folder);
    say(`smoke: isolated userData at ${folder}\n`);
  } catch (error) {
    fail(STATUS.process, "userData", error instanceof Error ? error.message : String(error));
  }
}

function say(text: string, stream: NodeJS.WriteStream = process.stdout): void {
  stream.write(text);
  const log = process.env.TOLVO_SMOKE_LOG;
  if (!log) return;
  try {
    appendFileSync(log, text);
  } catch {
    // The streams have it.
  }
}

let isExiting = false;

/** The first failure ends the run; what fails while the process ends is no news. */
function fail(status: number, word: string, detail: string): void {
  if (isExiting) return;
  say(`smoke ${word}: ${detail}\n`, process.stderr);
  exitAfterFlush(status);
}

function exitAfterFlush(status: number): void {
  if (isExiting) return;
  isExiting = true;
  const exit = () => process.exit(status);
  setTimeout(exit, FLUSH_LIMIT_MS).unref();
  process.stderr.write("", () => process.stdout.write("", exit));
}

const describe = (error: unknown): string =>
  error instanceof Error ? `${error.name}: ${error.message}` : String(error);
