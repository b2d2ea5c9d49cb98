/** Starts an application for each lane of roads that run side by side, and again when a road asks for it. */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { startSmallWeb } from "./small-web";

/** In the data folder: with its list of words there, the wake phrase is listened for. */
export const WAKE_MODEL = "wake-word";

/** Orderly, like a power failure, or with the launcher killed and everybody else left to notice. */
export type HowToEnd = "restart" | "kill" | "orphan";

type Running = { child: ChildProcess; addresses: Addresses };

export type Addresses = Record<"debugging" | "backend" | "gateway" | "web" | "storage" | "data", string>;

declare module "vitest" {
  export interface ProvidedContext {
    /** Followed by a lane's number it answers that application's addresses; `?restart` and its like start it anew first. */
    control: string;
  }
}

export default async function start(project: TestProject): Promise<() => Promise<void>> {
  const web = await startSmallWeb();
  project.provide("smallWeb", web.url);
  const lanes = new Map<string, Promise<Running>>();
  const startLane = (data = mkdtempSync(join(tmpdir(), "tolvo-roads-"))) =>
    startApplication(data, {
      TOLVO_SCRIPTED: "1",
      TOLVO_SEARCH_URL: web.url,
      TOLVO_TRY_WEB: web.url,
      TOLVO_WAKE_MODEL_DIR: join(data, WAKE_MODEL),
      NODE_OPTIONS: `--import=${new URL("wake-engine.mjs", import.meta.url)}`,
    });
  const restartLane = async ({ child, addresses }: Running, how: HowToEnd) => {
    await stop(child, how);
    return startLane(addresses.data);
  };
  // The first start builds what changed; the others then find it built.
  lanes.set("1", Promise.resolve(await startLane()));

  const control = createServer(async (request, response) => {
    const [lane = "", order] = (request.url ?? "").slice(1).split("?");
    try {
      const running = lanes.get(lane);
      if (!running) lanes.set(lane, startLane());
      else if (order)
        lanes.set(
          lane,
          running.then((old) => restartLane(old, order as HowToEnd)),
        );
      response.end(JSON.stringify((await lanes.get(lane))?.addresses));
    } catch (error) {
      response.writeHead(500).end(String(error));
    }
  });
  await new Promise<void>((done) => control.listen(0, "127.0.0.1", done));
  project.provide("control", `http://127.0.0.1:${(control.address() as AddressInfo).port}/`);

  return async () => {
    control.close();
    web.stop();
    for (const lane of lanes.values()) {
      const { child, addresses } = await lane;
      await stop(child, "restart");
      await rm(addresses.data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
    }
  };
}

export async function startApplication(
  data: string,
  settings: NodeJS.ProcessEnv = { TOLVO_SCRIPTED: "1" },
): Promise<Running> {
  const child = spawn(process.execPath, ["scripts/start.mjs", "--data", data, "--headless", "--sign-in"], {
    env: { ...withoutDeveloperSettings(process.env), TOLVO_SHELL: "browser", ...settings },
    stdio: ["ignore", "pipe", "pipe"],
    // A process group of its own can be killed in one blow.
    detached: true,
  });
  let output = "";
  return new Promise((done, fail) => {
    const read = (text: Buffer) => {
      output += text;
      if (!/^ready$/m.test(output)) return;
      const lines = [...output.matchAll(/^(\w+): (http\S+)$/gm)].map(([, name, url]) => [name, url]);
      done({ child, addresses: { data, ...Object.fromEntries(lines) } });
    };
    child.stdout.on("data", read);
    child.stderr.on("data", read);
    child.once("exit", () => fail(new Error(`The application did not start:\n${output}`)));
  });
}

export async function stop(child: ChildProcess, how: HowToEnd): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = new Promise((done) => child.once("exit", done));
  if (how === "kill" && child.pid) process.kill(-child.pid, "SIGKILL");
  else child.kill(how === "orphan" ? "SIGKILL" : "SIGTERM");
  await exited;
}

/** A developer's own model key or browser must not decide how a test ends. */
export function withoutDeveloperSettings(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(environment).filter(([name]) => !/^(?:TOLVO_|VITEST)/.test(name)));
}
