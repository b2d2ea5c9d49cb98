/*
 * Opens documents beside a matter and checks what the viewer shows: quoted words, new and restored
 * versions, long text, a picture that can't be drawn and a Word file with hostile styles. Some
 * tests script a model's answer and press its sources; others file a document through the backend,
 * with the session of the open page, and go to it by its address. Filing takes a fixed order: ask
 * for an upload ticket, send the bytes, create the record, then look up its id. What is filed is
 * removed when the test is over, so a matter must be open before anything is filed.
 */
import { ConvexHttpClient } from "convex/browser";
import { strFromU8, strToU8, zipSync } from "fflate";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { expectAccessible } from "./accessible";
import { addresses, screenshot, scriptModel } from "./application";
import { ask, goTo, openMatter } from "./matter";

/**
 * The three citations are three cases: real words under a wrong page number, words that the lease
 * doesn't contain, and a document cited without a page.
 */
const ANSWER = `The lease wants paper. [Retail Lease Agreement.pdf p. 2: "Electronic mail is not notice."]

It allows fires. [Retail Lease Agreement.pdf p. 1: "The tenant may set fire to the premises."]

The amendment agrees. [First Amendment to Lease.docx: "with a copy to its counsel"]`;

test("a citation leads to its words, and one whose words are invented says so", async () => {
  const page = await openMatter();
  await scriptModel({ steps: [{ text: ANSWER }] });
  await ask(page, "Does e-mail count as notice?");
  // Both citations of the lease carry the number 1, so the second is told apart by its place:
  // source(1, 1) is the invented one, and source(2) is the amendment.
  const source = (number: number, place = 0) =>
    page.getByRole("button", { name: `Source ${number}`, exact: true }).nth(place);
  const viewer = page.getByRole("region", { name: "Document viewer" });

  await source(1).click();
  await viewer.getByText("The quoted words are on page 4, not on page 2.").waitFor();
  // The mark, the picture of the page and the words that can be selected lie on each other.
  const mark = await viewer.locator(".tl-pdf-mark").first().boundingBox();
  const words = await viewer.getByText("Electronic mail is not notice").boundingBox();
  // The mark and the selectable text may differ by less than 8 pixels in height; more would put
  // the mark on a neighbouring line.
  expect(Math.abs((mark?.y ?? 0) - (words?.y ?? 0))).toBeLessThan(8);
  // Most people begin to select in the margin, and a quick pointer is seen next when it has passed the line's end.
  const { x = 0, y = 0, width = 0, height = 0 } = words ?? {};
  // The expected selection is taken from the text layer itself, so it holds the whole line and not
  // just the words looked for.
  const line = await viewer.getByText("Electronic mail is not notice").innerText();
  // Starting 20 pixels before the line has to select all of it. Starting 20 pixels inside loses
  // some letters at the front, how many depends on the typeface, so only the last 12 characters
  // are asked for.
  for (const [from, selected] of [
    [x - 20, line],
    [x + 20, line.slice(-12)],
  ] as const) {
    await page.mouse.move(from, y + height / 2);
    await page.mouse.down();
    // The pointer makes just two jumps, to the middle and then 20 pixels past the end, with
    // nothing in between at the line's last letters.
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.move(x + width + 20, y + height / 2);
    await page.mouse.up();
    expect(await page.evaluate(() => String(document.getSelection()))).toContain(selected);
  }
  // All of it is copied, also the pages that are far from the one that shows, and nothing from around it.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  // The click puts the place of work into the document, so that Control+a is meant for it and not
  // for the chat.
  await viewer.getByText("Electronic mail is not notice").click();
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+c");
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  // The copy must start with the number of the first page and end with the last signature; the s
  // flag lets the dot run across line breaks. It is polled because the clipboard may be filled a
  // moment after the keys.
  await expect.poll(copied).toMatch(/^1\nRETAIL LEASE AGREEMENT.*Margaret Hartwell, Member$/s);
  await screenshot(page, "viewer quoted words");
  await expectAccessible(page);

  await source(1, 1).click();
  await viewer.getByText("The quoted words are not in this document.").waitFor();
  // count doesn't wait, so the message above has to come first: by then the mark of the earlier
  // citation must be gone.
  expect(await viewer.locator(".tl-pdf-mark").count()).toBe(0);

  await source(2).click();
  await viewer.getByRole("heading", { name: "First Amendment to Lease.docx" }).waitFor();
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "detached" });
});

