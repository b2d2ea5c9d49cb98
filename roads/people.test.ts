/*
 * Follows one matter from the form that opens it to the people on it. The first window creates the
 * matter, settles a conflict and puts a colleague on the team; a second window, the colleague's,
 * then has to leave when the place is taken away. After that the first window adds parties, one in
 * conflict and one with a nearly known name. The steps build on each other, and each new layer is
 * checked for accessibility while it is open.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow } from "./application";
import { joinAs } from "./colleague";
import { goTo } from "./matter";

test("a matter is opened after a look at its conflicts, and leaves a colleague's window with their place on it", async () => {
  const page = await openWindow("/matters?new=1");
  await page.getByRole("combobox", { name: "Client" }).fill("calloway");
  await page.getByRole("option", { name: /Create new client/ }).waitFor();
  await expectAccessible(page, "the form with its clients");
  const client = page.getByRole("combobox", { name: "Client" });
  // Leaving the field with Tab chooses nobody, although a fitting client is offered. The typed
  // text stays, and a message says that a choice is missing.
  await client.press("Tab");
  await page.getByText("Nobody is chosen yet.").waitFor();
  expect(await client.inputValue()).toBe("calloway");
  await client.focus();
  await page.getByRole("option", { name: /Calloway Farms/ }).click();
  await page.getByLabel("Matter name").fill("Calloway: water rights");
  // One party stands on each line. "Reyes, Elena" is the one in conflict, as the resolution below
  // speaks of another Elena Reyes.
  await page.getByLabel(/Opposing parties/).fill("Kern Delta Land Company\nReyes, Elena");
  await page.getByRole("button", { name: "Create matter" }).click();
  await page.getByText("This person is the firm's client on another matter.").first().waitFor();
  await expectAccessible(page, "the conflicts");
  await page.getByRole("button", { name: "Back", exact: true }).click();
  // Matches only when the field itself has the focus, so Back has to return to the form and put
  // the cursor there.
  await page.getByRole("textbox", { name: "Matter name" }).and(page.locator(":focus")).waitFor();
  await expect.poll(() => client.inputValue()).toMatch(/^Calloway Farms/);
  await page.getByRole("button", { name: "Create matter" }).click();
  await page.getByLabel("Resolution").fill("Another Elena Reyes, born 1951.");
  await page.getByRole("button", { name: "Record & create matter" }).click();
  await page.getByLabel("Priya Raman").check();
  await expectAccessible(page, "the team");
  await page.getByRole("button", { name: "Save & continue" }).click();
  await page.getByRole("button", { name: "Change client" }).click();
  await expectAccessible(page, "the last look");
  // Looks at changing the client and drops it, so the matter is still opened for Calloway Farms.
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "Confirm and open" }).click();
  // The form's own address, `matters?new=1`, has no slash after "matters" and doesn't match, so
  // this waits for the new matter's id.
  await page.waitForURL(/matters\/\w+/);
  const matter = new URL(page.url()).hash.split("?")[0] ?? "";
  await goTo(page, `${matter}?section=people`);
  await page.getByRole("button", { name: "Kern Delta Land Company", exact: true }).waitFor();
  await expectAccessible(page, "the people");

  // The colleague has to be on the matter before being removed, or the window would have nothing
  // to leave.
  const priya = await joinAs("second@firm.example");
  await goTo(priya, matter);
  await priya.getByRole("navigation", { name: "Matter" }).waitFor();
  await page.getByRole("listitem").filter({ hasText: "Priya Raman" }).hover();
  await page.getByRole("button", { name: "Remove Priya Raman" }).click();
  await page.getByRole("button", { name: "Remove from matter" }).click();
  // The `$` demands the bare list: an address that still names the matter doesn't count.
  await priya.waitForURL(/#\/matters$/);
  await priya.getByText("isn’t open to you").waitFor();
  expect(await priya.getByText("Calloway: water rights").count()).toBe(0);

  // Somebody new, who is the firm's client elsewhere: that takes a reason.
  await page.getByRole("button", { name: "Add party: the other side" }).click();
  // Part of the name is enough: Enter takes the entry found for it, which is added as Hartwell
  // Bakehouse LLC.
  await page.getByRole("combobox").fill("hartwell bake");
  await expectAccessible(page, "whom to add");
  await page.getByRole("combobox").press("Enter");
  await page.getByRole("button", { name: "Add to matter" }).click();
  await page.getByLabel(/Why is that right here/).fill("They only hold the lease.");
  await expectAccessible(page, "the side, with its conflict");
  await page.getByRole("button", { name: "Add to matter" }).click();
  await page.getByRole("button", { name: "Hartwell Bakehouse LLC", exact: true }).click();
  await page.getByRole("textbox", { name: "Notes for this matter" }).fill("Ask for the lease first.");
  await expectAccessible(page, "the sheet");
  // Closing the sheet and opening it again shows that the note was kept without a button to save
  // it.
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Hartwell Bakehouse LLC", exact: true }).click();
  expect(await page.getByRole("textbox", { name: "Notes for this matter" }).inputValue()).toBe(
    "Ask for the lease first.",
  );
  await page.getByRole("button", { name: "Edit details" }).click();
  await page.getByRole("button", { name: "Add phone" }).click();
  await expectAccessible(page, "the record");
  // The record lies over the sheet, so two dialogs are open. Each Escape may close just the upper
  // one: one is left after the first, none after the second.
  for (const open of [1, 0]) {
    await page.keyboard.press("Escape");
    await expect.poll(() => page.getByRole("dialog").count()).toBe(open);
  }

  // Almost the name of somebody whom the firm has.
  await page.getByRole("button", { name: "Add party: our side" }).click();
  await page.getByRole("button", { name: "New party" }).click();
  // One letter off "Elena Reyes", so the form asks whether she is meant before it adds anybody.
  await page.getByLabel("Name").fill("Elena Reyez");
  await page.getByRole("button", { name: "Add to matter" }).click();
  await page.getByRole("button", { name: "Yes — use Elena Reyes" }).waitFor();
  await expectAccessible(page, "the question");
});
