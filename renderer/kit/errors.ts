/** What the user reads when a call to the backend fails, and which failures are reported as faults. */
import { ConvexError } from "convex/values";
import { errName } from "../../shared/reports";
import { type ReportIds, reportCaught } from "./report";

export { errName };

type UserFacingError = ConvexError<{ message: string; code?: string }>;

/** True when the backend refused with a sentence meant for the user: show it, don't report it. */
export function isUserFacingBackendError(error: unknown): error is UserFacingError {
  return error instanceof ConvexError && typeof error.data === "object" && typeof error.data?.message === "string";
}

/** The code of a refusal by the backend, such as "FORBIDDEN". */
export function refusalCode(error: unknown): string | undefined {
  const code = error instanceof ConvexError && typeof error.data === "object" ? error.data?.code : undefined;
  return typeof code === "string" ? code : undefined;
}

/** Like `errName`, and for a refusal of the backend also its code: "refused:FORBIDDEN". */
export function errKind(error: unknown): string {
  if (!(error instanceof ConvexError)) return errName(error);
  const code = refusalCode(error);
  return code ? `refused:${code}` : "refused";
}

/** A fault of the backend that only the user can end; of any other it names just a number. */
const diskProblem = (error: unknown): string | undefined =>
  error instanceof Error ? /(?:^|Server Error: )(The disk is full[^\n]*)/.exec(error.message)?.[1] : undefined;

/** The sentence that a failure carries for the user, if there is any. */
export function extractError(error: unknown): string | undefined {
  if (isUserFacingBackendError(error)) return error.data.message;
  const problem = diskProblem(error);
  if (problem) return problem;
  // What the backend's client writes about a fault names functions and requests.
  return error instanceof Error && !error.message.startsWith("[CONVEX") ? error.message || undefined : undefined;
}

type Ids = ReportIds;

/** The sentence to show for a failed call; reports what has no sentence of its own. */
export function describeMutationError(
  area: string,
  error: unknown,
  ids?: Ids,
  fallback = "That didn’t go through. Check your connection and try again.",
): string {
  if (isUserFacingBackendError(error)) return error.data.message;
  reportCaught(area, errKind(error), ids);
  return diskProblem(error) ?? fallback;
}

type GuardOptions = {
  area: string;
  ids?: Ids;
  fallback?: string;
  onStart?: () => void;
  onError: (message: string) => void;
};

/** Runs an action whose failure becomes a sentence; true when it went through. */
export async function guardAction(fn: () => unknown, opts: GuardOptions): Promise<boolean> {
  opts.onStart?.();
  try {
    await fn();
    return true;
  } catch (error) {
    opts.onError(describeMutationError(opts.area, error, opts.ids, opts.fallback));
    return false;
  }
}

/** `guardAction` inside the caller's transition, whose pending flag then holds as long as the action runs. */
export function runAction(
  startTransition: (action: () => Promise<void>) => void,
  fn: () => unknown,
  opts: GuardOptions,
): void {
  startTransition(async () => {
    await guardAction(fn, opts);
  });
}

/** A failure handler for what the user need not see. */
export function reportOnly(area: string, ids?: Ids): (error: unknown) => void {
  return (error) => reportCaught(area, errKind(error), ids);
}
