/** When a message that the user sends while the assistant works reaches it: between two steps, or amid a reply. */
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
