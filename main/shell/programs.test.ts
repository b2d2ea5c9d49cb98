/*
 * Runs configurePrograms against pretended installations: empty files in a fresh temporary folder
 * stand for the shipped programs, and a plain object takes the place of the process environment.
 * The tests lay out files, state the facts of the installation and compare the whole object
 * afterwards, so a variable set by mistake fails them just as a missing one does. No program is
 * started, because the search asks only whether a file exists.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { configurePrograms, type Installation } from "./programs";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "tolvo-programs-"));
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/**
 * Makes an empty file with its folders and returns its path, so one call can both set the scene
 * and give the expected value.
 */
function place(file: string): string {
  const path = join(root, file);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, "");
  return path;
}

const installation = (facts: Partial<Installation>): Installation => ({
  isPackaged: true,
  platform: "linux",
  arch: "x64",
  appFolder: join(root, "resources/app.asar"),
  resources: join(root, "resources"),
  mainFolder: join(root, "resources/app.asar/out/main"),
  ...facts,
});

test("an installed build takes its own programs, ripgrep from beside the archive", () => {
  place("resources/app.asar/node_modules/@vscode/ripgrep/package.json");
  // A decoy inside the archive: its path has to be rewritten to the unpacked twin placed below.
  place("resources/app.asar/node_modules/@vscode/ripgrep-linux-x64/bin/rg");
  const env = { TOLVO_SKILL_FFPROBE: "/usr/bin/somewhere" };
  const expected = {
    TOLVO_RIPGREP_PATH: place("resources/app.asar.unpacked/node_modules/@vscode/ripgrep-linux-x64/bin/rg"),
    TOLVO_SKILL_PYTHON: place("resources/skill-runtime/python/bin/python3"),
    TOLVO_SKILL_FFMPEG: place("resources/skill-runtime/ffmpeg"),
    TOLVO_SKILL_FFPROBE: "/usr/bin/somewhere", // not shipped, so left as it was
  };
  configurePrograms(installation({}), env);
  expect(env).toEqual(expected);
});

test("Windows gets its sandbox runner, and a program that only lies in the archive is never published", () => {
  // Module resolution can find this file, but its path is rewritten to app.asar.unpacked, where
  // nothing lies, so TOLVO_RIPGREP_PATH stays unset.
  place("resources/app.asar/node_modules/@vscode/ripgrep-win32-x64/bin/rg.exe");
  const env = {};
  const runner = place("resources/sandbox-runner/tolvo-sandbox-runner.exe");
  configurePrograms(installation({ platform: "win32" }), env);
  expect(env).toEqual({ TOLVO_SANDBOX_RUNNER: runner });
});

test("a development run finds its programs in the source tree", () => {
  const env = {};
  const python = place("resources/skill-runtime/python/bin/python3");
  configurePrograms(installation({ isPackaged: false, appFolder: root, mainFolder: join(root, "out/main") }), env);
  expect(env).toEqual({ TOLVO_SKILL_PYTHON: python });
});
