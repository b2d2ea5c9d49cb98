/*
 * Sends files through the local services the way the application and outside senders do, and
 * checks what becomes of them: readable text, copies for viewing, size limits and final states.
 * Each test opens a matter on new data and works through the backend's API and plain HTTP requests
 * to the addresses it hands out. Processing goes on after an upload returns, so the tests wait for
 * a file to settle before they look at its result. Some sample files are made on the spot with
 * Python and heif-enc, which the machine must have.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { api } from "../../backend/_generated/api";
import { newData, openMatter } from "./testing/uploads";

const seeded = (path: string) => new Uint8Array(readFileSync(join(import.meta.dirname, "seed/files", path)));

test("files of all kinds end up readable, or say why not", async () => {
  const matter = await openMatter(newData());
  const photo = join(newData(), "photo.heic");
  execFileSync("/usr/bin/python3", [
    "-c",
    "import sys; from PIL import Image; Image.new('RGB', (400, 300), 'red').save(sys.argv[1])",
    `${photo}.png`,
  ]);
  execFileSync("heif-enc", [`${photo}.png`, "-o", photo]);
  // Name, body and the fields that the settled document must at least have. "PK" is merely the
  // start of a zip container, so Cut.docx looks like a Word file with everything after that
  // missing.
  const files: [string, Uint8Array<ArrayBuffer> | string, object][] = [
    ["Memo.docx", seeded("hartwell/Intake memo.docx"), { status: "ready" }],
    ["Mail.eml", seeded("hartwell/Email - roof leak.eml"), { status: "ready", pdfRenditionStatus: "ready" }],
    ["Opinion.pdf", seeded("meridian/Opinion (scanned).pdf"), { status: "ready", pageCount: 3 }],
    ["Photo.heic", new Uint8Array(readFileSync(photo)), { status: "ready", imageRenditionKey: expect.any(String) }],
    ["Call.mp3", "sound", { status: "ready", statusDetail: "AV transcription not enabled" }],
    ["Cut.docx", "PK", { status: "error", errorMessage: "The file is damaged: its text can't be read." }],
  ];
  // All files are sent before the first result is awaited, so the damaged one must not keep the
  // others from getting ready.
  for (const [name, body] of files) await matter.upload(name, body);
  for (const [name, , expected] of files) expect(await matter.settled(name)).toMatchObject(expected);

  const [first = ""] = await matter.textOf((await matter.find("Opinion.pdf"))._id);
  expect(first).toContain("Slip Opinion");
  // The copy of the photograph is what a window shows.
  const documentId = (await matter.find("Photo.heic"))._id;
  const { downloadUrl = "" } = await matter.client.action(api.storage.requestRenditionUrl, { documentId, soft: true });
  const copy = new Uint8Array(await (await fetch(downloadUrl)).arrayBuffer());
  // Every JPEG begins with these two bytes, so the copy was converted and is not the HEIC file
  // itself.
  expect([...copy.subarray(0, 2)]).toEqual([0xff, 0xd8]);
  await matter.services.stop();
});

test("an address takes no more bytes than were asked for, whole or in parts", async () => {
  const { client, matterId, services } = await openMatter(newData());
  const file = { matterId, filename: "Note.txt", contentType: "text/plain", sizeBytes: 10 };
  const whole = await client.action(api.storage.requestUploadUrl, file);
  // Ten bytes in parts of 6 make a first part of 6 and a last one of 4, which are the sizes tried
  // below. A third part has nothing left to hold, so signing it is refused.
  const upload = await client.action(api.storage.startMultipartUpload, { ...file, partBytes: 6 });
  const sign = async (partNumber: number) => {
    const { storageKey, uploadId } = upload;
    const { uploadUrl } = await client.action(api.storage.signUploadPart, {
      matterId,
      storageKey,
      uploadId,
      partNumber,
    });
    return uploadUrl;
  };
  for (const [url, size, headers] of [
    [whole.uploadUrl, 10, whole.requiredHeaders],
    [await sign(1), 6, {}],
    [await sign(2), 4, {}],
  ] as const) {
    const send = async (bytes: number) =>
      (await fetch(url, { method: "PUT", headers, body: new Uint8Array(bytes) })).status;
    // The body that is one byte too long goes first. It must be refused without using up the
    // address, as the right size is then sent to the same one.
    expect([await send(size + 1), await send(size)]).toEqual([403, 200]);
  }
  await expect(sign(3)).rejects.toThrow("fewer parts");
  await services.stop();
});

test("a large file that was read is not replaced by a slower call that joins other parts", async () => {
  const { client, matterId, find, settled, services } = await openMatter(newData());
  const filename = "Statement.txt";
  // The long text has 19 characters, times 5,000,000 makes 95,000,000 bytes and fills the first
  // part exactly. The 18 bytes of the short one are the second part.
  const [paid, never] = ["The rent was paid.", "It was never paid. ".repeat(5_000_000)];
  const file = { matterId, filename, contentType: "text/plain", sizeBytes: never.length + paid.length };
  const { storageKey, uploadId, fileType } = await client.action(api.storage.startMultipartUpload, {
    ...file,
    partBytes: never.length,
  });
  const upload = { matterId, storageKey, uploadId };
  const sendPart = async (partNumber: number, body: string) => {
    const { uploadUrl } = await client.action(api.storage.signUploadPart, { ...upload, partNumber });
    const { headers } = await fetch(uploadUrl, { method: "PUT", body });
    return { partNumber, etag: headers.get("etag") ?? "" };
  };
  const long = await sendPart(1, never);
  const short = await sendPart(2, paid);
  // Completes the same upload with a single part, so the two calls compete to put different
  // contents under one storage key.
  const join = (part: typeof short) => client.action(api.storage.completeMultipartUpload, { ...upload, parts: [part] });
  // Its failure is an accepted outcome. Without the catch the rejection could go unhandled, as the
  // promise is awaited only much later.
  const slower = join(long).catch(() => {});
  // Lets the call with the long part get under way before the short one follows.
  await new Promise((done) => setTimeout(done, 50));
  // On a busy machine the slower call may be there first: then it is this one that has to leave the file alone.
  const isFirst = await join(short).then(
    () => true,
    () => false,
  );
  await client.mutation(api.documents.create, { matterId, filename, fileType, sizeBytes: 1, storageKey });
  await settled(filename);
  // The content may be judged only after the slower call has ended, because until then it could
  // still replace the file.
  await slower;
  const { downloadUrl } = await client.action(api.storage.requestDownloadUrl, {
    documentId: (await find(filename))._id,
  });
  // These 31 bytes are enough to tell the texts apart without loading 95 MB. The short text has
  // only 18, and the pattern's end mark makes sure that nothing follows it.
  const stored = await fetch(downloadUrl, { headers: { range: "bytes=0-30" } });
  expect(await stored.text()).toMatch(isFirst ? /^The rent was paid\.$/ : /^It was never paid\./);
  await services.stop();
});

test("a scan is read to its end after a stop in the middle", async () => {
  // The same data directory is opened twice, which is how the second start finds the half-read
  // file of the first.
  const data = newData();
  const before = await openMatter(data);
  const opinion = join(import.meta.dirname, "seed/files/meridian/Opinion (scanned).pdf");
  const target = join(newData(), "long.pdf");
  // Four copies of the three-page opinion give the 12 pages that the progress text and the checks
  // below count on.
  execFileSync("/usr/bin/python3", [
    "-c",
    `
import fitz
paper = fitz.open()
for copy in range(4): paper.insert_pdf(fitz.open(${JSON.stringify(opinion)}))
paper.save(${JSON.stringify(target)})`,
  ]);
  await before.upload("Long.pdf", new Uint8Array(readFileSync(target)));
  const isUnderWay = async () => expect((await before.find("Long.pdf")).statusDetail).toMatch(/^Reading page 9 of 12$/);
  // Stops only once page 9 is being read, so that there are pages both behind and ahead of the
  // break. Frequent polling is needed, as this status is soon replaced by the next.
  await vi.waitFor(isUnderWay, { interval: 50 });
  await before.services.stop();

  const after = await openMatter(data);
  const document = await after.settled("Long.pdf");
  expect(document).toMatchObject({ status: "ready", pageCount: 12 });
  // Twelve long texts for twelve pages: none was lost at the stop and none was stored twice.
  expect((await after.textOf(document._id)).filter((text) => text.length > 500)).toHaveLength(12);
  await after.services.stop();
});

test("somebody outside sends a file over a link, until the link ends", async () => {
  const { services, client, matterId, settled } = await openMatter(newData());
  const { dropUrl } = await client.mutation(api.fileRequests.create, {
    matterId,
    recipientName: "Ana <b>Reyes</b>",
    recipientEmail: "ana@x.example",
    expiryDays: 7,
    note: "The photographs, please.",
  });
  const page = await fetch(dropUrl);
  const shown = await page.text();
  // The address itself is what lets a person send files, and this policy keeps browsers from
  // passing it on as the referrer.
  expect([page.status, page.headers.get("referrer-policy")]).toEqual([200, "no-referrer"]);
  expect(shown).toContain("The photographs, please.");
  expect(shown).not.toContain("<b>Reyes");

  const send = (name: string, body: string) =>
    fetch(`${dropUrl}?name=${encodeURIComponent(name)}`, { method: "POST", body });
  // The folders in the name must be dropped: the pending entry below is called just Statement.txt.
  expect((await send("../../Statement.txt", "I was there.")).status).toBe(200);
  expect((await send("Empty.txt", "")).status).toBe(400);
  expect((await send("Photographs.pdf.exe", "MZ")).status).toBe(400);
  // Asked before a large file is sent for nothing.
  const ask = (name: string, size: number) => fetch(`${dropUrl}?name=${name}&size=${size}`, { method: "POST" });
  // The limit depends on the kind of file: 1 GB passes for a video but not for a PDF, and 3 GB is
  // too much even for the video.
  const asked = await Promise.all([ask("Hall.mp4", 1e9), ask("Hall.mp4", 3e9), ask("Scans.pdf", 1e9)]);
  expect(asked.map(({ status }) => status)).toEqual([200, 413, 413]);
  const { pending, requests } = await client.query(api.fileRequests.listByMatter, { matterId });
  // Only the statement waits here. The refused files and the mere questions about size leave no
  // entry, and the name is kept as typed, since escaping is left to the page.
  expect(pending).toMatchObject([{ filename: "Statement.txt", fromName: "Ana <b>Reyes</b>", sizeBytes: 12 }]);
  const [upload] = pending;
  const [request] = requests;
  if (!upload || !request) return;
  // What came over the link becomes a document of the matter only by being accepted.
  await client.action(api.fileRequestsNode.acceptUpload, { uploadId: upload._id });
  expect(await settled("Statement.txt")).toMatchObject({ status: "ready", source: "file_request" });

  await client.mutation(api.fileRequests.revoke, { requestId: request._id });
  expect((await fetch(dropUrl)).status).toBe(410);
  expect((await send("Late.txt", "late")).status).toBe(410);
  await services.stop();
});
