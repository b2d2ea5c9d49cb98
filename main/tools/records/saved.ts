/** Makes a tool fail, and reports it, when what it was to save or propose could not be kept. */
import type { ReportCaught } from "../../../shared/reports";

/** What the host answers when it could not do what a tool asked: a sentence for the model. */
export type Refusal = { error: string };

/** The host's answer when it is none, with the failure reported under the tool's name alone. */
export function requireSaved<Answer extends object>(
  answer: Answer | Refusal,
  tool: string,
  reportCaught: ReportCaught,
): Answer {
  if (!("error" in answer)) return answer;
  reportCaught("memory-persist", "host-persist-failed", { tool });
  throw new Error(answer.error);
}
