/*
 * Asks for a letter, a table and a motion in a new chat each, and opens the paper that comes of
 * it. Every row gives the matter, the request, the title on the paper's card and some words from
 * its text, so a card that opens the wrong or an empty paper fails. The test's title shows the
 * first two values.
 */
import { expect, test } from "vitest";
import { mainWindow, screenshot, unscriptModel } from "./application";
import { openMatter, paperCard, stayWithDraft } from "./matter";

test.each([
  [
    "Hartwell Bakehouse: lease",
    "Draft a letter in reply to the notice to quit",
    "Reply to notice to quit",
    "Dear Mr. Corrigan:",
  ],
  [
    "Hartwell Bakehouse: lease",
    "Build a table of what happened with the roof",
    "Chronology of the roof",
    "The roofer estimates",
  ],
  [
    "Calloway Farms v. Meridian Foods",
    "Draft a motion for partial summary judgment",
    "Motion for Partial Summary Judgment",
    "SOUTHERN DISTRICT OF FLORIDA",
  ],
])("in %s: %s, and it opens", async (matter, request, paper, words) => {
  await unscriptModel();
  const page = await mainWindow();
  await stayWithDraft(page);
  await openMatter(page, matter);
  await page.getByRole("button", { name: "New chat" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Skip" }).click();
  const composer = page.getByRole("textbox", { name: "Ask Tolvo" });
  await composer.fill(request);
  await composer.press("Enter");
  await page.getByText("It drafts this one paper for the example firm").waitFor();
  await paperCard(page, paper).click();
  await page.getByText(words).first().waitFor();
  await screenshot(page, `drafted ${paper}`);
  // Counted once, without waiting, which is enough because the paper is already there by now.
  expect(await page.getByText("I had to stop").count()).toBe(0);
  await page.getByRole("button", { name: "Close" }).first().click();
});
