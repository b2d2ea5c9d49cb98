/*
 * Checks leavesTooLittle around its 500 px minimum: 1280 less 248 leaves 1032, but a document of
 * 640 leaves only 392.
 */
import { expect, test } from "vitest";
import { leavesTooLittle } from "./sidebar-fold";

test.each([
  ["no document", 1280, 0, false],
  ["a document", 1280, 640, true],
  ["a document in a wide window", 2560, 1280, false],
  ["no document, at twice the size", 640, 0, true],
])("with %s, in %d px less %d px, the sidebar folds by itself: %s", (_, windowWidth, documentWidth, folds) => {
  expect(leavesTooLittle(windowWidth, documentWidth)).toBe(folds);
});
