/*
 * Drives the application's window through its start page, its four lists and its citation checker.
 * The first test adds and finishes a task, makes a detour through a matter when a suitable entry
 * shows, and then visits the lists. The second checks one pasted citation and one that stands only
 * in the footnotes of a Word file built in memory.
 */
import { strToU8, zipSync } from "fflate";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow } from "./application";
import { goTo } from "./matter";

test("the day begins on Today, which leads to each thing and back", async () => {
  const page = await openWindow();
  await page.getByRole("heading", { name: /^Good (?:morning|afternoon|evening), Daniel$/ }).waitFor();
  await page.getByRole("heading", { name: "This week", exact: true }).waitFor();
  await expectAccessible(page, "Today");

  // The time makes the title unique, so the row found by it can't be a task left over from an
  // earlier run.
  const title = `Call the clerk ${Date.now()}`;
  await page.getByRole("textbox", { name: "Add a task" }).fill(title);
  await page.keyboard.press("Enter");
  const row = page.getByRole("listitem").filter({ hasText: title });
  await row.getByRole("checkbox", { name: "Mark done" }).click();
  await row.waitFor({ state: "detached" });

  // What came to a client's library belongs to no matter, and a busy day pushes the example's uploads off the list.
  const ofMatter = page.getByRole("listitem").filter({ hasText: /Calloway|Hartwell|Reyes/ });
  const entry = ofMatter.getByRole("button", { name: "uploaded" }).first();
  // isVisible answers at once instead of waiting, so a Today without such an entry skips the
  // detour rather than failing.
  if (await entry.isVisible()) await followToMatter(page, entry);

  for (const list of ["Deadlines", "Drafts", "Tasks", "Activity"]) {
    await goTo(page, `#/${list === "Drafts" ? "work-product" : list.toLowerCase()}`);
    await page.getByRole("heading", { name: list, exact: true }).waitFor();
    await expectAccessible(page, list);
  }
});

test("the citations of pasted words and of a Word file's footnotes are checked", async () => {
  const page = await openWindow("/tools/citecheck");
  await page.getByRole("textbox", { name: "Text to check" }).fill("Brown v. Board of Education, 347 U.S. 483 (1954).");
  await page.getByRole("button", { name: "Check citations" }).click();
  await page.getByText("1 citation checked — 1 verified.").waitFor();
  await expectAccessible(page, "cite check");

  const part = (words: string) => strToU8(`<w:part><w:p><w:r><w:t>${words}</w:t></w:r></w:p></w:part>`);
  const brief = zipSync({
    "word/document.xml": part("Diversity is complete."),
    "word/footnotes.xml": part("28 U.S.C. § 1332(a)."),
  });
  await page
    .locator("input[type=file]")
    .setInputFiles({ name: "Brief.docx", mimeType: "application/octet-stream", buffer: Buffer.from(brief) });
  // The body has 22 characters and the footnote 20; one character between them makes 43. The §
  // counts as one, though it takes two bytes in the file.
  await page.getByText("Brief.docx — 43 characters.").waitFor();
  await page.getByRole("listitem").filter({ hasText: "U.S. Code" }).getByText("Verified").waitFor();
  expect(await page.getByRole("textbox", { name: "Text to check" }).inputValue()).toContain("1332(a)");
});

/** An entry leads to its matter's activity, where it stands too, and Back leads to Today. */
async function followToMatter(page: Page, entry: Locator): Promise<void> {
  // The words are read before the click, because they are what finds the same entry again in the
  // matter's activity.
  const words = (await entry.innerText()).trim();
  await entry.click();
  await page.getByRole("button", { name: "Open in matter" }).click();
  await page.getByRole("heading", { name: "Matter Activity" }).waitFor();
  await page.getByRole("button", { name: words, exact: true }).click();
  await page.getByText("Record", { exact: true }).waitFor();
  // One step back has to reach Today, so opening the record may not add a step of its own.
  await page.goBack();
  await page.getByRole("heading", { name: "This week", exact: true }).waitFor();
}
