/*
 * Walks through the office side of a firm in real windows: founding it and working off its
 * checklist, putting a letterhead on a drafted letter, and letting support staff in for a while.
 * Some steps happen in a browser page beside the application, and the application's window then
 * has to show the result. Two tests work in the same example firm, so one takes its letterhead
 * away again and the other ends the access it granted. Letterheads are made on the spot by
 * `uploadLetterhead`, which needs a page that already shows the upload field.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { addresses, openWindow, screenshot, unscriptModel } from "./application";
import { joinAs, openAsked, signUp, startColleague } from "./colleague";
import { ask, goTo, openMatter, paperCard, stayWithDraft } from "./matter";

test("somebody founds a firm, and its checklist leads to each first step", async () => {
  const { page } = await startColleague();
  // The time in the address makes it a new one on every run, so signing up never meets the account
  // of an earlier run.
  await signUp(page, "Ruth Abara", `ruth.${Date.now()}@abara.example`);
  await page.getByText("Just for you").waitFor();
  await goTo(page, "#/firm-admin");
  await page.getByRole("button", { name: "Set it up" }).click();
  // The firm is created on the page that the click asked for, not in the window. That page is
  // closed only once it confirms the firm.
  const browser = await openAsked(page);
  await browser.getByLabel("Name").fill("Abara & Daughters");
  await browser.getByRole("button", { name: "Create it" }).click();
  await browser.getByText("You work in Abara & Daughters.").waitFor();
  await browser.close();

  // Each step starts again from Today, because following the one before has led away from the
  // checklist. `exact` matters as names otherwise match by substring.
  const step = async (name: string) => {
    await goTo(page, "#/today");
    await page.getByRole("button", { name, exact: true }).click();
  };
  await step("Open profile");
  await page.getByLabel("Primary state").selectOption("Florida");
  await page.getByRole("button", { name: "Save changes" }).click();
  await page.getByText("Saved.").waitFor();
  await goTo(page, "#/settings?tab=firm");
  // The labels are matched exactly: by substring and without regard to case, "ST" would also find
  // "Street address", and `fill` refuses a locator with two matches.
  for (const [field, text] of [
    ["Street address", "12 Bay Street"],
    ["City", "Tampa"],
    ["ST", "fl"],
    ["ZIP", "33602"],
  ] as const) {
    await page.getByLabel(field, { exact: true }).fill(text);
  }
  await page.getByRole("button", { name: "Save main office" }).click();
  await page.getByRole("button", { name: "Saved ✓" }).waitFor();
  await step("Upload letterhead");
  await uploadLetterhead(page, "Abara & Daughters");
  await step("Answer questions");
  await page.getByRole("button", { name: "Answer a few questions" }).click();
  await page.getByLabel("How should letters and drafts sound?").fill("Formal, in plain English.");
  await page.getByRole("button", { name: "Write my playbook" }).click();
  // `inputValue` reads once without waiting for a certain text, so it is polled until the answer
  // stands under its heading in the playbook.
  await expect
    .poll(() => page.getByRole("textbox", { name: "Firm playbook" }).inputValue())
    .toContain("## House style\n\nFormal, in plain English.");
  await goTo(page, "#/today");
  // Three of five are done here: the profile with its office, the letterhead and the playbook. The
  // two that are left get skipped below.
  await page.getByText("3 / 5").waitFor();
  await page.getByText("Firm profile — 12 Bay Street").waitFor();
  await expectAccessible(page, "checklist");
  await screenshot(page, "checklist");
  for (const label of ["Invite your team", "Open your first matter"]) {
    await page.getByRole("button", { name: `Why? ${label}` }).click();
    await page.getByRole("button", { name: "Skip it for the whole firm" }).click();
  }
  // With three steps done and two skipped nothing is left to do, so the whole checklist has to go.
  await page.getByRole("heading", { name: "For your firm" }).waitFor({ state: "detached" });
});

test("the next letter goes out on the firm's letterhead", async () => {
  await unscriptModel();
  const owner = await joinAs("owner@firm.example");
  await goTo(owner, "#/firm-admin?section=letterhead");
  await uploadLetterhead(owner, "Whitcombe Hale, Attorneys");
  // The letterhead belongs to the firm and not to this test, so `finally` takes it off even when
  // the letter fails. Otherwise later letters of the example firm would carry it.
  try {
    const lawyer = await openWindow();
    await stayWithDraft(lawyer);
    await openMatter(lawyer);
    await lawyer.getByRole("button", { name: "New chat" }).click();
    await lawyer.getByRole("dialog").getByRole("button", { name: "Skip" }).click();
    await ask(lawyer, "Draft a letter in reply to the notice to quit");
    await lawyer.getByText("It drafts this one paper for the example firm").waitFor();
    await paperCard(lawyer, "Reply to notice to quit").click();
    // The header was uploaded as "Whitcombe Hale, Attorneys, for [Recipient Name]". Finding the
    // recipient here shows both that the letterhead was used and that its placeholder was filled.
    await lawyer.getByText("Whitcombe Hale, Attorneys, for Thomas Corrigan, Esq.").first().waitFor();
    await screenshot(lawyer, "letter on letterhead");
    // The click puts the cursor into the salutation and End moves it behind the last word, so the
    // typed text is appended and doesn't split the line.
    await lawyer.getByText("Dear Mr. Corrigan:").click();
    await lawyer.keyboard.press("End");
    await lawyer.keyboard.type(" Good morning.");
    await lawyer.getByRole("button", { name: "Save Doc" }).click();
    // The button goes away once the edit is saved. Opening the history earlier could show it
    // without this edit.
    await lawyer.getByRole("button", { name: "Save Doc" }).waitFor({ state: "detached" });
    await lawyer.getByRole("button", { name: "Version history" }).click();
    await lawyer.getByText("Edited by").waitFor();
    await lawyer.keyboard.press("Escape");
  } finally {
    // The owner's window has stayed on the letterhead section since the upload, so the button is
    // still in reach. The upload button coming back shows that the removal went through.
    await owner.getByRole("button", { name: "Remove" }).click();
    await owner.getByRole("dialog").getByRole("button", { name: "Remove" }).click();
    await owner.getByRole("button", { name: "Upload letterhead" }).waitFor();
  }
  // What it cost is ready to be billed to the client.
  await goTo(owner, "#/team");
  await goTo(owner, "#/firm-admin?tab=clients");
  const client = owner.getByRole("listitem").filter({ hasText: "Statement →" }).first().getByRole("button");
  // The name is read before the click, since the list is left by it and the statement's heading is
  // compared with this name.
  const name = await client.innerText();
  await client.click();
  await owner.getByRole("heading", { name }).waitFor();
  await owner.getByRole("row", { name: /^Total \$/ }).waitFor();
  await expectAccessible(owner, "statement");
});

test("the firm lets Tolvo's staff in, sees what they open, and ends it", async () => {
  // The time makes the reason unique, so that it picks out this grant among any that earlier runs
  // left in the list.
  const reason = `A scan stays unread ${Date.now()}`;
  const [owner, support] = await Promise.all([joinAs("owner@firm.example"), joinAs("support@firm.example")]);
  // On this computer somebody else may have signed in to the web site before.
  const browser = await support.context().browser()?.newPage();
  if (!browser) throw new Error("The colleague has no browser.");
  await browser.goto(new URL("/staff", (await addresses()).web).href);
  await browser.getByText("Ines Carver").click();
  await browser.getByLabel("The firm's handle").fill("whitcombe-hale");
  await browser.getByLabel("Reason").fill(reason);
  await browser.getByRole("button", { name: "Propose it" }).click();
  await browser.getByText("waits for the firm").first().waitFor();
  await browser.close();

  await goTo(owner, "#/team");
  // A locator is looked up anew at each use, so this one follows the same entry from the request
  // through the approval to its disappearance.
  const grant = owner.getByRole("listitem").filter({ hasText: reason });
  await grant.getByRole("button", { name: "Approve" }).click();
  await grant.getByText("has access until revoked").waitFor();
  await goTo(support, "#/tools");
  await support.getByRole("button", { name: /^Working in/ }).click();
  await support.getByRole("menuitem", { name: "Whitcombe Hale LLP · support" }).click();
  await support.waitForURL(/#\/today/);
  await goTo(support, "#/matters");
  await support.getByRole("button", { name: "Firm matters" }).click();
  await support.getByText("Estate of Harold Lindqvist").first().click();
  await support.getByRole("heading", { name: "Estate of Harold Lindqvist" }).waitFor();

  // Only the path of the matter is kept, without the query, so that the owner can open the same
  // matter at its activity.
  const matter = new URL(support.url()).hash.split("?")[0];
  await goTo(owner, `${matter}?section=activity`);
  await owner.getByText("Ines Carver opened this on support access").first().waitFor();
  await goTo(owner, "#/team");
  await grant.getByRole("button", { name: "Revoke" }).click();
  await owner.getByRole("button", { name: "Revoke access" }).click();
  await grant.waitFor({ state: "detached" });
  // Nothing is pressed in the colleague's window after the revocation: the open matter has to
  // vanish there by itself.
  await support.getByRole("heading", { name: "Estate of Harold Lindqvist" }).waitFor({ state: "detached" });
});

/**
 * Writes a Word file whose page header names the sender and a bracketed placeholder, then hands it
 * to the page's file field. It returns once the page lists the placeholders it found. Each call
 * gets a new folder, so the fixed file name can't clash.
 */
async function uploadLetterhead(page: Page, sender: string): Promise<void> {
  const path = join(mkdtempSync(join(tmpdir(), "tolvo-letterhead-")), "Letterhead.docx");
  const script = `import docx
d = docx.Document()
d.sections[0].header.paragraphs[0].text = "${sender}, for [Recipient Name]"
d.save("${path}")`;
  // Runs to its end before the next line, so the file exists when it is chosen, and throws if
  // Python or its `docx` module fails.
  execFileSync("/usr/bin/python3", ["-c", script]);
  await page.locator("input[type=file]").setInputFiles(path);
  await page.getByText("Detected placeholders").waitFor();
}
