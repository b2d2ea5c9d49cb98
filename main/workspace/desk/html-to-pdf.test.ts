/*
 * Tests the print layout inside a running Electron app, and its two small helpers by table. The
 * app is made ready once, and one temporary folder holds its user data, a file the page must not
 * reach and the finished PDF. That PDF is read back with the commands pdftotext and pdfinfo, which
 * have to be installed.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { app } from "electron";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { closeBrowser } from "../../../local/shell/window";
import { htmlToPdf, isAllowedPrintRequest, pdfNameOf } from "./html-to-pdf";

const folder = mkdtempSync(join(tmpdir(), "print-test-"));

beforeAll(async () => {
  vi.stubEnv("TOLVO_HEADLESS", "1");
  app.setPath("userData", folder);
  // Electron quits when its last window closes unless somebody listens, and htmlToPdf destroys its
  // page after every run.
  app.on("window-all-closed", () => {});
  await app.whenReady();
});

afterAll(async () => {
  await closeBrowser();
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
});

test("a document is laid out from itself alone, whatever it asks for", async () => {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? "");
    response.end("from the network");
  });
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  const elsewhere = `http://localhost:${(server.address() as AddressInfo).port}`;
  // Lies outside the folder that htmlToPdf makes for its own document, so the frame that asks for
  // it must stay empty.
  writeFileSync(join(folder, "secret.html"), "from the disk");

  const pdf = await htmlToPdf(`<style>@page { size: 5in 7in }</style><p>The parties agree.</p>
    <iframe src="${elsewhere}/frame"></iframe><img src="${elsewhere}/picture.png">
    <iframe src="file://${folder}/secret.html"></iframe>
    <script>document.body.append("from a script")</script>`);
  server.close();
  const file = join(folder, "out.pdf");
  writeFileSync(file, pdf);
  expect(execFileSync("pdftotext", [file, "-"], { encoding: "utf8" }).trim()).toBe("The parties agree.");
  // 5 × 72 = 360 and 7 × 72 = 504 points: the document's own page size is used.
  expect(execFileSync("pdfinfo", [file], { encoding: "utf8" })).toContain("360 x 504 pts");
  expect(asked).toEqual([]);
  await expect(htmlToPdf("")).rejects.toThrow("Nothing to print");
});

// A folder must match by its whole name: "tolvo-print-12" begins like "tolvo-print-1" and is
// another one.
test.each([
  ["data:image/png;base64,AA", true],
  ["file:///tmp/tolvo-print-1/document.html", true],
  ["file:///tmp/tolvo-print-1/../other/secret", false],
  ["file:///tmp/tolvo-print-12/document.html", false],
  ["file://server/share/x", false],
  ["https://firm.example/x.png", false],
  ["blob:null/1", false],
])("%s may load: %s", (address, isAllowed) =>
  expect(isAllowedPrintRequest(address, ["/tmp/tolvo-print-1"])).toBe(isAllowed),
);

// Whatever follows the last dot is replaced, even ".2 final".
test.each([
  ["Brief.docx", "Brief.pdf"],
  ["Memo 1.2 final", "Memo 1.pdf"],
  ["report.", "report..pdf"],
  ["   ", "document.pdf"],
  ["Memo.PDF", "Memo.PDF"],
])("%j prints as %j", (name, pdf) => expect(pdfNameOf(name)).toBe(pdf));
