import { expect, test } from "vitest";
import { openWindow } from "./application";
import { joinAs } from "./colleague";
import { goTo } from "./matter";

test("a matter is opened after a look at its conflicts, and leaves a colleague's window with their place on it", async () => {
  const page = await openWindow("/matters?new=1");
  await page.getByRole("combobox", { name: "Client" }).fill("calloway");
  await page.getByRole("option", { name: /Calloway Farms/ }).click();
  await page.getByLabel("Matter name").fill("Calloway: water rights");
  await page.getByLabel(/Opposing parties/).fill("Kern Delta Land Company\nReyes, Elena");
  await page.getByRole("button", { name: "Create matter" }).click();
  await page.getByText("This person is the firm's client on another matter.").first().waitFor();
  await page.getByLabel("Resolution").fill("Another Elena Reyes, born 1951.");
  await page.getByRole("button", { name: "Record & create matter" }).click();
  await page.getByLabel("Priya Raman").check();
  await page.getByRole("button", { name: "Save & continue" }).click();
  await page.getByRole("button", { name: "Confirm and open" }).click();
  await page.waitForURL(/matters\/\w+/);
  const matter = new URL(page.url()).hash.split("?")[0] ?? "";
  await goTo(page, `${matter}?section=people`);
  await page.getByRole("button", { name: "Kern Delta Land Company", exact: true }).waitFor();

  const priya = await joinAs("second@firm.example");
  await goTo(priya, matter);
  await priya.getByRole("navigation", { name: "Matter" }).waitFor();
  await page.getByRole("button", { name: "Remove Priya Raman" }).click();
  await page.getByRole("button", { name: "Remove from matter" }).click();
  await priya.waitForURL(/#\/matters$/);
  expect(await priya.getByText("Calloway: water rights").count()).toBe(0);

  // Somebody new, who is the firm's client elsewhere: that takes a reason.
  await page.getByRole("button", { name: "Add party: the other side" }).click();
  await page.getByRole("combobox").fill("hartwell bake");
  await page.getByRole("combobox").press("Enter");
  await page.getByRole("button", { name: "Add to matter" }).click();
  await page.getByLabel(/Why is that right here/).fill("They only hold the lease.");
  await page.getByRole("button", { name: "Add to matter" }).click();
  await page.getByRole("button", { name: "Hartwell Bakehouse LLC", exact: true }).click();
  await page.getByRole("textbox", { name: "Notes for this matter" }).fill("Ask for the lease first.");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Hartwell Bakehouse LLC", exact: true }).click();
  expect(await page.getByRole("textbox", { name: "Notes for this matter" }).inputValue()).toBe(
    "Ask for the lease first.",
  );
});
