// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { catchFileDrops, useFileDrop } from "../file-drops";
import { notify, PassingNotices } from "../layers/passing-notices";
import { EditableValue } from "./editable-value";
import { PersonPicker } from "./person-picker";

// With fake timers no time passes unless a test calls for it, so seconds of waiting cost nothing
// and end at an exact moment.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
// The trees are unmounted while the fake clock still runs, so that timers set on it can be cleared
// on it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});
/**
 * The async variant lets promises settle too, and `act` applies the state they set. `pass(0)`
 * therefore shows the outcome of a save without moving the clock.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test("a value that is edited in place keeps what was typed, whoever else changes it and whatever fails", async () => {
  // The first save fails as a lost connection does, each later one succeeds.
  const onSave = vi.fn().mockRejectedValueOnce(new TypeError("Failed to fetch")).mockResolvedValue(undefined);
  const shown = (value: string) => <EditableValue label="Name" value={value} onSave={onSave} />;
  const { rerender } = render(shown("Reyes"));
  const field = screen.getByLabelText<HTMLTextAreaElement>("Name");
  // Focus alone starts the draft. Without it the next render would put the other person's text
  // into the field.
  field.focus();
  rerender(shown("Reyes v. Capital"));
  expect(field.value).toBe("Reyes");
  // The space at the end is deliberate: it stays in the field while typing goes on, but is trimmed
  // from what is saved.
  fireEvent.change(field, { target: { value: "Reyes v. Couriers " } });
  fireEvent.keyDown(field, { key: "Enter" });
  await pass(0);
  expect([field.value, screen.getByRole("status").textContent]).toEqual([
    "Reyes v. Couriers ",
    "Not saved. Check your connection and try again.Try again",
  ]);
  // The failed draft still differs from where it started, so leaving the field sends it again
  // without a press on the retry button.
  await act(async () => field.blur());
  expect(onSave.mock.calls).toEqual([["Reyes v. Couriers"], ["Reyes v. Couriers"]]);
  expect(screen.getByRole("status").textContent).toBe("Saved");
  // The saved draft was dropped after the blur, so the field shows its `value` again, now without
  // the space at the end.
  rerender(shown("Reyes v. Couriers"));
  await pass(2000);
  expect([field.value, screen.getByRole("status").textContent]).toEqual(["Reyes v. Couriers", ""]);
});

test("what was typed into a value is saved when its screen goes, and not when Escape took it back", () => {
  const onSave = vi.fn().mockResolvedValue(undefined);
  const edit = (key: string) => {
    const { unmount } = render(<EditableValue label="Name" value="Reyes" onSave={onSave} />);
    const field = screen.getByLabelText("Name");
    // Escape takes the text back only while the field has the focus and holds a change.
    act(() => field.focus());
    fireEvent.change(field, { target: { value: "Kessler" } });
    fireEvent.keyDown(field, { key });
    unmount();
  };
  // Both runs share one `onSave`, so the one that must save nothing has to come first.
  edit("Escape");
  expect(onSave).not.toHaveBeenCalled();
  // Shift does nothing to the text, so the change is still open when the field unmounts, and the
  // cleanup of its effect sends it.
  edit("Shift");
  expect(onSave.mock.calls).toEqual([["Kessler"]]);
});

test("a notice leaves after six seconds, not counting those under the pointer, and undoes what it tells of", async () => {
  render(<PassingNotices />);
  // The first undo fails and the second works, to show that a failure leaves the notice there for
  // another try.
  const undo = vi.fn().mockRejectedValueOnce(new Error("The matter is closed.")).mockResolvedValue(undefined);
  act(() => notify("Moved to Evidence.", { undo }));
  await pass(4000);
  // The element is held on to, since the failure changes what the card says and its removal is
  // checked later.
  const card = screen.getByText("Moved to Evidence.").parentElement as HTMLElement;
  // Four of the six seconds are gone by now. The twenty that follow would end the notice several
  // times over if the pointer did not stop the count.
  fireEvent.pointerEnter(card);
  await pass(20_000);
  fireEvent.click(screen.getByText("Undo", { selector: "button *:last-child" }));
  await pass(0);
  expect(card.textContent).toContain("The matter is closed.");
  fireEvent.click(screen.getByText("Undo", { selector: "button *:last-child" }));
  await pass(0);
  expect(card.isConnected).toBe(false);
  act(() => notify("Archived."));
  await pass(6000);
  expect(screen.queryByText("Archived.")).toBeNull();
  // What stays until it is closed is not pushed out by what passes.
  act(() => {
    notify("These words could not be put into the text.", { tone: "bad", action: { label: "Copy", run() {} } });
    for (const task of ["File", "Serve", "Call", "Bill"]) notify(`${task} is done.`);
  });
  // Five were sent and four remain. “File is done.” made room as the oldest that passes, although
  // the one with Copy is older still.
  expect(screen.getAllByRole("button", { name: "Close notice" })).toHaveLength(4);
  expect([screen.queryByText("File is done."), screen.getByText("Copy", { selector: "button *:last-child" })]).toEqual([
    null,
    expect.anything(),
  ]);
});

test("somebody is found by any word known of them, picked by Return, or created by the name that was typed", () => {
  const onPick = vi.fn();
  const onCreate = vi.fn();
  const rows = [
    { id: "a", name: "Thomas Corrigan", words: ["tcorrigan@vale.example"] },
    { id: "b", name: "Dana Whitlock", disabled: true },
    { id: "c", name: "Dana Petty" },
  ];
  render(
    <PersonPicker label="Who" groups={[{ id: "all", rows }]} onPick={(row) => onPick(row.id)} onCreate={onCreate} />,
  );
  const field = screen.getByRole("combobox");
  // Return always comes last, after any other keys, so each call ends in one pick, one new name or
  // nothing.
  const find = (text: string, ...keys: string[]) => {
    fireEvent.change(field, { target: { value: text } });
    for (const key of [...keys, "Enter"]) fireEvent.keyDown(field, { key });
  };
  // Nothing typed leads to neither call. “vale” finds Thomas by his address. “dana” picks Dana
  // Petty, as the other Dana is disabled, and one step down from her is the entry that creates
  // “dana”. A new name arrives trimmed.
  find("");
  find("vale");
  find("dana");
  find("dana", "ArrowDown");
  find(" Ruth Okafor ");
  expect([onPick.mock.calls, onCreate.mock.calls]).toEqual([
    [["a"], ["c"]],
    [["dana"], ["Ruth Okafor"]],
  ]);
});

/**
 * Puts `isOver` into a data attribute, where a test can read it without knowing any styles.
 */
