/*
 * Follows somebody new from the invitation to the second day. An owner sends the invitation and
 * changes between two firms; then the invited person signs up in an application of their own,
 * accepts, and stops it. A second start with the lock on and a link as its argument must keep the
 * link until the window is unlocked. The invitation has to go out before the sign-up, since the
 * new account finds it by its email address.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { direct, screenshot, takeAsked } from "./application";
import { joinAs, signUp, startColleague } from "./colleague";

const WITH_LOCK = { TOLVO_TRY_LOCK: "1" };

test("an owner of two firms invites somebody new, who signs up, joins, and unlocks the window the next day", async () => {
  // Another one at every run: whoever has joined can't be invited again.
  const email = `nora.${Date.now()}@firm.example`;
  const owner = await joinAs("owner@firm.example");
  // Ends on the list of matters, where the next click finds the estate.
  await invite(owner, email);
  await owner.getByRole("button", { name: "Estate of Harold Lindqvist", exact: true }).click();
  await owner.getByRole("heading", { name: "Estate of Harold Lindqvist" }).waitFor();
  await owner.getByText("with 1 guest", { exact: true }).waitFor(); // the client reads along, as a guest
  await switchFirm(owner);
  // Two steps back in the history reach a page of the first firm, and the window has to change
  // back to that firm along with it.
  await owner.evaluate(() => history.go(-2));
  await owner.getByRole("heading", { name: "Estate of Harold Lindqvist" }).waitFor();
  await owner.getByRole("button", { name: /^Working in Whitcombe Hale LLP/ }).waitFor();

  // Both starts get the lock setting, but the first begins with signing in, as there is no account
  // yet to unlock.
  const firstDay = await startColleague([], WITH_LOCK);
  await expectAccessible(firstDay.page, "sign-in");
  await signUp(firstDay.page, "Nora Quist", email);
  await firstDay.page.getByText("Eleanor Whitcombe invited you as a member.").waitFor();
  await expectAccessible(firstDay.page, "invitation");
  await screenshot(firstDay.page, "invitation");
  await firstDay.page.getByRole("button", { name: "Accept invitation" }).click();
  await firstDay.page.getByText("No matters yet").waitFor();
  await firstDay.page.getByRole("button", { name: "Whitcombe Hale LLP" }).waitFor();
  // The first application has to end before the second start, which finds the same person still
  // signed in.
  await firstDay.stop();

  const { page } = await startColleague(["tolvo-law://open?path=/team"], WITH_LOCK);
  // The locked window names the account it belongs to.
  await page.getByText(email).waitFor();
  await expectAccessible(page, "locked");
  // Once the finger is refused, once it is taken.
  await direct({ answer: "showMessageBox", replies: [1, 0] }, page);
  await page.getByRole("button", { name: /^Unlock with/ }).press("Enter");
  // Waits until the refused prompt has been asked, so that the next attempt gets the second reply.
  await expect.poll(() => takeAsked(page)).toHaveLength(1);
  // After a refusal a click elsewhere on the locked page is enough to ask again.
  await page.getByRole("heading", { name: /^Tolvo is locked/ }).click();
  await page.getByRole("heading", { name: "Team", exact: true }).waitFor(); // where the link led that started it
  await page.getByRole("button", { name: "Nora Quist" }).click();
  await page.getByRole("menuitem", { name: "Sign out" }).click();
  await page.getByRole("button", { name: "Sign in" }).waitFor();
});

/** Each place of work has its own words. */
async function switchFirm(page: Page): Promise<void> {
  // allInnerTexts() reads at once without waiting, hence the polling around it.
  const entries = () => page.locator("aside").getByRole("navigation").getByRole("button").allInnerTexts();
  // Compares the order as well as the names. In the company, "Clients" gives way to "Company" and
  // "Firm admin" to "Admin".
  await expect.poll(entries).toEqual(["Today", "Research", "Clients", "Matters", "Team", "Tools", "Firm admin"]);
  await page.getByRole("button", { name: /^Working in Whitcombe Hale LLP/ }).press("Enter");
  // Opened and chosen by keyboard alone: one step down leads from the current firm to the other.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: /^Working in Brightwater/ }).waitFor();
  await expect.poll(entries).toEqual(["Today", "Research", "Company", "Matters", "Team", "Tools", "Admin"]);
  // Adds an entry to the history, which the caller's two steps back count on.
  await page.getByRole("button", { name: "Company", exact: true }).click();
  await page.getByRole("heading", { name: "Brightwater Analytics, Inc." }).waitFor();
  await expectAccessible(page);
}

async function invite(owner: Page, email: string): Promise<void> {
  await owner.getByRole("button", { name: "Team", exact: true }).click();
  await owner.getByRole("button", { name: "+ Invite" }).click();
  await owner.getByRole("textbox", { name: "Email" }).fill(email);
  await owner.getByRole("button", { name: "Send invite" }).click();
  // The address in the list confirms that the invitation was taken before the page is left.
  await owner.getByText(email).waitFor();
  await owner.getByRole("button", { name: "Matters", exact: true }).click();
}
