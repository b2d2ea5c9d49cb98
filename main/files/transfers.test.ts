/*
 * Runs downloads and uploads against a real HTTP server on localhost, with real files in a
 * temporary folder. Each test fills `answers`, and the server picks from it by the number of
 * requests recorded so far, so a test that wants a new list read from its start empties `requests`
 * first. Requests and their bodies are kept for the assertions. A break in the connection is set
 * off from the download's own progress callback through `cut`, so it comes only after bytes have
 * arrived. Waiting between attempts is replaced by a function that returns at once, while stall
 * limits run in real time.
 */
import { randomBytes } from "node:crypto";
import { existsSync, mkdtempSync, readdirSync, readFileSync, statSync, truncateSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type RequestListener, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync, gzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, test } from "vitest";
import { fetchAllBytes, streamToFile } from "./resumable-download";
import type { TransferOptions } from "./transfer-attempts";
import { putBytes, putFile, putFileRange } from "./upload";

type Answer = (request: IncomingMessage, response: ServerResponse, body: string) => void;

let server: Server;
let url: string;
let requests: IncomingMessage[];
let bodies: string[];
/** One answer for each request; the last one stays. */
let answers: Answer[];
let folder: string;
let waits: number[];
let options: TransferOptions;
/**
 * Does nothing until an answer replaces it with a function that breaks its own connection.
 */
let cut: () => void;

beforeEach(async () => {
  [requests, bodies, answers, waits] = [[], [], [], []];
  cut = () => {};
  folder = mkdtempSync(join(tmpdir(), "tolvo-transfer-"));
  options = { sleep: async (ms) => void waits.push(ms) };
  server = createServer(async (request, response) => {
    // Taken before the request is recorded, so the first one gets index 0. With two answers, the
    // third request gets index 1 again. An empty list gives no answer at all, and the request
    // stays open.
    const answer = answers[Math.min(requests.length, answers.length - 1)];
    requests.push(request);
    let body = "";
    // The body is read to its end before the answer goes out, so an answer from this server never
    // interrupts an upload.
    for await (const chunk of request) body += chunk;
    bodies.push(body);
    answer?.(request, response, body);
  });
  // Port 0 lets the system choose a free one; it is known only once the server listens, so the
  // address is built after this.
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
  url = `http://localhost:${(server.address() as AddressInfo).port}/a`;
});
afterEach(() => {
  // `close` by itself waits for open requests, and some tests leave theirs unanswered on purpose.
  server.closeAllConnections();
  server.close();
});

const send =
  (status: number, body = "", headers: Record<string, string> = {}): Answer =>
  (_request, response) =>
    response.writeHead(status, headers).end(body);

/** Sends the beginning of "0123456789"; the connection is cut when that has arrived. */
const cutAfter =
  (sent: string, headers: Record<string, string> = { etag: '"v1"' }): Answer =>
  (_request, response) => {
    // The declared length is 10 whatever is sent, so the client can tell the break from a proper
    // end.
    response.writeHead(200, { ...headers, "content-length": "10" }).write(sent);
    // Stays set after the break. Later progress calls it again, but it only reaches this response,
    // not the one that follows.
    cut = () => response.destroy();
  };

const file = () => join(folder, "deep", "file.pdf");
/**
 * The download makes the folder itself, so it may be missing. Anything besides the finished file
 * in this list is a leftover.
 */
const left = () => (existsSync(join(folder, "deep")) ? readdirSync(join(folder, "deep")) : []);
const download = (more: TransferOptions = {}) =>
  streamToFile(url, file(), {
    ...options,
    ...more,
    // Placed after both spreads, or the test's own callback would replace it and nothing would be
    // cut. The test's callback hears of the bytes first.
    onProgress: (bytes) => {
      more.onProgress?.(bytes);
      cut();
    },
  });

