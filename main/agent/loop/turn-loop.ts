/** The turn loop: one reply of the assistant, step by step, until an ending is found. */
import { newQueryRun, type QueryConfig, type QueryRun, type QueryState } from "../conversation";
import type { ModelHandle } from "../model";
import { answerOrGoOn } from "./answer";
import { handleCutToolCall } from "./cut-tool-call";
import { deliverNotesBetweenSteps } from "./deliver-interjections";
import { endByStopHook } from "./end-by-stop-hook";
import { fitHistory } from "./fit-history";
import { callModel } from "./model-call";
import { runToolStep } from "./tool-step";
import { announceEnding, beginTurn, isStopped, NEXT_STEP, say, type Turn, type Updates, type Verdict } from "./turn";

/** The last update is the run's only completed or error update. */
export async function* query(
  state: QueryState,
  config: QueryConfig,
  model: ModelHandle,
  run: QueryRun = newQueryRun({ startedAt: state.clock.now() }),
): Updates {
  const turn = beginTurn(state, config, model, run);
  let verdict: Verdict = NEXT_STEP;
  while (verdict === NEXT_STEP) verdict = yield* takeStep(turn);
  yield* announceEnding(turn, verdict);
}

/** One model call and what it asks for. */
async function* takeStep(turn: Turn): Updates<Verdict> {
  yield* deliverNotesBetweenSteps(turn);
  // First, so that a window counts as full only when nothing can be taken out of it.
  if (!isStopped(turn)) yield* fitHistory(turn);
  const stopped = endByStopHook(turn);
  if (stopped) return stopped;

  const reply = yield* callModel(turn);
  if (reply === NEXT_STEP || "stopReason" in reply) return reply;
  if (reply.isRefused) return endByRefusal(turn, reply.text);
  const cut = yield* handleCutToolCall(turn, reply);
  if (cut) return cut;
  return reply.calls.length > 0 ? yield* runToolStep(turn, reply) : yield* answerOrGoOn(turn, reply);
}

/** Neither an answer nor a stall: asked the same again, the provider would refuse again. */
function endByRefusal(turn: Turn, text: string): Verdict {
  if (text.trim() !== "") say(turn, "assistant", text);
  return { stopReason: "model_refused", text };
}
