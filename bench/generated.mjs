/** A paper that is written here until the firm has it, against the wait that is set for it. */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { makeFunctionReference } from "convex/server";
import { chromium } from "playwright-core";
import { compare, timed } from "./lib/compare.mjs";

/** A file must stand still for this long before anybody is told of it. */
const STEADY_MS = 500;

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const child = spawn(process.execPath, ["scripts/start.mjs", "--data", data, "--headless", "--sign-in"], {
  env: { ...process.env, TOLVO_SHELL: "browser", TOLVO_SCRIPTED: "1" },
  stdio: ["ignore", "pipe", "ignore"],
});
const exited = new Promise((done) => child.once("exit", done));
try {
  let output = "";
  for await (const text of child.stdout) {
    output += text;
    if (/^ready$/m.test(output)) break;
  }
  /** @param {string} name */
  const addressOf = (name) => new RegExp(`^${name}: (\\S+)$`, "m").exec(output)?.[1] ?? "";
  const browser = await chromium.connectOverCDP(addressOf("debugging"));
  const page = browser
    .contexts()[0]
    ?.pages()
    .find((candidate) => candidate.url().includes("window=1"));
  if (!page) throw new Error("There is no window.");
  await page.evaluate(`location.hash = "#/matters"`);
  await page.getByText("Hartwell Bakehouse: lease").click();
  await page.getByRole("button", { name: "New chat" }).waitFor();
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] ?? "";
  /** @type {{ generated: string }} */
  const { generated } = await page.evaluate(`api.workspace.resolve("${matterId}")`);
  const client = new ConvexHttpClient(addressOf("backend"), { skipConvexDeploymentUrlCheck: true });
  client.setAuth(await page.evaluate("api.auth.getSession().then((session) => session.accessToken)"));

  /** @type {import("convex/server").FunctionReference<"query">} */
  const listGenerated = makeFunctionReference("documents:listGenerated");
  let count = 0;
  const changeToRecord = async () => {
    const name = `Paper ${++count}.md`;
    return timed(async () => {
      writeFileSync(join(generated, name), `Paper ${count}`);
      for (;;) {
        /** @type {{ filename: string }[]} */
        const found = await client.query(listGenerated, { matterId });
        if (found.some(({ filename }) => filename === name)) return;
      }
    });
  };
  await changeToRecord();
  await compare("a written paper until the firm has it", changeToRecord, "the wait that is set", async () => STEADY_MS);
} finally {
  child.kill("SIGTERM");
  await exited;
  rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
}
