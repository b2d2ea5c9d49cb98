/** The running application as a road uses it. */
import { execFileSync } from "node:child_process";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, inject, onTestFinished } from "vitest";
import type { ConnectorAnswer, Reply } from "../local/services/gateway/scripted-replies";
import type { VoiceEntry } from "../local/services/gateway/voice/scripted-partner";
import { MICROPHONE_FILE } from "../local/shell/microphone";
import type { Asked, Order } from "../local/shell/script";
import { type Addresses, type HowToEnd, WAKE_MODEL } from "./start";

const SCREENSHOTS = "out/roads";
/** What comes late on a busy machine still comes. */
export const PATIENCE_MS = 120_000;

let connection: Promise<{ browser: Browser; addresses: Addresses }> | undefined;
afterAll(async () => (await connection)?.browser.close());

/** A window of the test's own, on the first screen; closed after the test, drawn into `out/roads` when it fails. */
export async function openWindow(path = "/"): Promise<Page> {
  const main = await mainWindow();
  const page = await main.context().newPage();
  page.setDefaultTimeout(PATIENCE_MS);
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  page.on("console", (message) => message.type() === "error" && errors.push(message.text()));
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail") {
      console.error(`${task.name}: the window said\n${errors.join("\n") || "nothing"}`);
      await screenshot(page, `failed ${task.name}`);
    }
    await page.close();
  });
  await page.goto(`${new URL(main.url()).origin}/index.html#${path}`);
  await page.locator("main").first().waitFor();
  return page;
}

/** The application's first window, which gets what the desktop process sends to no window in particular. */
export async function mainWindow(): Promise<Page> {
  const { browser } = await connect();
  const page = browser
    .contexts()[0]
    ?.pages()
    .find((candidate) => candidate.url().includes("window=1"));
  if (!page) throw new Error("The application's main window is gone.");
  page.setDefaultTimeout(PATIENCE_MS);
  return page;
}

export async function screenshot(page: Page, name: string): Promise<string> {
  mkdirSync(SCREENSHOTS, { recursive: true });
  const path = `${SCREENSHOTS}/${name.replace(/[^\w]+/g, "-").toLowerCase()}.png`;
  await page.screenshot({ path });
  return path;
}

export async function addresses(): Promise<Addresses> {
  return (await connect()).addresses;
}

/** Lays out what the model says next, a research source, or the partner of a spoken conversation; each is used once. */
export async function scriptModel(...replies: (Reply | ConnectorAnswer | VoiceEntry)[]): Promise<void> {
  const { gateway } = await addresses();
  const response = await fetch(`${gateway}/local/script`, { method: "POST", body: JSON.stringify(replies) });
  if (!response.ok) throw new Error(`The gateway refused the script: ${await response.text()}`);
}

/** Drops what an earlier test has laid out: the offline model answers by itself. */
export async function unscriptModel(): Promise<void> {
  await fetch(`${(await addresses()).gateway}/local/script`, { method: "DELETE" });
}

/** Lets time pass for the backend and the other services, until the test is over. */
export async function moveClock(advanceMs: number): Promise<void> {
  // A start has the machine's time again. Whatever another test wrote before its own restart would lie in the future.
  onTestFinished(() => restart());
  const response = await fetch(`${(await addresses()).backend}/local/clock`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ advanceMs }),
  });
  if (!response.ok) throw new Error(`The backend refused to move its clock: ${await response.text()}`);
}

/** Lays out answers to a native dialog: "showOpenDialog" takes lists of paths, "showSaveDialog" a path, "showMessageBox" a button's number. */
export const answerDialog = (dialog: string, ...replies: unknown[]) => direct({ answer: dialog, replies });

/** What the application asked of the operating system since the last call: dialogs, notices, opened links. */
export const takeAsked = (window?: Page) => direct({ takeAsked: true }, window) as Promise<Asked[]>;

export const clickMenu = (...labels: string[]) => direct({ clickMenu: labels });

/** What the window's microphone hears from its next opening on, from the beginning, and then silence. */
export async function speakIntoMicrophone(words: string): Promise<void> {
  const file = join((await addresses()).data, "home/Tolvo Law", MICROPHONE_FILE);
  execFileSync("espeak-ng", ["-v", "en-us", "-w", file, words]);
}

/** Until the test is over, this computer knows the wake phrase: whatever is said first after some silence. */
export async function installWakeWord(): Promise<void> {
  const folder = join((await addresses()).data, WAKE_MODEL);
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "keywords.txt"), "");
}

/** Ends the application, with a warning or without, and starts it again on the same data. */
export async function restart(how: HowToEnd = "restart"): Promise<void> {
  await connection?.then(({ browser }) => browser.close()).catch(() => {});
  connection = undefined;
  const response = await fetch(`${lane()}?${how}`);
  if (!response.ok) throw new Error(await response.text());
}

/** Roads that run side by side each have an application of their own. */
const lane = () => `${inject("control")}${process.env.VITEST_POOL_ID}`;

function connect() {
  connection ??= (async () => {
    const found = (await (await fetch(lane())).json()) as Addresses;
    return { browser: await chromium.connectOverCDP(found.debugging), addresses: found };
  })();
  return connection;
}

/** Speaks to the shell of the shared application, or of another window's. */
export async function direct(order: Order, window?: Page): Promise<unknown> {
  const page = window ?? (await mainWindow());
  const response = await page.request.post(`${new URL(page.url()).origin}/__shell/direct`, { data: order });
  if (!response.ok()) throw new Error(`The shell refused the order (${response.status()}).`);
  return response.json();
}
