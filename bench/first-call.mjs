/** From the start of a turn until its first model call, in a new session against one that goes on. Aim: under 300 ms. */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { chromium } from "playwright-core";
import { api } from "../backend/_generated/api.js";
import { compare } from "./lib/compare.mjs";

const MATTER = /Hartwell/;

/** Called when the model is asked; what it answers does not matter. */
let onCall = () => {};
const model = createServer((request, response) => {
  onCall();
  request.resume().on("end", () => response.writeHead(400).end("{}"));
});
await new Promise((done) => model.listen(0, "localhost", () => done(undefined)));
const { port } = /** @type {import("node:net").AddressInfo} */ (model.address());

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const child = spawn(process.execPath, ["scripts/start.mjs", "--data", data, "--headless", "--sign-in"], {
  env: {
    ...process.env,
    ...{ TOLVO_SHELL: "browser", TOLVO_MODEL_KEY: "none", TOLVO_MODEL_URL: `http://localhost:${port}` },
  },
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
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error("The application has no window.");
  await page.waitForFunction("api");
  const backend = new ConvexHttpClient(addressOf("backend"), { skipConvexDeploymentUrlCheck: true });
  backend.setAuth(String(await page.evaluate("api.auth.getSession().then((session) => session.accessToken)")));
  const [firm] = await backend.query(api.organizations.listForUser, {});
  const matters = await backend.query(api.projects.list, { organizationId: firm?._id ?? "" });
  const matterId = matters.find(({ name }) => MATTER.test(name))?._id;
  if (!matterId) throw new Error("The example firm has no such matter.");

  /** @param {string} conversationId */
  const ask = async (conversationId) => {
    const start = performance.now();
    /** @type {Promise<number>} */
    const called = new Promise((done) => {
      onCall = () => done(performance.now() - start);
    });
    const turn = page.evaluate(`api.agent.start(${JSON.stringify({ conversationId, matterId, message: "Hello" })})`);
    const time = await called;
    await turn;
    return time;
  };
  const newChat = () => backend.mutation(api.chats.createChat, { matterId, title: "Benchmark" });
  const known = await newChat();
  await ask(known);
  await compare(
    "first model call of a new session",
    async () => ask(await newChat()),
    "of one that goes on",
    () => ask(known),
  );
  await browser.close();
} finally {
  child.kill("SIGTERM");
  await exited;
  model.close();
  rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
}
