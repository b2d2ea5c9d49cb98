import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, renameSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { api } from "../backend/_generated/api";
import { addresses, answerDialog, mainWindow, openWindow, scriptModel } from "./application";

const MATTER = "Hartwell Bakehouse: lease";

const goTo = (page: Page, hash: string) =>
  page.evaluate((address) => {
    location.hash = address;
  }, hash);

async function openMatter(): Promise<{ page: Page; matterId: string; folder: string }> {
  const page = await mainWindow();
  await goTo(page, "#/matters");
  await page.getByText(MATTER).click();
  await page.getByRole("button", { name: "New chat" }).waitFor();
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] ?? "";
  const { root } = await page.evaluate((id) => globalThis.api.workspace.resolve(id), matterId);
  return { page, matterId, folder: join(root, "Generated Documents") };
}

/** What the whole firm sees, asked as the signed-in person. */
async function readGenerated(page: Page, matterId: string) {
  const client = new ConvexHttpClient((await addresses()).backend, { skipConvexDeploymentUrlCheck: true });
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");
  return client.query(api.documents.listGenerated, { matterId });
}

test("what the assistant writes is the firm's, once, with the chat and the documents it came from", async () => {
  const { page, matterId, folder } = await openMatter();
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
  const find = async (name: string) =>
    (await readGenerated(page, matterId)).filter(({ filename }) => filename === name);
  await expect.poll(() => find("Renewal.md"), { timeout: 15_000 }).toHaveLength(1);
  const [memo] = await find("Renewal.md");
  expect(memo).toMatchObject({
    generatedFromChatId: /chat=(\w+)/.exec(page.url())?.[1],
    sourceDocumentIds: [expect.any(String)],
  });

  renameSync(join(folder, "Renewal.md"), join(folder, "Renewal memo.md"));
  await expect.poll(async () => (await find("Renewal memo.md")).map(({ _id }) => _id)).toEqual([memo?._id]);
  expect(await find("Renewal.md")).toEqual([]);
  await goTo(page, "#/matters");
  await page.getByText(MATTER).waitFor();
  writeFileSync(join(folder, "Written meanwhile.md"), "Nobody was looking.");
  await openMatter();
  await expect.poll(() => find("Written meanwhile.md"), { timeout: 15_000 }).toHaveLength(1);
  expect(await find("Renewal memo.md")).toMatchObject([{ versionMeta: { versionNumber: 1 } }]);
});

test("the client gets all files of the matter as one archive", async () => {
  const { page, matterId, folder } = await openMatter();
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "Closing letter.md"), "Dear client");
  const target = join(mkdtempSync(join(tmpdir(), "export-")), "handover");
  await answerDialog("showSaveDialog", target);
  const answer = await page.evaluate(([id, name]) => globalThis.api.workspace.exportArchive(id, name), [
    matterId,
    MATTER,
  ] as [string, string]);
  expect(answer).toMatchObject({ ok: true, path: `${target}.zip` });
  expect(existsSync(`${target}.zip`)).toBe(true);
  const names = execFileSync("python3", ["-m", "zipfile", "-l", `${target}.zip`], { encoding: "utf8" });
  expect(names).toContain("sources/Lease/Retail Lease Agreement.pdf");
  expect(names).toContain("Generated Documents/Closing letter.md");
});
