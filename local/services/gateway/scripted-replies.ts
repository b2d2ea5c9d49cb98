/** Lets a test lay out what the model and the research sources answer next, in place of real ones. */
import { isRecord } from "../../../shared/is-record";
import { HttpError } from "../http";
import { isStatus, isStep, type Step } from "./scripted-steps";
import { createVoiceScript, isVoiceEntry, type VoiceEntry } from "./voice/scripted-partner";

export type Reply = { steps: Step[]; role?: string };

/** What a research connector answers next, whatever it is asked; without a body, a plain failure. */
export type ConnectorAnswer = { connector: string; status: number; body?: unknown };

/** Replies and answers that a test has laid out; each is used once. */
export function createScript() {
  let replies: Reply[] = [];
  let answers: ConnectorAnswer[] = [];
  const voice = createVoiceScript();
  return {
    voice,
    add(body: unknown): number {
      const added = checkScript(body);
      replies = [...replies, ...added.filter(isReply)];
      answers = [...answers, ...added.filter(isAnswer)];
      voice.add(added.filter(isVoiceEntry));
      return replies.length + answers.length + voice.size();
    },
    clear(): void {
      replies = [];
      answers = [];
      voice.clear();
    },
    takeAnswer(connector: string): ConnectorAnswer | undefined {
      const at = answers.findIndex((answer) => answer.connector === connector);
      return at < 0 ? undefined : answers.splice(at, 1)[0];
    },
    /** The next reply meant for calls with this role, or for calls without one. */
    take(role: string | undefined): Reply | undefined {
      const at = replies.findIndex((reply) => reply.role === role);
      return at < 0 ? undefined : replies.splice(at, 1)[0];
    },
  };
}

function checkScript(body: unknown): (Reply | ConnectorAnswer | VoiceEntry)[] {
  if (Array.isArray(body) && body.every((each) => isReply(each) || isAnswer(each) || isVoiceEntry(each))) return body;
  throw new HttpError(
    400,
    'A script is a list of replies such as {"steps": [{"text": "…"}, {"tool": "readFile", "input": {…}}], "role": "…"}, answers such as {"connector": "statutes-lookup", "status": 500}, and turns of a spoken conversation such as {"voice": {"heard": "…", "steps": [{"text": "…"}]}}.',
    "bad_script",
  );
}

function isReply(value: unknown): value is Reply {
  const hasRole = isRecord(value) && (value.role === undefined || typeof value.role === "string");
  return hasRole && Array.isArray(value.steps) && value.steps.every(isStep);
}

function isAnswer(value: unknown): value is ConnectorAnswer {
  return isRecord(value) && typeof value.connector === "string" && isStatus(value.status);
}
