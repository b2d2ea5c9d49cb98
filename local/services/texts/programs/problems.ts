import { HttpError } from "../../http";
import type { Outcome } from "./run-program";

const PROBLEMS = {
  not_found: [404, "The file does not exist."],
  password_locked: [422, "The file is locked with a password."],
  unreadable: [422, "The file is damaged: its text cannot be read."],
  too_large: [413, "The file is too large to be read."],
  no_reader: [415, "This form of file can't be read here. Save it as a PDF, and add that."],
  unsupported_type: [415, "This kind of file has no text to read."],
} as const;

/** Why a file can't be read, in the words that callers know. */
export type Problem = keyof typeof PROBLEMS;

export function refuse(problem: Problem): never {
  const [status, message] = PROBLEMS[problem];
  throw new HttpError(status, message, problem);
}

/** Our own programs end with this code when a file would take more memory than there is for it. */
const TOO_LARGE_CODE = 9;

/** What a program made of the file, if it could read it. */
export function outputOf({ code, output, isOverLimit }: Outcome): string {
  if (isOverLimit || code === TOO_LARGE_CODE) return refuse("too_large");
  return code === 0 ? output : refuse("unreadable");
}
