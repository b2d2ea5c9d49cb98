/*
 * Plays three scripted answers to a wait loop that pauses 5 ms: one text missing, a failed call,
 * then nothing missing. Only the last lets the papers go, and both of m1 arrive in a single
 * recheck.
 */
import { expect, test, vi } from "vitest";
import { createLateTexts } from "./late-texts";

test("papers are checked again once, when every text is here", async () => {
  const answers = [["sources/b.pdf"], new Error("offline"), []];
  const recheck = vi.fn();
  const complete = vi.fn(async () => {
    const answer = answers.shift() ?? [];
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const late = createLateTexts({ textsOf: () => ({ complete }), recheck, lookAgainMs: 5 });
  late.waitFor("m1", "Motion.docx");
  late.waitFor("m1", "Memo.docx");
  late.waitFor("m2", "Closed.docx");
  late.forget("m2");
  await vi.waitFor(() => expect(recheck).toHaveBeenCalled());
  expect(recheck.mock.calls).toEqual([["m1", ["Motion.docx", "Memo.docx"]]]);
  // m1 uses up all three answers. m2 is forgotten before its first pause ends, so its loop returns
  // without asking.
  expect(complete).toHaveBeenCalledTimes(3);
});
