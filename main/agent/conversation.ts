/** What a conversation consists of: its history, its settings, its running state and the record of one run. */
import type { QueryUpdate } from "../../shared/chat";
import type { Clock } from "./clock";
import type { ModelHandle, ModelTool } from "./model";
import type { Tool, ToolContext } from "./tool";
import type { ToolRegistry } from "./tool-registry";

export type { QueryUpdate };

/** Never changed once it stands in the history, only replaced: what was measured on it is kept beside it. */
export type EngineMessage = { readonly role: "user" | "assistant"; readonly content: string | readonly EngineBlock[] };

export type EngineBlock = TextBlock | ToolCallBlock | ToolResultBlock;

export type TextBlock = { readonly type: "text"; readonly text: string };

export type ToolCallBlock = {
  readonly type: "tool-call";
  readonly toolCallId: string;
  readonly toolName: string;
  readonly input: Record<string, unknown>;
};

export type ToolResultBlock = {
  readonly type: "tool-result";
  readonly toolCallId: string;
  readonly toolName: string;
  readonly content: string;
  readonly images?: readonly ToolImage[];
  /** Images that compaction took out. */
  readonly imagesDropped?: number;
  /** Images that the byte budget took out, over all its rounds. */
  readonly imagesOmitted?: number;
};

export type ToolImage = { mediaType: string /** Base64. */; data: string; pageNumber?: number };

/** A message sent while the assistant works; `from` names the teammate, and is absent for the owner of the turn. */
export type InterjectionNote = { text: string; from?: string };

/** Sums over the engine's whole life. */
export type TokenTotals = { inputUsed: number; outputUsed: number /** US dollars. */; providerCostUsed: number };

export type FinishGateRequest = {
  runStartedAt: number;
  userMessage?: string;
  /** What the assistant has just told the user. */
  reply: string;
  pass: number;
  /** Only what changed since then is to be judged. */
  changedSince: number;
};

/** Gives feedback that sends the model back to work, or nothing. */
export type FinishGate = (request: FinishGateRequest) => Promise<string | undefined>;

export type StopHook = {
  name: string;
  check(state: QueryState, config: QueryConfig, run: QueryRun): { shouldStop: boolean; reason?: string };
};

export type QueryEngineOptions = {
  model: ModelHandle;
  toolRegistry: ToolRegistry;
  toolContext: ToolContext;
  systemPrompt: string;
  /** A new one unless it is given. */
  untrustedFenceNonce?: string;
  finishGate?: FinishGate;
  enableAnthropicCache?: boolean;
  maxContextTokens?: number;
  /** Hears how large the model's window is when its provider refuses what was thought to fit. */
  onSmallerWindow?: (tokens: number) => void;
  compactionThreshold?: number;
  maxTurns?: number;
  maxOutputTokens?: number;
  stopHooks?: StopHook[];
  initialMessages?: readonly EngineMessage[];
  clock?: Clock;
};

export type QueryConfig = {
  maxContextTokens: number;
  /** A provider has refused more: no other word about the window counts above it. */
  provenContextTokens: number;
  onSmallerWindow?: (tokens: number) => void;
  compactionThreshold: number;
  maxTurns: number;
  maxOutputTokens?: number;
  systemPrompt: string;
  enableAnthropicCache: boolean;
  finishGate?: FinishGate;
  stopHooks: StopHook[];
};

export type QueryState = {
  messages: EngineMessage[];
  readonly tools: ReadonlyMap<string, Tool>;
  /** The tools as the model was first told of them: a changed word in one makes the provider read everything anew. */
  toolDefinitions?: ModelTool[];
  readonly toolContext: ToolContext;
  readonly untrustedFenceNonce: string;
  readonly tokens: TokenTotals;
  /** What the provider counted for the last request, prompt and tools included, and our estimate of its messages. */
  lastCounted?: { tokens: number; estimate: number };
  /** What the active skill allows; absent while no skill limits the tools. */
  activeSkillAllowedTools?: ReadonlySet<string>;
  abortController: AbortController;
  /** Cuts the phase that a new message may interrupt; absent between such phases. */
  interrupt?: AbortController;
  pendingInterjection?: InterjectionNote[];
  lastInterjectionAt: number;
  readonly clock: Clock;
};

export type ToolErrorStreak = {
  signature: string;
  count: number;
  nudgedFor?: string;
  lastError?: string;
  lastTool?: string;
};

/** The record of one run: the reply to one message. */
export type QueryRun = {
  startedAt: number;
  userMessage?: string;
  finishGatePasses: number;
  finishGateLastStartedAt?: number;
  finishGateRecheck: boolean;
  toolIntentNudged: boolean;
  turnCount: number;
  recentToolCallSignatures: string[];
  toolErrorStreak: ToolErrorStreak;
  loopNudgeCount: number;
  maxTurnsNudgeSent: boolean;
  tokenBudgetDeferred: boolean;
  lastCallEstimate: number;
  inputCalibration: number;
  /** Absent while the run goes on, and after a run that ended with an error. */
  stopReason?: string;
};

export function newQueryRun(start: { startedAt?: number; userMessage?: string } = {}): QueryRun {
  return {
    startedAt: start.startedAt ?? Date.now(),
    userMessage: start.userMessage,
    finishGatePasses: 0,
    finishGateRecheck: false,
    toolIntentNudged: false,
    turnCount: 0,
    recentToolCallSignatures: [],
    toolErrorStreak: { signature: "", count: 0 },
    loopNudgeCount: 0,
    maxTurnsNudgeSent: false,
    tokenBudgetDeferred: false,
    lastCallEstimate: 0,
    inputCalibration: 1,
  };
}