test("a cut download goes on where it stopped", async () => {
  const counts: number[] = [];
  answers = [cutAfter("0123"), send(206, "456789", { "content-range": "bytes 4-9/10" })];
  expect(await download({ onProgress: (bytes) => counts.push(bytes) })).toEqual({ bytes: 10 });
  expect(readFileSync(file(), "utf8")).toBe("0123456789");
  // Four bytes are there, so the rest begins at offset 4. `if-range` asks for it only if the
  // version is still the same, and `identity` keeps the offsets those of the unpacked bytes.
  expect(requests[1]?.headers).toMatchObject({ range: "bytes=4-", "if-range": '"v1"', "accept-encoding": "identity" });
  // Progress counts the whole file, not the attempt: 4, then 4 + 6 = 10.
  expect(counts).toEqual([4, 10]);
  expect(left()).toEqual(["file.pdf"]);
});

// Every case first gets `0123` and then letters, so a file joined from two versions would show. A
// wrong offset or another etag costs one more request, three in all; a full answer to the range
// request is used as it is.
test.each([
  ["the server sends the whole file", [cutAfter("0123"), send(200, "abcdefghij")], 2],
  [
    "the part begins elsewhere",
    [cutAfter("0123"), send(206, "x", { "content-range": "bytes 0-0/1" }), send(200, "abcdefghij")],
    3,
  ],
  [
    "the rest is of another version",
    [
      cutAfter("0123"),
      send(206, "efghij", { "content-range": "bytes 4-9/10", etag: '"v2"' }),
      send(200, "abcdefghij", { etag: '"v2"' }),
    ],
    3,
  ],
  ["the version is unknown", [cutAfter("0123", {}), send(200, "abcdefghij")], 2],
])("it starts over when %s", async (_when, far, count) => {
  answers = far;
  await download();
  expect(readFileSync(file(), "utf8")).toBe("abcdefghij");
  expect(requests).toHaveLength(count);
  // Only in the first case is the last request still the one for the rest. In the others the part
  // was dropped, or had no etag to continue by, and the file is asked for from its beginning.
  expect(requests.at(-1)?.headers.range).toBe(_when === "the server sends the whole file" ? "bytes=4-" : undefined);
});

test("a file that the server keeps packed arrives unpacked, also after a cut", async () => {
  // Random hex digits pack to about half: 400,000 characters to somewhat over 200,000 bytes. The
  // cut at 100,000 therefore falls well inside.
  const packed = gzipSync(randomBytes(200_000).toString("hex"));
  const headers = { etag: '"v1"', "content-encoding": "gzip", "content-length": packed.length };
  answers = [
    (_request, response) => {
      response.writeHead(200, headers).write(packed.subarray(0, 100_000));
      cut = () => response.destroy();
    },
    (_request, response) => response.writeHead(200, headers).end(packed),
  ];
  await download();
  expect(readFileSync(file())).toEqual(gunzipSync(packed));
  expect(requests).toHaveLength(2);
  // The etag is known, yet no range is asked for: the packed file is fetched again from its start.
  expect(requests[1]?.headers.range).toBeUndefined();
});

test.each([
  ["a missing file", [send(404)], "HTTP 404 Not Found", 1],
  ["a part that is out of range", [cutAfter("0123"), send(416)], "HTTP 416 Range Not Satisfiable", 2],
  ["a busy server", [send(503)], "Transfer failed after 4 attempts — HTTP 503 Service Unavailable", 4],
  ["a declared size over the cap", [send(200, "0123456789")], "Response is 10 bytes, over the 5-byte cap", 1],
  [
    "a real size over the cap",
    [send(200, "0123456789", { "transfer-encoding": "chunked" })],
    "Response is 10 bytes, over the 5-byte cap",
    1,
  ],
])("%s leaves the earlier file and nothing else", async (_what, far, message, count) => {
  answers = [send(200, "old")];
  await download();
  // Without this the download of `old` would count, and the first answer of the case would be
  // skipped.
  requests = [];
  answers = far;
  // The cap applies only to the cases whose message speaks of it; the others run without one.
  await expect(download({ maxBytes: message.includes("cap") ? 5 : undefined })).rejects.toThrow(message);
  expect(requests).toHaveLength(count);
  expect(readFileSync(file(), "utf8")).toBe("old");
  expect(left()).toEqual(["file.pdf"]);
});

