// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { type ReactNode, useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useSlidePane } from "../beside-document/use-pane-width";
import { SearchSelect } from "../fields/search-select";
import { ContextMenu, RowMenuItem } from "./context-menu";
import { Drawer } from "./drawer";
import { BaseModal, ConfirmModal, TURN_OUT_MS, useModalExit } from "./modal";
import { createOverlayStack } from "./overlay-stack";

// Dialogs and drawers leave on timers, so the clock must be faked before a test renders anything.
// The silenced console.warn is also a counter: the test of failed confirmations reads how often it
// was called.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  // Unmounting comes first, while the fake clock still runs, so that effects clear their timers on
  // the clock that made them. It also takes the layers off the one shared stack; a layer left
  // there would be on top in the next test.
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The key starts at the focused element, as a real one would, and passes the window, where the
 * stack listens for Escape. With nothing focused it starts at the body.
 */
const press = (key: string, init: KeyboardEventInit = {}) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key, ...init });
/**
 * Moves the fake clock inside act, so that state set by a timer is drawn before the next
 * expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test("an entry is on the stack once, and only the last one is on top", () => {
  const stack = createOverlayStack();
  const [below, above] = [Symbol("below"), Symbol("above")];
  // All have the same default level, so age decides. The second push of the lower entry is ignored
  // and doesn't make it younger: two entries remain, with the later one on top.
  for (const entry of [below, above, below]) stack.push(entry);
  expect([stack.size(), stack.isTopmost(below), stack.isTopmost(above)]).toEqual([2, false, true]);
  stack.remove(above);
  // The repeated removal finds nothing, at place -1. Without the check for that, splice(-1, 1)
  // would take the last entry, here the lower one.
  stack.remove(above);
  expect(stack.isTopmost(below)).toBe(true);
});

/**
 * Only the menu really goes when it is closed. The drawer merely reports and stays open, so a
 * press that reached both layers would show as an extra name.
 */
function MenuInDrawer({ onClose }: { onClose: (layer: string) => void }) {
  const [hasMenu, setHasMenu] = useState(false);
  const closeMenu = () => {
    onClose("menu");
    setHasMenu(false);
  };
  return (
    <Drawer open onClose={() => onClose("drawer")} title="Details">
      <button type="button" onClick={() => setHasMenu(true)}>
        More
      </button>
      {hasMenu && (
        <ContextMenu x={0} y={0} onClose={closeMenu}>
          <RowMenuItem label="Rename" onClick={() => {}} />
        </ContextMenu>
      )}
    </Drawer>
  );
}

test("one press of Escape closes one layer", () => {
  const closed: string[] = [];
  render(<MenuInDrawer onClose={(layer) => closed.push(layer)} />);
  act(() => screen.getByText("More").click());
  press("Escape");
  expect(closed).toEqual(["menu"]);
  press("Escape");
  expect(closed).toEqual(["menu", "drawer"]);
});

test("a dialog that nobody asked for takes no letter for a press, and its follower gives focus back to the writer", () => {
  // The key makes each question a dialog of its own: a new question removes the old dialog and
  // mounts the next in the same drawing, while the textarea stays.
  const ask = (question?: string) => (
    <>
      <textarea />
      {question && (
        <BaseModal key={question} title={question} onRequestClose={() => {}}>
          <button type="button">Allow</button>
        </BaseModal>
      )}
    </>
  );
  const { rerender } = render(ask());
  const field = screen.getByRole("textbox");
  field.focus();
  rerender(ask("First"));
  // Title and button text together mean that the focus is on an element around both, not on Allow.
  // A space or Enter meant for the textarea therefore presses nothing.
  expect(document.activeElement?.textContent).toBe("FirstAllow");
  // The focus now sits on a button that will vanish with its dialog. The next one can't just
  // return to what was focused before it; after three in a row the way must still lead to the
  // textarea.
  screen.getByRole("button", { name: "Allow" }).focus();
  rerender(ask("Second"));
  expect(document.activeElement?.textContent).toBe("SecondAllow");
  screen.getByRole("button", { name: "Allow" }).focus();
  rerender(ask("Third"));
  expect(document.activeElement?.textContent).toBe("ThirdAllow");
  rerender(ask());
  expect(document.activeElement).toBe(field);
});

