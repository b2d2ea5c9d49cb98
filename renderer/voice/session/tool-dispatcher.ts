/** Runs the voice assistant's tools side by side: 15 s each, two minutes in the background, or a limit of its own. */
import { messageOf } from "../../../shared/reports";
import { shorten } from "../../../shared/text/cut-text";
import type { ToolCallEvent, ToolDispatcherOptions, ToolResult, VoiceTool, VoiceToolMode } from "./tools";

const DEFAULT_TIMEOUT_MS: Record<VoiceToolMode, number> = { blocking: 15_000, background: 120_000 };
const SLOW_NOTICE_MS = 1000;
const MAX_ERROR_CHARS = 500;

/**
 * Lets the catch in #outcome tell the time limit, "timed-out", from any other failure, "failed".
 */
class ToolTimeout extends Error {}

type Outcome = { phase: ToolCallEvent["phase"]; result: ToolResult };

export class ToolDispatcher {
  readonly #tools: ReadonlyMap<string, VoiceTool>;
  readonly #options: ToolDispatcherOptions;
  readonly #running = new Set<{ mode: VoiceToolMode; abort: AbortController }>();
  #isStopped = false;

  constructor(tools: ReadonlyMap<string, VoiceTool>, options: ToolDispatcherOptions) {
    this.#tools = tools;
    this.#options = options;
  }

  /** How many calls are running, of one mode or of both. */
  count(mode?: VoiceToolMode): number {
    return Array.from(this.#running).filter((call) => mode === undefined || call.mode === mode).length;
  }

  /**
   * An unknown name gets a failed event and an error result at once, so the model still has an
   * answer. The handler of a known tool has already been called when this returns, because nothing
   * ahead of it in #run or #outcome waits. Once stopped, new calls are ignored without an event.
   */
  dispatch(toolUseId: string, name: string, input: unknown): void {
    if (this.#isStopped) return;
    const tool = this.#tools.get(name);
    if (tool) {
      void this.#run(tool, toolUseId, input);
      return;
    }
    const message = `unknown tool "${name}"`;
    this.#options.onEvent({ phase: "failed", name, toolUseId, mode: "blocking", error: message });
    this.#options.onResult(toolUseId, { status: "error", message }, name);
  }

  /** What still runs is told to end, and nobody hears of its outcome. */
  stop(): void {
    // The flag must be up before a #run resumes: it then reports "aborted" and passes on no
    // result. Emptying the set brings count() to 0 at once, without waiting for the handlers.
    this.#isStopped = true;
    const running = Array.from(this.#running);
    this.#running.clear();
    for (const { abort } of running) abort.abort();
  }

  async #run(tool: VoiceTool, toolUseId: string, input: unknown): Promise<void> {
    const { onEvent, onResult, slowNoticeMs = SLOW_NOTICE_MS, now = Date.now } = this.#options;
    const { name, mode = "blocking" } = tool;
    const call = { mode, abort: new AbortController() };
    const about = { name, toolUseId, mode };
    this.#running.add(call);
    const startedAt = now();
    onEvent({ phase: "started", ...about });
    const slow = setTimeout(() => onEvent({ phase: "slow", ...about }), slowNoticeMs);
    // A failing handler comes back as a result, not as a rejection, so the slow notice is
    // cancelled and the call leaves the set in that case too.
    const { phase, result } = await this.#outcome(tool, toolUseId, input, call.abort);
    clearTimeout(slow);
    this.#running.delete(call);
    const durationMs = now() - startedAt;
    if (this.#isStopped) {
      onEvent({ phase: "aborted", ...about, durationMs });
      return;
    }
    onEvent({ phase, ...about, durationMs, ...(result.status === "error" && { error: result.message }) });
    onResult(toolUseId, result, name);
  }

  async #outcome(tool: VoiceTool, toolUseId: string, input: unknown, abort: AbortController): Promise<Outcome> {
    const limitMs = tool.timeoutMs ?? DEFAULT_TIMEOUT_MS[tool.mode ?? "blocking"];
    let limit: ReturnType<typeof setTimeout> | undefined;
    const isTooLate = new Promise<never>((_, fail) => {
      limit = setTimeout(() => {
        // The limit has to fail before the abort, which rejects isStopped in turn. The race takes
        // the first rejection, so the other way round a timeout would end as "failed" with the
        // text "stopped".
        fail(new ToolTimeout(`tool "${tool.name}" did not finish within ${limitMs} ms`));
        abort.abort();
      }, limitMs);
    });
    const isStopped = new Promise<never>((_, fail) => {
      abort.signal.addEventListener("abort", () => fail(new Error("stopped")), { once: true });
    });
    isStopped.catch(() => {}); // The time limit has won.
    try {
      const call = async () => tool.handler(input, { toolUseId, signal: abort.signal });
      // The race ends the waiting, not the work: a handler that ignores its signal runs on, and
      // its late value is dropped.
      const content = jsonSafe(await Promise.race([call(), isTooLate, isStopped]));
      return { phase: "finished", result: { status: "ok", content } };
    } catch (error) {
      const phase = error instanceof ToolTimeout ? "timed-out" : "failed";
      return { phase, result: { status: "error", message: errorText(error) } };
    } finally {
      // Otherwise a call that took 10 ms would still see its signal abort at the limit.
      clearTimeout(limit);
    }
  }
}

/** A plain copy, as the model will read it. */
function jsonSafe(value: unknown): unknown {
  const text = JSON.stringify(value ?? null);
  // A function, for example, has no JSON text. A handler that returns undefined does not end here,
  // since that became null above. The throw lands in the catch of #outcome, so the call ends as
  // failed.
  if (text === undefined) throw new TypeError("tool result is not JSON-serializable");
  return JSON.parse(text);
}

function errorText(failure: unknown): string {
  const text = messageOf(failure);
  return shorten(text, MAX_ERROR_CHARS);
}
