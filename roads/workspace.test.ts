/*
 * Drives the running application through its windows and compares three views of one matter: the
 * folder on disk, the backend's list of generated documents, and the page. The tests begin with
 * openMatter, which yields the page, the matter's id and its folder; they then act through the
 * page, the scripted model or the disk itself. Uploads follow the disk with a delay, so results
 * are polled for, while a plain expect checks a state that must already hold. The tests work in
 * the same matter, so each writes files under names of its own.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import {
  addresses,
  answerDialog,
  mainWindow,
  openWindow,
  screenshot,
  scriptModel,
  takeAsked,
  unscriptModel,
} from "./application";

const MATTER = "Hartwell Bakehouse: lease";

const goTo = (page: Page, hash: string) =>
  page.evaluate((address) => {
    // This function runs in the page and can't see variables out here, so the address is passed in
    // as an argument. Setting only the hash changes the route without loading the page again.
    location.hash = address;
  }, hash);

/**
 * Goes by way of the list, so a matter that was already open is opened afresh. The folder is only
 * a joined path: it need not exist yet.
 */
async function openMatter(): Promise<{ page: Page; matterId: string; folder: string }> {
  const page = await mainWindow();
  await goTo(page, "#/matters");
  await page.getByText(MATTER).click();
  await page.getByRole("button", { name: "New chat" }).waitFor();
  // The address is read after "New chat" has appeared, when the route is the matter's. From
  // "#/matters/abc1?chat=x" this takes "abc1", as \w stops at the question mark.
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] ?? "";
  const { root } = await page.evaluate((id) => globalThis.api.workspace.resolve(id), matterId);
  return { page, matterId, folder: join(root, "Generated Documents") };
}

/** The backend as the signed-in person has it. */
async function backendOf(page: Page): Promise<ConvexHttpClient> {
  // The client otherwise checks that the address looks like a deployment's. It is made anew for
  // each call, so it carries the token the page's session holds at that moment.
  const client = new ConvexHttpClient((await addresses()).backend, { skipConvexDeploymentUrlCheck: true });
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");
  return client;
}

/** What the whole firm sees. */
const readGenerated = async (page: Page, matterId: string) =>
  (await backendOf(page)).query(api.documents.listGenerated, { matterId });

test("what the assistant writes is the firm's, once, with the chat and the documents it came from", async () => {
  const { page, matterId, folder } = await openMatter();
  // A second window on the same matter: both see the same folder, and the paper must still arrive
  // once. slice(1) drops the "#".
  const second = await openWindow(new URL(page.url()).hash.slice(1));
  await second.getByRole("button", { name: "New chat" }).waitFor();

  await scriptModel(
    { steps: [{ tool: "readFile", input: { path: "sources/Lease/Retail Lease Agreement.pdf" } }] },
    { steps: [{ tool: "writeFile", input: { path: "Generated Documents/Renewal.md", content: "# Renewal\n\nYes." } }] },
    { steps: [{ text: "The memo is in the matter." }] },
    { steps: [{ text: '{"findings": []}' }], role: "deliverable_critic" },
  );
  await page.getByRole("textbox", { name: "Ask Tolvo" }).fill("Write a memo on the renewal.");
  await page.getByRole("textbox", { name: "Ask Tolvo" }).press("Enter");
  await page.getByText("The memo is in the matter.").waitFor();
  // Filters instead of finding the first, so that a paper uploaded twice shows as length 2.
  const find = async (name: string) =>
    (await readGenerated(page, matterId)).filter(({ filename }) => filename === name);
  await expect.poll(() => find("Renewal.md")).toHaveLength(1);
  const [memo] = await find("Renewal.md");
  // The chat's id stands in the address by now. The array must match in length too: exactly one
  // source, though the model read one file and wrote another.
  expect(memo).toMatchObject({
    generatedFromChatId: /chat=(\w+)/.exec(page.url())?.[1],
    sourceDocumentIds: [expect.any(String)],
  });

  // Renamed behind the application's back. The same _id under the new name shows that the document
  // was renamed, not deleted and uploaded anew.
  renameSync(join(folder, "Renewal.md"), join(folder, "Renewal memo.md"));
  await expect.poll(async () => (await find("Renewal memo.md")).map(({ _id }) => _id)).toEqual([memo?._id]);
  expect(await find("Renewal.md")).toEqual([]);
  // The wait of three seconds leaves time for both windows to leave the matter before the file is
  // written.
  await scriptModel(
    {
      steps: [{ wait: 3000 }, { tool: "writeFile", input: { path: "Generated Documents/Rent.md", content: "$900." } }],
    },
    { steps: [{ text: "The note on the rent is there." }] },
    { steps: [{ text: '{"findings": []}' }], role: "deliverable_critic" },
  );
  await goTo(second, "#/matters");
  await page.getByRole("textbox", { name: "Ask Tolvo" }).fill("Note the rent.");
  await page.getByRole("textbox", { name: "Ask Tolvo" }).press("Enter");
  // The turn must be under way before the page leaves, or there would be nothing to go on in the
  // background.
  await page.getByRole("button", { name: "Stop" }).waitFor();
  await goTo(page, "#/matters");
  await page.getByText(MATTER).waitFor();
  // Read once, without polling: it proves that the file was written after the matter had been
  // left, so the next line tests an upload with no window on it.
  expect(await find("Rent.md"), "nothing is written yet").toEqual([]);
  await expect.poll(() => find("Rent.md")).toHaveLength(1);
  // Here the file comes from outside, with no turn running; it is looked for after the matter is
  // opened again.
  writeFileSync(join(folder, "Written meanwhile.md"), "Nobody was looking.");
  await openMatter();
  await expect.poll(() => find("Written meanwhile.md")).toHaveLength(1);
  // Opening the matter again must not upload unchanged papers as new versions, so both are still
  // single and at version 1.
  for (const name of ["Renewal memo.md", "Rent.md"])
    expect(await find(name)).toMatchObject([{ versionMeta: { versionNumber: 1 } }]);
});

