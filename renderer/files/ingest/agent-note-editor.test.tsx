// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";

/**
 * Holds the resolver of the latest save, so the test decides when saving ends.
 */
let finish = () => {};
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useMutation: () => () => new Promise<void>((done) => (finish = done)),
}));
const { AgentNoteEditor } = await import("./agent-note-editor");

afterEach(cleanup);

test("a note shows a colleague's words until one types, and keeps what is typed while it is being saved", async () => {
  // The document id stays the same throughout, which is how the remounted editor finds the kept
  // words again.
  const editor = (note: string) => <AgentNoteEditor documentId={"d" as Id<"documents">} note={note} />;
  const { rerender, unmount } = render(editor("Old"));
  const field = () => screen.getByLabelText<HTMLTextAreaElement>("Notes for Tolvo");
  const type = (value: string) => fireEvent.change(field(), { target: { value } });
  rerender(editor("Hers"));
  expect(field().value).toBe("Hers");

  type("Mine");
  fireEvent.click(screen.getByRole("button", { name: "Save" }));
  type("Mine, and more");
  // The saved note arrives from the backend before the save itself resolves, while the field
  // already holds more than was sent.
  rerender(editor("Mine"));
  await act(async () => finish());
  expect(field().value).toBe("Mine, and more");

  unmount();
  render(editor("Mine"));
  expect(field().value).toBe("Mine, and more");
  // After the save the draft counts as begun from "Mine", so that note is no colleague's change.
  expect(screen.queryByText(/has changed this text/)).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Cancel" }));
  expect(field().value).toBe("Mine");
});
