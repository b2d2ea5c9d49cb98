/** Marks for failures that are nobody's fault: they are shown as refused, not as broken, and are not reported. */
const EXPECTED = Symbol("expected tool failure");
const USER_CANCELED = Symbol("canceled by the user");

/** The outside world refused: a site that turns readers away, a page that is gone. */
export function expectedToolFailure(message: string): Error {
  return Object.assign(new Error(message), { [EXPECTED]: true });
}

export function isExpectedToolFailure(error: unknown): boolean {
  return error instanceof Error && EXPECTED in error;
}

/** The user's own act cut the call. */
export function userCancelled<E extends Error>(error: E): E {
  return Object.assign(error, { [USER_CANCELED]: true });
}

export function isUserCancelled(error: unknown): boolean {
  return error instanceof Error && USER_CANCELED in error;
}
