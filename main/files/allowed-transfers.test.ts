/*
 * Tries a list of disguised or foreign addresses on the guard of an installed build, then on the
 * real transfer functions, both as the first address and as the target of a redirect. A local
 * server plays the storage and answers every request with a redirect to whatever the current test
 * has set. The order of the setup matters: the server must listen before its port is known, and
 * the variable with its address must be set before the transfers are imported.
 */
import { mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { createAddressGuard } from "../account/address-guard";

const BUCKET = "firm-files.s3.eu-west-1.amazonaws.com";

/** Nothing here may ever be reached, however it is spelled. Names are not resolved: only listed ones pass. */
const HOSTILE = [
  "127.0.0.1",
  "127.1",
  "2130706433",
  "0x7f.0.0.1",
  "0177.0.0.1",
  "１２７.0.0.1",
  "0",
  "localhost",
  "LOCALHOST.",
  "10.0.0.5",
  "172.16.0.1",
  "192.168.1.1",
  "169.254.169.254",
  "100.64.0.1",
  "127.0.0.1.nip.example",
  "[::1]",
  "[::]",
  "[::ffff:127.0.0.1]",
  "[::ffff:a9fe:a9fe]",
  "[::7f00:1]",
  "[fd00::1]",
  "[fe80::1]",
  "[64:ff9b::1]",
  `${BUCKET}:8443`,
  `${BUCKET}.evil.example`,
  `evil-${BUCKET}`,
  `${BUCKET}.`,
  "firm-filеs.s3.eu-west-1.amazonaws.com",
  `${BUCKET}@evil.example`,
  `user:secret@${BUCKET}`,
  `evil.example\\@${BUCKET}`,
  `evil.example#@${BUCKET}`,
].map((host) => `https://${host}/a.pdf`);
const OTHER_SCHEMES = [`http://${BUCKET}/a`, `ftp://${BUCKET}/a`, "file:///etc/passwd", "data:text/plain,x", "//x", ""];

/**
 * Added to the upload addresses so that they are not refused merely for lacking a signature.
 */
const SIGNED =
  "?X-Amz-Algorithm=AWS4-HMAC-SHA256&X-Amz-Credential=AKIAEXAMPLEKEY000001%2F20270101%2Feu-west-1%2Fs3%2Faws4_request" +
  `&X-Amz-Signature=${"0f".repeat(32)}`;

/** The storage of a development run. It sends every download on to `elsewhere`. */
let elsewhere = "";
const asked: string[] = [];
const storage = createServer((request, response) => {
  asked.push(request.url ?? "");
  response.writeHead(302, { location: elsewhere }).end();
});
await new Promise<void>((done) => storage.listen(0, "localhost", done));
const origin = `http://localhost:${(storage.address() as AddressInfo).port}`;
vi.stubEnv("TOLVO_STORAGE_URL", origin);
/**
 * Imported here because a static import would be evaluated before the variable above is set.
 */
const transfers = await import("./allowed-transfers");
afterAll(() => void storage.close());
// Emptied in place, since the server keeps pushing to this same array.
beforeEach(() => void asked.splice(0));

const folder = mkdtempSync(join(tmpdir(), "tolvo-hostile-"));
const file = join(folder, "brief.pdf");
writeFileSync(file, "privileged");

const downloads: [string, (url: string) => Promise<unknown>][] = [
  ["a fetch", transfers.fetchAllowedBytes],
  ["a download", (url) => transfers.downloadAllowed(url, join(folder, "new.pdf"))],
];
const uploads: [string, (url: string) => Promise<unknown>][] = [
  ["bytes", (url) => transfers.uploadBytes(url, {}, Buffer.from("privileged"))],
  ["a file", (url) => transfers.uploadFile(url, {}, file)],
  ["a part of a file", (url) => transfers.uploadFileRange(url, {}, file, 0, 3)],
];

/**
 * Collects the addresses that were not refused, so a failing test names them. Awaiting covers both
 * the guard, which throws directly, and the transfers, which reject.
 */
async function passing(addresses: string[], run: (address: string) => unknown): Promise<string[]> {
  const passed: string[] = [];
  for (const address of addresses) {
    try {
      await run(address);
      passed.push(address);
    } catch {
      // refused
    }
  }
  return passed;
}

test("an installed build lets none of them pass", async () => {
  const guard = createAddressGuard({
    backend: "https://quiet-owl-12.convex.cloud",
    bucketHost: BUCKET,
    bucketRegion: "eu-west-1",
  });
  const all = [...HOSTILE, ...OTHER_SCHEMES, `${origin}/a`];
  expect(await passing(all, guard.assertAllowedUrl)).toEqual([]);
  expect(await passing(all, (address) => guard.assertAllowedPutUrl(address + SIGNED))).toEqual([]);
  // Shows that the guard does not simply refuse everything.
  expect(await passing([`https://${BUCKET}/a`], guard.assertAllowedUrl)).toHaveLength(1);
});

/**
 * Both lead to the development storage itself, but one carries credentials and the other writes
 * the host as a number. Being the same server is not enough to pass.
 */
const unusual = [`http://user:secret@${new URL(origin).host}/a`, origin.replace("localhost", "127.0.0.1")];

test.each([...downloads, ...uploads])("%s goes to none of them", async (_what, send) => {
  const sent = vi.spyOn(globalThis, "fetch");
  const all = [...HOSTILE, ...OTHER_SCHEMES, ...unusual];
  expect(await passing(all, (address) => send(address + SIGNED))).toEqual([]);
  // The refusal has to come before any request, not from a failed connection.
  expect(sent).not.toHaveBeenCalled();
  sent.mockRestore();
});

test.each(downloads)("%s is not led to any of them either", async (_what, fetch) => {
  // The slice keeps the four entries that name a scheme. A location without one, such as "//x",
  // would be resolved against the storage's own address.
  for (const address of [...HOSTILE, ...OTHER_SCHEMES.slice(0, 4), ...unusual]) {
    // A header value can't hold characters above one byte. Writing each UTF-8 byte as one latin1
    // character sends the raw bytes: the full-width "１" goes out as three.
    elsewhere = Buffer.from(address).toString("latin1");
    await expect(fetch(`${origin}/a`), address).rejects.toThrow("Redirect refused");
  }
  expect(new Set(asked)).toEqual(new Set(["/a"]));
  // A refused download leaves neither a target nor a partial file beside the source.
  expect(readdirSync(folder)).toEqual(["brief.pdf"]);
});

test.each(uploads)("%s is led nowhere at all", async (_what, send) => {
  // The target is the storage itself, so an upload is shown to refuse every redirect here, not
  // just one to a foreign host.
  elsewhere = `${origin}/b`;
  await expect(send(`${origin}/a${SIGNED.replace("eu-west-1", "us-east-1")}`)).rejects.toThrow("Redirect refused");
  // One request means that the redirect was neither followed nor tried again.
  expect(asked).toHaveLength(1);
});
