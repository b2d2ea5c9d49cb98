/** What a password did to each locked file, and what the dialog says after a try. */
import { counted } from "../../../shared/text/counted";

export type UnlockState =
  | "waiting"
  | "unlocked"
  | "not_locked"
  | "wrong_password"
  | "unsupported"
  | "too_large"
  | "too_many_tries"
  /** Nobody answered, which says nothing about the file. */
  | "unanswered";

export const NOTE: Record<UnlockState, string> = {
  waiting: "",
  unlocked: "Unlocked",
  not_locked: "Unlocked",
  wrong_password: "Wrong password",
  unsupported: "Can't be unlocked here",
  too_large: "Too large to unlock here",
  too_many_tries: "Too many tries",
  unanswered: "Not tried yet",
};

export const isOpen = (state: UnlockState): boolean => state === "unlocked" || state === "not_locked";
const isBeyondUs = (state: UnlockState) => state === "unsupported" || state === "too_large";
/** No other password could change it. */
export const isSettled = (state: UnlockState): boolean => isOpen(state) || isBeyondUs(state);

/** Nothing once every file is open. */
export function messageAfterTry(states: readonly UnlockState[]): string | undefined {
  const left = states.filter((state) => !isSettled(state));
  const failed = states.filter(isBeyondUs);
  if (left.includes("too_many_tries")) return "Too many tries. Wait an hour, then try again.";
  if (left.includes("unanswered")) return "Tolvo couldn't be reached. Check your connection and try again.";
  if (left.length === 1 && states.length === 1) return "That password did not open the file. Try another.";
  if (left.length > 0) {
    const [are, which] = left.length === 1 ? ["is", "its"] : ["are", "the next"];
    return `${counted(left.length, "file")} ${are} still locked. Enter ${which} password.`;
  }
  if (failed.length === 0) return undefined;
  return `Tolvo could not unlock ${counted(failed.length, "file")}. Save a copy without the password and add it again.`;
}
