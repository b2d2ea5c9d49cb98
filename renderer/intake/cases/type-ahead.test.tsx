// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { TypeAhead } from "./type-ahead";

test("after Escape the next name begins anew, and doesn't join what the field says", () => {
  const onPick = vi.fn();
  const entriesFor = (typed: string) => (typed ? [{ key: "new", label: typed, onPick: () => onPick(typed) }] : []);
  const label = "Client for this case";
  render(<TypeAhead label={label} placeholder="" shown="New client: Nguyen, Kim" entriesFor={entriesFor} />);
  const field = screen.getByRole<HTMLInputElement>("combobox", { name: label });
  act(() => field.focus());
  // No arrow key is pressed and no `bestFor` given, so Enter further down takes the first entry,
  // which is the typed text.
  fireEvent.change(field, { target: { value: "Ngu" } });
  fireEvent.keyDown(field, { key: "Escape" });
  // Escape on typed text empties the field and keeps the focus, ready for the next name.
  expect([document.activeElement, field.value]).toEqual([field, ""]);
  fireEvent.change(field, { target: { value: "Kim Nguyen" } });
  fireEvent.keyDown(field, { key: "Enter" });
  expect(onPick).toHaveBeenCalledWith("Kim Nguyen");

  // Enter took the focus away. Focusing again empties the field, and Escape on an empty field
  // leaves it, which brings `shown` back.
  act(() => field.focus());
  fireEvent.keyDown(field, { key: "Escape" });
  expect([document.activeElement === field, field.value]).toEqual([false, "New client: Nguyen, Kim"]);
});
