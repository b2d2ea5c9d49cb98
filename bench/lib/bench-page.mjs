/** Builds a page of `bench/pages` and opens it in a browser, for benchmarks and for comparing pages. */
import { createReadStream, existsSync } from "node:fs";
import { createServer } from "node:http";
import { extname } from "node:path";
import { fileURLToPath } from "node:url";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { chromium } from "playwright-core";
import { build } from "vite";

/**
 * Ends in a slash, as a folder's URL does, so the paths below are appended without one.
 */
const root = fileURLToPath(new URL("../..", import.meta.url));
/**
 * Browsers refuse a module script that comes without a JavaScript type, which is why `.mjs` is
 * listed too.
 */
const TYPES = /** @type {Record<string, string>} */ ({
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".mjs": "text/javascript",
});

export const openEditorPage = () => openBenchPage("editor");

/** @param {string} name */
export async function openBenchPage(name) {
  // A folder for each page, since the build empties the one it writes to.
  const out = `${root}out/bench/${name}`;
  await build({
    root: `${root}bench/pages`,
    configFile: false,
    logLevel: "warn",
    base: "./",
    plugins: [react(), tailwind()],
    build: {
      outDir: out,
      emptyOutDir: true,
      target: "chrome130",
      chunkSizeWarningLimit: 8000,
      rolldownOptions: { input: `${root}bench/pages/${name}.html` },
    },
  });
  const server = createServer((request, response) => {
    // Drops the query, which is meant for the page alone. A path such as /pdf/cmaps/a then leads
    // to cmaps/a in the PDF library's package, anything else into the built folder.
    const { pathname } = new URL(request.url ?? "/", "http://localhost");
    // Fonts and tables that the PDF library reads by name.
    const path = pathname.startsWith("/pdf/") ? `${root}node_modules/pdfjs-dist/${pathname.slice(5)}` : out + pathname;
    // Checked first, because a stream on a missing file fails only later, with an error event that
    // nothing here handles.
    if (!existsSync(path)) return response.writeHead(404).end();
    response.setHeader("content-type", TYPES[extname(path)] ?? "application/octet-stream");
    createReadStream(path).pipe(response);
  });
  await new Promise((done) => server.listen(0, "localhost", () => done(undefined)));
  const { port } = /** @type {import("node:net").AddressInfo} */ (server.address());
  const browser = await chromium.launch({
    executablePath: process.env.TOLVO_BROWSER ?? "/usr/bin/chromium",
    args: ["--no-sandbox"],
  });
  return {
    /** @param {string} search */
    async open(search = "") {
      // A fixed size, so that layout and times can be compared from one page to the next.
      const page = await browser.newPage({ viewport: { width: 1000, height: 860 } });

      // Listens before the page loads, so that errors during its start reach the terminal too.
      page.on("pageerror", (error) => console.error(error));
      await page.goto(`http://localhost:${port}/${name}.html${search}`);
      return page;
    },
    async close() {
      // The browser goes first, as its open connections could keep the server from closing.
      await browser.close();
      server.close();
    },
  };
}