test("Tab goes round inside a dialog, and focus returns to where it was", () => {
  const dialog = (isOpen: boolean) => (
    <>
      <button type="button">Open</button>
      {isOpen && (
        <BaseModal title="Name" onRequestClose={() => {}}>
          <input aria-label="First" />
          <button type="button">Save</button>
          <button type="button" disabled>
            Never
          </button>
          <button type="button" tabIndex={-1}>
            By arrow keys
          </button>
        </BaseModal>
      )}
    </>
  );
  const { rerender } = render(dialog(false));
  // The opener is noted while the dialog first renders, so this focus must be set before the
  // rerender.
  screen.getByText("Open").focus();
  rerender(dialog(true));
  expect(document.activeElement).toBe(screen.getByLabelText("First"));
  // A dispatched Tab moves no focus by itself, so any move is the dialog's doing. The stops are
  // First and Save: going back from First must skip the disabled button and the one with tabIndex
  // -1.
  press("Tab", { shiftKey: true });
  expect(document.activeElement).toBe(screen.getByText("Save"));
  press("Tab");
  expect(document.activeElement).toBe(screen.getByLabelText("First"));
  rerender(dialog(false));
  expect(document.activeElement).toBe(screen.getByText("Open"));
});

test("a button that is disabled while it works keeps the focus in its dialog, and has it again afterwards", async () => {
  const dialog = (isBusy: boolean) => (
    <BaseModal title="Delete" onRequestClose={() => {}}>
      <button type="button" disabled={isBusy}>
        Delete chat
      </button>
    </BaseModal>
  );
  const { rerender } = render(dialog(false));
  const button = screen.getByRole("button");
  rerender(dialog(true));
  // While the clock is faked, waitFor moves it on between its tries. The expected text is the
  // title "Delete" followed by "Delete chat", so the focus is on what holds both.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("DeleteDelete chat"));
  rerender(dialog(false));
  await vi.waitFor(() => expect(document.activeElement).toBe(button));
});

test("a dialog that turns twice in a moment never shows the page between", () => {
  const page = (step: number) => (
    <BaseModal step={step} title={`Step ${step}`} onRequestClose={() => {}}>
      Page {step}
    </BaseModal>
  );
  const { rerender } = render(page(1));
  rerender(page(2));
  pass(TURN_OUT_MS - 1);
  rerender(page(3));
  // The second turn starts the wait anew: 2 × TURN_OUT_MS − 2 after the first turn, Page 1 is
  // still there. One millisecond later Page 3 replaces it, and Page 2 is skipped.
  pass(TURN_OUT_MS - 1);
  expect(screen.getByText("Page 1")).toBeTruthy();
  pass(1);
  expect(screen.queryByText("Page 1")).toBeNull();
  expect(screen.getByText("Page 3")).toBeTruthy();
});

test("a dialog closes once, and not at all when it is taken away first", () => {
  const onClose = vi.fn();
  const { result, unmount } = renderHook(() => useModalExit(onClose));
  // Both calls fall into one act, before the hook can render again, as with a quick double press.
  act(() => {
    result.current.beginExit();
    result.current.beginExit();
  });
  pass(150);
  expect(onClose).toHaveBeenCalledTimes(1);
  act(() => result.current.beginExit());
  unmount();
  pass(150);
  expect(onClose).toHaveBeenCalledTimes(1);
});

// Each row holds what is thrown, the sentence shown and the number of warnings. A refusal with its
// own message is not reported; a plain error is, and so is a thrown string, which gets the general
// sentence.
test.each([
  [new ConvexError({ code: "FORBIDDEN", message: "Only owners may." }), "Only owners may.", 0],
  [new Error("Out of paper"), "Out of paper", 1],
  ["odd", "Something went wrong", 1],
])("a failed confirmation stays open and says why", async (failure, sentence, reports) => {
  const onClose = vi.fn();
  render(<ConfirmModal open title="Delete?" body="" onConfirm={() => Promise.reject(failure)} onClose={onClose} />);
  // The async act lets the rejected promise settle. The second that passes next would bring out a
  // closing that had been started by mistake.
  await act(async () => screen.getByRole("button", { name: "Confirm" }).click());
  pass(1_000);
  expect(screen.getByRole("alert").textContent).toBe(sentence);
  expect(screen.getByRole("button", { name: "Confirm" })).toHaveProperty("disabled", false);
  expect(onClose).not.toHaveBeenCalled();
  expect(console.warn).toHaveBeenCalledTimes(reports);
});

