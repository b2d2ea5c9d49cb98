// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { DocActionsSplit } from "./doc-actions";
import { SaveBlockedError, saveDocumentBytes } from "./save-document";
import { type DocHandlers, PrintPendingError } from "./use-doc-handlers";

afterEach(cleanup);

const done = async () => {};
const show = (filename: string, handlers: Partial<DocHandlers> = {}) =>
  render(
    <DocActionsSplit
      filename={filename}
      reportIds={{}}
      handlers={{ download: done, print: done, system: done, ...handlers }}
    />,
  );
const press = (role: "button" | "menuitem", name: string) =>
  act(async () => void fireEvent.click(screen.getByRole(role, { name })));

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
