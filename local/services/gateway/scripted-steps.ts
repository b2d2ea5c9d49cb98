/** What a test can have the model do: say something, call a tool, pause, fail, or break off. */
import { isRecord } from "../../../shared/is-record";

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

export const isStatus = (value: unknown) =>
  typeof value === "number" && Number.isInteger(value) && value > 199 && value < 600;

export function isStep(step: unknown): step is Step {
  if (!isRecord(step)) return false;
  return (
    typeof step.text === "string" ||
    (typeof step.tool === "string" && isRecord(step.input)) ||
    typeof step.wait === "number" ||
    isStatus(step.status) ||
    step.cut === true
  );
}
