/*
 * Brings papers into a matter in three ways and checks what becomes of them. A mixed folder is
 * sorted before the upload, then searched, moved and labelled. A large folder is cut off by a
 * reload, completed by choosing it again, and archived twice with an undo in between. Single files
 * are dropped through the browser's own drag events, on a page that takes them and on one that
 * doesn't. Answers to the system's folder dialog have to be set before the button that opens it is
 * pressed.
 */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { answerDialog, clickMenu, openWindow, screenshot } from "./application";
import { goTo, openMatter } from "./matter";

/** A client's folder as it comes: papers of all kinds, a copy, a program, an empty and a damaged file. */
function newFolder(): string {
  // The random part is in the parent, so the folder itself has the fixed name that the test looks
  // for later.
  const folder = join(mkdtempSync(join(tmpdir(), "tolvo-client-")), "From the client");
  const seeded = join(import.meta.dirname, "../local/services/seed/files/hartwell");
  mkdirSync(join(folder, "Exhibits"), { recursive: true });
  // The bytes stay the same and only the name changes, so these can be recognized as known by
  // their content alone.
  for (const name of readdirSync(seeded)) cpSync(join(seeded, name), join(folder, "Exhibits", `New ${name}`));
  for (let number = 1; number <= 12; number++) {
    writeFileSync(join(folder, `Receipt ${number}.txt`), `Receipt ${number} for repairs of the roof, paid in cash.`);
  }
  // The same text as in Receipt 1.txt, so this is a copy under another name.
  writeFileSync(join(folder, "Receipt 1 again.txt"), "Receipt 1 for repairs of the roof, paid in cash.");
  // Begins like a Word file, which is a zip archive, and ends right there. It can be uploaded but
  // not read.
  writeFileSync(join(folder, "Cut off.docx"), "PK");
  writeFileSync(join(folder, "Player.exe"), "MZ");
  writeFileSync(join(folder, "Empty.txt"), "");
  return folder;
}

test("a folder of a client's papers arrives, is read, and is put in order", async () => {
  const page = await openMatter(await openWindow());
  await page.getByRole("button", { name: /^Files \d/ }).click();
  await answerDialog("showOpenDialog", [newFolder()]);
  await page.getByRole("button", { name: "Drop or choose a folder" }).click();

  const dialog = page.getByRole("dialog");
  // Thirteen is the twelve receipts and the damaged document. The copy, the program, the empty
  // file and the papers already on file don't add to it.
  await dialog.getByText("You're adding 13 files to:").waitFor();
  // The papers of the example firm are there already, under other names.
  await dialog.getByText(/already on file — skipped/).waitFor();
  await dialog.getByText("1 program / installer — not supported, will be skipped").waitFor();
  // Closing the window now would lose them, so it would ask first.
  expect(await page.evaluate(() => api.updater.mainBusy())).toMatchObject({ uploads: 1 });
  await dialog.getByRole("button", { name: "Process" }).click();
  await page.getByRole("button", { name: "From the client" }).waitFor();
  // The number of ready documents depends on what the matter held before, so only the one failure
  // is fixed.
  await page.getByText(/^\d+ of \d+ documents ready · 1 failed$/).waitFor();
  await page.getByRole("button", { name: "Dismiss all" }).click();
  await page.getByRole("button", { name: "Clear", exact: true }).click();

  // Twelve is a number that no other receipt's name contains, so one result is expected and
  // "Select all" takes just that one.
  await page.getByRole("searchbox", { name: "Search documents" }).fill("receipt 12");
  await page.getByText("1 result for “receipt 12”").waitFor();
  await page.getByRole("checkbox", { name: "Select all" }).click();
  await page.getByText("1 selected").waitFor();
  await page.getByRole("button", { name: "Move to folder" }).click();
  // The slash makes a folder within a folder, and neither has to exist beforehand.
  await page.getByRole("dialog").getByPlaceholder("Folder name").fill("Roof/Receipts");
  await page.keyboard.press("Enter");
  await page.getByText("Roof/Receipts ·").waitFor();
  await expectAccessible(page);
  await screenshot(page, "files found");

  const details = page.getByRole("complementary", { name: /^Details of/ });
  await page.getByRole("button", { name: "More actions for Receipt 12.txt" }).click();
  await page.getByRole("menuitem", { name: "Details" }).click();
  // Nobody was asked about a paper that doesn't call itself privileged.
  const privilege = details.getByRole("combobox", { name: "Privilege" });
  await privilege.selectOption("Attorney–client");
  // The choice for undecided papers goes away once a decision is made. Waiting for that comes
  // before the value is read, since inputValue() reads just once.
  await privilege.getByRole("option", { name: "Not decided" }).waitFor({ state: "detached" });
  expect(await privilege.inputValue()).toBe("attorney_client");

  // Emptying the search brings back the other papers, and the first row may be any of them.
  await page.getByRole("searchbox", { name: "Search documents" }).fill("");
  await page
    .getByRole("button", { name: /^More actions for/ })
    .first()
    .click();
  await page.getByRole("menuitem", { name: "Details" }).click();
  await details.getByRole("button", { name: "Evidence" }).click();
  // The pressed state is awaited so that the page is examined after the change, not during it.
  await details.getByRole("button", { name: "Evidence", pressed: true }).waitFor();
  await expectAccessible(page);
  expect(await page.getByRole("button", { name: /^Evidence/, pressed: false }).count()).toBeGreaterThan(0);
});

