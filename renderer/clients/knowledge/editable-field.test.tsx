// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { EditableField } from "./editable-field";

afterEach(cleanup);

test.each([
  ["a date that was taken away", false, [[""]]],
  ["no half of a date", true, []],
])("leaving the screen by a key saves %s", (_, badInput, saved) => {
  const onSave = vi.fn(async () => {});
  const { unmount } = render(<EditableField label="Date of birth" kind="date" value="1979-02-14" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Date of birth/ }));
  const field = screen.getByLabelText("Date of birth");
  Object.defineProperty(field, "validity", { value: { badInput } });
  fireEvent.change(field, { target: { value: "" } });
  unmount();
  expect(onSave.mock.calls).toEqual(saved);
});