test("a paper that gets a new version while it is open is shown anew, and an earlier one can be taken up again", async () => {
  const page = await openMatter();
  // The id is the word after "matters/" in the address; \w+ stops before a slash or a question
  // mark.
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] as Id<"projects">;
  // The client's own check expects an address of the hosted service, which a backend at another
  // address would not pass.
  const client = new ConvexHttpClient((await addresses()).backend, { skipConvexDeploymentUrlCheck: true });
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");
  const filename = "Roof notes.md";
  // Writing under the same filename twice is what makes the second text a new version of the first
  // paper. The length in characters serves as the size in bytes, so the words have to be plain
  // ASCII.
  const write = async (words: string) => {
    const file = { matterId, filename, sizeBytes: words.length };
    const ticket = await client.action(api.storage.requestUploadUrl, {
      ...file,
      contentType: "text/markdown",
      kind: "generated",
    });
    // The bytes go up before the record is created, so that the record points to something that
    // can be read.
    await fetch(ticket.uploadUrl, { method: "PUT", headers: ticket.requiredHeaders, body: words });
    const { storageKey, fileType } = ticket;
    const sourcePath = `Generated Documents/${filename}`;
    await client.mutation(api.documents.createGenerated, { ...file, storageKey, fileType, sourcePath });
    return (await client.query(api.documents.listGenerated, { matterId })).find((doc) => doc.filename === filename)
      ?._id;
  };
  const documentId = await write("The roof leaks over the ovens.");
  if (!documentId) throw new Error("The paper was not filed.");
  // Other roads count the matter's papers.
  onTestFinished(async () => void (await client.mutation(api.documents.remove, { documentId })));

  await goTo(page, `#/matters/${matterId}?doc=${documentId}`);
  const viewer = page.getByRole("region", { name: "Document viewer" });
  await viewer.getByText("The roof leaks over the ovens.").waitFor();
  // The id isn't needed again: the viewer stays at the address of the first writing and has to
  // change without being reloaded.
  await write("The roof was mended in May.");
  await viewer.getByText("The roof was mended in May.").waitFor();

  await viewer.getByRole("button", { name: "Version history" }).click();
  const history = page.getByRole("dialog", { name: "Version history" });
  await history.getByRole("button", { name: "Restore" }).click();
  await history.getByRole("button", { name: "Confirm" }).click();
  await history.getByText("Restored", { exact: true }).waitFor();
  await viewer.getByText("The roof leaks over the ovens.").waitFor();
  // The history lies over the viewer, so the first Escape is for the dialog and the second for the
  // viewer.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "detached" });
});

/** Files documents in the open matter until the test is over; a character for each byte. */
async function filingInto(page: Page) {
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] as Id<"projects">;
  const client = new ConvexHttpClient((await addresses()).backend, { skipConvexDeploymentUrlCheck: true });
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");
  const add = async (filename: string, content: string) => {
    const file = { matterId, filename, sizeBytes: content.length };
    const ticket = await client.action(api.storage.requestUploadUrl, { ...file, contentType: "application/pdf" });
    // Latin-1 turns each character up to U+00FF into one byte, which keeps sizeBytes true and lets
    // binary files travel as strings. A character beyond that would be damaged.
    await fetch(ticket.uploadUrl, {
      method: "PUT",
      headers: ticket.requiredHeaders,
      body: Buffer.from(content, "latin1"),
    });
    const { storageKey, fileType } = ticket;
    await client.mutation(api.documents.create, { ...file, storageKey, fileType });
    // Only the first 200 documents are looked through; in a fuller matter a filed document could
    // be reported as missing.
    const { page: listed } = await client.query(api.documents.listLite, {
      matterId,
      paginationOpts: { numItems: 200, cursor: null },
    });
    const documentId = listed.find((doc) => doc.filename === filename)?._id;
    if (!documentId) throw new Error(`${filename} was not filed.`);
    // Registered as soon as the id is known, so the document is removed even if the test fails
    // later.
    onTestFinished(async () => void (await client.mutation(api.documents.remove, { documentId })));
    return documentId;
  };
  return { matterId, add };
}

