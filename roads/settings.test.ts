/*
 * Drives the settings and a matter's files in real windows. The first test keeps two settings
 * windows open on one profile and saves in each in turn, then walks through the sections, checks
 * their accessibility and tries to leave one with unsaved text. The second builds an encrypted
 * PDF, hands it over through an answered folder dialog, and afterwards searches the application's
 * data folder for the password.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { addresses, answerDialog, mainWindow, openWindow, screenshot } from "./application";
import { openMatter } from "./matter";

const TABS = ["Instructions", "Firm", "Appearance", "Notifications", "Updates", "Voice", "Security", "Referrals"];

test("somebody sets up their profile, and another window follows while it is edited itself", async () => {
  const page = await openWindow("/settings");
  const other = await openWindow("/settings");
  await page.getByLabel("Goes by").fill("Dan");
  // Not saved yet: the first window's save has to arrive while this field holds unsaved text.
  await other.getByLabel("Website").fill("https://dan.example");
  // The last four digits of the clock, without leading zeros: 1700000120042 gives "42". A value
  // that changes between runs keeps an earlier run's profile from passing the poll below.
  const extension = String(Date.now() % 10_000);
  await page.getByLabel("Phone").fill("2025550114");
  await page.getByLabel("Extension").fill(extension);
  await page.getByLabel("Extension").press("Enter");
  await page.getByText("Saved", { exact: true }).waitFor();
  // What is typed there stays, and the rest is what was just saved here.
  await expect.poll(() => other.getByLabel("Extension").inputValue()).toBe(extension);
  expect(await other.getByLabel("Phone").inputValue()).toBe("+1 (202) 555-0114");
  await other.getByRole("button", { name: "Save changes" }).click();
  await expect.poll(() => page.getByLabel("Website").inputValue()).toBe("https://dan.example");
  // The other window was opened before "Dan" was typed, so its save could have put an older name
  // back.
  expect(await page.getByLabel("Goes by").inputValue()).toBe("Dan");

  // Behind another window its fades stand still.
  await page.bringToFront();
  await expectAccessible(page);
  for (const tab of TABS) {
    await openTab(page, tab);
    await expectAccessible(page, tab);
  }
  await readTerms(page);
  await openTab(page, "Appearance");
  await page.keyboard.press("Control+=");
  await page.getByRole("button", { name: "Large", exact: true, pressed: true }).waitFor();
  await page.keyboard.press("Control+0");
  await openTab(page, "Instructions");
  // Unsaved text makes the change of section ask first. The extension makes it differ from what an
  // earlier run saved.
  await page.getByRole("textbox", { name: "Your instructions" }).fill(`Short answers first. ${extension}`);
  await openTab(page, "Security");
  await page.getByRole("button", { name: "Keep editing" }).click();
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByText("Saved", { exact: true }).waitFor();
  await openTab(page, "Security");
  await page.getByRole("button", { name: "Manage sessions ↗" }).waitFor();
});

/** Who has accepted them already sees the program instead. */
async function readTerms(page: Page): Promise<void> {
  // Either button may appear, and `isVisible` answers at once without waiting, so one of them is
  // awaited first. `first` keeps the locator to one element should both be there.
  const refer = page.getByRole("button", { name: "Refer a colleague" });
  const link = page.getByRole("button", { name: "Tolvo Referral Terms" });
  await refer.or(link).first().waitFor();
  if (await refer.isVisible()) return;
  await link.click();
  const dialog = page.getByRole("dialog", { name: "Tolvo Referral Terms" });
  await dialog.getByRole("region", { name: "Terms" }).waitFor();
  await expectAccessible(page, "terms");
  await dialog.getByText("Changes.").scrollIntoViewIfNeeded();
  await dialog.getByRole("button", { name: "I agree" }).click();
  await page.getByRole("button", { name: "Accept and continue" }).click();
  await refer.waitFor();
  await expectAccessible(page, "referrals");
}

/**
 * Looks only inside the navigation, so that a button of the same name in a section's content is
 * not pressed.
 */
const openTab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name }).click();

test("a locked PDF asks for its password by itself, and the password is kept nowhere", async () => {
  // Differs from run to run, so that a hit in the search at the end can come only from this one.
  const password = `sesame-${Date.now()}`;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-locked-"));
  // The lines inside the template stand at the margin because Python takes indentation as syntax.
  const script = `import fitz
d = fitz.open(); d.new_page().insert_text((72, 72), "Balance on March 1: $12,400.")
d.save("${folder}/Bank statement.pdf", encryption=fitz.PDF_ENCRYPT_AES_256, user_pw="${password}")`;
  execFileSync("/usr/bin/python3", ["-c", script]);

  const page = await openMatter(await openWindow());
  await page.getByRole("button", { name: /^Files \d/ }).click();
  // The answer has to be in place before the click that opens the dialog.
  await answerDialog("showOpenDialog", [folder]);
  await page.getByRole("button", { name: "Drop or choose a folder" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Process" }).click();

  const dialog = page.getByRole("dialog", { name: "This file needs a password" });
  const field = dialog.getByRole("textbox", { name: "Password" });
  await field.fill("wrong");
  await field.press("Enter");
  await dialog.getByText("That password did not open the file. Try another.").waitFor();
  await expectAccessible(page);
  await screenshot(page, "locked pdf");
  await field.fill(password);
  await field.press("Enter");
  await dialog.waitFor({ state: "detached" });
  // The first window asked as well.
  await (await mainWindow()).getByRole("dialog").waitFor({ state: "detached" });
  const { data } = await addresses();
  // Searches every file below the folder, binary ones as text (`a`), and takes the password as
  // plain characters, not as a pattern (`F`). `execFileSync` throws on a non-zero status, so a
  // search without a hit is what passes.
  const search = () => execFileSync("grep", ["-rlaF", password, data], { encoding: "utf8" });
  expect(search).toThrow(); // it ends with 1 when it finds nothing
});
