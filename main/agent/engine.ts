/** The conversation of one chat: what lasts from one message of the user to the next. */
import { systemClock } from "./clock";
import {
  type EngineMessage,
  newQueryRun,
  type QueryConfig,
  type QueryEngineOptions,
  type QueryRun,
  type QueryState,
  type QueryUpdate,
  type TokenTotals,
} from "./conversation";
import { createFenceNonce } from "./fence";
import { compactState } from "./history/compaction";
import { needsCompaction } from "./history/compaction-due";
import { takeInterjection } from "./loop/interjection";
import { query } from "./loop/turn-loop";
import type { ModelHandle } from "./model";
import { abortHook, DEFAULT_MAX_TURNS, maxTurnsHook, tokenBudgetHook } from "./run-rules/stop-hooks";

const DEFAULT_CONTEXT_TOKENS = 200_000;
const COMPACTION_THRESHOLD = 0.85;
/** A burst of messages cuts the model's reply once, not once per line. */
const INTERJECT_COALESCE_MS = 2000;

/** One run at a time; messages and a stop may come at any moment. */
export class QueryEngine {
  readonly #model: ModelHandle;
  readonly #config: QueryConfig;
  readonly #state: QueryState;
  #lastRun: QueryRun;
  #stopCoalescing: (() => void) | undefined;

  constructor(options: QueryEngineOptions) {
    const maxTurns = options.maxTurns ?? DEFAULT_MAX_TURNS;
    this.#model = options.model;
    this.#config = {
      systemPrompt: options.systemPrompt,
      maxContextTokens: options.maxContextTokens ?? DEFAULT_CONTEXT_TOKENS,
      provenContextTokens: Number.POSITIVE_INFINITY,
      ...(options.onSmallerWindow && { onSmallerWindow: options.onSmallerWindow }),
      compactionThreshold: options.compactionThreshold ?? COMPACTION_THRESHOLD,
      maxTurns,
      maxOutputTokens: options.maxOutputTokens,
      enableAnthropicCache: options.enableAnthropicCache ?? false,
      finishGate: options.finishGate,
      stopHooks: [abortHook(), tokenBudgetHook(), maxTurnsHook(maxTurns), ...(options.stopHooks ?? [])],
    };
    this.#state = {
      messages: [...(options.initialMessages ?? [])],
      tools: new Map(options.toolRegistry.listTools().map((tool) => [tool.name, tool])),
      toolContext: options.toolContext,
      untrustedFenceNonce: options.untrustedFenceNonce ?? createFenceNonce(),
      tokens: { inputUsed: 0, outputUsed: 0, providerCostUsed: 0 },
      abortController: new AbortController(),
      lastInterjectionAt: 0,
      clock: options.clock ?? systemClock,
    };
    this.#lastRun = newQueryRun({ startedAt: this.#state.clock.now() });
  }

  /** The reply to one message, then one for whatever was said as it ended; each closes with its own completion. */
  async *run(userMessage: string): AsyncGenerator<QueryUpdate, void> {
    const state = this.#state;
    state.activeSkillAllowedTools = undefined;
    state.messages.push({ role: "user", content: userMessage });
    const run = this.#beginRun(userMessage);
    try {
      if (needsCompaction(state, this.#config)) yield compactState(state);
      yield* query(state, this.#config, this.#model, run);

      while (state.pendingInterjection && !state.abortController.signal.aborted) {
        const { note, framed } = takeInterjection(state, "after-reply");
        state.messages.push({ role: "user", content: framed });
        const followUp = this.#beginRun(note);
        yield { type: "interjected", partialText: "", note, afterCompletion: true };
        yield* query(state, this.#config, this.#model, followUp);
      }
    } finally {
      this.#cancelCoalescing();
    }
  }

  /** False when the conversation was stopped: the text has to be sent as a new message then. */
  interject(text: string, from?: string): boolean {
    const state = this.#state;
    if (state.abortController.signal.aborted) return false;
    const trimmed = text.trim();
    if (trimmed === "") return true;
    const note = from === undefined ? { text: trimmed } : { text: trimmed, from };
    state.pendingInterjection = [...(state.pendingInterjection ?? []), note];

    const waitMs = state.lastInterjectionAt + INTERJECT_COALESCE_MS - state.clock.now();
    if (waitMs <= 0) state.interrupt?.abort();
    else this.#stopCoalescing ??= state.clock.after(waitMs, () => this.#cutForParkedNotes());
    return true;
  }

  abort(): void {
    this.#cancelCoalescing();
    this.#state.pendingInterjection = undefined;
    this.#state.abortController.abort();
  }

  resetAbort(): void {
    this.#state.abortController = new AbortController();
  }

  getTokenUsage(): TokenTotals {
    return { ...this.#state.tokens };
  }

  getTurnCount(): number {
    return this.#lastRun.turnCount;
  }

  getMessages(): readonly EngineMessage[] {
    return this.#state.messages;
  }

  /** None while a run goes on, and after one that ended with an error. */
  getStopReason(): string | undefined {
    return this.#lastRun.stopReason;
  }

  get untrustedFenceNonce(): string {
    return this.#state.untrustedFenceNonce;
  }

  updateSystemPrompt(systemPrompt: string): void {
    this.#config.systemPrompt = systemPrompt;
  }

  /** Ignores what is no size, so that a garbled report cannot shrink the window. */
  setMaxContextTokens(tokens: number): void {
    const whole = Math.floor(Math.min(tokens, this.#config.provenContextTokens));
    if (Number.isFinite(tokens) && whole > 0) this.#config.maxContextTokens = whole;
  }

  getMaxContextTokens(): number {
    return this.#config.maxContextTokens;
  }

  #beginRun(userMessage: string): QueryRun {
    this.#lastRun = newQueryRun({ startedAt: this.#state.clock.now(), userMessage });
    return this.#lastRun;
  }

  #cancelCoalescing(): void {
    this.#stopCoalescing?.();
    this.#stopCoalescing = undefined;
  }

  #cutForParkedNotes(): void {
    this.#stopCoalescing = undefined;
    if (this.#state.pendingInterjection) this.#state.interrupt?.abort();
  }
}