test("a long text file opens at the quoted words, and a scan that can't be drawn is no empty page", async () => {
  const page = await openMatter();
  const { matterId, add } = await filingInto(page);
  const promise = "The landlord will mend the roof before winter";
  // The promise stands at index 30 of 400, far enough from the top and from the middle that
  // opening at either would not show it.
  const lines = Array.from({ length: 400 }, (_, line) =>
    line === 30 ? promise : `The board met for the ${line}th time.`,
  );
  await add("Minutes.txt", lines.join("\n"));
  // The constant stands at the end of the module, which has been run through by the time a test's
  // body starts.
  const scan = await add("Scan.pdf", DAMAGED_SCAN);
  const viewer = page.getByRole("region", { name: "Document viewer" });

  await scriptModel({ steps: [{ text: `It was promised. [Minutes.txt: "${promise}"]` }] });
  await ask(page, "Who mends the roof?");
  // The matter's chat may hold earlier answers, so the last one is meant, here and for its source.
  await page.getByText("It was promised.").last().waitFor();
  await page.getByRole("button", { name: "Source 1", exact: true }).last().click();
  const text = viewer.locator("pre");
  await text.waitFor();
  // The middle of the file is two hundred lines away.
  const placeOfWords = () =>
    text.evaluate((element, words) => {
      const range = document.createRange();
      const node = element.firstChild as Text;
      range.setStart(node, node.data.indexOf(words));
      range.setEnd(node, node.data.indexOf(words) + words.length);
      return range.getBoundingClientRect().top;
    }, promise);
  // A distance under 450 from 450 means a top between 0 and 900. A top of 120 gives 330 and
  // passes; 1300 gives 850 and goes on waiting.
  await expect.poll(async () => Math.abs((await placeOfWords()) - 450)).toBeLessThan(450);

  await goTo(page, `#/matters/${matterId}?doc=${scan}`);
  await viewer.getByText("A picture on this page can't be drawn here.").waitFor();
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "detached" });
});

test("a Word file covers nothing of the window but its own place, whatever its styles say", async () => {
  const page = await openMatter();
  const { matterId, add } = await filingInto(page);
  const office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
  const relation = (kind: string, target: string) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r1" Type="${office}/${kind}" Target="${target}"/></Relationships>`;
  // Put into a stylesheet as it stands, this name would end its own rule and begin one for :host
  // that spreads the document over the whole window. The last declaration is left open for the
  // brace that follows the name.
  const typeface = "x} :host { position: fixed !important; inset: 0 !important; z-index: 999 !important; contain: none";
  // The smallest package that leads to the theme: the root relation names the document, and the
  // document's own relation names theme.xml, looked for beside it in word/.
  const parts = {
    "[Content_Types].xml": '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"/>',
    "_rels/.rels": relation("officeDocument", "word/document.xml"),
    "word/_rels/document.xml.rels": relation("theme", "theme.xml"),
    "word/theme.xml": `<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><a:themeElements><a:fontScheme><a:majorFont><a:latin typeface="${typeface}"/></a:majorFont></a:fontScheme></a:themeElements></a:theme>`,
    "word/document.xml":
      '<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>Sign in again.</w:t></w:r></w:p></w:body></w:document>',
  };
  const file = zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
  // The second argument reads the zip as Latin-1, a character for each byte, which add turns back
  // into the same bytes.
  const documentId = await add("Offer.docx", strFromU8(file, true));

  await goTo(page, `#/matters/${matterId}?doc=${documentId}`);
  const viewer = page.getByRole("region", { name: "Document viewer" });
  await viewer.getByText("Sign in again.").waitFor();
  // Playwright presses nothing that lies under something else.
  await viewer.getByRole("button", { name: "Close Doc" }).click({ timeout: 10_000 });
  await viewer.waitFor({ state: "detached" });
});

/** A page that is a picture, in a form that nothing can decode. */
const DAMAGED_SCAN = `%PDF-1.5
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</XObject<</I 5 0 R>>>>>>endobj
4 0 obj<</Length 30>>stream
q 500 0 0 700 50 50 cm /I Do Q
endstream endobj
5 0 obj<</Type/XObject/Subtype/Image/Width 64/Height 64/BitsPerComponent 1/ColorSpace/DeviceGray/Filter/JBIG2Decode/Length 12>>stream
no picture!!
endstream endobj
trailer<</Size 6/Root 1 0 R>>
%%EOF`;
