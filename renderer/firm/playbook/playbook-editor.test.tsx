// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PlaybookEditor } from "./playbook-editor";

// The stub gives each test a `navigation` global that holds nothing but a current entry at index
// 0.
beforeEach(() => {
  vi.stubGlobal("navigation", { currentEntry: { index: 0 } });
});
afterEach(() => {
  cleanup();
  // All tests here use the owner "firm", so text left in session storage could reach the next
  // test's editor.
  sessionStorage.clear();
});

const editor = (value: string | null) => (
  <MemoryRouter>
    <PlaybookEditor
      ownerId="firm"
      title="Playbook"
      description=""
      value={value}
      canEdit
      emptyHint="Nothing yet."
      onSave={async () => {}}
    />
  </MemoryRouter>
);
const field = () => screen.getByRole<HTMLTextAreaElement>("textbox");
const type = (value: string) => fireEvent.change(field(), { target: { value } });

test("a colleague's version shows at once, unless something of one's own stands in the field", () => {
  const { rerender } = render(editor("One"));
  // Typing and taking it back leaves the edit begun from "One" with the text equal to it, so "Two"
  // may still move in.
  type("One and a half");
  type("One");
  rerender(editor("Two"));
  expect(field().value).toBe("Two");
  type("Two and a half");
  // Here the text differs from both the start of the edit and the last stored version, so "Three"
  // stays out.
  rerender(editor("Three"));
  expect(field().value).toBe("Two and a half");
});

test("text that was not saved is there again after the window was closed or locked", () => {
  const { unmount } = render(editor("One"));
  type("One and a half");
  unmount();
  // The draft began from "One" but "Two" is stored by now, which is why Save asks first.
  render(editor("Two"));
  expect(field().value).toBe("One and a half");
  fireEvent.click(screen.getByRole("button", { name: "Save" }));
  expect(screen.getByText("Replace the newer text?")).toBeTruthy();
});

test("the hint above an empty field stays while somebody writes, so that the field does not move", () => {
  render(editor(null));
  type("O");
  expect(screen.getByText("Nothing yet.")).toBeTruthy();
});
