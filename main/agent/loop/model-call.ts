/** One model call: the request, the stream as it comes, and what the finished reply holds. */
import { linkSignals } from "../calls/signals";
import { coerceToolArgs, type ToolCall } from "../calls/tool-call";
import { estimateContextTokens, estimateStringTokens } from "../history/estimate";
import { buildApiMessages } from "../history/model-messages";
import type { ModelMessage, ModelOutcome, ModelRequest, ModelToolCall } from "../model";
import { buildAiToolDefs } from "../tool-registry";
import { type Attempt, isCutByMessage, takePart, textSoFar } from "./attempt";
import { deliverNotesMidReply } from "./deliver-interjections";
import { recoverOrFail } from "./retry-model-call";
import type { Turn, Updates, Verdict } from "./turn";
import { recordUsage } from "./usage";

export type Reply = {
  text: string;
  calls: ToolCall[];
  /** Calls whose input ended early. */
  cutCalls: ToolCall[];
  hitCeiling: boolean;
  /** The provider broke the reply off because of what it is about. */
  isRefused: boolean;
  /** The tool whose input the model began to write last. */
  composing?: string;
  /** The answer that the model was asked about in the step before. */
  nudgedAnswer?: string;
  /** Follows the results of the step's other calls. */
  truncationNudge?: string;
};

const DEFAULT_OUTPUT_TOKENS = 32_000;
const MAX_BOOSTED_OUTPUT_TOKENS = 64_000;
const MIN_OUTPUT_TOKENS = 4096;
/** For the tools and whatever else the estimate does not see. */
const INPUT_RESERVE_TOKENS = 6000;

export async function* callModel(turn: Turn): Updates<Reply | Verdict> {
  const attempt: Attempt = {
    carried: turn.resumeText,
    streamed: "",
    begunCalls: new Map(),
    startedAt: turn.state.clock.now(),
    interrupt: new AbortController(),
  };
  turn.resumeText = "";
  let outcome: ModelOutcome;
  try {
    outcome = yield* streamReply(turn, attempt);
  } catch (error) {
    return yield* recoverOrFail(turn, attempt, error);
  }
  if (isCutByMessage(turn, attempt)) return yield* deliverNotesMidReply(turn, attempt);
  turn.midStreamDrops = 0;
  // A long turn may outgrow the window several times.
  turn.oversizeRetried = false;
  yield recordUsage(turn, outcome);
  const reply = readReply(attempt, outcome);
  reply.nudgedAnswer = turn.toolIntentNudgedAnswer;
  turn.toolIntentNudgedAnswer = undefined;
  if (reply.text !== "") turn.runAnswerText += `${reply.text}\n`;
  return reply;
}

async function* streamReply(turn: Turn, attempt: Attempt): Updates<ModelOutcome> {
  const { state } = turn;
  state.interrupt = attempt.interrupt;
  const cut = linkSignals(state.abortController.signal, attempt.interrupt.signal);
  let stream: ReturnType<Turn["model"]["stream"]> | undefined;
  try {
    stream = turn.model.stream(buildRequest(turn, attempt, cut.signal));
    while (true) {
      const next = await cut.raceAbort(stream.next(), wasCut);
      if (next.done) return next.value;
      const update = takePart(attempt, next.value);
      if (update) yield update;
    }
  } finally {
    state.interrupt = undefined;
    cut.release();
    // Not awaited: a stream that hangs would keep the turn hanging with it.
    stream?.return(undefined as never).catch(() => undefined);
  }
}

const wasCut = () => new Error("The model call was cut.");

function buildRequest(turn: Turn, attempt: Attempt, abortSignal: AbortSignal): ModelRequest {
  const { state, config, run } = turn;
  const messages: ModelMessage[] = buildApiMessages(state, config);
  // The model goes on from the end of a last message of its own; the provider refuses one that ends in white space.
  const prefill = attempt.carried.trimEnd();
  if (prefill) messages.push({ role: "assistant", content: prefill });
  else attempt.carried = "";
  run.turnCount++;
  const headers = turn.preferFallbackNextCall ? { "x-tolvo-prefer-fallback": "1" } : undefined;
  turn.preferFallbackNextCall = false;
  state.toolDefinitions ??= buildAiToolDefs(state.tools.values());
  return { messages, tools: state.toolDefinitions, maxOutputTokens: outputCeiling(turn), abortSignal, headers };
}

/** Always set: a reasoning model would spend a small default before it writes a word. */
function outputCeiling({ state, config, run, outputBudgetBoosted }: Turn): number {
  run.lastCallEstimate = estimateContextTokens(state.messages) + estimateStringTokens(config.systemPrompt);
  const input = Math.ceil(run.lastCallEstimate * run.inputCalibration) + INPUT_RESERVE_TOKENS;
  const base = config.maxOutputTokens ?? DEFAULT_OUTPUT_TOKENS;
  const wanted = outputBudgetBoosted ? Math.min(2 * base, MAX_BOOSTED_OUTPUT_TOKENS) : base;
  return Math.max(MIN_OUTPUT_TOKENS, Math.min(wanted, config.maxContextTokens - input));
}

function readReply(attempt: Attempt, outcome: ModelOutcome): Reply {
  const hitCeiling = outcome.finishReason?.includes("length") ?? false;
  const calls = outcome.toolCalls.filter(({ invalid }) => !invalid).map(toToolCall);
  const broken = outcome.toolCalls.filter(({ invalid }) => invalid).map(toToolCall);
  return {
    text: textSoFar(attempt),
    // Without the ceiling a broken call is the model's own mistake: it runs, fails and tells the model so.
    calls: hitCeiling ? calls : [...calls, ...broken],
    cutCalls: hitCeiling ? broken : [],
    hitCeiling,
    isRefused: outcome.finishReason === "refusal",
    composing: attempt.composing,
  };
}

const toToolCall = ({ toolCallId, toolName, input, invalid }: ModelToolCall): ToolCall => ({
  toolCallId,
  toolName,
  args: coerceToolArgs(input),
  ...(invalid && { isMalformed: true }),
});
