/** Reads the JSON in a model's answer, which often says something around it, or breaks off in its middle. */
import { isRecord } from "../../shared/is-record";

export function listIn(answer = ""): unknown[] {
  const list = parse(/\[[\s\S]*\]/.exec(answer)?.[0]);
  return Array.isArray(list) ? list : [];
}

export const rowsIn = (answer: string | undefined): Record<string, unknown>[] => listIn(answer).filter(isRecord);

export function recordIn(answer = ""): Record<string, unknown> | undefined {
  const record = parse(/\{[\s\S]*\}/.exec(answer)?.[0]);
  return isRecord(record) ? record : undefined;
}

function parse(json = ""): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}
