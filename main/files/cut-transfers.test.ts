/** Large files through a storage that goes away in the middle. `npm run test:transfers` takes gigabytes. */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createClock } from "../../local/services/clock";
import { type Storage, startStorage } from "../../local/services/storage";
import { type PresignRequest, presign } from "../../shared/presign";
import { streamToFile } from "./resumable-download";
import type { TransferOptions } from "./transfer-attempts";
import { putFileRange } from "./upload";

const MIB = 1024 ** 2;
const isLarge = process.env.LARGE_TRANSFERS === "1";
const DOWNLOAD_BYTES = (isLarge ? 2048 : 64) * MIB;
const UPLOAD_BYTES = (isLarge ? 1024 : 64) * MIB;
/**
 * 256 MiB in the large run, 16 MiB in the small one.
 */
const PART_BYTES = UPLOAD_BYTES / 4;
/**
 * This bites in the large run, where a download held whole would take 2,048 MiB.
 */
const MEMORY_BYTES = 200 * MIB;
/** What is left after a cut must be more than the sockets still hold. */
const places = isLarge ? [0, 1, 2].map((third) => (third + Math.random()) * 0.3) : [0.1, 0.3, 0.5];
const pace: TransferOptions = isLarge ? {} : { backoffMs: 50 };

const folder = mkdtempSync(join(tmpdir(), "tolvo-cut-"));
const clock = createClock();
/**
 * Every start uses the same data folder and clock, so a restarted storage can go on serving what
 * was put there before.
 */
