/*
 * Runs the upload queue against faked transfers and backend calls, and follows files through
 * waiting, sending, registering, failing and being tried again. Each test makes its own queue with
 * setUp, hands it files together with the callers, and then reads rows, totals or the recorded
 * calls. The transfer is the part that tests replace to hold uploads open or break them. Retry
 * pauses are recorded instead of waited for, so that four attempts take no real time.
 */
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { createUploadQueue } from "./queue";
import type { Put, UploadCallers } from "./transfer";

const matterId = "matter" as Id<"projects">;
const MIB = 1024 ** 2;
/**
 * The own property hides the File's real size, so that a file of 200 MiB can be tried without its
 * memory. The default of 4 is the true length of “text”.
 */
const file = (name: string, size = 4) => {
  const made = new File(["text"], name);
  Object.defineProperty(made, "size", { value: size });
  return made;
};
/**
 * Lets the chain of awaits inside the queue run on before the test looks again.
 */
const settled = () => new Promise((done) => setTimeout(done, 5));

function setUp(put: Put = async () => "tag") {
  const calls: string[] = [];
  // Makes a backend call that notes its name, so that tests can check which calls were made and in
  // what order.
  const call = (name: string, answer: unknown) => async (args: object) => {
    calls.push(name);
    return typeof answer === "function" ? answer(args) : answer;
  };
  const callers = {
    requestUpload: call("request", { uploadUrl: "u", storageKey: "k", fileType: "txt", requiredHeaders: {} }),
    startMultipart: call("start", { uploadId: "id", storageKey: "k", fileType: "pdf" }),
    signPart: call("sign", { uploadUrl: "u" }),
    completeMultipart: call("complete", null),
    abortMultipart: call("abort", null),
    createDocument: vi.fn(async () => null),
  } as unknown as UploadCallers;
  const waits: number[] = [];
  let refusal: string | null = null;
  // wait resolves at once and only keeps the milliseconds. refusal is a function, so a text set
  // later through refuse counts for a queue that already exists.
  const queue = createUploadQueue({ put, wait: async (ms) => void waits.push(ms), refusal: () => refusal });
  return { calls, callers, waits, queue, refuse: (text: string) => (refusal = text) };
}

test("uploads three at a time, registers each file, and counts them in one run", async () => {
  const open: (() => void)[] = [];
  // Each transfer hangs until its function in open is called, which lets the test decide when a
  // place becomes free.
  const { queue, callers } = setUp(() => new Promise((done) => open.push(() => done("tag"))));
  queue.enqueueUploads(
    matterId,
    ["a", "b", "c", "d", "e"].map((name) => ({ file: file(name), relativePath: `Folder/${name}` })),
    callers,
  );
  await settled();
  expect(
    queue
      .getUploads(matterId)
      .map((row) => row.status)
      .join(),
  ).toBe("uploading,uploading,uploading,queued,queued");
  // Waiting files count as well as running ones: 3 + 2.
  expect(queue.getCloseGuardCount()).toBe(5);
  expect(open).toHaveLength(3);
  // Removes “e”, which is still queued, so the run below ends with a total of 4 and not 5.
  queue.dismissUpload(queue.getUploads()[4]?.id ?? "");
  // The list grows while it is emptied: when “a” ends, “d” starts and adds its own function. The
  // pause must come before the length is read again, or the loop could stop too early.
  while (open.length > 0) {
    open.shift()?.();
    await settled();
  }
  // Four files of 4 bytes each make 16.
  expect(queue.getUploadRun(matterId)).toEqual({ total: 4, done: 4, totalBytes: 16, doneBytes: 16 });
  expect(callers.createDocument).toHaveBeenCalledTimes(4);
  expect(callers.createDocument).toHaveBeenLastCalledWith(
    expect.objectContaining({ matterId, filename: "d", relativePath: "Folder/d", storageKey: "k" }),
  );
  expect(queue.getCloseGuardCount()).toBe(0);
});

test("a file that is dismissed before its turn is never sent", async () => {
  const open: (() => void)[] = [];
  const sent: unknown[] = [];
  const { queue, callers } = setUp((_url, body) => {
    sent.push((body as File).name);
    return new Promise((done) => open.push(() => done("tag")));
  });
  const names = [..."abcdefghij"];
  queue.enqueueUploads(
    matterId,
    names.map((name) => ({ file: file(name) })),
    callers,
  );
  await settled();
  // Place 7 is “h”, well behind the three that are running.
  queue.dismissUpload(queue.getUploads()[7]?.id ?? "");
  while (open.length > 0) {
    open.shift()?.();
    await settled();
  }
  expect(sent.sort()).toEqual(names.filter((name) => name !== "h"));
});

test("other work that a closing window would end is counted as soon as it begins", () => {
  const { queue } = setUp(async () => "tag");
  const heard: number[] = [];
  let begin = () => {};
  let running = 0;
  queue.subscribeUploads(() => heard.push(queue.getCloseGuardCount()));
  // The first function gives the count, the second receives the listener that the source calls
  // when its count changes.
  queue.registerCloseGuardSource(
    () => running,
    (listener) => {
      begin = listener;
    },
  );
  // Set before begin is called, because the subscriber reads the count at the moment it is told.
  running = 1;
  begin();
  // A single entry also shows that registering the source told nobody; otherwise a 0 would come
  // first.
  expect(heard).toEqual([1]);
});

