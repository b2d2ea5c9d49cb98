/** Takes an exact copy of a page of the public web, as it stands at that moment, in a browser that keeps nothing. */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { messageOf } from "../../../../../shared/reports";
import { findBrowser } from "../../../../shell/browser";
import { HttpError } from "../../../http";
import { readPdf } from "../../../texts/pdf/read-pdf";
import { runProgram } from "../../../texts/programs/run-program";
import { startGuard } from "./guard";
import { readWebPage, requireShown } from "./page-text";
import type { FindPlace } from "./public-addresses";
import { MAX_FILE_BYTES, readWeb, type WebFile } from "./read";

export type Capture = {
  url: string;
  title: string;
  capturedAt: number;
  text: string;
  /** In base64. */
  pdf?: string;
  png?: string;
};

/** For the whole capture: each step of it takes as long as a busy machine needs. */
const LIMIT_MS = 120_000;
/** A page that goes on loading is captured as far as it came. */
const LOAD_LIMIT_MS = 20_000;
/** Pages go on loading things for ever; what shows by then is the page. */
const REST_LIMIT_MS = 5_000;
const GIVE_WAY_MS = 1_000;
const MAX_TRAFFIC_BYTES = 60 * 1024 * 1024;
const MAX_TEXT_LENGTH = 1_000_000;
const WIDTH = 1280;
const WINDOW = { width: WIDTH, height: 860 };
const MAX_PICTURE_HEIGHT = 12_000;
/**
 * Nobody is there to answer a page's dialogs. Behind the printer's the browser prints nothing else, and one that opens
 * while the page gives way to the next can't be closed any more and holds up the capture.
 */
const ASKS_NOBODY = `window.print = window.alert = () => {};
  window.confirm = () => false;
  window.prompt = () => null;
  addEventListener("beforeunload", (event) => event.stopImmediatePropagation(), true);`;
/** Each takes a browser of its own, and somebody works on this machine. */
const AT_ONCE = 3;

export async function captureWeb(address: string, findPlace: FindPlace): Promise<Capture> {
  const file = await readWeb(address, findPlace);
  requireShown(file);
  return inTurn(() => (file.type === "application/pdf" ? capturePdf(file) : captureInBrowser(file, findPlace)));
}

let free = AT_ONCE;
const waiting: (() => void)[] = [];

async function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  if (free > 0) free--;
  else await new Promise<void>((start) => waiting.push(start));
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else free++;
  }
}

/** A paper is its own exact copy: a browser would only draw its viewer around it. */
async function capturePdf({ url, body }: WebFile): Promise<Capture> {
  const capturedAt = Date.now();
  if (!body.subarray(0, 1024).includes("%PDF-")) throw new HttpError(501, "The page is a damaged PDF.", "page_damaged");
  const folder = await mkdtemp(join(tmpdir(), "tolvo-capture-"));
  try {
    const path = join(folder, "page.pdf");
    await writeFile(path, body);
    const pages = await readPdf(path).catch(() => []);
    const text = pages
      .map((page) => (typeof page === "string" ? page : ""))
      .join("\n\n")
      .trim();
    const picture = ["-png", "-singlefile", "-f", "1", "-l", "1", "-scale-to-x", `${WIDTH}`, "-scale-to-y", "-1"];
    await runProgram("pdftoppm", [...picture, path, join(folder, "page")], { seconds: 20 }).catch(() => undefined);
    const png = await readFile(join(folder, "page.png")).catch(() => undefined);
    const title = (new URL(url).pathname.split("/").at(-1) ?? "").replace(/\.pdf$/i, "");
    return {
      url,
      title,
      capturedAt,
      text: text.slice(0, MAX_TEXT_LENGTH),
      pdf: body.toString("base64"),
      ...(png && { png: png.toString("base64") }),
    };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function captureInBrowser(file: WebFile, findPlace: FindPlace): Promise<Capture> {
  const executablePath = requireBrowser();
  const guard = await startGuard(findPlace, MAX_TRAFFIC_BYTES);
  let browser: Browser | undefined;
  let timer: NodeJS.Timeout | undefined;
  try {
    const { chromium } = await import("playwright-core");
    browser = await chromium.launch({
      executablePath,
      proxy: { server: guard.url },
      chromiumSandbox: process.getuid?.() !== 0,
      // The services end in their own order; with the pipe the browser ends with them.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      args: [
        "--disable-background-networking",
        "--disable-sync",
        "--no-first-run",
        "--disable-quic",
        // The one way around a proxy.
        "--force-webrtc-ip-handling-policy=disable_non_proxied_udp",
      ],
    });
    const started = browser;
    const tooLong = new Promise<never>((_, fail) => {
      const end = () => fail(new HttpError(501, "The page took too long to draw.", "page_unreachable"));
      timer = setTimeout(end, LIMIT_MS);
    });
    const context = await started.newContext({
      viewport: WINDOW,
      acceptDownloads: false,
      serviceWorkers: "block",
      permissions: [],
    });
    context.setDefaultTimeout(LIMIT_MS);
    await context.addInitScript(ASKS_NOBODY);
    const page = await context.newPage();
    context.on("page", (other) => other !== page && other.close().catch(() => {}));
    await holdInWeb(page, findPlace);
    return await Promise.race([take(page, file), tooLong]);
  } catch (error) {
    if (error instanceof HttpError) throw error;
    console.error("[gateway] a page couldn't be captured:", error);
    throw new HttpError(501, "The page couldn't be drawn.", "page_unreachable");
  } finally {
    clearTimeout(timer);
    await browser?.close().catch(() => {});
    guard.stop();
  }
}

/** A page that leads itself to a place out of reach stays as it is: the browser's own error page would be its copy. */
async function holdInWeb(page: Page, findPlace: FindPlace): Promise<void> {
  const session = await page.context().newCDPSession(page);
  session.on("Fetch.requestPaused", ({ requestId, request }) => {
    const go = () => session.send("Fetch.continueRequest", { requestId });
    const stay = () => session.send("Fetch.fulfillRequest", { requestId, responseCode: 204 });
    const isWeb = /^https?:/i.test(request.url);
    // The page may be gone by the time its address is known.
    (isWeb ? findPlace(new URL(request.url)).then(go, stay) : go()).catch(() => {});
  });
  await session.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] });
}

