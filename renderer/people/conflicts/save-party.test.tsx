// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { SAY } from "../../../shared/edition-words";

const refusal = new ConvexError({ code: "ROLE_CONFLICT", message: "They are against us elsewhere.", conflicts: [] });
/**
 * Refuses by default, so that a save runs into the question; a test that needs a success overrides
 * a single call.
 */
const update = vi.fn((_change: object): Promise<unknown> => Promise.reject(refusal));
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useMutation: () => update,
}));
vi.mock("../../platform/firm", () => ({ useSay: () => SAY.firm }));
/**
 * Imported after the mocks and `update` are in place.
 */
const { useSaveParty } = await import("./save-party");
afterEach(cleanup);

test("a name fails that needs a reason after its card has gone, instead of waiting for nobody", async () => {
  const open = () => renderHook(() => useSaveParty("ann" as Id<"parties">));
  // The card goes before the save starts, so the refusal is thrown on at once and no question is
  // set.
  const left = open();
  left.unmount();
  await expect(left.result.current.save({ name: "Ann Kern" })).rejects.toBe(refusal);

  const asked = open();
  let saved: Promise<boolean> | undefined;
  // Only the refusal is awaited here. `saved` itself stays pending until somebody answers, and
  // awaiting it inside would hang the test.
  await act(async () => {
    saved = asked.result.current.save({ name: "Ann Kern" });
  });
  expect(asked.result.current.question).toBeTruthy();
  // No answer was sent, so leaving rejects with the first refusal.
  asked.unmount();
  await expect(saved).rejects.toBe(refusal);
});

let save: ReturnType<typeof useSaveParty>["save"] | undefined;
/**
 * Draws the question, so that the test can answer it, and hands `save` out through the variable
 * above.
 */
function Card() {
  const party = useSaveParty("ann" as Id<"parties">);
  save = party.save;
  return party.question;
}

test("a name that is saved with its reason while its card goes isn't told as lost", async () => {
  const { unmount } = render(<Card />);
  let saved: Promise<boolean> | undefined;
  await act(async () => {
    saved = save?.({ name: "Ann Kern" });
  });
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Another Ann Kern." } });
  // Set after the first refusal has been used up, so it serves the retry. The 10 ms keep that
  // retry running while the card unmounts; the promise then has to follow it to true.
  update.mockImplementationOnce(() => new Promise((done) => setTimeout(done, 10)));
  fireEvent.click(screen.getByRole("button", { name: /Save the name/ }));
  unmount();
  await expect(saved).resolves.toBe(true);
});
