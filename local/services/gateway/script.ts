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

/** Replies that a test has laid out; each is used once. */
export function createScript() {
  let replies: Reply[] = [];
  return {
    add(body: unknown): number {
      replies = [...replies, ...checkReplies(body)];
      return replies.length;
    },
    clear(): void {
      replies = [];
    },
    /** The next reply meant for calls with this role, or for calls without one. */
    take(role: string | undefined): Reply | undefined {
      const at = replies.findIndex((reply) => reply.role === role);
      return at < 0 ? undefined : replies.splice(at, 1)[0];
    },
  };
}

function checkReplies(body: unknown): Reply[] {
  if (!Array.isArray(body)) throw refused("a list of replies");
  return body.map((reply) => {
    if (!isRecord(reply) || !Array.isArray(reply.steps) || !reply.steps.every(isStep)) {
      throw refused('replies such as {"steps": [{"text": "…"}, {"tool": "readFile", "input": {…}}], "role": "…"}');
    }
    return { steps: reply.steps, ...(typeof reply.role === "string" && { role: reply.role }) };
  });
}

function isStep(step: unknown): step is Step {
  if (!isRecord(step)) return false;
  return (
    typeof step.text === "string" ||
    (typeof step.tool === "string" && isRecord(step.input)) ||
    typeof step.wait === "number" ||
    typeof step.status === "number" ||
    step.cut === true
  );
}

function refused(expected: string): HttpError {
  return new HttpError(400, `The script must be ${expected}.`, "bad_script");
}
