/** The answers that the jail gives without a program, and the notes it adds to a program's own. */
import type { SandboxResult } from "./types";

export const ABORT_NOTE =
  "[sandbox] stopped: the turn was stopped or the tool timed out, so the command was terminated.";
export const STRAGGLER_NOTE =
  "\n[sandbox] background processes this command left running were terminated when it exited.";

const NOTHING_RAN: SandboxResult = {
  code: null,
  stdout: "",
  stderr: "",
  timedOut: false,
  truncated: false,
  killedReason: null,
  networkEnforced: false,
  jailEnforced: false,
};

/** Refused: nothing ever runs outside a jail. */
export function unavailable(reason: string): SandboxResult {
  return { ...NOTHING_RAN, stderr: `[sandbox] ${reason}`, killedReason: "sandbox-unavailable" };
}

/** The jail was ready, and the program could not be started in it. */
export function notStarted(reason: string): SandboxResult {
  return { ...NOTHING_RAN, stderr: `[spawn error: ${reason}]`, networkEnforced: true, jailEnforced: true };
}

export function abortedResult(): SandboxResult {
  return { ...NOTHING_RAN, stderr: ABORT_NOTE, killedReason: "aborted" };
}
