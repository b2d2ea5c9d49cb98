/*
 * Puts a scanned opinion into a matter through the backend, not through the window, and then asks
 * the assistant about words that stand on it. The upload takes three calls in order: get a ticket,
 * send the bytes to its address, and record the document under the ticket's storage key. The
 * answer must both quote the scan and name its file.
 */
import { readFileSync } from "node:fs";
import { ConvexHttpClient } from "convex/browser";
import { expect, onTestFinished, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { addresses, unscriptModel } from "./application";
import { ask, openMatter, thread } from "./matter";

const SCAN = "local/services/seed/files/meridian/Opinion (scanned).pdf";

test("the assistant finds the words on a scan that just arrived", async () => {
  const page = await openMatter();
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] as Id<"projects">;
  const client = new ConvexHttpClient((await addresses()).backend, { skipConvexDeploymentUrlCheck: true });
  // The client borrows the session of the open window, so the upload is made as the user who asks
  // afterwards.
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");

  const [filename, body] = ["Scanned opinion.pdf", readFileSync(SCAN)];
  const file = { matterId, filename, sizeBytes: body.length };
  const ticket = await client.action(api.storage.requestUploadUrl, { ...file, contentType: "application/pdf" });
  await fetch(ticket.uploadUrl, { method: "PUT", headers: ticket.requiredHeaders, body });
  const { storageKey, fileType } = ticket;
  await client.mutation(api.documents.create, { ...file, storageKey, fileType, relativePath: `Orders/${filename}` });

  // Other roads count the matter's papers.
  onTestFinished(async () => {
    const paginationOpts = { numItems: 1, cursor: null };
    const [newest] = (await client.query(api.documents.listPage, { matterId, paginationOpts })).page;
    if (newest?.filename === filename) await client.mutation(api.documents.remove, { documentId: newest._id });
  });

  await unscriptModel();
  await ask(page, "Where is the contractor Jackson Masonry mentioned?");
  await page.getByText("sued Jackson Masonry, LLC").waitFor();
  expect((await thread(page)).at(-1)).toContain("Scanned opinion.pdf");
});
