// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { EditableField } from "./editable-field";

afterEach(cleanup);

test.each([
  ["2/14/80", [["1980-02-14"]]],
  ["", [[""]]],
  ["2/14/", []],
])("leaving the screen by a key after typing the date %j saves %j", async (typed, saved) => {
  const onSave = vi.fn(async () => {});
  const { unmount } = render(<EditableField label="Date of birth" kind="date" value="1979-02-14" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Date of birth/ }));
  fireEvent.change(screen.getByLabelText("Date of birth"), { target: { value: typed } });
  unmount();
  expect(onSave.mock.calls).toEqual(saved);
});
