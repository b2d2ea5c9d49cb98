/** Bytes between page and desktop process over the bridge, against a plain download by the page. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { compare } from "./lib/compare.mjs";

const BYTES = 20_000_000;
/**
 * Runs before the page's own scripts and gives the page two functions, each a round trip to the
 * handler of the same name in the desktop process.
 */
const PRELOAD = `
const { contextBridge, ipcRenderer } = require("electron");
contextBridge.exposeInMainWorld("get", () => ipcRenderer.invoke("get"));
contextBridge.exposeInMainWorld("put", (bytes) => ipcRenderer.invoke("put", bytes));`;

const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const bytes = new Uint8Array(BYTES).fill(7);
/**
 * The page is loaded from a file, so this server is a foreign origin to it; without the header the
 * page could not read the answer.
 */
const plain = createServer((_request, response) => {
  response.writeHead(200, { "access-control-allow-origin": "*" }).end(bytes);
});
// Port 0 lets the system choose a free one, which is known only once the server listens.
await new Promise((done) => plain.listen(0, "localhost", () => done(undefined)));
const { port } = /** @type {import("node:net").AddressInfo} */ (plain.address());

// Set before the shell is loaded below, so that it finds the variable from its first line on.
process.env.TOLVO_HEADLESS = "1";
const standIn = "../out/node_modules/electron/index.js";
/** @type {typeof import("../local/shell/index")} */
const { app, BrowserWindow, ipcMain } = createRequire(import.meta.url)(standIn);
// Stands before the app is ready, so that the browser keeps its data in the folder that is deleted
// at the end.
app.setPath("userData", folder);
// Only now has the browser ended, which writes there until then.
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
await app.whenReady();
ipcMain.handle("get", () => bytes);
// Answers with the length alone, so the upload's time holds no 20 MB on the way back.
ipcMain.handle("put", (_event, sent) => sent.length);
writeFileSync(join(folder, "preload.cjs"), PRELOAD);
writeFileSync(join(folder, "page.html"), "<head></head>");
const window = new BrowserWindow({ webPreferences: { preload: join(folder, "preload.cjs") } });
await window.loadFile(join(folder, "page.html"));

/** @param {string} code */
const timeInPage = async (code) =>
  Number(
    await window.webContents.executeJavaScript(
      `(async () => { const start = performance.now(); await ${code}; return performance.now() - start; })()`,
    ),
  );
/**
 * Waiting for the array buffer makes the time cover the whole body, not just the headers.
 */
const download = () => timeInPage(`fetch("http://localhost:${port}/").then((answer) => answer.arrayBuffer())`);
await compare("20 MB to the page over the bridge", () => timeInPage("get()"), "a plain download", download);
/**
 * The array is made inside the timed code, so its allocation counts too.
 */
const upload = () => timeInPage(`put(new Uint8Array(${BYTES}))`);
await compare("20 MB from the page over the bridge", upload, "a plain download", download);
app.quit();
