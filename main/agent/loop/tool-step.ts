/** Runs the tool calls of one reply, and stops a reply that asks for far too many at once. */
import { mergeGenerators, partitionToolCalls } from "../calls/batch";
import { executeToolCall } from "../calls/execute";
import type { ToolCall } from "../calls/tool-call";
import type { QueryUpdate } from "../conversation";
import { noteToolError, noteToolSuccess, toolErrorStreakNudge } from "../run-rules/error-streak";
import { artifactLabelFor, producedDocuments } from "../run-rules/produced-documents";
import { detectAndHandleToolLoop } from "../run-rules/repeated-calls";
import type { Reply } from "./model-call";
import { isStopped, NEXT_STEP, say, type Turn, type Updates, type Verdict, warn } from "./turn";

/**
 * The limit itself is still allowed: 128 calls run, 129 end the run before the first one starts.
 */
const MAX_TOOL_CALLS_PER_STEP = 128;
const RUNAWAY_NOTE =
  "My last step went off track and tried to start hundreds of actions at once, so I stopped it before anything ran. Ask again and I'll pick up from here.";

/**
 * Puts the reply into the history, runs its calls, then adds the nudges. It ends the run itself in
 * three cases (too many calls, a detected loop, a tool that waits for the user) and otherwise asks
 * for another step.
 */
export async function* runToolStep(turn: Turn, { text, calls, truncationNudge }: Reply): Updates<Verdict> {
  const { state, run } = turn;
  const textBlocks = text === "" ? [] : [{ type: "text" as const, text }];
  // Checked before the calls enter the history, so a runaway reply leaves no calls there that lack
  // results. Only its text is kept, and only when it is more than white space.
  if (calls.length > MAX_TOOL_CALLS_PER_STEP) {
    warn(turn, `runaway step with ${calls.length} tool calls, none run`);
    if (text.trim() !== "") state.messages.push({ role: "assistant", content: textBlocks });
    return { stopReason: "runaway_step", text, note: RUNAWAY_NOTE };
  }
  const callBlocks = calls.map(({ toolCallId, toolName, args }) => ({
    type: "tool-call" as const,
    toolCallId,
    toolName,
    input: args,
  }));
  state.messages.push({ role: "assistant", content: [...textBlocks, ...callBlocks] });

  const loop = detectAndHandleToolLoop(state, run, calls);
  if (loop?.kind === "stop") return { stopReason: "loop_detected", text: loop.text };
  yield* runCalls(turn, calls);

  // The nudges are user messages, so they must wait until every batch has finished. The array is
  // built after `runCalls`, which lets the error streak count this step's failures too.
  for (const nudge of [loop?.message, toolErrorStreakNudge(run), truncationNudge]) {
    if (nudge) say(turn, "user", nudge);
  }
  // One pausing call among several is enough. After a stop by the user the step returns
  // `NEXT_STEP` instead, and the loop's next pass deals with the stop.
  const isWaiting = calls.some(({ toolName }) => state.tools.get(toolName)?.pausesForInput);
  return isWaiting && !isStopped(turn) ? { stopReason: "waiting_for_input", text } : NEXT_STEP;
}

async function* runCalls(turn: Turn, calls: readonly ToolCall[]): Updates {
  const { state } = turn;
  const argsById = new Map(calls.map(({ toolCallId, args }) => [toolCallId, args]));
  const { concurrent, serial } = partitionToolCalls(calls, state.tools);
  // Each batch is a function, so its calls are not created before the loop reaches it. Two
  // concurrent and two serial calls make three batches: the pair together, then one call after the
  // other.
  const batches = [
    () => mergeGenerators(concurrent.map((call) => executeToolCall(call, state))),
    ...serial.map((call) => () => executeToolCall(call, state)),
  ];
  // One controller serves all batches. The `finally` clears it even when a tool throws or the
  // consumer closes the generator early.
  state.interrupt = new AbortController();
  try {
    for (const start of batches) {
      for await (const update of start()) {
        noteToolUpdate(turn, update, argsById);
        yield update;
      }
    }
  } finally {
    state.interrupt = undefined;
  }
}

/**
 * Runs before the update is passed on, so the run's counts and document lists are current when the
 * consumer sees it. Errors marked as expected do not add to the streak.
 */
function noteToolUpdate(turn: Turn, update: QueryUpdate, argsById: ReadonlyMap<string, ToolCall["args"]>): void {
  if (update.type === "tool-error" && !update.expected) noteToolError(turn.run, update.toolName, update.error);
  if (update.type !== "tool-result") return;
  const { toolName, toolCallId, result } = update;
  noteToolSuccess(turn.run, toolName);
  if (toolName === turn.cutToolName) turn.cutToolSuccessesSinceNudge++;
  const args = argsById.get(toolCallId) ?? {};
  const label = artifactLabelFor(toolName, args, result);
  if (label) turn.contractArtifacts.push(label);
  for (const path of producedDocuments(toolName, args, result)) turn.documents.add(path);
}