function Target({ onDrop, onMissed }: { onDrop: () => void; onMissed?: () => void }) {
  const { isOver, handlers } = useFileDrop(onDrop, false, onMissed);
  return (
    <div {...handlers} role="note" data-over={isOver}>
      <p>Inner</p>
    </div>
  );
}

test("a drop area stays lit while files cross what lies in it, and never lights for text", () => {
  const onDrop = vi.fn();
  render(<Target onDrop={onDrop} />);
  const [area, inner] = [screen.getByRole("note"), screen.getByText("Inner")];
  // A mouse event can carry `relatedTarget`, the element that the pointer goes to; `dataTransfer`
  // is added by hand with just the types, which tell files from text.
  const drag = (kind: string, types: string[], relatedTarget: Element | null = null) => {
    const event = new MouseEvent(kind.toLowerCase(), { bubbles: true, cancelable: true, relatedTarget });
    fireEvent(area, Object.assign(event, { dataTransfer: { types } }));
  };
  drag("dragEnter", ["text/plain"]);
  expect(area.dataset.over).toBe("false");
  drag("dragEnter", ["Files"]);
  // The pointer goes to a child, so it is still within the area. The next leave names no element
  // and counts as leaving for good.
  drag("dragLeave", ["Files"], inner);
  expect(area.dataset.over).toBe("true");
  drag("dragLeave", ["Files"]);
  expect(area.dataset.over).toBe("false");
  drag("drop", ["Files"]);
  expect(onDrop).toHaveBeenCalledTimes(1);
});

test("files that miss the place for them land there all the same, on a dialog's first, and never in the browser", () => {
  catchFileDrops();
  const [onPage, onDialog] = [vi.fn(), vi.fn()];
  // Drops on the body, outside every target. `fireEvent` returns false once the default is
  // prevented, so true from here means that the browser was kept from opening the file.
  const drop = (types = ["Files"]) => {
    const event = new MouseEvent("drop", { bubbles: true, cancelable: true });
    return !fireEvent(document.body, Object.assign(event, { dataTransfer: { types } }));
  };
  render(<PassingNotices />);
  const page = render(<Target onDrop={onPage} />);
  const dialog = render(<Target onDrop={onDialog} />);
  // Both targets are there, and the one mounted last gets the files. Once it is gone, the next
  // drop goes to the page's.
  drop();
  dialog.unmount();
  drop();
  page.unmount();
  const onMissed = vi.fn();
  // With `onMissed` given, a drop beside the target goes there instead of to `onDrop`, which is
  // why `onPage` stays at one call.
  const narrow = render(<Target onDrop={onPage} onMissed={onMissed} />);
  drop();
  narrow.unmount();
  expect(onMissed).toHaveBeenCalledTimes(1);
  expect([onPage, onDialog].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  // No target is left, yet the drop is still held back and a notice says why. Dragged text keeps
  // its default.
  expect(drop()).toBe(true);
  screen.getByText(/This page takes no files/);
  expect(drop(["text/plain"])).toBe(false);
});
