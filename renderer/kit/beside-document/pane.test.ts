// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { clampFrac, readSavedFrac, WIDTH_STORAGE_KEY, widthFromFrac } from "./pane-width-limits";

// Each row sends the kept text through reading and fitting: 0.85 of 1440 px is 1224, but 356 stay
// reserved, so 1084 remain. In 600 px only 244 would be left, and the floor of 320 holds.
test.each([
  [1440, null, 720],
  [1440, "0.85", 1084],
  [1440, "0.2", 480],
  [1440, "720", 720], // pixels of an earlier version
  [1440, "1", 1084],
  [1440, "wide", 720],
  [836, "0.85", 480],
  [800, "0.3", 444],
  [600, "0.85", 320],
  [3000, "0.85", 2550],
])("in a window of %d px, with %s kept, the pane is %d px wide", (windowWidth, saved, width) => {
  localStorage.clear();
  if (saved !== null) localStorage.setItem(WIDTH_STORAGE_KEY, saved);
  expect(widthFromFrac(readSavedFrac(windowWidth), windowWidth)).toBe(width);
});

test("a share that is no number is half the window", () => expect(clampFrac(Number.NaN)).toBe(0.5));
