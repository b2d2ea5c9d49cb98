/*
 * Checks how missing or unclear values of a matter, and of somebody's access to it, are read.
 */
import { expect, test } from "vitest";
import { holdsPhi, isLimitationWaived, isMatterAdmin, mayAsk, statusWord } from "./matter-record";

test("what is not said about a matter counts as its careful reading", () => {
  expect([holdsPhi({}), holdsPhi({ phiStatus: "phi" }), holdsPhi({ phiStatus: "none" })]).toEqual([true, true, false]);
  expect(isLimitationWaived({ solWaived: true, incidentDate: "2026-03-09" })).toBe(false);
  expect([statusWord("archived"), statusWord("on_hold")]).toEqual(["closed", "on hold"]);
  // Access that is undefined or null still lets somebody ask, but null makes nobody an admin.
  expect([mayAsk(undefined), mayAsk(null), isMatterAdmin(null)]).toEqual([true, true, false]);
});
