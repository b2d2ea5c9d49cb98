// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { LeftField } from "./field-saved-on-leave";

afterEach(cleanup);

test.each([
  ["0027-02-14", ["2027-02-14"]],
  ["0202-02-14", []],
])("a date typed as %s is saved as %j when its field is left", async (typed, saved) => {
  const onLeave = vi.fn(async () => true);
  render(<LeftField label="Incident date" type="date" stored="2026-01-05" onLeave={onLeave} />);
  const field = screen.getByLabelText("Incident date");
  fireEvent.change(field, { target: { value: typed } });
  // As a browser has it for every year before 1000.
  Object.defineProperty(field, "validity", { value: { valid: false, rangeUnderflow: true, badInput: false } });
  fireEvent.blur(field);
  expect(onLeave.mock.calls.flat()).toEqual(saved);
});
