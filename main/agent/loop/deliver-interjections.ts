/** Puts parked messages of the user into the history at the loop's own checkpoints. */
import { type Attempt, textSoFar } from "./attempt";
import { takeInterjection } from "./interjection";
import { keepReplyText, NEXT_STEP, say, type Turn, type Updates, type Verdict } from "./turn";

export async function* deliverNotesBetweenSteps(turn: Turn): Updates {
  if (!turn.state.pendingInterjection) return;
  keepReplyText(turn, turn.resumeText);
  turn.resumeText = "";
  const { note, framed } = takeInterjection(turn.state, "between-steps");
  say(turn, "user", framed);
  yield { type: "interjected", partialText: "", note, afterCompletion: false };
}

/** Nothing of the cut reply runs; the model reads which calls it had begun. */
export async function* deliverNotesMidReply(turn: Turn, attempt: Attempt): Updates<Verdict> {
  const partialText = textSoFar(attempt);
  const isMidReply = keepReplyText(turn, partialText);
  const { note, framed } = takeInterjection(turn.state, isMidReply ? "mid-reply" : "between-steps", attempt.begunCalls);
  say(turn, "user", framed);
  yield { type: "interjected", partialText, note, afterCompletion: false };
  return NEXT_STEP;
}
