/**
 * Whether a reply without tool calls ends the turn, or the assistant has to go on: it said nothing, or a document is
 * missing or failed its check.
 */
import { linkSignals } from "../calls/signals";
import { compactState } from "../history/compaction";
import { describeError } from "../run-rules/classify-model-error";
import { ANSWER_TRUNCATED_NOTE } from "../run-rules/cut-reply";
import { deliverableNudge } from "../run-rules/deliverable-ask";
import { nextFinishGatePass } from "../run-rules/finish-passes";
import {
  ACCOUNT_CAUSE_BUDGET,
  ACCOUNT_CAUSE_NO_PROGRESS,
  contractNudge,
  missingDocuments,
} from "../run-rules/numbered-requests";
import {
  announcesToolWithoutCalling,
  historyEndsWithToolIntentNudge,
  TOOL_INTENT_NUDGE,
} from "../run-rules/unkept-announcement";
import type { Reply } from "./model-call";
import { assessList, isStopped, NEXT_STEP, say, type Turn, type Updates, type Verdict, warn } from "./turn";

/**
 * The most reminders that one turn gets about its task list, even if each of them brings progress.
 */
const MAX_CONTRACT_CONTINUATIONS = 5;

const EMPTY_REPLY_NUDGE = "[System: Your previous response was empty. Answer the user's question now.]";
const SPENT_REPLY_NUDGE =
  "[System: Your previous response hit the output-token limit before producing any visible text. Answer the user's question CONCISELY now — no preamble.]";
const EMPTY_REPLY_NOTE =
  '\n\n---\n**I stalled before producing anything on this step.** Nothing is lost — say "continue" and I\'ll pick up where I left off.';

/** What keeps an answer from being the last one: more work for the model, or a verdict of its own. */
type Objection = { moreWork: string } | Verdict | undefined;

/**
 * The order matters. Silence is first read as a reply to a reminder or a nudge, and only silence
 * that neither explains is retried. The answer enters the history before the checks run, so that
 * their request for more work follows it as the user's message.
 */
export async function* answerOrGoOn(turn: Turn, reply: Reply): Updates<Verdict> {
  if (reply.text.trim() === "" && !reply.hitCeiling && wasJustReminded(turn)) return endAfterReminder(turn);
  const text = reply.text.trim() === "" ? takeBackNudge(turn, reply) : reply.text;
  if (text === undefined) return yield* retryEmptyReply(turn, reply);
  if (announcesMissingCall(turn, reply)) return yield* nudgeToolIntent(turn, text);

  say(turn, "assistant", text);
  if (reply.hitCeiling) return { stopReason: "output_truncated", text, note: ANSWER_TRUNCATED_NOTE };
  // The first objection wins and the later checks don't run. They see the next answer instead, so
  // the finish gate isn't asked while a document is still to be requested.
  for (const check of [askForDeliverable, askFinishGate, holdToContract]) {
    const objection: Objection = await check(turn, text);
    if (!objection) continue;
    if (objection === NEXT_STEP || "stopReason" in objection) return objection;
    say(turn, "user", objection.moreWork);
    yield { type: "token", content: "\n\n" };
    return NEXT_STEP;
  }
  return { stopReason: "end_turn", text };
}

/**
 * The reminder is built again from the list and compared with the last message. This works because
 * holdToContract stores the assessed list before it writes the reminder from it.
 */
const wasJustReminded = ({ state, contract, contractNudges }: Turn): boolean =>
  contract !== undefined && contractNudges > 0 && state.messages.at(-1)?.content === contractNudge(contract);

/** Silence after the reminder of a list says that nothing was left out: the answer before it stands. */
function endAfterReminder({ state, contract = [], remindedAnswer: text = "" }: Turn): Verdict {
  // The reminder leaves the history, which then ends as it did before it was sent.
  state.messages.pop();
  const note = missingDocuments(contract, ACCOUNT_CAUSE_NO_PROGRESS);
  return note ? { stopReason: "contract_incomplete", text, note } : { stopReason: "end_turn", text };
}

/** An empty reply to the tool-intent nudge says that the answer before it was complete: it stands, the nudge goes. */
function takeBackNudge({ state }: Turn, { nudgedAnswer, hitCeiling }: Reply): string | undefined {
  if (nudgedAnswer === undefined || hitCeiling || !historyEndsWithToolIntentNudge(state, nudgedAnswer))
    return undefined;
  // Removes the pair that nudgeToolIntent added, the answer and the nudge. The caller writes the
  // returned answer again, so it would stand there twice if only the nudge went.
  state.messages.splice(-2);
  return nudgedAnswer;
}

