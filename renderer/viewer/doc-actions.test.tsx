// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { UnsavedEdits } from "../editor";
import { DocActionsSplit } from "./doc-actions";
import { SaveBlockedError, saveDocumentBytes } from "./save-document";
import { type DocHandlers, PrintPendingError } from "./use-doc-handlers";

afterEach(cleanup);

/**
 * Stands in for a handler that succeeds at once. downloadPdf is left out of the defaults, so its
 * menu item doesn't appear in these tests.
 */
const done = async () => {};
/**
 * unsavedEdits is spread in only when given, so that the prop is absent rather than set to
 * undefined. Without it no action asks anything first.
 */
const show = (filename: string, handlers: Partial<DocHandlers> = {}, unsavedEdits?: UnsavedEdits) =>
  render(
    <DocActionsSplit
      filename={filename}
      reportIds={{}}
      {...(unsavedEdits && { unsavedEdits })}
      handlers={{ download: done, print: done, system: done, ...handlers }}
    />,
  );
/**
 * The async act waits for the promises that a click starts, so the busy state has passed and the
 * outcome is on screen before the next line runs.
 */
const press = (role: "button" | "menuitem", name: string) =>
  act(async () => void fireEvent.click(screen.getByRole(role, { name })));

// The preference passes from one render to the next through localStorage, which is why the control
// is unmounted with cleanup and shown anew. Print is called once from the menu and once from the
// main button. A video can't be printed, so it offers only the download, without a menu, although
// the stored preference is still print.
test("the action chosen from the menu is the one that is offered from then on", async () => {
  const print = vi.fn(done);
  show("Lease.pdf", { print });
  await press("button", "More actions");
  await press("menuitem", "Print PDF");
  cleanup();
  show("Brief.docx", { print });
  await press("button", "Print Doc");
  expect(print).toHaveBeenCalledTimes(2);
  cleanup();
  show("Hearing.mp4");
  expect(screen.getAllByRole("button").map((button) => button.getAttribute("aria-label"))).toEqual(["Download as MP4"]);
});

test.each([
  [new PrintPendingError("Preparing."), "status", "Preparing."],
  [new SaveBlockedError(), "alert", "Couldn't save there."],
  [new Error("boom"), "alert", "Couldn't open the document"],
])("%s is told where it happened", async (failure, role, text) => {
  // Drops the preference that an earlier test stored, so the main button starts out as the
  // download.
  localStorage.clear();
  show("Lease.pdf", { system: () => Promise.reject(failure) });
  await press("button", "More actions");
  await press("menuitem", "Open in system viewer");
  expect(screen.getByRole(role).textContent).toContain(text);
});

test("a place that refuses the file is named as such", async () => {
  const saveFileAs = () => Promise.reject(new Error("SAVE_TARGET_BLOCKED: EBUSY"));
  await expect(saveDocumentBytes({ saveFileAs }, "https://x.test", "a.pdf")).rejects.toBeInstanceOf(SaveBlockedError);
});

test("a file that lacks what was written since is handed out only when asked for", async () => {
  localStorage.clear();
  const download = vi.fn(done);
  const save = vi.fn<UnsavedEdits["save"]>(async () => "Not saved: no connection.");
  // find returns whatever this variable holds at the time of the click, so reassigning it below
  // changes the next answer.
  let missing = { canSave: true, isUnsaved: true, isUndecided: false };
  show("Motion.docx", { download }, { find: async () => missing, save });
  await press("button", "Download as DOCX");
  expect(download).not.toHaveBeenCalled();
  // The save fails with a message, so the dialog stays open, shows it and downloads nothing.
  await press("button", "Save, then download");
  expect(screen.getByRole("alert").textContent).toContain("no connection");
  expect(download).not.toHaveBeenCalled();
  save.mockResolvedValue(undefined);
  await press("button", "Save, then download");
  expect([download.mock.calls.length, screen.queryByRole("dialog")]).toEqual([1, null]);
  await press("button", "Download as DOCX");
  await press("button", "Download the last saved version");
  // The second download came from the last saved version and didn't save again: the two saves are
  // the failed one and the one that worked.
  expect([download.mock.calls.length, save.mock.calls.length]).toEqual([2, 2]);

  // Only undecided changes are left and they can't be saved, so the dialog offers to go on without
  // them.
  missing = { canSave: false, isUnsaved: false, isUndecided: true };
  await press("button", "Download as DOCX");
  expect(screen.getByRole("dialog").textContent).toContain("nobody has accepted or rejected");
  await press("button", "Download without them");
  expect(download).toHaveBeenCalledTimes(3);
});
