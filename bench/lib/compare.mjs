/** Measures two ways in turn, so that a busy machine slows both, and prints their medians and ratio. */

/**
 * @param {string} what
 * @param {() => Promise<number>} ours milliseconds of one run
 * @param {string} rival
 * @param {() => Promise<number>} theirs
 */
export async function compare(what, ours, rival, theirs, rounds = 5) {
  /** @type {[number[], number[]]} */
  const times = [[], []];
  for (let round = 0; round < rounds; round += 1) {
    times[0].push(await ours());
    times[1].push(await theirs());
  }
  const [mine = 0, other = 0] = times.map(median);
  console.log(`${what}: ${mine.toFixed(0)} ms; ${rival}: ${other.toFixed(0)} ms; ratio ${(mine / other).toFixed(2)}`);
}

/** @param {number[]} values */
function median(values) {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** @param {() => Promise<unknown>} run */
export async function timed(run) {
  const start = performance.now();
  await run();
  return performance.now() - start;
}
