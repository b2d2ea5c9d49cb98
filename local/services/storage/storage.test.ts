/*
 * Starts the storage on an empty temporary folder and talks to it over HTTP, as a client would,
 * checking statuses, headers and bytes. The tests share one server, one clock and one folder, so
 * what one test stores is still there for the next, and each works with keys chosen for that. Most
 * requests go through a helper that signs an address by the shared clock and fetches it. The last
 * part stores files the same way and then asks the server for their text.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type PresignRequest, presign } from "../../../shared/presign";
import { createClock } from "../clock";
import { type Storage, startStorage } from "./index";

const clock = createClock();
const data = mkdtempSync(join(tmpdir(), "tolvo-storage-"));
let storage: Storage;
beforeAll(async () => {
  storage = await startStorage({ data, clock });
});
// The thread of work ends before its folder goes, so no request can still write into what is being
// removed.
afterAll(async () => {
  await storage.stop();
  rmSync(data, { recursive: true });
});

/**
 * `request` is what gets signed, `init` what is sent besides. A `now` in the request replaces the
 * clock's, and a header in `init` replaces the signed one of the same spelling, so a test can send
 * something other than what was signed.
 */
async function send(request: PresignRequest, init: RequestInit = {}): Promise<Response> {
  const access = { origin: storage.url, keys: storage.keys };
  const address = await presign(access, { now: clock.now(), ...request });
  return fetch(address, { method: request.method, ...init, headers: { ...request.headers, ...init.headers } });
}

/**
 * Space, ampersand, umlaut and brackets: the address has to escape some of these, and the
 * signature must still match on both sides.
 */
const key = "org_1/matter_2/Deed & Übergabe (final).txt";

test("an address for one file takes the first and no other, also of two at once", async () => {
  const upload = { method: "PUT" as const, key: "org_1/matter_2/receipt.txt", headers: { "if-none-match": "*" } };
  const both = await Promise.all(["Paid.", "Never."].map((body) => send(upload, { body })));
  expect(both.map(({ status }) => status).sort()).toEqual([200, 412]);
  // Either of the two may win the race, so the text to expect later is taken from the answer that
  // succeeded.
  const first = both[0]?.ok ? "Paid." : "Never.";
  expect((await send(upload, { body: "Another." })).status).toBe(412);
  // The condition was signed as `*` and is sent empty. Taking it out afterwards must spoil the
  // signature, not lift the condition.
  expect((await send(upload, { body: "Another.", headers: { "if-none-match": "" } })).status).toBe(403);
  expect(await (await send({ method: "GET", key: upload.key })).text()).toBe(first);
});

test("an address for a part of an upload puts nothing in the place of a whole file", async () => {
  const note = { method: "PUT" as const, key: "org_1/matter_2/note.txt" };
  await send(note, { body: "Paid." });
  const query = { partNumber: "1", uploadId: "0".repeat(32) };
  const address = await presign({ origin: storage.url, keys: storage.keys }, { ...note, query, now: clock.now() });
  // Only the first question mark is replaced, so `uploadId` now stands twice, the added one in
  // front. A lookup that returns the first match would see no upload and could treat the part as
  // the whole file.
  const twice = await fetch(address.replace("?", "?uploadId=&"), { method: "PUT", body: "Never." });
  expect(twice.status).toBe(403);
  expect(await (await send({ method: "GET", key: note.key })).text()).toBe("Paid.");
});

test("gives back what was put, whole and in ranges", async () => {
  const headers = { "content-type": "text/plain" };
  // Must come before the put: nothing has been stored under this key yet.
  expect((await send({ method: "GET", key })).status).toBe(404);
  const put = await send({ method: "PUT", key, headers }, { body: "0123456789" });
  // The MD5 of the ten bytes in hex, with the quotes belonging to the value, as `writeObject`
  // makes it.
  expect(put.headers.get("etag")).toBe('"781e5e245d69b566979b86e28d23f2c7"');

  const whole = await send({ method: "GET", key, query: { "response-content-disposition": "attachment" } });
  expect(whole.headers.get("content-type")).toBe("text/plain");
  expect(whole.headers.get("content-disposition")).toBe("attachment");
  expect(await whole.text()).toBe("0123456789");

  // The ten bytes have positions 0 to 9, and both ends of a range count: 2-4 is three bytes, -3
  // means the last three, 8-99 is cut at 9, and 10 lies just past the end.
  for (const [range, status, text] of [
    ["bytes=2-4", 206, "234"],
    ["bytes=7-", 206, "789"],
    ["bytes=-3", 206, "789"],
    ["bytes=8-99", 206, "89"],
    ["bytes=10-", 416, undefined],
  ] as const) {
    const part = await send({ method: "GET", key }, { headers: { range } });
    // The range is compared along with the status so that a failure names the row it came from.
    expect([range, part.status]).toEqual([range, status]);
    if (text) expect(await part.text()).toBe(text);
  }
});

