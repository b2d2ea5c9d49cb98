import { spawn } from "node:child_process";
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { decide, describeError, isOurPackage, makeMarker, parseMarker } from "./bootstrap-policy";
import { createRecovery, type Question, type RecoveryDependencies } from "./repair-installation";

const MINUTE_MS = 60_000;
const NOW = Date.parse("2027-01-01T12:00:00Z");

/**
 * Plays three downloads: a 404, one that announces 20 bytes but breaks off after the 4 of "half",
 * and a complete one with the body "installer".
 */
const server = createServer((request, response) => {
  if (request.url === "/missing") response.writeHead(404).end();
  else if (request.url === "/short")
    response.writeHead(200, { "content-length": 20 }).write("half", () => response.destroy());
  else response.end("installer");
});
let address: string;
let folder: string;

beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  address = `http://localhost:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tolvo-bootstrap-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const markerFile = () => join(folder, "bootstrap-failure.json");

async function failToLoad(facts: Partial<RecoveryDependencies> = {}) {
  const asked: Question[] = [];
  const openFile = vi.fn(async () => "");
  const exit = vi.fn();
  const quit = vi.fn();
  const post = vi.fn<typeof fetch>(async () => new Response());
  const recovery = createRecovery({
    isSmoke: false,
    platform: "win32",
    arch: "x64",
    version: "1.1.0",
    shellVersion: "45",
    folder,
    downloads: folder,
    crashReports: "https://key@reports.example/7",
    installerUrl: `${address}/installer`,
    whenReady: async () => {},
    ask: async (question) => void asked.push(question),
    openPage: async () => {},
    openFile,
    refuseInstaller: async () => null,
    quit,
    exit,
    post,
    // A clock that stands still lets the marker's time be compared exactly and keeps marker ages
    // free of the test's own running time.
    now: () => NOW,
    log: () => {},
    logError: () => {},
    ...facts,
  });
  // The second failure arrives while the first is still being handled. It must return at once,
  // which is why the tests can expect one question, one report and one quit.
  await Promise.all([recovery.onMainFailure(new Error("no such module")), recovery.onMainFailure("a second failure")]);
  return { asked: asked.map(({ message, detail }) => `${message} ${detail}`), openFile, exit, quit, post, recovery };
}

test("a failed start reports itself, leaves a marker and opens the last good installer", async () => {
  const { asked, openFile, quit, post, recovery } = await failToLoad();
  expect(asked).toEqual([expect.stringMatching(/^This update failed — restoring the last good version/)]);
  expect(openFile).toHaveBeenCalledExactlyOnceWith(join(folder, "Tolvo-Law-Setup.exe"));
  expect(readFileSync(join(folder, "Tolvo-Law-Setup.exe"), "utf8")).toBe("installer");
  expect(quit).toHaveBeenCalledOnce();
  expect(post).toHaveBeenCalledOnce();
  expect(JSON.parse(String(post.mock.calls[0]?.[1]?.body))).toMatchObject({
    release: "tolvo-law@1.1.0",
    exception: { values: [{ type: "Error", value: "no such module" }] },
  });
  // The marker stays even after the installer has opened, because only a start that loads may
  // clear it; the call to `onMainLoaded` below plays that start.
  expect(JSON.parse(readFileSync(markerFile(), "utf8"))).toEqual({
    version: "1.1.0",
    at: "2027-01-01T12:00:00.000Z",
    message: "Error: no such module",
  });
  recovery.onMainLoaded();
  expect(existsSync(markerFile())).toBe(false);
});

test.each<[string, Partial<RecoveryDependencies>, RegExp]>([
  ["there is no installer for the system", { platform: "linux" }, /no automatic restore for linux/],
  ["the download is missing", { installerUrl: "/missing" }, /could not be downloaded/],
  ["the download breaks off", { installerUrl: "/short" }, /could not be downloaded/],
  ["the installer is not ours", { refuseInstaller: async () => "signed by nobody" }, /could not be opened/],
  [
    "its signature can't be read",
    { refuseInstaller: () => Promise.reject(new Error("ENOENT")) },
    /could not be opened/,
  ],
])("when %s, the download page is offered and nothing stays behind", async (_, facts, reason) => {
  // The table is built before `beforeAll` has given the server its port, so its rows hold just the
  // path and the address is put in front here. Rows without a path spread nothing below and keep
  // the working default.
  const installerUrl = facts.installerUrl && address + facts.installerUrl;
  const { asked, openFile, quit } = await failToLoad({ ...facts, ...(installerUrl && { installerUrl }) });
  expect(asked.at(-1)).toMatch(/^Tolvo Law needs to be reinstalled/);
  expect(asked.at(-1)).toMatch(reason);
  expect(openFile).not.toHaveBeenCalled();
  expect(existsSync(join(folder, "Tolvo-Law-Setup.exe"))).toBe(false);
  // Neither the finished name nor the partial one may survive: a broken download leaves through
  // the `.part` cleanup, a refused installer is deleted under its final name.
  expect(existsSync(join(folder, "Tolvo-Law-Setup.exe.part"))).toBe(false);
  expect(quit).toHaveBeenCalledOnce();
});

test("a restore that ran a moment ago is not repeated, and a self-test only ends", async () => {
  // Nine minutes is inside the ten-minute window, so the one question asked is the download page,
  // with no restore offered before it.
  writeFileSync(markerFile(), JSON.stringify(makeMarker("1.1.0", NOW - 9 * MINUTE_MS, "Error")));
  const { asked } = await failToLoad();
  expect(asked).toEqual([expect.stringContaining("already attempted a few minutes ago")]);

  // The guarded start above wrote a marker of its own. It has to go first, or the check that a
  // self-test leaves no marker would find that one.
  rmSync(markerFile());
  const smoke = await failToLoad({ isSmoke: true });
  expect(smoke.exit).toHaveBeenCalledExactlyOnceWith(1);
  expect([smoke.asked.length, smoke.post.mock.calls.length, existsSync(markerFile())]).toEqual([0, 0, false]);
});

test.each([
  [-9, "loop-guard"],
  [-11, "recover"],
  [5, "recover"], // the clock was set back
])("a marker %i minutes from now leads to %s", (minutes, action) => {
  // With -9 the age is 540,000 ms, below the limit of 600,000, so the guard holds; with -11 it is
  // 660,000 and a restore is allowed again. With 5 the age is negative, which never counts as
  // recent.
  const marker = makeMarker("1.0.0", NOW + minutes * MINUTE_MS, "Error");
  expect(decide({ smoke: false, platform: "darwin", marker, now: NOW }).action).toBe(action);
});

test("damaged markers and odd errors do no harm", () => {
  // Each text fails at a different step: the first two are no JSON, `null` can't be destructured,
  // "yesterday" is no date and 5 is no string.
  for (const text of [undefined, "{", "null", '{"at":"yesterday"}', '{"at":5}'])
    expect(parseMarker(text)).toBeUndefined();
  // An object that contains itself makes `JSON.stringify` throw, which leads to the
  // `String(error)` fallback.
  const circle: { self?: unknown } = {};
  circle.self = circle;
  expect([undefined, circle, { code: 1 }, " a\n b "].map(describeError)).toEqual([
    "unknown error",
    "[object Object]",
    '{"code":1}',
    "a b",
  ]);
  expect(describeError("x".repeat(2000))).toHaveLength(1001);
});

test.each([
  [
    true,
    "signed by a developer certificate issued by Apple for distribution",
    "Developer ID Installer: Tolvo Inc. (A1B2C3D4E5)",
  ],
  [
    false,
    "signed by a developer certificate issued by Apple for distribution",
    "Developer ID Installer: Tolvo Inc. Fans (A1B2C3D4E5)",
  ],
  [false, "signed by untrusted certificate", "Developer ID Installer: Tolvo Inc. (A1B2C3D4E5)"],
  [false, "no signature", ""],
])("ours is %s for a package %s of %s", (isOurs, status, signer) => {
  // Imitates the indented layout in which the status and the first certificate of the chain are
  // looked up. "Tolvo Inc. Fans" must fail because the company name is compared whole, not by its
  // beginning.
  const report = `Package "Tolvo-Law.pkg":\n   Status: ${status}\n   Certificate Chain:\n    1. ${signer}\n       Expires: 2030\n`;
  expect(isOurPackage(report, ["CN=Tolvo Inc., O=Tolvo Inc."])).toBe(isOurs);
});

// Elsewhere a real installer would be fetched.
test.runIf(process.platform === "linux")(
  "the built entry repairs an installed build whose main module can't load",
  async () => {
    // Inside `out`, where the stand-in shell is found.
    const build = mkdtempSync(resolve("out/broken-"));
    try {
      cpSync("out/bootstrap", join(build, "bootstrap"), { recursive: true });
      mkdirSync(join(build, "main"));
      // Makes Node read `main.js` as CommonJS, so that its `require` works and the missing file is
      // what fails.
      writeFileSync(join(build, "main/package.json"), '{ "type": "commonjs" }');
      writeFileSync(join(build, "main/main.js"), 'require("./lost-in-the-update.js");');
      const start = (...args: string[]) =>
        run(["--require", resolve("local/shell/hook.cjs"), join(build, "bootstrap/bootstrap.js"), ...args]);
      const broken = await start();
      expect(broken.output).toMatch(/main process failed to load: Error: Cannot find module .*lost-in-the-update/);
      expect(broken.output).toContain("There is no automatic restore for linux.");
      expect(broken.status).toBe(0);
      // Depends on the marker the first start left in the shared home folder, so the order of
      // these starts matters. The self-test after it still exits with 1, because that case is
      // decided before the marker is looked at.
      expect((await start()).output).toContain("already attempted a few minutes ago");
      expect(await start("--smoke")).toMatchObject({ status: 1 });

      // Replaces the broken module with one that loads. It stays up 200 ms after the app is ready,
      // which gives the entry time to clear the marker before the quit.
      writeFileSync(
        join(build, "main/main.js"),
        'const { app } = require("electron"); app.whenReady().then(() => setTimeout(() => app.quit(), 200));',
      );
      expect((await start()).output).toContain("this one loaded — cleared bootstrap-failure.json");
    } finally {
      rmSync(build, { recursive: true, force: true });
    }
  },
);

/**
 * Starts the entry in a process of its own and gathers both output streams in one string, since
 * failures go to stderr and progress to stdout. With `TOLVO_BOOTSTRAP_NO_DIALOG` set, questions
 * are printed instead of shown, so the test can read them there.
 */
function run(args: string[]): Promise<{ status: number | null; output: string }> {
  const played = { TOLVO_PLAY_PACKAGED: "1", TOLVO_BOOTSTRAP_NO_DIALOG: "1", TOLVO_HEADLESS: "1", TOLVO_SCRIPTED: "1" };
  const { VITEST, ...env } = process.env;
  const child = spawn(process.execPath, args, { env: { ...env, ...played, HOME: folder, XDG_CONFIG_HOME: folder } });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
  return new Promise((done) => child.once("exit", (status) => done({ status, output })));
}