async function* retryEmptyReply(turn: Turn, { hitCeiling }: Reply): Updates<Verdict> {
  // One retry per turn: a second empty reply ends it with a note.
  if (turn.emptyReplyRetried) return { stopReason: "empty_reply", note: EMPTY_REPLY_NOTE };
  warn(turn, "the reply was empty, asking the fallback model once");
  turn.emptyReplyRetried = true;
  turn.preferFallbackNextCall = true;
  // Only a reply that used up its output tokens has the history compacted, and that happens before
  // the nudge is added.
  if (hitCeiling) yield compactState(turn.state);
  say(turn, "user", hitCeiling ? SPENT_REPLY_NUDGE : EMPTY_REPLY_NUDGE);
  yield { type: "token", content: "" };
  return NEXT_STEP;
}

function announcesMissingCall({ run, config }: Turn, { text, hitCeiling }: Reply): boolean {
  // The nudge needs a further step, so it is left out when the run has none left. It is given once
  // per run.
  return !run.toolIntentNudged && !hitCeiling && run.turnCount < config.maxTurns && announcesToolWithoutCalling(text);
}

async function* nudgeToolIntent(turn: Turn, answer: string): Updates<Verdict> {
  warn(turn, "the reply announced a tool call and made none");
  turn.run.toolIntentNudged = true;
  turn.toolIntentNudgedAnswer = answer;
  say(turn, "assistant", answer);
  say(turn, "user", TOOL_INTENT_NUDGE);
  yield { type: "token", content: "\n\n" };
  return NEXT_STEP;
}

function askForDeliverable(turn: Turn): Objection {
  // Any document written in this turn meets the request, and the reminder is given only once per
  // turn.
  if (!turn.deliverableAsk || turn.deliverableNudged || turn.documents.size > 0 || isStopped(turn)) return undefined;
  warn(turn, "the document that the user asked for was not written");
  turn.deliverableNudged = true;
  return { moreWork: deliverableNudge(turn.deliverableAsk) };
}

async function askFinishGate(turn: Turn, reply: string): Promise<Objection> {
  const { state, config, run } = turn;
  const next = config.finishGate && nextFinishGatePass(run, isStopped(turn));
  if (!config.finishGate || !next) return undefined;
  // The pass is recorded before the gate is awaited, so a check that throws or is stopped counts
  // as well.
  run.finishGatePasses = next.pass;
  run.finishGateLastStartedAt = state.clock.now();
  run.finishGateRecheck = false;
  const request = { runStartedAt: run.startedAt, userMessage: run.userMessage, reply, ...next };
  const stop = linkSignals(state.abortController.signal);
  let feedback: string | undefined;
  try {
    // A check that overlooks the stop would keep the turn alive.
    feedback = await stop.raceAbort(config.finishGate(request), () => new Error("stopped"));
  } catch (error) {
    // A stop also lands here, as the error given to raceAbort, and needs no warning. A gate that
    // throws leaves feedback undefined, and the answer goes on to the next check.
    if (!isStopped(turn)) {
      console.warn(`[chat] finish gate threw on turn ${run.turnCount} — delivering unchecked: ${describeError(error)}`);
    }
  } finally {
    stop.release();
  }
  if (isStopped(turn)) return NEXT_STEP;
  if (!feedback) return undefined;
  // Set only when the gate asked for more work; each new pass clears it first.
  run.finishGateRecheck = true;
  return { moreWork: feedback };
}

/**
 * Reminds the model of open items as long as reminders help. With 2 of 5 done the first reminder
 * goes out; 3 done at the next answer earns a second; still 3 after that ends the turn for lack of
 * progress.
 */
function holdToContract(turn: Turn, text: string): Objection {
  if (!turn.contract || isStopped(turn)) return undefined;
  turn.contract = assessList(turn);
  const done = turn.contract.filter((item) => item.done).length;
  if (done === turn.contract.length) return undefined;
  // Before the first reminder there is nothing to compare with, so that counts as progress.
  const hasProgress = turn.contractNudges === 0 || done > turn.contractDoneAtLastNudge;
  warn(turn, `${turn.contract.length - done} items of the task list are open after ${turn.contractNudges} reminders`);
  if (!hasProgress || turn.contractNudges >= MAX_CONTRACT_CONTINUATIONS) {
    const cause = hasProgress ? ACCOUNT_CAUSE_BUDGET : ACCOUNT_CAUSE_NO_PROGRESS;
    const note = missingDocuments(turn.contract, cause);
    // Open items for which missingDocuments has nothing to say don't hold the answer back.
    return note ? { stopReason: "contract_incomplete", text, note } : undefined;
  }
  turn.contractNudges++;
  turn.contractDoneAtLastNudge = done;
  // Kept for endAfterReminder, which delivers this answer if the model has nothing to add.
  turn.remindedAnswer = text;
  return { moreWork: contractNudge(turn.contract) };
}
