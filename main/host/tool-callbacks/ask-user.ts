import type { QuestionAnswers } from "../../../bridge/records";
import type { AskUserDeps } from "../../tools/ask-user";
import type { RoundTrips } from "../round-trips";
import type { SessionFacts } from "../session-facts";

/** Asks in the session's window. A stop ends the question at once and answers nothing. */
export const askUserCallback =
  (
    { routingKey, chatId, abortSignal }: SessionFacts,
    askViaRenderer: RoundTrips["askViaRenderer"],
    reportError: (area: string, error: unknown) => void,
  ): AskUserDeps["ask"] =>
  async (questions) => {
    let stopWaiting = () => {};
    const stopped = new Promise<null>((resolve) => {
      stopWaiting = () => resolve(null);
      abortSignal.addEventListener("abort", stopWaiting);
      if (abortSignal.aborted) stopWaiting();
    });
    let answers: QuestionAnswers = null;
    try {
      answers = await Promise.race([askViaRenderer(routingKey, chatId, questions), stopped]);
    } catch (error) {
      reportError("agent-renderer-roundtrip", error);
    } finally {
      abortSignal.removeEventListener("abort", stopWaiting);
    }
    const outcome = answers ? `${Object.keys(answers).length} answers` : "NULL";
    console.log(`[askUser] tool got ${outcome} (chat ${chatId}, aborted=${abortSignal.aborted})`);
    return answers;
  };
