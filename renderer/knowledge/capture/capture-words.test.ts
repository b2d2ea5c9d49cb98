/*
 * Walks captureView through what may be known of a page, together with the viewer's own attempt,
 * and checks which view results.
 */
import { expect, test } from "vitest";
import { captureView } from "./capture-words";

/**
 * Only its presence is looked at, so an empty object will do. "ready" without it still reads as
 * loading.
 */
const capture = {} as never;
test.each([
  [undefined, {}, "loading"],
  [null, {}, "gone"],
  [{ state: "new", canRetry: false }, {}, "capturing"],
  [{ state: "new", canRetry: false }, { error: "Used up." }, "failed"],
  [{ state: "capturing", canRetry: false }, { error: "An earlier one." }, "capturing"],
  [{ state: "failed", canRetry: true }, {}, "capturing"],
  [{ state: "failed", canRetry: true }, { hasStarted: true }, "failed"],
  [{ state: "failed", canRetry: false }, {}, "failed"],
  [{ state: "ready", canRetry: false, capture }, {}, "page"],
  [{ state: "rejected", canRetry: false, capture }, {}, "page"],
  [{ state: "ready", canRetry: false }, {}, "loading"],
] as const)("a page %j after %j shows as %s", (result, attempt, view) => {
  expect(captureView(result as never, { hasStarted: false, ...attempt })).toBe(view);
});
