/** From the launcher's start until the window can be used, against an empty page in the same browser. */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { compare, timed } from "./lib/compare.mjs";

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const executablePath = process.env.TOLVO_BROWSER ?? "/usr/bin/chromium";

async function startApplication() {
  const env = { ...process.env, TOLVO_SHELL: "browser" };
  const args = ["scripts/start.mjs", "--data", data, "--headless", "--sign-in"];
  const child = spawn(process.execPath, args, { env, stdio: ["ignore", "pipe", "ignore"] });
  const exited = new Promise((done) => child.once("exit", done));
  const time = await timed(async () => {
    let output = "";
    for await (const text of child.stdout) {
      output += text;
      if (/^ready$/m.test(output)) return;
    }
    throw new Error(`The application did not start:\n${output}`);
  });
  child.kill("SIGTERM");
  await exited;
  return time;
}

async function openEmptyPage() {
  /** @type {import("playwright-core").Browser | undefined} */
  let browser;
  const time = await timed(async () => {
    browser = await chromium.launch({ executablePath, args: ["--no-sandbox"] });
    await (await browser.newPage()).goto("data:text/html,<p>Empty</p>");
  });
  await browser?.close();
  return time;
}

try {
  await startApplication(); // fills the example firm
  await compare("start until the window can be used", startApplication, "an empty page", openEmptyPage);
} finally {
  rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
}
