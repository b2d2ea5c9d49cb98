// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { Link, MemoryRouter, Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BaseModal, FormGuard } from "../kit";
import { FormLeaveGuard, LeaveGuard, leavesAtOnce } from "./leave-guard";

// A guard reads its place in the history as soon as it is switched on. A fixed index is enough,
// since these tests leave by link or Escape and never by a step back.
beforeEach(() => void vi.stubGlobal("navigation", { currentEntry: { index: 0 } }));
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * Each press switches between unsaved and saved, which puts this text's guard on the stack or
 * takes it off.
 */
function Text({ name }: { name: string }) {
  const [isChanged, setIsChanged] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsChanged(!isChanged)}>
        {name}
      </button>
      <LeaveGuard on={isChanged}>{name} would be lost.</LeaveGuard>
    </>
  );
}

test("of two texts on a page the one that is still unsaved is asked about, and none once both are saved", async () => {
  render(
    <MemoryRouter>
      <Text name="First" />
      <Text name="Second" />
      <Link to="/next">Go on</Link>
      <Routes>
        <Route path="/next" element="The next page" />
        <Route path="*" element="The first page" />
      </Routes>
    </MemoryRouter>,
  );
  // With `hidden` a button is found even when an open dialog takes the rest of the page out of the
  // accessibility tree.
  const press = (name: string) => fireEvent.click(screen.getByRole("button", { name, hidden: true }));
  press("First");
  press("Second");
  // Saves the first text again while the second is still unsaved, so a guard has to leave the
  // stack from beneath another one.
  press("First");
  const goOn = () => leavesAtOnce(() => void fireEvent.click(screen.getByText("Go on")));
  // False because the question is counted during the click itself, before `leavesAtOnce` compares
  // the numbers.
  expect(goOn()).toBe(false);
  expect(screen.getByText("Second would be lost.")).toBeTruthy();
  expect(screen.queryByText("The next page")).toBeNull();

  press("Keep editing");
  press("Second");
  expect(goOn()).toBe(true);
  expect(screen.getByText("The next page")).toBeTruthy();
});

test("Escape asks before it closes a dialog with more than a line typed, until that is sent", () => {
  const close = vi.fn();
  // Left out altogether when not given, which is how the last step draws a form that has nothing
  // more to send.
  const dialog = (onSubmit?: () => void) => (
    <MemoryRouter>
      <FormGuard value={FormLeaveGuard}>
        <BaseModal title="New matter" onRequestClose={close} {...(onSubmit && { onSubmit })}>
          <input aria-label="Name" />
          <input aria-label="Court" />
        </BaseModal>
      </FormGuard>
    </MemoryRouter>
  );
  const { rerender } = render(dialog(() => {}));
  const pressEscape = () => fireEvent.keyDown(document.activeElement ?? document.body, { key: "Escape" });
  // One filled field is not enough for a question, so Escape closes at once. `close` is a mock, so
  // the dialog stays for the next steps.
  fireEvent.input(screen.getByLabelText("Name"), { target: { value: "Hartwell" } });
  pressEscape();
  expect(close).toHaveBeenCalledOnce();

  // With a second field filled, Escape only brings up the question: the count stays at one until
  // leaving is confirmed.
  fireEvent.input(screen.getByLabelText("Court"), { target: { value: "S.D. Fla." } });
  pressEscape();
  expect(close).toHaveBeenCalledOnce();
  fireEvent.click(screen.getByRole("button", { name: "Leave without saving" }));
  expect(close).toHaveBeenCalledTimes(2);

  // The form has been sent.
  rerender(dialog());
  pressEscape();
  expect(close).toHaveBeenCalledTimes(3);
});
