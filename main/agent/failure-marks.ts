/** Marks for failures that are nobody's fault: they are shown as refused, not as broken, and are not reported. */
const EXPECTED = Symbol("expected tool failure");
const RAISED_BY_TOOL = new WeakSet<object>();
const USER_CANCELED = Symbol("canceled by the user");

/** The outside world refused: a site that turns readers away, a page that is gone. */
export function expectedToolFailure(message: string): Error {
  return Object.assign(new Error(message), { [EXPECTED]: true });
}

export function isExpectedToolFailure(error: unknown): boolean {
  return error instanceof Error && EXPECTED in error;
}

/** Tells a tool's own failure from those of the engine around it, whose words are ours alone. */
export function raisedByTool(error: unknown): never {
  if (typeof error === "object" && error !== null) RAISED_BY_TOOL.add(error);
  throw error;
}

export function isRaisedByTool(error: unknown): boolean {
  return typeof error !== "object" || error === null || RAISED_BY_TOOL.has(error);
}

/** The user's own act cut the call. */
export function userCancelled<E extends Error>(error: E): E {
  return Object.assign(error, { [USER_CANCELED]: true });
}

export function isUserCancelled(error: unknown): boolean {
  return error instanceof Error && USER_CANCELED in error;
}
