// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useUnsentQuestion } from "./use-unsent-question";

test("a question that isn't sent comes back into the composer, and a sent one does not", async () => {
  const question = { words: "What does the lease say?", files: [{ relPath: "sources/Lease.pdf", name: "Lease.pdf" }] };
  const giveBack = vi.fn();
  // Each call mounts the hook anew, as a fresh look at the screen does.
  const visit = () => renderHook(() => useUnsentQuestion("firm", giveBack));
  const first = visit();
  await first.result.current(question, async () => true);
  expect(giveBack).not.toHaveBeenCalled();
  await first.result.current(question, async () => false);
  expect(giveBack).toHaveBeenCalledExactlyOnceWith(question);

  // The user has left when it fails, and looked in while it was on its way.
  let fail = () => {};
  // This send stays open until fail() is called, and then answers false.
  const sending = first.result.current(question, () => new Promise((done) => (fail = () => done(false))));
  first.unmount();
  // Gets nothing, as the question is still under way, and leaves no composer behind for the
  // failure to find.
  visit().unmount();
  fail();
  await sending;
  expect(giveBack).toHaveBeenCalledTimes(1);
  // The failure kept the question in storage, and this visit takes it out. The next one therefore
  // finds none.
  visit().unmount();
  expect(giveBack).toHaveBeenCalledTimes(2);
  visit().unmount();
  expect(giveBack).toHaveBeenCalledTimes(2);
});
