/*
 * Checks which message follows from the states of all files after a try, or that none does.
 */
import { expect, test } from "vitest";
import { messageAfterTry, type UnlockState } from "./unlock-rules";

// Mixed lists fix the order of precedence: too many tries outranks a wrong password, and a file
// too large is mentioned once no other is left.
test.each<[UnlockState[], string | undefined]>([
  [["unlocked", "not_locked"], undefined],
  [["wrong_password"], "That password did not open the file. Try another."],
  [["unlocked", "wrong_password"], "1 file is still locked. Enter its password."],
  [["wrong_password", "wrong_password"], "2 files are still locked. Enter the next password."],
  [["wrong_password", "too_many_tries"], "Too many tries. Wait an hour, then try again."],
  [["unanswered"], "Tolvo couldn't be reached. Check your connection and try again."],
  [["unlocked", "too_large"], "Tolvo could not unlock 1 file. Save a copy without the password and add it again."],
])("%j", (states, message) => expect(messageAfterTry(states)).toBe(message));
