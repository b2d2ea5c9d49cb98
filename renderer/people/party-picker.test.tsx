// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";

/**
 * Resolves to an id, as the real mutation does for the picker.
 */
const create = vi.fn(async () => "new");
/**
 * The name doubles as the id, which is why `onChange` is later expected with the same text twice.
 */
const results = ["Dana Whitlock", "Karen L. Whitcomb"].map((name) => ({ _id: name, name, aliases: [], phones: [] }));
// Only the two hooks are replaced; the rest of the module stays real.
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useMutation: () => create,
  usePaginatedQuery: () => ({ results, status: "Exhausted", loadMore: () => {} }),
}));
/**
 * Imported after the mock and its data are set up, so that the picker gets the mocked hooks.
 */
const { PartyPicker } = await import("./party-picker");

test("a piece of a known name and Return ask who is meant, and make no record", async () => {
  const onChange = vi.fn();
  const organizationId = "firm" as Id<"organizations">;
  render(<PartyPicker organizationId={organizationId} value={undefined} onChange={onChange} roleFilter="client" />);
  const field = screen.getByRole("combobox");
  // The asynchronous `act` lets the promises started by Return settle before the next check.
  const enter = async (typed: string) => {
    act(() => field.focus());
    fireEvent.change(field, { target: { value: typed } });
    await act(async () => void fireEvent.keyDown(field, { key: "Enter" }));
  };
  // The first Return opens the question, because a listed party contains the text. The second has
  // no row pointed at and a question already open, so it does nothing.
  await enter("karen");
  await act(async () => void fireEvent.keyDown(field, { key: "Enter" }));
  expect(create).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText(/^Yes — use Karen L. Whitcomb/));
  expect(onChange).toHaveBeenLastCalledWith("Karen L. Whitcomb", "Karen L. Whitcomb");

  // Nobody is listed or near, so one Return creates the record without asking.
  await enter("Omar Reyes");
  expect(create).toHaveBeenCalledWith({ organizationId, name: "Omar Reyes" });
});