test("a paper that could not be saved is shown with its reason, until it is gone", async () => {
  const { page, folder } = await openMatter();
  // The same closing answer is queued four times, so that the model has one ready if it is asked
  // again after the empty paper.
  const insists = { steps: [{ text: "The memo is in the matter." }] };
  await scriptModel(
    { steps: [{ tool: "writeFile", input: { path: "Generated Documents/Blank.md", content: " \n" } }] },
    ...Array(4).fill(insists),
  );
  await page.getByRole("textbox", { name: "Ask Tolvo" }).fill("Write a memo.");
  await page.getByRole("textbox", { name: "Ask Tolvo" }).press("Enter");
  // The blank file does reach the disk; what is refused is saving it as a document.
  await expect.poll(() => existsSync(join(folder, "Blank.md"))).toBe(true);
  await page.getByRole("button", { name: /^Drafts/ }).click();
  const reason = page.getByText("Tolvo produced an empty document, so it was not saved");
  await reason.waitFor();
  await screenshot(page, "an empty paper");
  rmSync(join(folder, "Blank.md"));
  await reason.waitFor({ state: "detached" });
  // Answers left in the queue would otherwise reach a later test.
  await unscriptModel();
});

test("a paper that was changed here after a colleague deleted it is shown, and can be brought back", async () => {
  const { page, matterId, folder } = await openMatter();
  const find = async () =>
    (await readGenerated(page, matterId)).find(({ filename }) => filename === "Letter to the landlord.md");
  writeFileSync(join(folder, "Letter to the landlord.md"), "Dear Ms. Hale");
  await expect.poll(find).toBeDefined();
  // The page leaves the matter first, so that the deletion and the change below both happen while
  // it isn't shown there.
  await goTo(page, "#/matters");
  await page.getByText(MATTER).waitFor();
  const letter = await find();
  // Deletes only the backend's document, past the application's own window; the file stays in the
  // folder.
  if (letter) await (await backendOf(page)).mutation(api.documents.deleteDocument, { documentId: letter._id });
  writeFileSync(join(folder, "Letter to the landlord.md"), "Dear Ms. Hale, we renew.");

  await openMatter();
  await page.getByRole("button", { name: /^Drafts/ }).click();
  const retry = page.getByRole("button", { name: "Retry upload" });
  await retry.waitFor();
  // With the button in sight the paper is still gone from the backend: the changed file isn't
  // uploaded until someone asks for it.
  expect(await find()).toBeUndefined();
  await screenshot(page, "a paper deleted by a colleague");
  await retry.click();
  // "Dear Ms. Hale, we renew." has 24 bytes and the first text 13, so the size tells that the
  // changed text went up.
  await expect.poll(find).toMatchObject({ sizeBytes: 24 });
  await retry.waitFor({ state: "detached" });
});

test("the client gets all files of the matter as one archive", async () => {
  const { page, matterId, folder } = await openMatter();
  // Lets the test run on its own, when no paper has created the folder yet.
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "Closing letter.md"), "Dear client");
  // The chosen name has no ending; the answer below shows that ".zip" is added to it.
  const target = join(mkdtempSync(join(tmpdir(), "export-")), "handover");
  // A page can't press buttons in a system dialog, so its answer is laid ready before the call
  // that opens it.
  await answerDialog("showSaveDialog", target);
  const answer = await page.evaluate(([id, name]) => globalThis.api.workspace.exportArchive(id, name), [
    matterId,
    MATTER,
  ] as [string, string]);
  expect(answer).toMatchObject({ ok: true, path: `${target}.zip` });
  expect(existsSync(`${target}.zip`)).toBe(true);
  // Python reads the archive independently of the code that wrote it, and execFileSync throws if
  // it can't.
  const names = execFileSync("python3", ["-m", "zipfile", "-l", `${target}.zip`], { encoding: "utf8" });
  expect(names).toContain("sources/Lease/Retail Lease Agreement.pdf");
  expect(names).toContain("Generated Documents/Closing letter.md");
});