test("a broken transfer is tried four times and can be taken up again; a refusal ends it at once", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  let isCut = true;
  const { queue, callers, waits } = setUp(async () => {
    if (isCut) throw new Error("S3 upload network error");
    return "tag";
  });
  queue.enqueueUploads(matterId, [{ file: file("a.txt") }], callers);
  await vi.waitFor(() => expect(queue.getUploads()[0]?.status).toBe("error"));
  const [failed] = queue.getUploads();
  expect(failed).toMatchObject({ error: "S3 upload network error", progress: 0 });
  // Four attempts have three pauses between them.
  expect(waits).toEqual([2000, 4000, 8000]);
  expect(queue.canRetryUpload(failed?.id ?? "")).toBe(true);

  isCut = false;
  queue.retryUploads([failed?.id ?? ""]);
  queue.retryUploads([failed?.id ?? ""]); // a second press must not send it twice
  await vi.waitFor(() => expect(queue.getUploads()[0]?.status).toBe("done"));
  expect(callers.createDocument).toHaveBeenCalledOnce();

  // Now the transfer works and registering the document fails. A ConvexError is an answer of the
  // backend and not a broken connection, so it is not tried again and the three pauses from before
  // stay the only ones.
  callers.createDocument = () => Promise.reject(new ConvexError({ code: "FORBIDDEN", message: "Not yours." }));
  queue.enqueueUploads(matterId, [{ file: file("b.txt") }], callers);
  await vi.waitFor(() => expect(queue.getUploads()[1]?.error).toBe("Not yours."));
  expect(waits).toHaveLength(3);
});

test("a picked file that somebody saved into has to be chosen again, at once", async () => {
  const { queue, callers, waits } = setUp();
  // isChanged ends the upload after one call and without a pause, since sending the same path
  // again would not bring back the file that was chosen.
  const nativePut = vi.fn(async () => ({ ok: false, status: 0, etag: null, isChanged: true }));
  const picked = { native: true as const, absPath: "/a/Lease.docx", name: "Lease.docx", size: 4, type: "" as const };
  queue.enqueueUploads(matterId, [{ file: picked }], { ...callers, nativePut });
  await vi.waitFor(() => expect(queue.getUploads()[0]?.error).toContain("choose it again"));
  expect([nativePut.mock.calls.length, waits]).toEqual([1, []]);
  expect(queue.canRetryUpload(queue.getUploads()[0]?.id ?? "")).toBe(false);
});

test("a file for which the disk has no room says so, and can be sent again later", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { queue, callers } = setUp();
  // Status 507 means insufficient storage. The file itself is unchanged, so its row keeps the
  // offer of another try.
  const nativePut = vi.fn(async () => ({ ok: false, status: 507, etag: null }));
  const picked = { native: true as const, absPath: "/a/Lease.docx", name: "Lease.docx", size: 4, type: "" as const };
  queue.enqueueUploads(matterId, [{ file: picked }], { ...callers, nativePut });
  await vi.waitFor(() => expect(queue.getUploads()[0]?.error).toContain("The disk is full"));
  expect(queue.canRetryUpload(queue.getUploads()[0]?.id ?? "")).toBe(true);
});

test("a file that was changed on disk meanwhile says so, and is not offered for another try", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { queue, callers } = setUp(() => Promise.reject(new Error("S3 upload network error")));
  const gone = file("a.txt");
  // isReadable reads the first byte through slice, so this rejection makes the file count as gone.
  // The row then says so instead of repeating the network error.
  gone.slice = () => ({ arrayBuffer: () => Promise.reject(new Error("NotReadableError")) }) as unknown as Blob;
  queue.enqueueUploads(matterId, [{ file: gone }], callers);
  await vi.waitFor(() => expect(queue.getUploads()[0]?.error).toContain("changed, moved or deleted"));
  expect(queue.getUploadRun(matterId)).toMatchObject({ total: 0, totalBytes: 0 }); // Nobody waits for it any more.
  expect(queue.canRetryUpload(queue.getUploads()[0]?.id ?? "")).toBe(false);
});

test("only files above 200 MB go up in parts, and a broken part is sent again by itself", async () => {
  const sent: number[] = [];
  const { queue, callers, calls, waits } = setUp(async (_url, body) => {
    sent.push(body.size);
    // The first send is the small file, so the third is a part of the large one.
    if (sent.length === 3) throw new Error("cut");
    return `tag ${sent.length}`;
  });
  const large = file("large.pdf", 200 * MIB + 1);
  // Only the size is needed here; a real slice of the 4-byte file could not have the size of a
  // part.
  large.slice = (from = 0, to = 0) => ({ size: to - from }) as Blob;
  queue.enqueueUploads(matterId, [{ file: file("small.pdf", 200 * MIB) }], callers);
  await vi.waitFor(() => expect(queue.getActiveUploadCount()).toBe(0));
  // Exactly 200 MiB still goes up in one request; the large file is one byte above that.
  expect(calls).toEqual(["request"]);
  queue.enqueueUploads(matterId, [{ file: large }], callers);
  await vi.waitFor(() => expect(queue.getActiveUploadCount()).toBe(0));
  // 200 MiB and one byte make three parts of 64 MiB and a rest of 8 MiB and one byte. The fourth
  // 64 is the broken part sent again.
  expect(sent.slice(1).map((size) => size / MIB)).toEqual([64, 64, 64, 64, 8 + 1 / MIB]);
  // The pause of 1000 belongs to the part; a new try of the whole file would have begun with 2000.
  expect(waits).toEqual([1000]);
  expect(calls.at(-1)).toBe("complete");
});

test("while uploads are refused, files say why and cannot be tried again", () => {
  const { queue, callers, refuse } = setUp();
  refuse("Update first.");
  queue.enqueueUploads(matterId, [{ file: file("a.txt") }], callers);
  // Read without waiting: a refused file gets its error row within the call itself.
  const [row] = queue.getUploads();
  expect(row).toMatchObject({ status: "error", error: "Update first." });
  expect(queue.canRetryUpload(row?.id ?? "")).toBe(false);
  expect(queue.getUploadRun(matterId).total).toBe(0);
});