test("of two downloads to one place at the same time none is left half-written", async () => {
  const half: Answer = (_request, response) => {
    response.writeHead(200, { "content-length": "10" }).write("01234");
    // Both downloads stand at five bytes during this pause, so their writing overlaps.
    setTimeout(() => response.end("56789"), 50);
  };
  answers = [half, half];
  const whole = async () => {
    await streamToFile(url, file(), options);
    // Read as soon as this download ends, when the other may still be at work.
    return readFileSync(file(), "utf8");
  };
  expect(await Promise.all([whole(), whole()])).toEqual(["0123456789", "0123456789"]);
  expect(left()).toEqual(["file.pdf"]);
});

test("a file keeps the longest name that a disk takes, and the date it is given", async () => {
  answers = [send(200, "text")];
  // `é` takes two bytes in UTF-8, so the name has 250 + 1 + 4 = 255 bytes, the usual limit of file
  // systems. A partial file can't be named by adding to it.
  const path = join(folder, `${"é".repeat(125)}x.pdf`);
  await streamToFile(url, path, { ...options, modified: 1_700_000_000_123 });
  expect(readdirSync(folder)).toEqual([`${"é".repeat(125)}x.pdf`]);
  expect(statSync(path).mtime.getTime()).toBe(1_700_000_000_123);
});

test("a destination may be refused at every step", async () => {
  answers = [send(200, "new")];
  // The number says which call of `verifyDest` refuses. The anchored patterns tell an error that
  // comes through as it is from one that the retries have wrapped. Step 3 stands twice because the
  // third case leaves the folder behind, which shifts the calls by one.
  for (const [step, message] of [
    [1, /^gone$/],
    [2, /^Transfer failed after 4 attempts — gone$/],
    // The folder is made, and asked for again; from then on it is there.
    [3, /^Transfer failed after 4 attempts — gone$/],
    [3, /^gone$/],
  ] as const) {
    let asked = 0;
    const verifyDest = () => {
      // Refuses exactly once, so a further attempt would get through; the rejection shows that
      // none was made.
      if (++asked === step) throw new Error("gone");
    };
    await expect(download({ verifyDest })).rejects.toThrow(message);
    expect(left()).toEqual([]);
  }
});

test("five redirects are followed, each after its check", async () => {
  // The request is already recorded when its answer runs, so the first hop leads to `/hop1`.
  const hop: Answer = (_request, response) => response.writeHead(302, { location: `/hop${requests.length}` }).end();
  const checked: string[] = [];
  const checkRedirect = (address: string) => {
    checked.push(new URL(address).pathname);
    if (checked.length === 7) throw new Error("no");
  };
  answers = [hop, hop, hop, hop, hop, send(200, "there")];
  expect((await fetchAllBytes(url, { ...options, checkRedirect })).toString()).toBe("there");
  expect(checked).toEqual(["/hop1", "/hop2", "/hop3", "/hop4", "/hop5"]);

  for (const [far, message] of [
    [send(302, "", { location: "/x" }), "Redirect refused: too many redirects"],
    [send(302, "", { location: "/x" }), "Redirect refused: not an allowed address"],
    [send(302, "", { location: "http://[" }), "Redirect refused: not an address"],
    [send(302), "HTTP 302 Found"],
  ] as const) {
    answers = [far];
    // Only the length matters. From 6, the next check makes it 7 and is refused; from 10 it never
    // meets 7, so the other causes get their turn.
    checked.length = message.endsWith("allowed address") ? 6 : 10;
    await expect(fetchAllBytes(url, { ...options, checkRedirect })).rejects.toThrow(message);
  }
});

