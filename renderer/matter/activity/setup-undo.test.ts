/*
 * Checks that canUndoSetup needs the setup's confirmation as newest entry and a gap strictly under
 * five seconds.
 */
import { expect, test } from "vitest";
import { canUndoSetup } from "./setup-undo";

test.each([
  ["matter.setup_confirm", 4900, true],
  ["matter.setup_confirm", 5000, false],
  ["doc.upload", 0, false],
])("after %s, %i ms apart, the setup can be undone: %s", (action, apart, isOffered) => {
  expect(canUndoSetup({ action, timestamp: 10_000 }, { at: 10_000 + apart })).toBe(isOffered);
});
