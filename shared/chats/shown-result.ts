/** What a chat shows of a tool's result. The rest is for the model, and may be a whole document. */
const SHOWN = ["answers", "proposed", "memoryId", "code", "stdout", "timedOut", "papers", "isUnread"];

export function shownResult(result: unknown): Record<string, unknown> {
  if (typeof result !== "object" || result === null || Array.isArray(result)) return {};
  return Object.fromEntries(Object.entries(result).filter(([name]) => SHOWN.includes(name)));
}
