export const BATCH_RESOLVE_CONCURRENCY = 4;

type BatchOptions<T> = {
  concurrency?: number;
  onProgress?: (done: number, total: number) => void;
  onError?: (error: unknown, item: T) => void;
};

/** Runs a call for every item, a few at a time; one that fails does not keep the others. */
export async function runBatch<T>(
  items: readonly T[],
  run: (item: T) => Promise<unknown>,
  { concurrency = BATCH_RESOLVE_CONCURRENCY, onProgress, onError }: BatchOptions<T> = {},
): Promise<{ succeeded: number; failed: number }> {
  const counts = { succeeded: 0, failed: 0 };
  const waiting = items.values();
  const work = async () => {
    for (const item of waiting) {
      try {
        await run(item);
        counts.succeeded++;
      } catch (error) {
        counts.failed++;
        onError?.(error, item);
      }
      onProgress?.(counts.succeeded + counts.failed, items.length);
    }
  };
  await Promise.all(Array.from({ length: Math.max(1, concurrency) }, work));
  return counts;
}
