/** The whole application on a folder of its own, signed in as the first attorney. */
import { spawn } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { ConvexHttpClient } from "convex/browser";
import { chromium } from "playwright-core";
import { api } from "../../backend/_generated/api.js";

/** A matter of the example firm. */
const MATTER = /Hartwell/;

/** @param {Record<string, string>} environment @param {string} [data] */
export async function openApplication(environment, data = mkdtempSync(join(tmpdir(), "tolvo-bench-"))) {
  const child = spawn(process.execPath, ["scripts/start.mjs", "--data", data, "--headless", "--sign-in"], {
    env: { ...process.env, TOLVO_SHELL: "browser", ...environment },
    stdio: ["ignore", "pipe", "ignore"],
  });
  const exited = new Promise((done) => child.once("exit", done));
  const stop = async (keepsData = false) => {
    child.kill("SIGTERM");
    await exited;
    if (keepsData) return;
    // The browser writes on for a moment.
    await rm(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
  };
  try {
    let output = "";
    // Read on to the end: without a reader the application would stop at its next line.
    child.stdout.on("data", (text) => {
      output += text;
    });
    while (!/^ready$/m.test(output)) {
      if (child.exitCode !== null) throw new Error(`The application did not start:\n${output}`);
      await setTimeout(50);
    }
    /** @param {string} name */
    const addressOf = (name) => new RegExp(`^${name}: (\\S+)$`, "m").exec(output)?.[1] ?? "";
    const browser = await chromium.connectOverCDP(addressOf("debugging"));
    const pages = browser.contexts()[0]?.pages() ?? [];
    const page = pages.find((candidate) => candidate.url().includes("window=1"));
    if (!page) throw new Error("The application has no window.");
    await page.waitForFunction("api");
    const backend = new ConvexHttpClient(addressOf("backend"), { skipConvexDeploymentUrlCheck: true });
    backend.setAuth(String(await page.evaluate("api.auth.getSession().then((session) => session.accessToken)")));
    const [firm] = await backend.query(api.organizations.listForUser, {});
    const matters = await backend.query(api.projects.list, { organizationId: firm?._id ?? "" });
    const matterId = matters.find(({ name }) => MATTER.test(name))?._id;
    if (!matterId) throw new Error("The example firm has no such matter.");
    return { page, backend, matterId, gateway: addressOf("gateway"), stop };
  } catch (error) {
    await stop();
    throw error;
  }
}

/** Run in the page, from the key to the drawn list. */
const TYPE = `async (selector, letter) => {
  const input = document.querySelector(selector);
  const begun = performance.now();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(input, input.value + letter);
  input.dispatchEvent(new Event("input", { bubbles: true }));
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  return performance.now() - begun;
}`;

/**
 * How long a list takes to follow one more letter of its search.
 * @param {import("playwright-core").Page} page @param {string} field its selector @param {string} letter
 */
export async function typeLetter(page, field, letter) {
  return Number(await page.evaluate(`(${TYPE})(${JSON.stringify(field)}, ${JSON.stringify(letter)})`));
}
