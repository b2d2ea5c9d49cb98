/** A run of the engine that works behind the user's back: it asks nobody, has little time, and keeps nothing. */
import type { QueryEngineOptions } from "../../agent/conversation";
import { QueryEngine } from "../../agent/engine";
import type { Tool } from "../../agent/tool";
import type { ToolRegistry } from "../../agent/tool-registry";
import { buildJailedAutoBroker } from "../../tools/permissions";
import { type ReviewDeadline, startReviewDeadline } from "./review-time-limit";

export type HeadlessRun = Pick<
  QueryEngineOptions,
  "model" | "toolRegistry" | "systemPrompt" | "maxOutputTokens" | "maxTurns"
> & { root: string; matterId: string; message: string; timeoutMs: number; stop: AbortSignal };

export type HeadlessOutcome = {
  /** Empty when the run was cut. */
  answer: string;
  ended: ReturnType<ReviewDeadline["ended"]>;
  /** What the model's calls failed with. */
  errors: string[];
};

/** Throws only what the engine throws. */
export async function runHeadless(run: HeadlessRun): Promise<HeadlessOutcome> {
  const { root, matterId, message, timeoutMs, stop, ...options } = run;
  const deadline = startReviewDeadline(stop, timeoutMs);
  const engine = new QueryEngine({
    ...options,
    toolContext: {
      cwd: root,
      projectPath: root,
      projectId: matterId,
      abortSignal: deadline.signal,
      // Without anybody to ask, whatever needs an answer is refused.
      permissionBroker: buildJailedAutoBroker({ root }),
    },
    enableAnthropicCache: true,
  });
  const abort = () => engine.abort();
  deadline.signal.addEventListener("abort", abort);
  const errors: string[] = [];
  let answer = "";
  try {
    for await (const update of engine.run(message)) {
      if (update.type === "completed") answer = update.text;
      if (update.type === "error") errors.push(update.error);
    }
    const ended = deadline.ended();
    return { answer: ended ? "" : answer, ended, errors };
  } finally {
    deadline.clear();
    deadline.signal.removeEventListener("abort", abort);
  }
}

/** Lets a tool run so many times; every later call gets the answer that its budget is spent. */
export function capToolCalls(registry: ToolRegistry, name: string, maximum: number, spent: () => unknown): void {
  const tool = registry.get(name);
  if (!tool) return;
  let calls = 0;
  const capped: Tool = {
    ...tool,
    execute: (input, context) => (++calls <= maximum ? tool.execute(input, context) : answerAtOnce(spent())),
  };
  replace(registry, capped);
}

function replace(registry: ToolRegistry, tool: Tool): void {
  registry.unregister(tool.name);
  registry.register(tool);
}

// biome-ignore lint/correctness/useYield: a tool that has nothing to do reports no progress
async function* answerAtOnce(answer: unknown): AsyncGenerator<unknown, unknown, void> {
  return answer;
}