test("an upload that a reload cuts off is named, taken up again, and its folder archived and brought back", async () => {
  const folder = join(mkdtempSync(join(tmpdir(), "tolvo-boxes-")), "Boxes");
  mkdirSync(folder);
  // Each paper has about 120 kB, some 24 MB for all 200, so the upload is still running when the
  // reload comes. The number in the text makes each one different, or they would be skipped as
  // copies.
  for (let number = 1; number <= 200; number++) {
    writeFileSync(join(folder, `Paper ${number}.txt`), `Paper ${number}. ${"flour ".repeat(20_000)}`);
  }
  // Other roads look for their own papers among the first ones of the matter they all use.
  const matter = "Calloway Farms v. Meridian Foods";
  const page = await openMatter(undefined, matter);
  await page.getByRole("button", { name: /^Files \d/ }).click();
  // Two replies for two dialogs: the first choice, and the one after the reload.
  await answerDialog("showOpenDialog", [folder], [folder]);
  await page.getByRole("button", { name: "Drop or choose a folder" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Process" }).click();
  await page.getByText(/^Uploading \d+ of 200/).waitFor();
  await clickMenu("View", "Reload");
  await page.getByRole("dialog").getByText("Reload Tolvo?").waitFor();
  // Set up before the click, as the load could be over by the time a later wait begins.
  const reloaded = page.waitForEvent("load");
  await page.getByRole("button", { name: "Reload anyway" }).click();
  await reloaded;
  await page.locator("main").first().waitFor();

  await openMatter(page, matter);
  await page.getByRole("button", { name: /^Files \d/ }).click();
  // How many are missing depends on how far the upload got, so any number will do.
  await page.getByText(/^\d+ files of the folder “Boxes” are missing\.$/).waitFor();
  await page.getByRole("button", { name: "Choose the folder again" }).click();
  // What had arrived before the reload is recognized and not uploaded a second time.
  await page
    .getByRole("dialog")
    .getByText(/already on file — skipped/)
    .waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Process" }).click();
  // Exactly 200 shows that the two uploads together left no gap and no double.
  await page.getByText(/^200 docs$/i).waitFor();
  expect(await page.getByText("are missing").count()).toBe(0);

  const row = page.getByText("Boxes", { exact: true });
  // Used twice. The second time it expects 200 documents again, which holds only if the undo has
  // brought all of them back.
  const archiveFolder = async () => {
    await row.hover();
    await page.getByTitle(/^Delete "Boxes"/).click();
    await page.getByRole("dialog").getByRole("button", { name: "Delete folder" }).click();
    await page.getByText("200 documents of “Boxes” archived.").waitFor();
  };
  await archiveFolder();
  await page.getByRole("button", { name: "Undo" }).click();
  await row.waitFor();
  await archiveFolder();
});

test("files that are dropped beside any place for them are added to the matter, and never opened by the browser", async () => {
  const page = await openMatter(await openWindow());
  const file = join(mkdtempSync(join(tmpdir(), "dropped-")), "Roof report.txt");
  writeFileSync(file, "The roof leaks.");
  // Drag events sent over the debugging protocol carry a path on disk and pass through the
  // browser's own handling, which a drop event made up by a script would not.
  const browser = await page.context().newCDPSession(page);
  const drop = async () => {
    // The mask 1 stands for copying.
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    // The same order as in a real drag. The point lies in the open page and not on a field meant
    // for files.
    for (const type of ["dragEnter", "dragOver", "drop"] as const)
      await browser.send("Input.dispatchDragEvent", { type, x: 600, y: 500, data });
  };
  await drop();
  // Cancelled, so that the matter stays as it was.
  await page.getByRole("dialog", { name: "Confirm file upload" }).getByRole("button", { name: "Cancel" }).click();
  await goTo(page, "#/today");
  await page.getByRole("heading", { name: /^Good / }).waitFor();
  await drop();
  await page.getByText("This page takes no files.").waitFor();
});
