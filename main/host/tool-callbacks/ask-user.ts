import type { QuestionAnswers } from "../../../bridge/records";
import type { ReportError } from "../../../shared/reports";
import type { AskUserDeps } from "../../tools/ask-user";
import type { RoundTrips } from "../questions-and-permissions";
import type { SessionFacts } from "../session-facts";

/** Asks in the session's window. A stop, or a note that the user sends instead of an answer, ends the question at once. */
export const askUserCallback =
  (
    { routingKey, chatId }: SessionFacts,
    askViaRenderer: RoundTrips["askViaRenderer"],
    reportError: ReportError,
  ): AskUserDeps["ask"] =>
  async (questions, stop) => {
    let answers: QuestionAnswers = null;
    try {
      answers = await askViaRenderer(routingKey, chatId, questions, stop);
    } catch (error) {
      reportError("agent-renderer-roundtrip", error);
    }
    const outcome = answers ? `${Object.keys(answers).length} answers` : "NULL";
    console.log(`[askUser] tool got ${outcome} (chat ${chatId}, aborted=${stop.aborted})`);
    return answers;
  };
