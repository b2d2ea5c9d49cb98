// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { LeftDateField } from "./field-saved-on-leave";

// Takes each render down, so that the next case finds one “Incident date” field and not two.
afterEach(cleanup);

// The first day exists and is saved in ISO form; February 30 does not, so onLeave must not be
// called.
test.each([
  ["2/14/26", ["2026-02-14"], "Sat, Feb 14, 2026"],
  ["2/30/2026", [], "February 2026 has 28 days."],
])("a date typed as %s is saved as %j when its field is left", (typed, saved, told) => {
  const onLeave = vi.fn(async () => true);
  render(<LeftDateField label="Incident date" lies="past" stored="2026-01-05" onLeave={onLeave} />);
  const field = screen.getByLabelText<HTMLInputElement>("Incident date");
  expect(field.value).toBe("1/5/2026");
  fireEvent.change(field, { target: { value: typed } });
  fireEvent.blur(field);
  expect(onLeave.mock.calls.flat()).toEqual(saved);
  // Read in the same tick as the blur, before the awaited answer of onLeave can come back.
  expect([field.value, screen.getByText(told).isConnected]).toEqual([typed, true]);
});