test("joins an upload in parts, and only the parts it was told", async () => {
  const headers = { "content-type": "video/mp4" };
  const started = await send({ method: "POST", key: "film", query: { uploads: "" }, headers });
  const uploadId = /<UploadId>(\w+)</.exec(await started.text())?.[1] ?? "";
  // The parts travel together, but `Promise.all` keeps their order, so the first tag belongs to
  // part 1. Numbers start at 1 because the storage keeps the content type under part 0.
  const etags = await Promise.all(
    ["first ", "second"].map(async (body, i) => {
      const query = { uploadId, partNumber: String(i + 1) };
      return (await send({ method: "PUT", key: "film", query }, { body })).headers.get("etag");
    }),
  );
  const complete = (tags: (string | null)[]) => {
    const parts = tags.map((tag, i) => `<Part><PartNumber>${i + 1}</PartNumber><ETag>${tag}</ETag></Part>`);
    return send({ method: "POST", key: "film", query: { uploadId } }, { body: parts.join("") });
  };
  // Reversed, part 1 carries the tag of part 2. `finishUpload` compares the tags before it writes
  // or removes anything, so the same upload can still be completed on the next line.
  expect((await complete(etags.toReversed())).status).toBe(400);
  expect((await complete(etags)).status).toBe(200);
  const film = await send({ method: "GET", key: "film" });
  expect(film.headers.get("content-type")).toBe("video/mp4");
  expect(await film.text()).toBe("first second");
});

test("parts are joined in the place of no other file, where the address says so", async () => {
  await send({ method: "PUT", key: "deed" }, { body: "signed" });
  const started = await send({ method: "POST", key: "deed", query: { uploads: "" } });
  const uploadId = /<UploadId>(\w+)</.exec(await started.text())?.[1] ?? "";
  const part = await send({ method: "PUT", key: "deed", query: { uploadId, partNumber: "1" } }, { body: "void" });
  const body = `<Part><PartNumber>1</PartNumber><ETag>${part.headers.get("etag")}</ETag></Part>`;
  const join = { method: "POST" as const, key: "deed", query: { uploadId }, headers: { "if-none-match": "*" } };
  // The part and its tag are right, so only the signed condition can refuse the join.
  expect((await send(join, { body })).status).toBe(412);
  expect(await (await send({ method: "GET", key: "deed" })).text()).toBe("signed");
});

test("an upload that breaks off leaves the old file", async () => {
  await send({ method: "PUT", key: "will" }, { body: "signed" });
  const hangUp = new AbortController();
  // This body never ends. It hands over 100,000 bytes at a time, and the first timer hangs up
  // after 20 ms, in the middle of the transfer.
  const body = new ReadableStream({
    pull(stream) {
      stream.enqueue(new Uint8Array(100_000));
      setTimeout(() => hangUp.abort(), 20);
      return new Promise((done) => setTimeout(done, 10));
    },
  });
  await expect(
    send({ method: "PUT", key: "will" }, { body, signal: hangUp.signal, duplex: "half" } as RequestInit),
  ).rejects.toThrow();
  // `store` writes to a file of its own in `incoming` and renames it only once the source has
  // ended, so the old text was never touched.
  expect(await (await send({ method: "GET", key: "will" })).text()).toBe("signed");
});

test("an address ends by the clock", async () => {
  // The fixed `now` gives both requests the same moment of signing: 61 seconds later, an address
  // for 60 is one second too old. The file is the one the range test stored.
  const request: PresignRequest = { method: "GET", key, expiresInSeconds: 60, now: clock.now() };
  expect((await send(request)).status).toBe(200);
  clock.move(61_000);
  expect((await send(request)).status).toBe(403);
  // Refused in the middle of a large upload, the caller must still be able to read why.
  const late = await send({ ...request, method: "PUT" }, { body: new Uint8Array(5_000_000) });
  expect(await late.json()).toMatchObject({ code: "AccessDenied" });
  clock.move("reset");
});

async function extract(name: string, fileType: string, body: BodyInit) {
  await send({ method: "PUT", key: name }, { body });
  const answer = await fetch(`${storage.url}/local/extract`, {
    method: "POST",
    body: JSON.stringify({ storageKey: name, fileType }),
  });
  return [answer.status, await answer.json()];
}

test("reads the text of PDF, Word and text files by pages", async () => {
  // The second `showPage` closes a page with nothing on it. It must come back as an empty text, or
  // page three would be counted as the second.
  const make =
    "import sys; from reportlab.pdfgen import canvas; c = canvas.Canvas(sys.stdout.buffer); " +
    "c.drawString(72, 700, 'Notice to quit'); c.showPage(); c.showPage(); c.drawString(72, 700, 'Page three'); c.save()";
  const pdf = execFileSync("/usr/bin/python3", ["-c", make]);
  expect(await extract("a.pdf", "pdf", pdf)).toEqual([
    200,
    { pages: ["Notice to quit", "", "Page three"], pageCount: 3 },
  ]);
  expect(await extract("b.pdf", "pdf", "%PDF-1.4 damaged")).toMatchObject([422, { code: "unreadable" }]);

  // Deleted text must not appear. The page break and the rendered break right after it mark the
  // same place, so together they make two pages, not three.
  const xml =
    "<w:p><w:r><w:t>Smith &amp; Sons</w:t></w:r><w:del><w:r><w:delText>gone</w:delText></w:r></w:del></w:p>" +
    '<w:p><w:r><w:br w:type="page"/></w:r><w:r><w:lastRenderedPageBreak/><w:t xml:space="preserve">Rent </w:t><w:t>due</w:t></w:r></w:p>';
  const document = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${xml}</w:document>`;
  const docx = zipSync({ "word/document.xml": strToU8(document) });
  expect(await extract("c.docx", "docx", docx)).toEqual([200, { pages: ["Smith & Sons", "Rent due"], pageCount: 2 }]);

  // 200 lines of 29 characters make 5,800, without any page mark, so here the length alone has to
  // divide the text.
  const long = "A line of a long memorandum.\n".repeat(200);
  const [, read] = await extract("d.txt", "other", long);
  expect(read.pages.length).toBe(2);
  // The file type is the same as for the text above, so the refusal can't come from it.
  expect(await extract("e.bin", "other", new Uint8Array(20))).toMatchObject([415, {}]);
});
