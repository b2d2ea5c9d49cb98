/** Which tool calls of one step run side by side, how many at most, and which run one after another. */
import type { Tool } from "../tool";
import type { ToolCall } from "./tool-call";

const MAX_CONCURRENT_CALLS = 10;

export function partitionToolCalls(
  calls: readonly ToolCall[],
  tools: ReadonlyMap<string, Tool>,
): { concurrent: ToolCall[]; serial: ToolCall[] } {
  const isSafe = (call: ToolCall) => tools.get(call.toolName)?.isConcurrencySafe === true;
  const safe = calls.filter(isSafe);
  return {
    concurrent: safe.slice(0, MAX_CONCURRENT_CALLS),
    serial: [...calls.filter((call) => !isSafe(call)), ...safe.slice(MAX_CONCURRENT_CALLS)],
  };
}

/** All values in the order they arrive. Every stream runs at its own pace, however slowly the values are taken. */
export async function* mergeGenerators<T>(
  streams: readonly AsyncGenerator<T, unknown, void>[],
): AsyncGenerator<T, void> {
  const queue: T[] = [];
  const failures: unknown[] = [];
  let running = streams.length;
  let wake = () => {};

  const drain = async (stream: AsyncGenerator<T, unknown, void>) => {
    try {
      for await (const value of stream) {
        queue.push(value);
        wake();
      }
    } catch (error) {
      failures.push(error);
    } finally {
      running--;
      wake();
    }
  };
  for (const stream of streams) void drain(stream);

  try {
    while (running > 0 || queue.length > 0) {
      if (queue.length === 0) {
        await new Promise<void>((resolve) => {
          wake = resolve;
        });
      }
      yield* queue.splice(0);
    }
  } finally {
    // Whoever stops listening also stops the work.
    for (const stream of streams) void stream.return(undefined);
  }
  if (failures.length > 0) throw failures[0];
}
