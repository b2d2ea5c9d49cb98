// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatSpeaker } from "../reading/read-aloud";
import { answerVoiceConfirm, askVoiceConfirm, type ConfirmRequest, voiceConfirmOpen } from "./pending";
import { VoiceConfirmHost } from "./voice-confirm-host";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
  render(<VoiceConfirmHost />);
});
// The waiting question lives in the module, not in the rendered tree, so one that is left open
// would meet the next test. A no clears it, inside act because the host draws again.
afterEach(async () => {
  await act(() => answerVoiceConfirm(false));
  cleanup();
  vi.useRealTimers();
});

/** Asks for a change that is made when the test says so. */
function ask(title: string, more: Partial<ConfirmRequest> = {}) {
  let [resolve, reject]: [() => void, (error: Error) => void] = [() => {}, () => {}];
  // The Promise constructor calls its function at once, so both empty functions are replaced
  // before ask returns.
  const work = new Promise<void>((...settle) => {
    [resolve, reject] = settle;
  });
  const run = vi.fn(() => work);
  // The empty line in the body is one that ConfirmBody leaves out. What a test passes comes last
  // and wins: with its own run, resolve and reject drive nothing.
  act(() => askVoiceConfirm({ title, body: ["Client: Harlow", ""], doneLine: `${title} is done.`, run, ...more }));
  return { resolve, reject, run };
}
const click = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test("only what is asked now is answered, and a no changes nothing", async () => {
  expect(await answerVoiceConfirm(true)).toEqual({ ok: false, message: "Nothing is waiting for a yes." });
  const [first, second] = [ask("First"), ask("Second")];
  expect(screen.queryByText("First")).toBeNull();
  expect(await act(() => answerVoiceConfirm(false))).toEqual({ ok: true, message: "Okay, I'll leave it." });
  expect([voiceConfirmOpen(), first.run.mock.calls.length, second.run.mock.calls.length]).toEqual([false, 0, 0]);
});

test("a change is made once, however often and in whatever way it is agreed to", async () => {
  const { run, resolve } = ask("Archive", { confirmLabel: "Archive client" });
  const answers = Promise.all([true, true, false].map(answerVoiceConfirm));
  await pass(0);
  expect(screen.getByRole("button", { name: /Working/ })).toHaveProperty("disabled", true);
  resolve();
  const done = { ok: true, message: "Archive is done." };
  expect(await act(() => answers)).toEqual([done, done, done]);
  expect([run.mock.calls.length, voiceConfirmOpen()]).toEqual([1, false]);
});

test("an answer leaves the next question alone", async () => {
  const first = ask("First");
  const answer = answerVoiceConfirm(true);
  ask("Second");
  // The first answer still clears up behind itself, but clearConfirm compares the request, and
  // Second has taken its place.
  first.reject(new Error("It is gone."));
  expect(await act(() => answer)).toEqual({ ok: false, message: "It is gone." });
  expect(screen.getByText("Second")).toBeTruthy();
});

test("a click that fails says why and can be tried again", async () => {
  // A failure takes the request out of running; otherwise the second click would get the old
  // rejection back. Unlike a spoken answer, a failed click leaves the question open.
  const run = vi.fn().mockRejectedValueOnce(new Error("The firm's admin has to do that.")).mockResolvedValue(undefined);
  ask("Delete", { run });
  await click("Confirm");
  expect(screen.getByText("The firm's admin has to do that.")).toBeTruthy();
  await click("Confirm");
  await pass(200);
  expect([run.mock.calls.length, voiceConfirmOpen()]).toEqual([2, false]);
  ask("Again");
  await click("Cancel");
  await pass(200);
  expect(voiceConfirmOpen()).toBe(false);
});

test("it waits while somebody types, and stands there before they can answer aloud", async () => {
  fireEvent.keyDown(document.body, { key: "a" });
  ask("Delete");
  await pass(1500);
  expect(screen.queryByText("Delete")).toBeNull();
  // No time passes before the next look: talking outside a field ends the wait at once. The
  // question then stays, although the talking stops.
  act(() => chatSpeaker.setUserTalking(true));
  expect(screen.getByText("Delete")).toBeTruthy();
  act(() => chatSpeaker.setUserTalking(false));
  expect(screen.getByText("Delete")).toBeTruthy();
});
