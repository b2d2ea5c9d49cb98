/** Another person at another computer, beside the application that all roads share. */
import { spawn } from "node:child_process";
import { chromium, type Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { addresses, PATIENCE_MS, screenshot, takeAsked } from "./application";
import { withoutDeveloperSettings } from "./start";

/**
 * The promise of stop settles once the process has exited, not merely when it has been told to.
 */
export type Colleague = { page: Page; stop: () => Promise<void> };

/**
 * Leaves out stop, as startColleague registers it for the end of the test; so this has to be
 * called while a test is running.
 */
export const joinAs = async (email: string): Promise<Page> => (await startColleague(["--sign-in", email])).page;

/** Takes up the computer of a colleague who has stopped, with what was left on it. */
export async function startColleague(
  args: string[] = [],
  settings: NodeJS.ProcessEnv = {},
  folder?: string,
): Promise<Colleague> {
  // Without a folder the colleague joins the application that the roads share; a test with an
  // application of its own passes that one's folder.
  const data = folder ?? (await addresses()).data;
  const child = spawn(process.execPath, ["scripts/start.mjs", "--join", data, "--headless", ...args], {
    env: { ...withoutDeveloperSettings(process.env), TOLVO_SHELL: "browser", TOLVO_SCRIPTED: "1", ...settings },
    stdio: ["ignore", "pipe", "pipe"],
  });
  // Listened for from the beginning, so stop also returns when the process has ended long before.
  const exited = new Promise((done) => child.once("exit", done));
  let output = "";
  // The output is gathered because a line may arrive in pieces. Both the debugging address and the
  // ready line must be there; an exit before that fails with the text so far.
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
  const stop = async () => {
    await browser.close();
    child.kill("SIGTERM");
    await exited;
  };
  // Registered before the window is looked for, so the process is ended even if there is none.
  // Vitest runs these hooks in reverse, so the screenshot below is taken before this one closes
  // the browser.
  onTestFinished(stop);
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error("The colleague has no window.");
  page.setDefaultTimeout(PATIENCE_MS);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail")
      await screenshot(page, `failed ${task.name} colleague ${child.pid}`).catch(() => undefined);
  });
  return { page, stop };
}

/** Makes an account on the web site, to which the sign-in screen leads. */
export async function signUp(window: Page, name: `${string} ${string}`, email: string): Promise<void> {
  await window.getByRole("button", { name: "Sign in" }).click();
  const browser = await openAsked(window);
  // "Ann Hartwell" becomes Ann and Hartwell; a third word would be dropped.
  const [firstName = "", lastName = ""] = name.split(" ");
  await browser.getByText("Somebody new").click();
  await browser.getByLabel("First name").fill(firstName);
  await browser.getByLabel("Last name").fill(lastName);
  await browser.getByLabel("E-mail").fill(email);
  await browser.getByRole("button", { name: "Create account" }).click();
  await browser.getByText("Signed in").first().waitFor();
  await browser.close();
}

/** The page of the web site that the window has just asked the system's browser for. */
export async function openAsked(window: Page): Promise<Page> {
  const isPage = ({ kind }: { kind: string }) => kind === "openExternal";
  let address: unknown;
  // The request may come some time after the click, hence the polling. The newest one wins, and
  // its address is kept for the page opened below.
  await expect.poll(async () => (address = (await takeAsked(window)).findLast(isPage)?.details)).toBeTruthy();
  const browser = await window.context().newPage();
  await browser.goto(String(address));
  return browser;
}
