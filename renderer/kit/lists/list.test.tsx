// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { sharePercent } from "../progress";
import { ListHead, ListRow, RowName, Rows, TickBox } from "./list";
import { useTicks } from "./ticks";

// `screen` searches the whole document, so rows left from one test would be found twice in the
// next.
afterEach(cleanup);

const FILES = ["Complaint", "Answer", "Lease", "Receipt"];

/**
 * A small list wired like a real one. `useTicks` gets only the names that pass the filter, and the
 * output among the head's actions makes the ticked ids readable.
 */
function Files({ filter = "" }: { filter?: string }) {
  const names = FILES.filter((name) => name.includes(filter));
  const ticks = useTicks(names);
  return (
    <>
      <ListHead ticks={ticks} actions={<output aria-label="Ticked">{ticks.ticked.join(" ")}</output>}>
        Name
      </ListHead>
      <Rows>
        {names.map((name) => (
          <ListRow key={name}>
            <TickBox ticks={ticks} id={name} name={name} />
            <RowName name={name} onOpen={() => {}} />
          </ListRow>
        ))}
      </Rows>
    </>
  );
}

/**
 * `tick("all")` presses the box in the head, whose label is "Select all".
 */
const tick = (name: string, shiftKey = false) => fireEvent.click(screen.getByLabelText(`Select ${name}`), { shiftKey });
/**
 * Undefined when the output is not rendered, which is how no ticks at all shows here.
 */
const ticked = () => screen.queryByLabelText("Ticked")?.textContent;

test("rows are ticked one by one, in a range either way, and all at once", () => {
  render(<Files />);
  const all = screen.getByLabelText<HTMLInputElement>("Select all");
  tick("Lease");
  expect(ticked()).toBe("Lease");
  // The range runs upwards from Lease, the row pressed before, and takes in Answer between them.
  // Three of four are ticked, so the head's box is indeterminate.
  tick("Complaint", true);
  expect([ticked(), all.indeterminate]).toEqual(["Complaint Answer Lease", true]);
  // Answer was ticked, so this press unticks. The range from Complaint to Answer is cleared and
  // Lease stays.
  tick("Answer", true);
  expect(ticked()).toBe("Lease");
  tick("all");
  expect([ticked(), all.checked, all.indeterminate]).toEqual([FILES.join(" "), true, false]);
  // The box stays the same element while the bar comes and goes: the keyboard's place is not lost.
  tick("all");
  expect([ticked(), screen.getByLabelText("Select all")]).toEqual([undefined, all]);
});

test("nothing is done with ticked rows that a filter hides", () => {
  const { rerender } = render(<Files />);
  tick("all");
  // The match is case-sensitive: of the four names only Lease contains "Le".
  rerender(<Files filter="Le" />);
  expect(ticked()).toBe("Lease");
  fireEvent.click(screen.getByRole("button", { name: "Clear" }));
  // Lifting the filter shows that "Clear" dropped the hidden ticks as well, not just the one on
  // Lease.
  rerender(<Files />);
  expect(ticked()).toBeUndefined();
});

test("the arrow keys go from row to row", () => {
  render(<Files />);
  const [first, second] = ["Complaint", "Answer"].map((name) => screen.getByRole("button", { name }));
  first?.focus();
  fireEvent.keyDown(document.activeElement as Element, { key: "ArrowDown" });
  expect(document.activeElement).toBe(second);
});

test("a press on a mark opens its row, and one on a button only does what the button says", () => {
  const open = vi.fn();
  render(
    <ListRow>
      <RowName name="Lease" onOpen={open} marks={<span data-tip="A date is missing">1 to review</span>} />
      <button type="button" data-tip="Delete">
        <span>Delete</span>
      </button>
    </ListRow>,
  );
  // Both presses land on a span. The one in the mark must reach the row's `onOpen`, the one inside
  // the button must not, so a single call is left.
  for (const words of ["1 to review", "Delete"]) fireEvent.click(screen.getByText(words));
  expect(open).toHaveBeenCalledTimes(1);
});

// 0.002 is 0.2 percent and would round to 0, so a small share reads "<1%" to differ from none.
test.each([
  [0.468, "47%"],
  [0.002, "<1%"],
  [0, "0%"],
])("a share of %s reads %s", (value, text) => expect(sharePercent(value)).toBe(text));
