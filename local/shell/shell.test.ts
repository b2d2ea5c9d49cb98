/*
 * Runs the shell against a real browser, with a temporary folder for the page, the preload script
 * and the application's data. One window is opened before the tests and shared by them, so each
 * has to leave it usable for the next. Most checks run code inside the page or send browser
 * commands through webContents, then compare what comes back. The order matters: the "ask" handler
 * from the first test also answers after the crash near the end.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { app, BrowserWindow, dialog, ipcMain } from "./index";
import { shellScript } from "./script";
import { closeBrowser } from "./window";

const folder = mkdtempSync(join(tmpdir(), "tolvo-shell-"));
const preload = join(folder, "preload.cjs");
const MEGABYTE = 1_000_000;

let window: BrowserWindow;

beforeAll(async () => {
  vi.stubEnv("TOLVO_HEADLESS", "1");
  // Set before the application is ready, so that its data goes into the folder that is deleted at
  // the end.
  app.setPath("userData", join(folder, "data"));
  app.on("window-all-closed", () => {}); // without a listener the process would end with the last window
  await app.whenReady();
  // The application often comes later than its window, which by then must have loaded nothing else.
  await new Promise((done) => setTimeout(done, 300));
  // The bridge has two ways through: ask passes its arguments to the "ask" handler and returns the
  // answer, while hear writes each "say" message into the page, where the order of arrival can be
  // read as text.
  writeFileSync(
    preload,
    `const { contextBridge, ipcRenderer } = require("electron");
     contextBridge.exposeInMainWorld("bridge", {
       ask: (...args) => ipcRenderer.invoke("ask", ...args),
       heard: [],
       hear: () => ipcRenderer.on("say", (event, ...args) => document.body.append(args.join() + ";")),
     });`,
  );
  writeFileSync(join(folder, "page.html"), "<!doctype html><head><title>Page</title></head><body></body>");
  window = new BrowserWindow({ width: 900, height: 600, webPreferences: { preload } });
  await window.loadFile(join(folder, "page.html"));
});

afterAll(async () => {
  // The browser goes first, since a running one could still hold or write files in the folder. The
  // retries cover files that are released late.
  await closeBrowser();
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
});

const inPage = (code: string) => window.webContents.executeJavaScript(code);

test("values cross the bridge as they are, small and large, and errors with their message", async () => {
  // Echoes its argument, so each value makes the trip in both directions; the word "fail" brings
  // an error instead.
  ipcMain.handle("ask", (_event, value) => {
    if (value === "fail") throw new TypeError("No such matter");
    return value;
  });
  // Plain JSON would lose all three: the date would become a string, the undefined member would
  // vanish and the bytes would become an ordinary object.
  expect(
    await inPage(`bridge.ask({ when: new Date(5), missing: undefined, bytes: new Uint8Array([1, 2]) }).then((value) =>
      [value.when.getTime(), "missing" in value, value.bytes.constructor.name, value.bytes[1]])`),
  ).toEqual([5, true, "Uint8Array", 2]);
  expect(
    await inPage(`bridge.ask(new Uint8Array(${3 * MEGABYTE}).fill(7)).then((bytes) =>
      [bytes.length, bytes.every((byte) => byte === 7)])`),
  ).toEqual([3 * MEGABYTE, true]);
  expect(await inPage(`bridge.ask("fail").catch((error) => error.message)`)).toBe(
    "Error invoking remote method 'ask': TypeError: No such matter",
  );

  await inPage("bridge.hear()");
  // Message 2 carries 2 and "xx", which the page joins to "2,xx;". Text in any other order means
  // that messages overtook each other.
  for (let number = 0; number < 5; number += 1) window.webContents.send("say", number, "x".repeat(number));
  await vi.waitFor(async () => expect(await inPage("document.body.textContent")).toBe("0,;1,x;2,xx;3,xxx;4,xxxx;"));
});

test("the page server answers only our browser", async () => {
  const { origin } = new URL(window.webContents.getURL());
  // This fetch runs in the test's process and sends no cookie, so it is refused although the page
  // exists.
  expect((await fetch(`${origin}/page.html`)).status).toBe(403);
  expect((await fetch(`${origin}/__shell/preload.js?window=1`)).status).toBe(403);
  // From within the page the cookie goes along. The dots are resolved in the URL, which leaves
  // /etc/passwd to be looked up below the served folder, where there is none.
  expect(await inPage("fetch('/../../etc/passwd').then(({ status }) => status)")).toBe(404);
});

test("nothing lies behind a window's first page, where Back would lead", async () => {
  const second = new BrowserWindow();
  await second.loadFile(join(folder, "page.html"));
  for (const { webContents } of [window, second]) {
    const { entries } = await webContents.command<{ entries: { url: string }[] }>("Page.getNavigationHistory");
    // The history must hold a single entry, the page itself; an empty first page left in it would
    // show up as a second.
    expect(entries.map(({ url }) => url)).toEqual([webContents.getURL()]);
  }
  second.destroy();
});

test("the window draws, prints, zooms and asks", async () => {
  expect(await inPage("[innerWidth, innerHeight]")).toEqual([900, 600]);
  window.webContents.setZoomFactor(1.5);
  // At a zoom of 1.5 the 900 pixels hold 600 of the page's own. The change reaches the page a
  // little later, hence the waiting.
  await vi.waitFor(async () => expect(await inPage("innerWidth")).toBe(600));
  window.webContents.setZoomFactor(1);
  await vi.waitFor(async () => expect(await inPage("innerWidth")).toBe(900));
  expect((await window.webContents.capturePage()).getSize()).toEqual({ width: 900, height: 600 });

  const hidden = new BrowserWindow({ show: false });
  await hidden.loadURL("data:text/html,<h1>Motion to compel</h1>");
  expect((await hidden.webContents.printToPDF({ pageSize: "Letter" })).subarray(0, 5).toString()).toBe("%PDF-");
  hidden.destroy();

  // One reply is prepared for two dialogs: the first uses it up, and the second, finding none,
  // counts as cancelled.
  shellScript.answer("showSaveDialog", "/tmp/motion.pdf");
  expect(await dialog.showSaveDialog({ defaultPath: "motion.pdf" })).toEqual({
    canceled: false,
    filePath: "/tmp/motion.pdf",
  });
  expect((await dialog.showSaveDialog({ defaultPath: "motion.pdf" })).canceled).toBe(true);
});

test("files chosen in the page's own picker arrive with their paths", async () => {
  const { browser } = await window.webContents.browserTarget();
  const path = join(folder, "page.html");
  await window.webContents.command("Page.setInterceptFileChooserDialog", { enabled: true });
  // Listens before the question is put, so the opening of the picker can't be missed.
  browser.once("Page.fileChooserOpened", async ({ backendNodeId }) => {
    // People look for their files for minutes, and the page tidies up its memory meanwhile.
    await window.webContents.command("HeapProfiler.collectGarbage");
    await window.webContents.command("DOM.setFileInputFiles", { files: [path], backendNodeId });
  });
  // Not awaited yet: the answer comes only after the click and the choice below.
  const chosen = window.webContents.ask({ kind: "files", multiple: true, folders: false, accept: ".html" });
  // The picker opens only after a click, so the page asks for one. Looking for its button must not count as one.
  await vi.waitFor(async () => expect(await inPage("document.querySelector('dialog button') !== null")).toBe(true));
  // The click is run as a user's gesture, because the page needs one to open its picker.
  const click = { expression: "document.querySelector('dialog button').click()", userGesture: true };
  await window.webContents.command("Runtime.evaluate", click);
  // The page answers with numbers in its list of chosen files, and the path is looked up by that
  // number.
  const [index] = (await chosen) as number[];
  expect(await window.webContents.pathOfFile(Number(index))).toEqual({ path, relativePath: "" });
});

test("a crashed page can be loaded again", async () => {
  const gone = new Promise<{ reason: string }>((done) =>
    window.webContents.once("render-process-gone", (_event, details) => done(details)),
  );
  // The page that should answer this command is gone by then, so its failure is expected and
  // ignored.
  window.webContents.command("Page.crash").catch(() => {});
  expect((await gone).reason).toBe("crashed");
  // Set up before the reload, or the event could pass unheard.
  const loaded = new Promise<void>((done) => window.webContents.once("did-finish-load", done));
  window.webContents.reload();
  await loaded;
  expect(await inPage("bridge.ask('back')")).toBe("back");
});

test("a listener can keep the window open", () => {
  const closed = vi.fn();
  window.on("closed", closed);
  // Only the first attempt to close is stopped, so this listener doesn't hinder the closing after
  // the tests.
  window.once("close", (event) => event.preventDefault());
  window.close();
  expect(closed).not.toHaveBeenCalled();
  window.removeAllListeners("closed");
});