const start = (port?: number) => startStorage({ data: join(folder, "storage"), clock, port });
let storage: Storage;
beforeAll(async () => {
  storage = await start();
});
afterAll(async () => {
  await storage.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Reads the variable at each call, because a cut replaces the storage object.
 */
const sign = (request: PresignRequest) => presign({ origin: storage.url, keys: storage.keys }, request);

/** Bytes that repeat nowhere near, so that none can be lost or doubled unseen. */
function* bytesOf(total: number): Generator<Buffer> {
  // Whole blocks are yielded, so the total has to be a multiple of one MiB.
  for (let done = 0; done < total; done += MIB) {
    // Each block depends on its offset alone. The expected digest can therefore be computed by
    // generating the bytes again, without keeping a copy.
    const block = Buffer.alloc(MIB, createHash("sha512").update(String(done)).digest());
    block.writeUInt32LE(done / MIB);
    yield block;
  }
}

async function digest(source: AsyncIterable<Uint8Array> | Iterable<Uint8Array>): Promise<string> {
  const hash = createHash("sha256");
  for await (const chunk of source) hash.update(chunk);
  return hash.digest("hex");
}

let restarting: Promise<void> | undefined;
function cut(goneForMs = 0): void {
  // One restart at a time: further calls do nothing until it is over. The awaits inside make sure
  // that the variable is cleared after the promise was stored in it, not before.
  restarting ??= (async () => {
    // The port is kept, since addresses signed before the cut must still lead to the storage when
    // a transfer tries again.
    const port = Number(new URL(storage.url).port);
    await storage.stop();
    await pause(goneForMs);
    storage = await start(port);
    restarting = undefined;
  })();
}

/** Cuts when so many bytes have moved. */
function cutsAt(bytes: number[]) {
  const left = [...bytes];
  // Callers spread this object into their options. The copied onRetry still counts on the
  // original, so felt has to be read from there.
  const cuts = { onProgress, onRetry: () => void cuts.felt++, felt: 0 };
  return cuts;

  function onProgress(count: number): void {
    // A place reached during a restart is not lost: it stays first in the list until a later
    // progress call. With 6.4, 19.2 and 32 MiB, a count of 20 MiB after the first cut triggers the
    // second.
    if (restarting || left[0] === undefined || count < left[0]) return;
    left.shift();
    cut();
  }
}

async function memoryOf(work: () => Promise<void>): Promise<number> {
  // Measures how far buffer memory rises above its level at the start, sampled every 50 ms. A
  // shorter peak can go unseen.
  const before = process.memoryUsage().arrayBuffers;
  let peak = before;
  const timer = setInterval(() => (peak = Math.max(peak, process.memoryUsage().arrayBuffers)), 50);
  await work().finally(() => clearInterval(timer));
  return peak - before;
}

test("a large download outlives three cuts, byte for byte and in little memory", { timeout: 600_000 }, async () => {
  await storage.objects.put("film", bytesOf(DOWNLOAD_BYTES), "video/mp4");
  const url = await sign({ method: "GET", key: "film" });
  const target = join(folder, "film.mp4");
  const cuts = cutsAt(places.map((place) => place * DOWNLOAD_BYTES));
  const memory = await memoryOf(async () => {
    expect(await streamToFile(url, target, { ...pace, ...cuts })).toEqual({ bytes: DOWNLOAD_BYTES });
  });
  // One retry for each cut: the attempt after it must find the storage back.
  expect(cuts.felt).toBe(3);
  expect(await digest(createReadStream(target))).toBe(await digest(bytesOf(DOWNLOAD_BYTES)));
  expect(memory).toBeLessThan(MEMORY_BYTES);
  // Removed so that the listing below shows only what the failed download leaves.
  rmSync(target);

  // Cutting at every sign of progress lets no attempt finish, which uses up all four.
  const everyTime = { onProgress: () => cut() };
  await expect(streamToFile(url, target, { ...pace, ...everyTime })).rejects.toThrow(
    /^Transfer failed after 4 attempts — /,
  );
  expect(readdirSync(folder)).toEqual(["storage"]);
});

test("a storage that is gone for two seconds costs a download nothing but the time", async () => {
  // The test before may have ended in the middle of a restart, and the storage object would then
  // be the stopped one.
  await restarting;
  await storage.objects.put("letter", bytesOf(32 * MIB), "text/plain");
  let isCut = false;
  const onProgress = () => {
    if (!isCut) cut(2_000);
    isCut = true;
  };
  const target = join(folder, "letter");
  // The shortened pace is left out on purpose of the measure: the default waits between attempts
  // have to outlast the two seconds.
  await streamToFile(await sign({ method: "GET", key: "letter" }), target, { onProgress });
  expect(await digest(createReadStream(target))).toBe(await digest(bytesOf(32 * MIB)));
});

test("a large upload in parts outlives three cuts, and a fourth leaves no file", { timeout: 600_000 }, async () => {
  await restarting;
  const source = join(folder, "source");
  await pipeline(bytesOf(UPLOAD_BYTES), createWriteStream(source));
  // A multipart upload as S3 has it: this request opens it, the parts are sent under its id, and a
  // last request joins them.
  const begun = await fetch(await sign({ method: "POST", key: "upload", query: { uploads: "" } }), { method: "POST" });
  const uploadId = /<UploadId>(\w+)</.exec(await begun.text())?.[1] ?? "";
  const sendPart = async (part: number, options: TransferOptions) => {
    const url = await sign({ method: "PUT", key: "upload", query: { uploadId, partNumber: String(part) } });
    // Parts count from 1 and the end of a range is inclusive. In the small run part 2 covers bytes
    // 16,777,216 to 33,554,431.
    return putFileRange(url, {}, source, (part - 1) * PART_BYTES, part * PART_BYTES - 1, { ...pace, ...options });
  };

  await expect(sendPart(1, { onProgress: () => cut() })).rejects.toThrow(/^Transfer failed after 4 attempts — /);
  await restarting;
  // A part that failed must not make an object appear under the key.
  expect(await storage.objects.find("upload")).toBeUndefined();

  const tags: string[] = [];
  const memory = await memoryOf(async () => {
    for (const part of [1, 2, 3, 4]) {
      // There are three places for four parts, so the last part runs uncut and must report no
      // retry. In the small run the others are cut after 1.6, 4.8 and 8 MiB.
      const place = places[part - 1];
      const cuts = cutsAt(place === undefined ? [] : [place * PART_BYTES]);
      const { ok, etag } = await sendPart(part, cuts);
      expect([ok, cuts.felt]).toEqual([true, place === undefined ? 0 : 1]);
      // The request that joins the parts has to name each one with the tag its upload returned.
      tags.push(`<Part><PartNumber>${part}</PartNumber><ETag>${etag}</ETag></Part>`);
    }
  });
  const finish = await sign({ method: "POST", key: "upload", query: { uploadId } });
  expect((await fetch(finish, { method: "POST", body: tags.join("") })).status).toBe(200);
  expect(await digest(storage.objects.read("upload"))).toBe(await digest(bytesOf(UPLOAD_BYTES)));
  expect(memory).toBeLessThan(MEMORY_BYTES);
});
