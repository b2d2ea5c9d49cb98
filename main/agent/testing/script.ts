/** A model that plays a script and a clock that waits for nothing, to run whole conversations in a moment. */
import type { Clock } from "../clock";
import type { ModelHandle, ModelOutcome, ModelRequest, ModelToolCall, ModelUsage } from "../model";

/** What the model does in one call, in order; `finish` and `usage` close it. */
export type ScriptedReply = {
  steps?: ScriptedStep[];
  finish?: string;
  usage?: ModelUsage;
};

export type ScriptedStep =
  | { text: string }
  | { tool: string; input?: Record<string, unknown>; id?: string }
  /** A call whose input breaks off. */
  | { cutTool: string }
  /** Milliseconds of silence. */
  | { wait: number }
  /** Runs in the middle of the reply: a user who stops, or sends a message. */
  | { act: () => void }
  | { fail: unknown };

export type ScriptedModel = ModelHandle & { requests: ModelRequest[] };

/** Calls beyond the script get an empty reply. */
export function createScriptedModel(
  script: readonly ScriptedReply[] | ((request: ModelRequest, call: number) => ScriptedReply | Promise<ScriptedReply>),
  clock: Clock,
): ScriptedModel {
  const requests: ModelRequest[] = [];
  let callIds = 0;
  return {
    provider: "scripted",
    modelId: "scripted",
    requests,
    async *stream(request) {
      // Later steps change neither the messages nor their list, so what was sent can be looked at afterwards.
      requests.push(request);
      const call = requests.length - 1;
      const reply = typeof script === "function" ? await script(request, call) : script[call];
      const toolCalls: ModelToolCall[] = [];
      for (const step of reply?.steps ?? []) {
        if ("text" in step) yield { type: "text-delta", text: step.text };
        else if ("wait" in step) await pause(clock, step.wait, request.abortSignal);
        else if ("act" in step) step.act();
        else if ("fail" in step) throw step.fail;
        else {
          const toolName = "tool" in step ? step.tool : step.cutTool;
          const toolCallId = ("tool" in step && step.id) || `call-${++callIds}`;
          yield { type: "tool-input-start", toolCallId, toolName };
          if ("tool" in step) {
            const input = step.input ?? {};
            yield { type: "tool-call", toolCallId, toolName, input };
            toolCalls.push({ toolCallId, toolName, input });
          } else toolCalls.push({ toolCallId, toolName, input: '{"path":"a', invalid: true });
        }
      }
      const finishReason = reply?.finish ?? (toolCalls.length > 0 ? "tool-calls" : "stop");
      return { toolCalls, finishReason, usage: reply?.usage } satisfies ModelOutcome;
    },
  };
}

export function pause(clock: Clock, delayMs: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stopTimer = clock.after(delayMs, () => {
      signal?.removeEventListener("abort", cut);
      resolve();
    });
    const cut = () => {
      stopTimer();
      reject(new Error("aborted"));
    };
    if (signal?.aborted) cut();
    else signal?.addEventListener("abort", cut, { once: true });
  });
}

export type TestClock = Clock & { pending(): number };

/** Jumps to the next timer as soon as everything else has settled. */
export function createTestClock(startsAt = Date.parse("2026-03-02T09:00:00Z")): TestClock {
  let now = startsAt;
  let isJumping = false;
  const timers = new Map<symbol, { at: number; callback: () => void }>();

  const jump = () => {
    isJumping = false;
    const next = [...timers].reduce<[symbol, { at: number; callback: () => void }] | undefined>(
      (first, timer) => (first && first[1].at <= timer[1].at ? first : timer),
      undefined,
    );
    if (!next) return;
    timers.delete(next[0]);
    now = Math.max(now, next[1].at);
    next[1].callback();
    schedule();
  };
  const schedule = () => {
    if (isJumping || timers.size === 0) return;
    isJumping = true;
    setImmediate(jump);
  };

  return {
    now: () => now,
    after: (delayMs, callback) => {
      const key = Symbol();
      timers.set(key, { at: now + delayMs, callback });
      schedule();
      return () => void timers.delete(key);
    },
    pending: () => timers.size,
  };
}
