/** Runs a random test once for each seed, several at a time, and tells which failed; after five it has seen enough. */
export async function failedSeeds(
  { first, count, atOnce = 1 }: { first: number; count: number; atOnce?: number },
  run: (seed: number) => Promise<unknown>,
): Promise<string> {
  const failures: string[] = [];
  let next = first;
  const work = async () => {
    while (next < first + count && failures.length < 5) {
      const seed = next++;
      await run(seed).catch((error) => failures.push(`seed ${seed}: ${error.stack}`));
    }
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  return failures.join("\n\n");
}
