/*
 * Takes the application through two ways in for a firm's existing papers: a new client read from
 * chosen files, and matters read from a folder of cases. Each test first writes its input to a
 * fresh temporary folder, then hands those paths to the system's file dialog through
 * `answerDialog`, since a page can't work that dialog itself. From there on the tests press what a
 * person would press, and each wait for a text or button is also a check, because it fails when
 * the thing doesn't appear.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "vitest";
import { makeMessyDisk } from "../scripts/messy-disk.mjs";
import { expectAccessible } from "./accessible";
import { answerDialog, openWindow, screenshot } from "./application";

/**
 * The phone number stands in this letter and not in the complaint, so finding it in the form later
 * shows that the letter was read.
 */
const LETTER = `WHITCOMBE HALE LLP
1200 Harbor Street, Washington, DC 20005

March 3, 2026

Ines Carvalho
614 Girard Street NW
Washington, DC 20001
Phone: (202) 555-0117

Dear Ms. Carvalho:

This firm represents Ines Carvalho in her claim against Capital Couriers, Inc.

Sincerely,
Eleanor Whitcombe`;

const COMPLAINT = `SUPERIOR COURT OF THE DISTRICT OF COLUMBIA

INES CARVALHO,
        Plaintiff,
v.                                   Case No. 2026-CAB-001482
CAPITAL COURIERS, INC.,
        Defendant.

On or about January 12, 2026, Plaintiff was struck by a van.`;

test("a client's papers tell who it is, and become their matter", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-intake-"));
  const papers = { "Engagement letter.txt": LETTER, "Complaint.txt": COMPLAINT };
  for (const [name, text] of Object.entries(papers)) writeFileSync(join(folder, name), text);

  const page = await openWindow("/clients");
  await page.getByRole("button", { name: "New client" }).click();
  const dialog = page.getByRole("dialog").first();
  const news = dialog.getByRole("button", { name: "Got it" });
  // Either the news or the form may come up first, so this waits for whichever does. `isVisible`
  // answers at once without waiting, and asked any earlier it could miss the news, which would
  // then stay in the way.
  await news.or(dialog.getByLabel("Full name")).first().waitFor();
  if (await news.isVisible()) await news.click();
  await dialog.getByLabel("Full name").waitFor();
  await expectAccessible(page, "new client");

  // The answer has to be in place before "Choose files" is pressed, because that press opens the
  // dialog.
  await answerDialog(
    "showOpenDialog",
    Object.keys(papers).map((name) => join(folder, name)),
  );
  await dialog.getByRole("button", { name: "Choose files" }).click();
  await page.getByRole("button", { name: "Process" }).click();
  await page.getByText("Is Ines Carvalho your client?").waitFor();
  await page.getByRole("button", { name: "Continue" }).click();
  // The other side is on an old matter of the firm.
  await page.getByLabel("How this is resolved, kept on the record").fill("Against them there as well.");
  await expectAccessible(page, "intake conflicts");
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByText("Here is what Tolvo read.").waitFor();
  await page.getByLabel("Phone").and(page.locator('[value="(202) 555-0117"]')).waitFor();
  await expectAccessible(page, "intake review");
  await page.getByRole("button", { name: "Confirm and open the matter" }).click();
  await page.getByRole("heading", { name: "Carvalho v. Capital Couriers, Inc." }).waitFor();
});

test("case folders become matters, and a second import adds nothing twice", async () => {
  const disk = mkdtempSync(join(tmpdir(), "tolvo-disk-"));
  makeMessyDisk(disk, { clients: 2, seed: 3 });
  const page = await openWindow("/import");
  // Stops with the cases selected and nothing imported. The first pass goes on to press Import;
  // the second only looks at what is offered.
  const importAll = async () => {
    await answerDialog("showOpenDialog", [disk]);
    await page.getByRole("button", { name: "Choose the case folders" }).click();
    await page.getByRole("button", { name: "Select all" }).first().click();
  };
  await importAll();
  await expectAccessible(page, "import");
  await screenshot(page, "import cases");
  await page.getByRole("button", { name: /^Import \d+ cases?$/ }).click();
  // The digit after the dash must be 1 to 9, so "Done — 0" doesn't pass.
  await page.getByText(/^Done — [1-9]/).waitFor();
  await expectAccessible(page, "imported");
  await screenshot(page, "imported cases");

  await page.getByRole("button", { name: "Go to Matters" }).click();
  await page.getByRole("button", { name: "Tools", exact: true }).click();
  await page.getByText("Import cases").first().click();
  await importAll();
  await page.getByText("Re-sync", { exact: true }).first().waitFor();
  await screenshot(page, "import again");
});