test("a drawer keeps its content while it slides out, and gives the page its scrolling back", () => {
  const drawer = (open: boolean, content: ReactNode) => (
    <Drawer open={open} onClose={() => {}} title={content && "Details"}>
      {content}
    </Drawer>
  );
  const { rerender } = render(drawer(true, "Hartwell"));
  expect(document.body.style.overflow).toBe("hidden");
  // Content and title become null at the same moment as open becomes false, yet 200 ms later the
  // drawer must still show the last ones.
  rerender(drawer(false, null));
  pass(200);
  expect(screen.getByRole("dialog", { name: "Details" }).textContent).toContain("Hartwell");
  // Opened again in the middle of sliding out. The 300 ms that follow outlast the interrupted
  // exit, whose timer must not remove the drawer now.
  rerender(drawer(true, "Kessler"));
  pass(300);
  expect(screen.getByText("Kessler")).toBeTruthy();
  rerender(drawer(false, null));
  pass(300);
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(document.body.style.overflow).toBe("");
});

test("a searchable choice takes the first match before the typed text, and the text when nothing matches", () => {
  const onChange = vi.fn();
  const options = [
    { id: "ks", label: "Kings County" },
    { id: "qn", label: "Queens County" },
  ];
  render(<SearchSelect ariaLabel="Court" value={undefined} options={options} onChange={onChange} allowCustom />);
  const field = screen.getByRole("combobox");
  const typeAnd = (key: string, text: string) => {
    act(() => field.focus());
    fireEvent.change(field, { target: { value: text } });
    fireEvent.keyDown(field, { key });
  };
  // "queen" is part of a label, and "KS" fits only the id ks, whatever the case. " Bronx " fits
  // nothing and is handed on without its spaces; Tab hands on typed text just as Enter does.
  typeAnd("Enter", "queen");
  typeAnd("Enter", "KS");
  typeAnd("Enter", " Bronx ");
  typeAnd("Tab", "Richmond");
  expect(onChange.mock.calls).toEqual([["qn"], ["ks"], ["Bronx"], ["Richmond"]]);
});

test("every row of a searchable choice can be reached by keyboard", () => {
  const onChange = vi.fn();
  const options = ["Kings County", "Kings County Civil"].map((label) => ({ id: label, label }));
  // The value stays "Kings County" throughout, since no choice is fed back. Four choices follow
  // but three calls are expected, so one of them must leave the value alone.
  render(<SearchSelect ariaLabel="Court" value="Kings County" options={options} onChange={onChange} allowCustom />);
  const field = screen.getByRole("combobox");
  const choose = (text: string, ...keys: string[]) => {
    act(() => field.focus());
    fireEvent.change(field, { target: { value: text } });
    for (const key of [...keys, "Enter"]) fireEvent.keyDown(field, { key });
  };
  choose("kings", "ArrowDown", "ArrowDown");
  choose("kings", "ArrowUp", "ArrowUp");
  choose("kings", "ArrowUp");
  // Nobody chose the first row of a list that only came with the focus.
  choose("");
  expect(onChange.mock.calls).toEqual([["Kings County Civil"], ["kings"], [undefined]]);
});

test("a document that is opened while the pane slides away stays open", () => {
  const onClose = vi.fn();
  const { result, rerender } = renderHook((shown: string) => useSlidePane(onClose, shown), { initialProps: "lease" });
  act(() => void vi.advanceTimersByTime(50));
  act(() => result.current.beginClose());
  // Another document arrives during the closing and must call it off: long after the slide the
  // pane is open and onClose was not called. The second beginClose shows that the pane can still
  // be closed afterwards, once.
  rerender("motion");
  act(() => void vi.advanceTimersByTime(2000));
  expect([result.current.open, onClose.mock.calls.length]).toEqual([true, 0]);
  act(() => result.current.beginClose());
  act(() => void vi.advanceTimersByTime(2000));
  expect([result.current.open, onClose.mock.calls.length]).toEqual([false, 1]);
});
