import { HttpError, isRecord } from "../http";

/** One thing the scripted model does, in order. */
export type Step =
  | { text: string }
  | { tool: string; input: Record<string, unknown> }
  /** Milliseconds of silence. */
  | { wait: number }
  /** Fails the call: before anything was sent as this HTTP status, later as an error inside the stream. */
  | { status: number; body?: unknown }
  /** Closes the connection in the middle. */
  | { cut: true };

export type Reply = { steps: Step[]; role?: string };

/** What a research connector answers next, whatever it is asked; without a body, a plain failure. */
export type ConnectorAnswer = { connector: string; status: number; body?: unknown };

/** Replies and answers that a test has laid out; each is used once. */
export function createScript() {
  let replies: Reply[] = [];
  let answers: ConnectorAnswer[] = [];
  return {
    add(body: unknown): number {
      const added = checkScript(body);
      replies = [...replies, ...added.filter(isReply)];
      answers = [...answers, ...added.filter(isAnswer)];
      return replies.length + answers.length;
    },
    clear(): void {
      replies = [];
      answers = [];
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

function checkScript(body: unknown): (Reply | ConnectorAnswer)[] {
  if (Array.isArray(body) && body.every((each) => isReply(each) || isAnswer(each))) return body;
  throw new HttpError(
    400,
    'A script is a list of replies such as {"steps": [{"text": "…"}, {"tool": "readFile", "input": {…}}], "role": "…"} and answers such as {"connector": "statutes-lookup", "status": 500}.',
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

const isStatus = (value: unknown) => typeof value === "number" && Number.isInteger(value) && value > 199 && value < 600;

function isStep(step: unknown): step is Step {
  if (!isRecord(step)) return false;
  return (
    typeof step.text === "string" ||
    (typeof step.tool === "string" && isRecord(step.input)) ||
    typeof step.wait === "number" ||
    isStatus(step.status) ||
    step.cut === true
  );
}
