/** The dialogs that the browser shell shows itself, pressed as a person does. */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { screenshot } from "./application";
import { ask, goTo, openMatter } from "./matter";
import { startApplication, stop } from "./start";

const PAPER = "Retail Lease Agreement.pdf";
/**
 * A data folder of its own keeps this application apart from others, and can be deleted whole
 * afterwards.
 */
const data = mkdtempSync(join(tmpdir(), "tolvo-dialogs-"));
let page: Page;
let gateway: string;

beforeAll(async () => {
  const { child, addresses } = await startApplication(data, {});
  const browser = await chromium.connectOverCDP(addresses.debugging);
  // Kept because the second test scripts its answer directly at this application's gateway.
  gateway = addresses.gateway;
  page = browser.contexts()[0]?.pages()[0] as Page;
  page.setDefaultTimeout(10_000);
  // Vitest runs the returned function after the tests. The folder goes last, and with retries,
  // since a process that is just ending may still hold files in it.
  return async () => {
    await browser.close();
    await stop(child, "restart");
    await rm(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
  };
});

const field = () => page.getByRole("textbox", { name: "Save document" });
const press = (name: string) => page.getByRole("dialog").getByRole("button", { name, exact: true }).click();

/**
 * Returns only when the field for the path is there, so callers can read or fill it at once.
 */
async function download(): Promise<void> {
  await page
    .getByRole("button", { name: /^Download/ })
    .first()
    .click();
  await field().waitFor();
}

test("a document is saved at the suggested place, beside it under a bare name, and over another only after a yes", async () => {
  await openMatter(page);
  // Keeps the matter's part of the hash and swaps the query: "#/matters/ab?section=chats" becomes
  // "#/matters/ab?section=documents".
  await goTo(page, `${new URL(page.url()).hash.split("?")[0]}?section=documents`);
  await page.getByLabel("Search documents").fill("Retail Lease");
  await page.getByText(PAPER).first().click();

  await download();
  const suggested = await field().inputValue();
  expect(suggested.endsWith(PAPER)).toBe(true);
  await press("Save");
  // The dialog closes before the file is necessarily written, so the disk is polled.
  await expect.poll(() => existsSync(suggested)).toBe(true);

  // Other content under the same name lets the test tell later whether the file was overwritten.
  writeFileSync(suggested, "my own notes");
  await download();
  await field().press("Enter");
  await page.getByText(`Replace “${PAPER}”?`).waitFor();
  await screenshot(page, "question before replacing a file");
  await press("Keep it");
  await field().fill("lease.pdf");
  await press("Save");
  // Joining with ".." drops the file name: "/home/a/Lease.pdf" gives "/home/a/lease.pdf" for this
  // name.
  const beside = join(suggested, "../lease.pdf");
  await expect.poll(() => existsSync(beside)).toBe(true);
  expect(readFileSync(suggested, "utf8")).toBe("my own notes");
  // A bare name must not be resolved against the directory the process runs in.
  expect(existsSync("lease.pdf")).toBe(false);

  await download();
  await field().fill("/no such folder/lease.pdf");
  await press("Save");
  await page.getByText("There is no folder /no such folder.").waitFor();
  await press("Cancel");
});

test("the window's close button asks before it ends a running answer; a reload does not", async () => {
  // With a listener the browser's own question is left to the shell.
  page.on("dialog", () => {});
  await openMatter(page);
  // Sixty paragraphs keep the answer running while the window is asked to close after the second
  // one.
  const text = Array.from({ length: 60 }, (_, line) => `Line ${line + 1}. Notice counts on receipt.`).join("\n\n");
  await fetch(`${gateway}/local/script`, { method: "POST", body: JSON.stringify([{ steps: [{ text }] }]) });
  await ask(page, "When does notice count?");
  await page.getByText("Line 2.").waitFor();
  // Without this option Playwright would close the page without asking it, and no question would
  // come.
  await page.close({ runBeforeUnload: true });
  await press("Keep Tolvo open");
  await page.reload();
  // The last line arrives after the reload, so the answer went on meanwhile. It is also finished
  // now, which is why the next close needs no reply.
  await page.getByText("Line 60.").waitFor();

  // The wait is set up before the closing, or the event could be missed.
  const closed = page.waitForEvent("close");
  await page.close({ runBeforeUnload: true });
  await closed;
});
