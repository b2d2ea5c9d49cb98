/*
 * Follows a file request through two pages of one browser context: the matter's page makes a link,
 * a second page opens it and hands in a letter, and the first page accepts it. The same matter
 * then serves to check the review list and the settings. The steps depend on each other, since the
 * link exists only after the request and the file only after the acceptance.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { mainWindow, screenshot } from "./application";
import { openMatter } from "./matter";

test("somebody outside is asked for a file, sends it without an account, and it joins the case file once accepted", async () => {
  const page = await mainWindow();
  await openMatter(page);
  const tabs = page.getByRole("navigation", { name: "Matter" });
  await tabs.getByRole("button", { name: "Files" }).click();
  await page.getByRole("button", { name: "Request files" }).click();
  await page.getByLabel("Name", { exact: true }).fill("Dr. Amara Nwosu");
  await page.getByLabel("Email").fill("A.Nwosu@howard.example");
  await page.getByRole("button", { name: "Send request" }).click();
  // The address was typed with capitals and comes back in small letters.
  await page.getByText("Request sent to a.nwosu@howard.example.").waitFor();
  await expectAccessible(page);
  // Read before "Done" is clicked, while the request's result is still on the screen.
  const link = await page.getByText(/^http\S+\/drop\//).innerText();
  await page.getByRole("button", { name: "Done" }).click();

  const outside = await page.context().newPage();
  await outside.goto(link);
  const letter = { name: "Insurance letter.txt", mimeType: "text/plain", buffer: Buffer.from("The policy covers it.") };
  await outside.locator("input[type=file]").setInputFiles(letter);
  await outside.getByRole("button").first().click();
  await page.getByRole("button", { name: "Accept" }).click();
  await outside.close();
  await page.getByRole("button", { name: "Insurance letter.txt" }).first().waitFor();
  await screenshot(page, "a file that was asked for");

  await tabs.getByRole("button", { name: "Review" }).click();
  await page.getByRole("heading", { name: "Review Items" }).waitFor();
  await expectAccessible(page);
  await tabs.getByRole("button", { name: "Settings" }).click();
  await page.getByLabel("Case number").fill("2027 LTB 000318");
  // Clicking another field takes the focus from the case number, which ends its editing without a
  // save button.
  await page.getByLabel("Matter name").click();
  await page.getByText("Saved as you go").waitFor();
  // After a reload the value can only come from what was stored. It is polled because the field
  // may fill late.
  await page.reload();
  await expect.poll(() => page.getByLabel("Case number").inputValue()).toBe("2027 LTB 000318");
  await expectAccessible(page);
});
