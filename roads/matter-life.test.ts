/*
 * Takes one matter from its opening to its deletion and back. Its papers are written on the spot
 * and chosen as a folder, and they are made so that reading them raises questions for the review.
 * The setup, closing and reopening follow in the first window; then an owner, joined as a second
 * person, deletes and restores the matter while the first window looks on. The matter's address,
 * kept right after it is opened, is the way back to it once it has left the list.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { answerDialog, openWindow } from "./application";
import { joinAs } from "./colleague";
import { goTo } from "./matter";

/**
 * The closing full stop is left out, because each of the two orders ends the sentence differently:
 * "granted." and "granted in part."
 */
const ORDER = "IN THE SUPERIOR COURT OF THE DISTRICT OF COLUMBIA\nCase No. 2026-00417\nORDER. The motion is granted";

/**
 * Builds a one-page PDF with real text in it. Each line of the input becomes a string to show and
 * a step down of 16 points, as in "(Case No. 2026-00417) Tj T*", starting near the top left of a
 * Letter page. The text must be plain ASCII, since the stream's length is counted in characters,
 * and free of brackets and backslashes, which have a meaning inside a PDF string.
 */
function pdfOf(text: string): string {
  const lines = text.split("\n").map((line) => `(${line}) Tj T*`);
  const content = `BT /F 12 Tf 72 720 Td 16 TL ${lines.join(" ")} ET`;
  return `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length ${content.length}>>stream
${content}
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Size 6/Root 1 0 R>>
%%EOF`;
}

test("a matter is opened, set up, decided on, closed, deleted and brought back", async () => {
  // The time keeps the name unique, so that the searches by name further down can't meet a matter
  // from an earlier run.
  const name = `Adler v. Calloway ${Date.now()}`;
  const page = await openWindow("/matters?new=1");
  const tabs = page.getByRole("navigation", { name: "Matter" });
  await page.getByRole("combobox", { name: "Client" }).fill("calloway");
  await page.getByRole("option", { name: /Calloway Farms/ }).click();
  await page.getByLabel("Matter name").fill(name);
  await page.getByRole("button", { name: "Create matter" }).click();
  await page.getByRole("button", { name: "Save & continue" }).click();
  await page.getByRole("button", { name: "Confirm and open" }).click();
  await tabs.waitFor();
  // Only the part before "?" is kept, so that a section can be added to it later, in this window
  // and in the owner's.
  const matter = new URL(page.url()).hash.split("?")[0] ?? "";

  await tabs.getByRole("button", { name: "Files" }).click();
  const folder = mkdtempSync(join(tmpdir(), "tolvo-papers-"));
  // The file names look like two copies of one paper, but the rulings differ, which is why "Keep
  // both" is the answer below.
  writeFileSync(join(folder, "Order (1).pdf"), pdfOf(`${ORDER}.`));
  writeFileSync(join(folder, "Order.pdf"), pdfOf(`${ORDER} in part.`));
  writeFileSync(join(folder, "Advice.txt"), "PRIVILEGED AND CONFIDENTIAL\nOur advice is to settle.");
  await answerDialog("showOpenDialog", [folder]);
  await page.getByRole("button", { name: "Drop or choose a folder" }).click();
  await page.getByRole("button", { name: "Process" }).click();
  await page.getByText("All 3 documents ready").waitFor();

  // The four are one question about the two orders and the three that are accepted together.
  await tabs.getByRole("button", { name: "Review 4" }).click();
  await page.getByText("4 waiting on you").waitFor();
  await expectAccessible(page, "what waits for a decision");
  await page.getByRole("button", { name: "Keep both" }).click();
  await page.getByRole("button", { name: "Accept all 3" }).click();
  await page.getByLabel("Type accept to confirm").fill("accept");
  await page.keyboard.press("Enter");
  // Who wrote the two orders is a question of its own.
  for (const left of [1, 0]) {
    await page
      .getByRole("button", { name: /^Confirm/ })
      .first()
      .click();
    await tabs.getByRole("button", { name: `Review ${left}` }).waitFor();
  }

  await tabs.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("button", { name: "Set", exact: true }).click();
  await page.getByLabel("Percentage").fill("33.33");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Generate" }).click();
  await page.getByRole("button", { name: "Mark sent" }).click();
  await page.getByRole("button", { name: "Not needed" }).click();
  await page.getByText("4 / 4").waitFor();
  await expectAccessible(page, "the matter set up");
  // Whoever chose from the list by keyboard goes on to the next field.
  await page.getByRole("combobox", { name: "Jurisdiction" }).click();
  for (const key of ["ArrowDown", "Enter", "Tab"]) await page.keyboard.press(key);
  // Exactly one input has the focus, so choosing from the list didn't drop it.
  expect(await page.locator("main input:focus").count()).toBe(1);

  await page.getByRole("button", { name: "Close file" }).click();
  // The pattern is tied to the end of the address, so the matter's own page, which goes on after
  // "#/matters", doesn't match.
  await page.waitForURL(/#\/matters$/);
  expect(await page.locator("main").getByText(name).count()).toBe(0);
  // A closed matter is no longer listed, but its address still opens it.
  await goTo(page, `${matter}?section=settings`);
  await page.getByRole("button", { name: "Reopen file" }).click();
  await page.getByRole("button", { name: "Close file" }).waitFor();

  const owner = await joinAs("owner@firm.example");
  await goTo(owner, `${matter}?section=settings`);
  await owner.getByRole("button", { name: "Delete matter" }).click();
  await owner.getByLabel("Type the matter name to confirm").fill(name);
  await owner.getByRole("dialog").getByRole("button", { name: "Delete matter" }).click();
  // Nothing was pressed in this window. It was on the matter when the owner deleted it, and has to
  // go back to the list by itself.
  await page.waitForURL(/#\/matters$/);
  await owner.getByText("Deleted", { exact: true }).click();
  expect(await owner.getByText("isn’t open to you").count()).toBe(0);
  await owner.getByRole("button", { name: "Restore" }).first().click();
  // The restored matter must also turn up again in the first window's list, which has stayed open
  // since.
  await page.locator("main").getByText(name).waitFor();
});