test("a transfer that stops moving is tried again, one that is given up is not", async () => {
  answers = [() => {}, send(200, "fine")];
  // The watchdog ticks every 200 ms here and needs more than 200 idle, so it aborts at the second
  // tick, after about 400 ms.
  expect((await fetchAllBytes(url, { ...options, stallMs: 200 })).toString()).toBe("fine");
  answers = [() => {}];
  await expect(fetchAllBytes(url, { ...options, stallMs: 20, attempts: 1 })).rejects.toThrow(
    "Transfer failed after 1 attempt — Download stalled (no data for 0s)",
  );
  const stop = new AbortController();
  // Gives up when the request has reached the server, in the middle of the exchange.
  answers = [() => stop.abort()];
  requests = [];
  await expect(fetchAllBytes(url, { ...options, signal: stop.signal })).rejects.toThrow("Transfer canceled");
  await expect(fetchAllBytes(url, { ...options, signal: stop.signal })).rejects.toThrow("Transfer canceled");
  // The first call isn't repeated after the abort, and the second, whose signal is already
  // aborted, never reaches the server.
  expect(requests).toHaveLength(1);
});

test("a download that is given up once its bytes are there leaves no empty file", async () => {
  answers = [send(200, "text")];
  const stop = new AbortController();
  let checks = 0;
  const verifyDest = () => {
    checks += 1;
    // The check itself passes; only the signal ends the download here.
    if (checks === 2) stop.abort();
  };
  await expect(download({ signal: stop.signal, verifyDest })).rejects.toThrow("Transfer canceled");
  expect(existsSync(file())).toBe(false);
});

test("uploads send their true length, again after a busy answer, and hand every other answer on", async () => {
  const path = join(folder, "up.txt");
  writeFileSync(path, "0123456789");
  const sent: number[] = [];
  answers = [send(503), send(200, "", { etag: '"part"' })];
  // Wrong on purpose, and in capitals: bytes 2 to 5, both included, are four. The true length has
  // to replace it, not stand beside it.
  const headers = { "Content-Length": "3", "content-type": "text/plain" };
  const range = await putFileRange(url, headers, path, 2, 5, { ...options, onProgress: (bytes) => sent.push(bytes) });
  expect(range).toEqual({ ok: true, status: 200, etag: '"part"' });
  expect(bodies).toEqual(["2345", "2345"]);
  // Each attempt opens the file anew and counts from zero, so the total comes twice.
  expect(sent).toEqual([4, 4]);
  expect(requests[1]?.headers).toMatchObject({ "content-length": "4", "content-type": "text/plain" });
  expect(requests[1]?.headers["transfer-encoding"]).toBeUndefined();

  answers = [send(403)];
  // A 403 is neither a redirect nor worth repeating, so it comes back as a result and isn't
  // thrown.
  expect(await putFile(url, {}, path, options)).toEqual({ ok: false, status: 403 });
  expect(await putBytes(url, {}, Buffer.from("bytes"), options)).toEqual({ ok: false, status: 403 });
  // An empty file has no last byte for a range, so `putFile` sends it by way of `putBytes`.
  writeFileSync(path, "");
  await putFile(url, {}, path, options);
  expect(bodies.slice(2)).toEqual(["0123456789", "bytes", ""]);
  expect(requests.at(-1)?.headers["content-length"]).toBe("0");
});

test("an upload whose address has its file already arrived with the attempt before, or is refused", async () => {
  answers = [(_request, response) => response.destroy(), send(412)];
  // The second attempt gets the 412, which is read as the first having arrived with its answer
  // lost. In the next call it meets the first attempt and stays a refusal.
  expect(await putBytes(url, {}, Buffer.from("bytes"), options)).toEqual({ ok: true, status: 200 });
  expect(await putBytes(url, {}, Buffer.from("bytes"), options)).toEqual({ ok: false, status: 412 });
});

