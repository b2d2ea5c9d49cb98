// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import { useUnsaved } from "../../kit";
import { applyResumeRoute, saveResumeRoute } from "./return-after-restart";
import { restartBusyReasons } from "./when-to-restart";

// Storage and the voice mark outlive a test in the shared document. The body is not reset here;
// the tests that read it set it themselves.
beforeEach(() => {
  localStorage.clear();
  document.documentElement.removeAttribute("data-voice");
});

// The third row gives a blocker without a value, which must still report a reason, and the fourth
// a draft of blanks, which must not.
test.each([
  ['<div role="dialog" data-updater-surface></div>', []],
  ['<div role="dialog" data-updater-surface></div><div role="alertdialog"></div>', ["dialog"]],
  ['<b data-restart-blocker="unsaved-draft"></b><b data-restart-blocker></b>', ["unsaved-draft", "blocker"]],
  ["<textarea data-draft-field>  </textarea>", []],
  ["<textarea data-draft-field>Was the notice late?</textarea>", ["unsent-text"]],
])("%s holds a restart back for %s", (markup, reasons) => {
  document.body.innerHTML = markup;
  expect(restartBusyReasons()).toEqual(reasons);
});

test("text that nobody has saved holds a restart back, wherever it stands", () => {
  // Clears the markup of the table above, whose draft would add a reason of its own.
  document.body.innerHTML = "";
  const { rerender, unmount } = renderHook(useUnsaved, { initialProps: true });
  expect(restartBusyReasons()).toEqual(["unsaved-text"]);
  rerender(false);
  expect(restartBusyReasons()).toEqual([]);
  // Unmounts while the text is still unsaved, to prove that the mark goes with its component.
  rerender(true);
  unmount();
  expect(restartBusyReasons()).toEqual([]);
});

// The route is saved at time 0, so 15 minutes is read at 900,000 ms and 16 at 960,000. The saved
// route is gone afterwards in each case, used or not.
test.each([
  ["within a quarter of an hour", 15, "", "#/matters/7"],
  ["not later", 16, "", ""],
  ["not over an address of its own", 1, "#/today", "#/today"],
])("a window comes back to its screen %s", (_, minutes, opened, shown) => {
  window.location.hash = "#/matters/7";
  saveResumeRoute(0);
  window.location.hash = opened;
  applyResumeRoute(minutes * 60_000);
  expect(window.location.hash).toBe(shown);
  expect(localStorage.length).toBe(0);
});
