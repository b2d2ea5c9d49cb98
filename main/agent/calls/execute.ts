/**
 * Runs one tool call of the assistant: whether it is allowed, how long it may take, and what the model reads when it
 * fails.
 */
import { messageOf } from "../../../shared/reports";
import type { QueryState, QueryUpdate } from "../conversation";
import { isExpectedToolFailure, isUserCancelled, userCancelled } from "../failure-marks";
import type { Tool, ToolContext } from "../tool";
import { resultForModel } from "./result-for-model";
import { linkSignals } from "./signals";
import { absorbSkillAllowedTools, checkSkillToolGate } from "./skill-gate";
import { answerCall, type ToolCall } from "./tool-call";

type Updates<Result = void> = AsyncGenerator<QueryUpdate, Result, void>;

const LOGGED_ARGUMENT_CHARS = 600;

/** Leaves exactly one answer in the history and never fails: the model reads what went wrong and decides. */
export async function* executeToolCall(call: ToolCall, state: QueryState): Updates {
  const { toolCallId, toolName, args } = call;
  const refuse = (error: string, answer: string, expected?: true): QueryUpdate => {
    answerCall(state, call, answer);
    return { type: "tool-error", toolCallId, toolName, error, ...(expected && { expected }) };
  };

  const tool = state.tools.get(toolName);
  if (!tool) {
    yield refuse(`Tool not found: ${toolName}`, `Error: Tool not found: ${toolName}`);
    return;
  }
  const gated = checkSkillToolGate(state.activeSkillAllowedTools, toolName, tool);
  if (gated) {
    yield refuse(gated, gated, true);
    return;
  }

  yield { type: "tool-call-start", toolCallId, toolName, toolInput: args };
  const startedAt = state.clock.now();
  try {
    const input = checkInput(call, tool, state.toolContext);
    if (!(await isPermitted(tool, input, state))) {
      const denied = `Permission denied: '${toolName}' was not approved by the user.`;
      const advice = "Do not retry it; ask the user to perform or approve this action, or choose a different approach.";
      yield refuse(denied, `Error: ${denied} ${advice}`);
      return;
    }
    const result = yield* runTool(call, tool, input, state);
    const { text, images } = resultForModel(tool, result, state);
    if (toolName === "useSkill") {
      state.activeSkillAllowedTools = absorbSkillAllowedTools(state.activeSkillAllowedTools, result);
    }
    // Answered before it is announced: a window that closes on the news must not leave the call open.
    answerCall(state, call, text, images);
    yield { type: "tool-result", toolCallId, toolName, result, durationMs: state.clock.now() - startedAt };
  } catch (error) {
    const message = messageOf(error);
    const isExpected = isUserCancelled(error) || isExpectedToolFailure(error);
    yield refuse(message, `Error: ${message}`, isExpected || undefined);
  }
}

/** The parsed input, with defaults and transformations applied. */
function checkInput(call: ToolCall, tool: Tool, context: ToolContext): Record<string, unknown> {
  const { valid, message } = call.isMalformed
    ? { valid: false, message: "Invalid tool input: the arguments were no JSON object. Call the tool again." }
    : tool.validate(call.args, context);
  if (valid) return tool.getInputSchema().parse(call.args);
  console.warn(`[engine] ${tool.name} input rejected: ${message}`);
  // The arguments can be a client's words: these lines must never reach a log file or a crash report.
  console.warn(`[engine] rejected args: ${JSON.stringify(call.args).slice(0, LOGGED_ARGUMENT_CHARS)}`);
  throw new Error(message || "Invalid tool input");
}

/** Waits for the user when the broker asks, but no longer than the turn lives. */
async function isPermitted(tool: Tool, input: Record<string, unknown>, state: QueryState): Promise<boolean> {
  const { permissionBroker, abortSignal } = state.toolContext;
  const stop = linkSignals(state.abortController.signal, abortSignal);
  try {
    if (stop.signal.aborted) throw canceledByUser(tool);
    if (!permissionBroker || tool.isReadOnly) return true;
    const question = permissionBroker.check({ tool: tool.name, input, isReadOnly: false }, state.toolContext);
    return (await stop.raceAbort(question, () => canceledByUser(tool))) === "allow";
  } finally {
    stop.release();
  }
}

async function* runTool(
  { toolCallId, toolName }: ToolCall,
  tool: Tool,
  input: Record<string, unknown>,
  state: QueryState,
): Updates<unknown> {
  const cut = watchCuts(tool, state);
  let stream: AsyncGenerator<unknown, unknown, void> | undefined;
  try {
    if (cut.signal.aborted) throw cut.error();
    stream = tool.execute(input, { ...state.toolContext, abortSignal: cut.signal });
    while (true) {
      const next = await cut.raceAbort(stream.next(), cut.error);
      if (next.done) {
        stream = undefined;
        return next.value;
      }
      yield { type: "tool-progress", toolCallId, toolName, progress: next.value };
    }
  } finally {
    cut.release();
    // Not awaited: a tool that hangs would keep the turn hanging with it.
    stream?.return(undefined).catch(() => undefined);
  }
}

/** Whatever may end this call early, and the words for whichever came first. */
function watchCuts(tool: Tool, state: QueryState) {
  const session = state.abortController.signal;
  const interrupt = tool.isConcurrencySafe || tool.name === "askUser" ? state.interrupt?.signal : undefined;
  const timeLimit = new AbortController();
  const stopTimer = state.clock.after(tool.timeout, () => timeLimit.abort());
  const linked = linkSignals(timeLimit.signal, interrupt, session, state.toolContext.abortSignal);
  return {
    ...linked,
    error: () => {
      if (timeLimit.signal.aborted) return timedOut(tool);
      return interrupt?.aborted && !session.aborted ? canceledByMessage(tool) : canceledByUser(tool);
    },
    release: () => {
      stopTimer();
      linked.release();
    },
  };
}

const timedOut = ({ name, timeout }: Tool) =>
  new Error(
    `Tool '${name}' timed out after ${Math.round(timeout / 1000)}s and was canceled. Narrow the request (fewer files, a tighter pattern, a smaller page range) or choose a different approach.`,
  );

const canceledByMessage = ({ name }: Tool) =>
  userCancelled(
    new Error(
      `Tool '${name}' was canceled because the user sent a new message mid-turn. Read their message below, then re-run this only if it is still needed.`,
    ),
  );

const canceledByUser = ({ name }: Tool) => userCancelled(new Error(`Tool '${name}' was canceled by the user.`));
