/** Another person of the firm at another computer, beside the application that all roads share. */
import { spawn } from "node:child_process";
import { chromium, type Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { addresses } from "./application";
import { withoutDeveloperSettings } from "./start";

export async function joinAs(email: string): Promise<Page> {
  const { data } = await addresses();
  const child = spawn(process.execPath, ["scripts/start.mjs", "--join", data, "--headless", "--sign-in", email], {
    env: { ...withoutDeveloperSettings(process.env), TOLVO_SHELL: "browser" },
    stdio: ["ignore", "pipe", "pipe"],
  });
  const exited = new Promise((done) => child.once("exit", done));
  let output = "";
  const debugging = await new Promise<string>((done, fail) => {
    for (const stream of [child.stdout, child.stderr]) {
      stream.on("data", (text: Buffer) => {
        output += text;
        const address = /^debugging: (\S+)$/m.exec(output)?.[1];
        if (address && /^ready$/m.test(output)) done(address);
      });
    }
    child.once("exit", () => fail(new Error(`The colleague could not join:\n${output}`)));
  });
  const browser = await chromium.connectOverCDP(debugging);
  onTestFinished(async () => {
    await browser.close();
    child.kill("SIGTERM");
    await exited;
  });
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error("The colleague has no window.");
  return page;
}
