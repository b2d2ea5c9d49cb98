/** The working values of one run, and how it ends. */
import type { EngineMessage, QueryConfig, QueryRun, QueryState, QueryUpdate } from "../conversation";
import type { SizeRejection } from "../history/conversation-too-long";
import { estimateContextTokens } from "../history/estimate";
import type { ModelHandle } from "../model";
import { extractDeliverableAsk } from "../run-rules/deliverable-ask";
import { assessContract, extractTaskItems, newContract, type TaskContract } from "../run-rules/numbered-requests";

export type Turn = {
  state: QueryState;
  config: QueryConfig;
  model: ModelHandle;
  run: QueryRun;
  /** The message that this run answers. */
  opening?: EngineMessage;

  modelRetries: number;
  oversizeRetried: boolean;
  emptyReplyRetried: boolean;
  preferFallbackNextCall: boolean;
  /** Failures in a row after the stream had begun. */
  midStreamDrops: number;
  /** The part of a reply that arrived before its stream broke; the next attempt goes on from there. */
  resumeText: string;

  truncationCycles: number;
  cutToolName?: string;
  cutToolSuccessesSinceNudge: number;
  outputBudgetBoosted: boolean;

  contract?: TaskContract;
  contractNudges: number;
  contractDoneAtLastNudge: number;
  contractArtifacts: string[];
  /** The answer after which the model was last reminded of the list. */
  remindedAnswer?: string;
  deliverableAsk?: string;
  deliverableNudged: boolean;
  /** Paths of the documents that the run has written. */
  documents: Set<string>;
  runAnswerText: string;
  /** Held for the one step after its nudge. */
  toolIntentNudgedAnswer?: string;
};

/** Updates on the way to a result. */
export type Updates<Result = void> = AsyncGenerator<QueryUpdate, Result, void>;

/** What a step comes to: the run goes on with another one, or ends. */
export const NEXT_STEP = "next step";
export type Verdict = typeof NEXT_STEP | Ending;

/** How a run ends. The note goes out as a last piece of text and closes the completed text. */
export type Ending =
  { stopReason: string; text?: string; note?: string } | { stopReason: "model_error" | SizeRejection; error: string };

/** What the host tells the model before the user's own words. */
export const REMINDER = /^(?:<system-reminder>.*?<\/system-reminder>\s*)+/s;

export function beginTurn(state: QueryState, config: QueryConfig, model: ModelHandle, run: QueryRun): Turn {
  const opening = state.messages.findLast(({ role, content }) => role === "user" && typeof content === "string");
  const message = typeof opening?.content === "string" ? opening.content : "";
  run.userMessage ??= message;
  const asked = message.replace(REMINDER, "");
  const items = extractTaskItems(asked);
  return {
    state,
    config,
    model,
    run,
    opening,
    modelRetries: 0,
    oversizeRetried: false,
    emptyReplyRetried: false,
    preferFallbackNextCall: false,
    midStreamDrops: 0,
    resumeText: "",
    truncationCycles: 0,
    cutToolSuccessesSinceNudge: 0,
    outputBudgetBoosted: false,
    contract: items && newContract(items),
    contractNudges: 0,
    contractDoneAtLastNudge: -1,
    contractArtifacts: [],
    deliverableAsk: items ? undefined : extractDeliverableAsk(asked),
    deliverableNudged: false,
    documents: new Set(),
    runAnswerText: "",
  };
}

/** The items of the user's list as they stand now; none when the message held no list. */
export function assessList({ contract = [], contractArtifacts, documents, runAnswerText }: Turn): TaskContract {
  return assessContract(contract, { artifacts: contractArtifacts, documents, answerText: runAnswerText });
}

/** The one place that ends a run. */
export function* announceEnding({ state, run }: Turn, ending: Ending): Generator<QueryUpdate, void> {
  if ("error" in ending) {
    const context = Math.round(estimateContextTokens(state.messages) / 1000);
    const error = `${ending.error} [turn ${run.turnCount}, ~${context}k ctx]`;
    yield { type: "error", error, stopReason: ending.stopReason };
    return;
  }
  const { text = "", note = "", stopReason } = ending;
  run.stopReason = stopReason;
  if (note) yield { type: "token", content: note };
  yield {
    type: "completed",
    text: text + note,
    turnCount: run.turnCount,
    totalInputTokens: state.tokens.inputUsed,
    totalOutputTokens: state.tokens.outputUsed,
    ...(state.tokens.providerCostUsed > 0 && { totalProviderCost: state.tokens.providerCostUsed }),
    stopReason,
  };
}

export function say(turn: Turn, role: "user" | "assistant", content: string): void {
  turn.state.messages.push({ role, content });
}

/** Keeps what the model has written; says whether there was anything. */
export function keepReplyText(turn: Turn, text: string): boolean {
  if (text.trim() === "") return false;
  say(turn, "assistant", text);
  turn.runAnswerText += `${text}\n`;
  return true;
}

export const isStopped = (turn: Turn): boolean => turn.state.abortController.signal.aborted;

export const warn = (turn: Turn, message: string): void =>
  console.warn(`[chat] turn ${turn.run.turnCount}: ${message}`);
