/*
 * Checks for two platforms how the default shortcut is written and whether Shift, Meta and 4 are
 * reserved, with the platform stubbed on `api`.
 */
import { afterEach, expect, test, vi } from "vitest";
import { defaultShortcut, formatShortcut, reservedBy } from "./talk-shortcut";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["darwin", "⇧⌘V", "takes a screenshot"],
  ["win32", "Ctrl+Shift+V", undefined],
])("on %s the shortcut is %s", (platform, label, taken) => {
  vi.stubGlobal("api", { app: { platform } });
  expect(formatShortcut(defaultShortcut())).toBe(label);
  expect(reservedBy({ code: "Digit4", meta: true, shift: true, ctrl: false, alt: false })).toBe(taken);
});