test("an upload that waits for a connection has not stalled, and is sent once it has one", async () => {
  const path = join(folder, "up.txt");
  writeFileSync(path, "0123456789");
  answers = [send(200)];
  const connect: TransferOptions["connect"] = async (begin) => {
    // Three times the stall limit. It does no harm because the watchdog starts only inside
    // `begin`.
    await new Promise((done) => setTimeout(done, 150));
    expect(requests).toHaveLength(0);
    return begin();
  };
  expect(await putFile(url, {}, path, { ...options, connect, stallMs: 50 })).toEqual({ ok: true, status: 200 });
  expect(bodies).toEqual(["0123456789"]);
});

test("a file that can't be opened fails its own upload only", async () => {
  const path = join(folder, "gone.pdf");
  const stray: unknown[] = [];
  const note = (error: unknown) => void stray.push(error);
  process.on("uncaughtException", note);
  await expect(putFileRange(url, {}, path, 0, 5, options)).rejects.toThrow(/ENOENT/);
  // Leaves time for a late error event of a stream, which would reach `note` and not the promise.
  await new Promise((done) => setTimeout(done, 20));
  process.off("uncaughtException", note);
  expect([stray, requests]).toEqual([[], []]);
});

test("a file that lost its end on the way, or that is refused in the middle, keeps nobody waiting", async () => {
  const path = join(folder, "cut.pdf");
  writeFileSync(path, "0123456789");
  // These cases need servers of their own: the shared one answers only after the whole body.
  const serve = async (answer: RequestListener) => {
    const server = createServer(answer);
    await new Promise<void>((done) => server.listen(0, "localhost", done));
    return { address: `http://localhost:${(server.address() as AddressInfo).port}/`, stop: () => server.close() };
  };
  const waiting = await serve((request) => request.on("error", () => undefined).resume());
  // Promises 100 bytes of a file that has 10. The server would wait for the other 90, so the
  // upload itself has to fail.
  const cut = putFileRange(waiting.address, {}, path, 0, 99, { ...options, attempts: 1 });
  await expect(cut).rejects.toThrow("cut off");
  waiting.stop();

  // Makes the file longer, to 64 MiB, so that the refusal arrives while most of it is still
  // unsent.
  truncateSync(path, 64 * 1024 ** 2);
  const refusing = await serve((_request, response) => response.writeHead(403).end());
  expect(await putFile(refusing.address, {}, path, options)).toEqual({ ok: false, status: 403 });
  refusing.stop();
});

test("an upload takes little memory, however large the file", async () => {
  const path = join(folder, "film.mp4");
  const size = 256 * 1024 ** 2;
  writeFileSync(path, "");
  // Sets the length without ever holding 256 MiB in this process, which would spoil the
  // measurement.
  truncateSync(path, size);
  const sink = createServer((request, response) => request.resume().on("end", () => response.end()));
  await new Promise<void>((done) => sink.listen(0, "localhost", done));
  let peak = 0;
  const onProgress = () => {
    // Sampled at each piece that is read. `arrayBuffers` includes the memory of Node's buffers,
    // where a file read whole would show.
    peak = Math.max(peak, process.memoryUsage().arrayBuffers);
  };
  const address = `http://localhost:${(sink.address() as AddressInfo).port}/`;
  expect(await putFile(address, {}, path, { ...options, onProgress })).toEqual({ ok: true, status: 200 });
  sink.close();
  expect(peak).toBeLessThan(size / 2);
});

test("an upload is never redirected", async () => {
  answers = [send(307, "", { location: "/elsewhere" })];
  await expect(putBytes(url, {}, Buffer.from("secret"), options)).rejects.toThrow("Redirect refused");
  // A client that follows a 307 would send the body again to the new address; one request shows
  // that it went nowhere else.
  expect(requests).toHaveLength(1);
});
