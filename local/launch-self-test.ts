/** Has the built application test itself, in a home of its own and without any server, and ends with its status. */
import { spawn } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { homeOf, systemPrograms } from "./launch-environment";
import { chooseShell, hooks, ROOT } from "./launch-shell";

export async function runSelfTest(): Promise<never> {
  const home = mkdtempSync(join(tmpdir(), "tolvo-self-test-"));
  const { electron, args } = await chooseShell({ headless: true, debugging: false });
  const onNode = [...hooks("for-built-programs", "end-with-parent", "shell/hook"), `${ROOT}out/bootstrap/bootstrap.js`];
  const child = spawn(electron ?? process.execPath, [...(electron ? [] : onNode), ...args, "--smoke"], {
    cwd: ROOT,
    env: { ...homeOf(home, "home"), ...systemPrograms(), TOLVO_HEADLESS: "1" },
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  const status = await new Promise<number>((done) => child.once("exit", (code) => done(code ?? 1)));
  // What a failed run has made may tell why.
  if (status === 0) await rm(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
  else console.error(`The self-test's files are in ${home}.`);
  process.exit(status);
}
