// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";

const refusal = new ConvexError({ code: "ROLE_CONFLICT", message: "They are against us elsewhere.", conflicts: [] });
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useMutation: () => () => Promise.reject(refusal),
}));
const { useSaveParty } = await import("./save-party");

test("a name fails that needs a reason after its card has gone, instead of waiting for nobody", async () => {
  const open = () => renderHook(() => useSaveParty("ann" as Id<"parties">));
  const left = open();
  left.unmount();
  await expect(left.result.current.save({ name: "Ann Kern" })).rejects.toBe(refusal);

  const asked = open();
  let saved: Promise<boolean> | undefined;
  await act(async () => {
    saved = asked.result.current.save({ name: "Ann Kern" });
  });
  expect(asked.result.current.question).toBeTruthy();
  asked.unmount();
  await expect(saved).rejects.toBe(refusal);
});
