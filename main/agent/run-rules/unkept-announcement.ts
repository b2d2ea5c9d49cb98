/**
 * Finds a reply that says "Let me read the lease now." and then calls nothing, so that the assistant is asked to do
 * it.
 */
import type { QueryState } from "../conversation";

export const TOOL_INTENT_NUDGE =
  "[System: Your reply said you would use a tool, but no tool was called. If you meant to call one, call it now. If your answer is already complete, reply with nothing at all — do not repeat or restate it.]";

const ANNOUNCEMENT =
  /\b(?:let me|i'll|i will|i'm going to|i am going to)\b.*\b(?:read|search|check|find|get|call|use|query|replace|update|fetch|re-read|reread)\b/is;
const OFFER_RE =
  /\b(?:let me know|if you|would you like|do you want|want me to|once you|when you|happy to|glad to|feel free|should i|shall i)\b/i;

export function announcesToolWithoutCalling(text: string): boolean {
  const sentence = closingSentence(text);
  return !sentence.endsWith("?") && !OFFER_RE.test(sentence) && ANNOUNCEMENT.test(sentence);
}

/** The last sentence of a reply, without the marks that markdown puts around it. */
export function closingSentence(text: string): string {
  const lines = text.replace(/[‘’]/g, "'").split(/\r?\n/);
  const line = lines.findLast((candidate) => candidate.trim() !== "")?.trim() ?? "";
  const plain = line.replace(/^[*_`~>#\-\s]+/, "").replace(/[*_`~\s]+$/, "");
  return (
    plain
      .split(/(?<=[.!?])\s+/)
      .findLast((sentence) => sentence.trim() !== "")
      ?.trim() ?? ""
  );
}

export function historyEndsWithToolIntentNudge(state: QueryState, answer: string): boolean {
  const [reply, nudge] = state.messages.slice(-2);
  return (
    reply?.role === "assistant" &&
    reply.content === answer &&
    nudge?.role === "user" &&
    nudge.content === TOOL_INTENT_NUDGE
  );
}
