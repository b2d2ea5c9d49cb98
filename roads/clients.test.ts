/*
 * Walks one window through the life of a client, from the search in the list to closing and
 * reopening it. The steps build on one another: the note saved on the client is looked for again
 * after a reload, its text goes into the document shared afterwards, and the client must be closed
 * before it can be reopened. Accessibility is checked on several screens along the way.
 * dropOnLibrary hands over the document through the file chooser, without a real drag.
 */
import type { Page } from "playwright-core";
import { test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow } from "./application";
import { goTo } from "./matter";

const CLIENT = "Calloway Farms, Inc.";

test("a lawyer finds a client, writes down what is known, shares a paper with its matters, closes and reopens it", async () => {
  const page = await openWindow("/clients");
  await page.getByRole("button", { name: "Firm clients" }).click();
  const search = page.getByRole("searchbox", { name: "Search clients" });
  await search.fill("june callo");
  await page.getByText("1 active · 0 prospects").waitFor();
  await page.getByRole("button", { name: `Toggle matters for ${CLIENT}` }).press("Enter");
  // Counted from zero, so this waits for a second button whose name begins with Calloway; the
  // toggle itself begins with another word and does not count.
  await page
    .getByRole("button", { name: /^Calloway/ })
    .nth(1)
    .waitFor();
  await search.fill("");
  await expectAccessible(page, "clients");
  await page.getByRole("button", { name: CLIENT, exact: true }).press("Enter");
  await page.getByRole("heading", { level: 1, name: CLIENT }).waitFor();
  await expectAccessible(page, "client");

  // The time makes the text new in each run, so a note left by an earlier run cannot satisfy the
  // wait after the reload.
  const note = `Signs only on paper. ${Date.now()}`;
  await page.getByRole("button", { name: "Knowledge" }).press("Enter");
  await page.getByRole("button", { name: /^Edit Notes for every matter/ }).press("Enter");
  await page.keyboard.press("Control+a");
  await page.keyboard.type(note);
  await page.keyboard.press("Control+Enter");
  await expectAccessible(page, "knowledge");
  await page.reload();
  await page.getByRole("button", { name: "Knowledge" }).click();
  await page.getByText(note).waitFor();

  await page.getByRole("button", { name: /^Documents/ }).click();
  const paper = `Bylaws ${Date.now()}.txt`;
  await dropOnLibrary(page, { name: paper, text: `Article 1. ${note}` });
  await page.getByRole("button", { name: paper }).click();
  await page.getByRole("region", { name: "Document viewer" }).getByText("Article 1.").waitFor();
  await expectAccessible(page, "library");
  await page.getByRole("button", { name: "Close Doc viewer" }).click();

  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await expectAccessible(page, "settings");
  await page.getByRole("button", { name: "Close client" }).click();
  // Exact, because a loose match on "Close" would also take in names such as "Closed".
  await page.getByRole("button", { name: "Close", exact: true }).click();
  await page.getByRole("button", { name: "Closed" }).click();
  await page.getByRole("button", { name: `Reopen ${CLIENT}` }).click();
  await page.getByText("No closed clients.").waitFor();
  await goTo(page, "#/matters?new=1");
  await page.getByRole("dialog", { name: "New matter" }).waitFor();
  // A reload must not open it again.
  await page.waitForURL(/#\/matters$/);
});

async function dropOnLibrary(page: Page, { name, text }: { name: string; text: string }): Promise<void> {
  // Listening starts before the click, or the chooser could open unheard.
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: /^Drop files to share/ }).click();
  await (await chooser).setFiles({ name, mimeType: "text/plain", buffer: Buffer.from(text) });
}
