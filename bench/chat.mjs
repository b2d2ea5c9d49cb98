/**
 * What a fast, long reply costs: its frames, its script time against react-markdown drawn whole at every piece, the
 * time from a key to its letter meanwhile, and the memory after many replies.
 */
import { openBenchPage } from "./lib/bench-page.mjs";

/**
 * A BENCH_TURNS above 3 is needed for the memory part, which compares the heap after turn 3 with
 * the heap after the last turn.
 */
const SECONDS = Number(process.env.BENCH_SECONDS ?? 10);
const TURNS = Number(process.env.BENCH_TURNS ?? 60);

const chat = await openBenchPage("chat");
try {
  const ours = await open("");
  const [frames, script] = await measured(ours, () =>
    ours.page.evaluate((seconds) => globalThis.bench.stream({ seconds }), SECONDS),
  );
  const plain = await open("?plain");
  const [, plainScript] = await measured(plain, () =>
    plain.page.evaluate((seconds) => globalThis.bench.stream({ seconds }), SECONDS),
  );
  await plain.page.close();
  // At 60 frames a second one frame lasts 16.7 ms, so 17.5 ms allows a little timer noise but no
  // dropped frame. With 594 of 600 frames below it, the share is 99.0 %.
  const smooth = frames.filter((ms) => ms < 17.5).length / frames.length;
  console.log(
    `frames in time while a long reply streams (aim 99 %): ${(smooth * 100).toFixed(1)} %, 99 of 100 under ${at(frames, 0.99).toFixed(1)} ms`,
  );
  console.log(
    `script time of ${SECONDS} s: ${script.toFixed(2)} s; react-markdown at every piece: ${plainScript.toFixed(2)} s; ratio ${(script / plainScript).toFixed(2)} (aim 0.5)`,
  );

  // Not awaited yet, because the keys below have to arrive while the reply is still streaming.
  const streaming = ours.page.evaluate((seconds) => globalThis.bench.stream({ seconds }), SECONDS);
  await ours.page.locator("textarea").first().focus();
  // By default 50 presses with pauses of 150 ms take 7.5 s, which leaves 2.5 s of the 10 s stream
  // for the presses themselves.
  for (let pressed = 0; pressed < SECONDS * 5; pressed++) {
    await ours.page.keyboard.press("a");
    await new Promise((done) => setTimeout(done, 150));
  }
  await streaming;
  const keys = await ours.page.evaluate(() => globalThis.bench.keyTimes);
  console.log(
    `key to letter meanwhile (aim 32 ms): median ${at(keys, 0.5).toFixed(0)} ms, 95 of 100 under ${at(keys, 0.95).toFixed(0)} ms`,
  );

  const heap = [];
  for (let turn = 1; turn <= TURNS; turn++) {
    await ours.page.evaluate(() => globalThis.bench.stream({ seconds: 60, pieceMs: 4 }));
    // The first reading waits for the third reply, so what the page sets up once counts in both
    // readings and only growth after that moves the ratio.
    if (turn === 3 || turn === TURNS) heap.push(await heapOf(ours));
  }
  const [early = 0, late = 0] = heap;
  console.log(
    `memory after ${TURNS} minutes of streamed text against 3 (aim 1.0): ${(late / early).toFixed(2)} (${late.toFixed(0)} MB)`,
  );
} finally {
  await chat.close();
}

/** @param {string} search */
async function open(search) {
  const page = await chat.open(search);
  await page.setViewportSize({ width: 1280, height: 860 });
  // The page's own script sets `bench`, and calling `bench.stream` before that would throw.
  await page.waitForFunction(() => "bench" in globalThis);
  await page.waitForTimeout(1000);
  const session = await page.context().newCDPSession(page);
  // The metrics are collected only once this is sent, so it comes before the first call of
  // `measured`.
  await session.send("Performance.enable");
  return { page, session };
}

/**
 * @template T
 * @param {Awaited<ReturnType<typeof open>>} opened
 * @param {() => Promise<T>} run
 * @returns {Promise<[T, number]>}
 */
async function measured({ session }, run) {
  // ScriptDuration is a running total in seconds, so `measured` takes the difference: 1.2 before
  // and 3.7 after give 2.5 s.
  const scriptTime = async () =>
    (await session.send("Performance.getMetrics")).metrics.find(({ name }) => name === "ScriptDuration")?.value ?? 0;
  const before = await scriptTime();
  const result = await run();
  return [result, (await scriptTime()) - before];
}

/** @param {Awaited<ReturnType<typeof open>>} opened */
async function heapOf({ session }) {
  // Without a collection first, the reading would include garbage that merely has not been freed
  // yet.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  return usedSize / 2 ** 20;
}

/** @param {number[]} values @param {number} share */
function at(values, share) {
  // Sorts a copy, so the caller's list keeps its order. Of 600 values, share 0.99 picks index 594;
  // an empty list gives NaN, and so would a share of 1, whose index lies past the end.
  return [...values].sort((a, b) => a - b)[Math.floor(values.length * share)] ?? Number.NaN;
}