test("picked files go up from the disk, and no others do", async () => {
  const { page, matterId } = await openMatter();
  const folder = mkdtempSync(join(tmpdir(), "picked-"));
  writeFileSync(join(folder, "Ledger.txt"), "rent and costs");
  writeFileSync(join(folder, "Thumbs.db"), "");
  await answerDialog("showOpenDialog", [folder]);
  const picked = await page.evaluate((id) => globalThis.api.intake.pick("folder", id), matterId);
  // Arrays must match in length, so Thumbs.db is left out silently: neither among the files nor
  // among the unreadable. "rent and costs" has 14 bytes.
  expect(picked).toMatchObject({ files: [{ name: "Ledger.txt", size: 14 }], unreadable: [], capped: false });
  const absPath = picked?.files[0]?.absPath ?? "";

  const client = await backendOf(page);
  const { uploadUrl, requiredHeaders } = await client.action(api.storage.requestUploadUrl, {
    matterId: matterId as Id<"projects">,
    filename: "Ledger.txt",
    contentType: "text/plain",
    sizeBytes: 14,
  });
  const answers = await page.evaluate(
    async ([path, url, headers]) => {
      // Both attempts report into this one array. As it ends as [14], the refused one sent
      // nothing.
      const sent: number[] = [];
      const put = (file: string) =>
        globalThis.api.intake.put({ absPath: file, url, headers }, (bytes) => sent.push(bytes));
      // Tried first and with a valid upload address, so the path alone is the reason for the
      // refusal.
      const refused = await put("/etc/passwd").catch((error: Error) => error.message);
      return {
        hashes: Object.keys(await globalThis.api.intake.hash([path, "/etc/passwd"])),
        refused,
        put: await put(path),
        sent,
      };
    },
    [absPath, uploadUrl, requiredHeaders] as const,
  );
  // hash leaves out a path that wasn't picked, where put rejects it.
  expect(answers).toEqual({
    hashes: [absPath],
    refused: "not a picked file",
    sent: [14],
    put: { ok: true, status: 200, etag: null },
  });
});

test("a file of the Desk can be attached, read, printed and moved into a matter, where it replaces nothing", async () => {
  const { page, matterId, folder } = await openMatter();
  // Takes the name before the move, so that the file from the Desk meets one already there.
  writeFileSync(join(folder, "Note.txt"), "the matter's own");
  const organizationId = (await (await backendOf(page)).query(api.projects.get, { matterId }))?.organizationId ?? "";
  const answers = await page.evaluate(
    async ([organization, matter]) => {
      const files = globalThis.api.workspace;
      const path = await files.writePersonalSourceFile(organization, "Note.txt", btoa("from the Desk"));
      const second = await files.writePersonalSourceFile(organization, "Note.txt", btoa("again"));
      const text = atob(await files.readPersonalFileBase64(organization, path));
      const outside = await files.readPersonalFileBase64(organization, "../x").catch((error: Error) => error.message);
      const printed = await files.printPersonalHtmlAsPdf("<p>Agreed.</p>", "Note.docx");
      // Maps a path on the Desk to the wanted path in the matter. As that is taken, the file lands
      // at "Note (2).txt".
      const names = { [path]: "Generated Documents/Note.txt" };
      // "sources/gone.txt" doesn't exist: it is missing from moved and doesn't stop the other
      // file.
      const { moved } = await files.movePersonalToMatter(organization, matter, [path, "sources/gone.txt"], names);
      const own = atob(await files.readFileBase64(matter, "Generated Documents/Note.txt"));
      const newcomer = atob(await files.readFileBase64(matter, "Generated Documents/Note (2).txt"));
      return { path, second, text, outside, printed, moved, own, newcomer };
    },
    [organizationId, matterId] as const,
  );
  expect(answers).toEqual({
    path: "sources/Note.txt",
    second: "sources/Note (2).txt",
    text: "from the Desk",
    moved: ["sources/Note.txt"],
    outside: "Invalid personal file path",
    printed: { printedVia: "viewer" },
    own: "the matter's own",
    newcomer: "from the Desk",
  });
  // Printing hands a PDF to the system's viewer; the recorded request holds its path, from which
  // the text is read back.
  const opened = (await takeAsked()).find(({ kind }) => kind === "openPath");
  expect(execFileSync("pdftotext", [String(opened?.details), "-"], { encoding: "utf8" }).trim()).toBe("Agreed.");
});