function requireBrowser(): string {
  try {
    return findBrowser();
  } catch (error) {
    throw new HttpError(501, messageOf(error), "no_browser");
  }
}

async function take(page: Page, file: WebFile): Promise<Capture> {
  const response = await page.goto(file.url, { waitUntil: "commit" });
  if (response) requireShown({ status: response.status(), type: file.type });
  // The document is asked itself: of a page that tried to leave, the browser no longer tells when it has loaded.
  await page
    .waitForFunction("document.readyState !== 'loading'", undefined, { timeout: LOAD_LIMIT_MS })
    .catch(() => {});
  // Many pictures load only when somebody scrolls to them: for a moment the window is as high as the page.
  await page.setViewportSize({ width: WIDTH, height: await heightOf(page) });
  await page.waitForLoadState("networkidle", { timeout: REST_LIMIT_MS }).catch(() => {});
  await page.setViewportSize(WINDOW);
  // From here on the page stands still: its text, its picture and its print show the same moment.
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setScriptExecutionDisabled", { value: true });
  const stopLoading = () => session.send("Page.stopLoading");
  // While one document gives way to the next, a page takes no orders.
  await stopLoading().catch(() => page.waitForTimeout(GIVE_WAY_MS).then(stopLoading));
  if (!/^https?:/.test(page.url())) throw new HttpError(501, "The page couldn't be drawn.", "page_unreachable");
  const capturedAt = Date.now();
  const text = await page.evaluate<unknown>("document.body?.innerText").catch(() => "");
  const area = { x: 0, y: 0, width: WIDTH, height: await heightOf(page) };
  const png = await page.screenshot({ fullPage: true, clip: area, animations: "disabled" });
  // As on the screen: many sites leave out half of the page when it is printed.
  await page.emulateMedia({ media: "screen" });
  const pdf = await page.pdf({ printBackground: true, format: "Letter", scale: 0.7 });
  return {
    url: page.url(),
    title: (await page.title().catch(() => "")).slice(0, 300),
    capturedAt,
    text: (String(text ?? "").trim() || readWebPage(file).text).slice(0, MAX_TEXT_LENGTH),
    ...(pdf.length <= MAX_FILE_BYTES && { pdf: pdf.toString("base64") }),
    ...(png.length <= MAX_FILE_BYTES && { png: png.toString("base64") }),
  };
}

async function heightOf(page: Page): Promise<number> {
  const height = await page.evaluate<unknown>("document.documentElement.scrollHeight").catch(() => 0);
  return Math.min(Math.max(Number(height) || 0, WINDOW.height), MAX_PICTURE_HEIGHT);
}
