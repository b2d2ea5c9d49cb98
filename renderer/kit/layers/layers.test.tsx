// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { QuietBoundary } from "../section-boundary";
import { ContextMenu, RowMenuItem } from "./context-menu";
import { Drawer } from "./drawer";
import { BaseModal, ConfirmModal } from "./modal";
import { createOverlayStack } from "./overlay-stack";
import { placePopover } from "./popover";
import type { SheetProps } from "./sheet";

// The waits below move a fake clock, so a pass of 5000 ms costs no real time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Unmounts first, while the root is still in the page and the clock is still the fake one.
  cleanup();
  document.getElementById("root")?.remove();
  vi.useRealTimers();
});

// Each row gives the levels in the order of opening and the index that should be on top. For 40,
// 120, 120 it is 2: among equals the later one wins. For 130, 120, 50 it is 0: the level counts
// before the age.
test.each([
  ["the youngest of equals", [40, 120, 120], 2],
  ["the highest, however old", [130, 120, 50], 0],
  ["a menu of the page under a dialog that opened by itself", [40, 120], 1],
  ["a menu of the dialog over that dialog", [130, 120, 130], 2],
])("on top lies %s", (_, levels, top) => {
  const stack = createOverlayStack();
  const entries = levels.map((level) => {
    // A symbol is unique even when two levels are the same, so equals can be told apart.
    const entry = Symbol(`${level}`);
    stack.push(entry, level);
    return entry;
  });
  expect(entries.findIndex((entry) => stack.isTopmost(entry))).toBe(top);
});

/** The page as it is in the window, with whatever floats over it. */
function open(layers: ReactNode) {
  // The layers' code and useKeptPlace look for this id, so the page is drawn into an element
  // called root. The function that comes back redraws the same page with other layers.
  const root = document.getElementById("root") ?? document.body.appendChild(document.createElement("div"));
  root.id = "root";
  const draw = (floating: ReactNode) => (
    <>
      <textarea aria-label="Message" />
      <button type="button">Delete</button>
      {floating}
    </>
  );
  const { rerender } = render(draw(layers), { container: root });
  return (floating: ReactNode) => rerender(draw(floating));
}

const dialog = (title: string, zIndex?: SheetProps["zIndex"], children?: ReactNode) => (
  <BaseModal key={title} title={title} zIndex={zIndex} onRequestClose={() => {}}>
    <button type="button">{title} it</button>
    {children}
  </BaseModal>
);
/**
 * The text of the focused element, or its aria-label when it has none, as with the empty text
 * area.
 */
const name = () => document.activeElement?.textContent || document.activeElement?.getAttribute("aria-label");
/**
 * The option hidden lets the query find buttons that are shut off from assistive technology, which
 * is the very state asked about.
 */
const isOff = (text: string) => screen.getByRole("button", { name: text, hidden: true }).closest("[inert]") !== null;
const type = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key });
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

// Allow lies at 210 and the confirmation at its default of 130, so the later one opens underneath.
// The key "unseen" keeps that dialog mounted when Allow goes, and at the end the focus is back on
// Delete, where it began.
test("a dialog that opens under another waits for the focus and the keys until that one is gone", () => {
  const onConfirm = vi.fn();
  const show = open(null);
  screen.getByText("Delete").focus();
  const above = dialog("Allow", 210);
  const unseen = <ConfirmModal open title="Send?" body="" onConfirm={onConfirm} onClose={() => {}} />;
  show(above);
  show([above, <div key="unseen">{unseen}</div>]);
  expect([name(), isOff("Confirm"), isOff("Delete")]).toEqual(["Allow it", true, true]);
  show([<div key="unseen">{unseen}</div>]);
  // Its button only once somebody has seen it: the same Return must not press it as well.
  expect([document.activeElement?.matches("button"), isOff("Confirm")]).toEqual([false, false]);
  show(null);
  expect([name(), isOff("Delete")]).toEqual(["Delete", false]);
});

// Inner and the menu are given no level of their own and are written inside Outer. Outer's button
// is inert under Inner, while the menu leaves Inner in use.
test("what opens inside a dialog lies over it, and the dialog stays in use under a menu", () => {
  const menu = (
    <ContextMenu x={0} y={0} onClose={() => {}}>
      <RowMenuItem label="Rename" onClick={() => {}} />
    </ContextMenu>
  );
  open(dialog("Outer", 130, [dialog("Inner"), <div key="menu">{menu}</div>]));
  expect([isOff("Outer it"), isOff("Inner it"), screen.getByText("Rename").closest("[inert]") !== null]).toEqual([
    true,
    false,
    false,
  ]);
});

// The second key comes 500 ms after the first. The field still has the focus 500 ms after that key
// and has lost it at 800 ms, but to no button; closing the dialog gives it back.
test("letters that are being typed reach their field although a dialog opens, and never press its button", () => {
  const show = open(null);
  const field = screen.getByLabelText("Message");
  field.focus();
  type("a");
  show(<ConfirmModal open title="Use Tolvo here instead?" body="" onConfirm={() => {}} onClose={() => {}} />);
  pass(500);
  type(" ");
  pass(500);
  expect(document.activeElement).toBe(field);
  pass(300);
  expect(document.activeElement?.matches("button, textarea")).toBe(false);
  expect(isOff("Delete")).toBe(true);
  show(null);
  expect(document.activeElement).toBe(field);
});

// Firing an event answers false when its default was prevented. So the first Enter on the button
// passes, the repeated one is stopped, and a repeat in the text area passes. No layer is drawn
// here: the guard comes with the imports.
test("a key that is held presses no second button, and goes on writing", () => {
  render(
    <>
      <button type="button">Process</button>
      <textarea />
    </>,
  );
  const hold = (element: HTMLElement, repeat: boolean) => {
    element.focus();
    return fireEvent.keyDown(element, { key: "Enter", repeat });
  };
  const button = screen.getByRole("button");
  expect([hold(button, false), hold(button, true), hold(screen.getByRole("textbox"), true)]).toEqual([
    true,
    false,
    true,
  ]);
});

// Giving an anchor class makes covers false, leaving it out makes it true; the second drawing
// changes this on a drawer that is already open.
test("a drawer over a part of the window leaves the rest in use", () => {
  const drawer = (anchorClassName?: string) => (
    <Drawer open title="Party" onClose={() => {}} anchorClassName={anchorClassName} />
  );
  const show = open(drawer("fixed inset-x-0 bottom-0 top-20"));
  expect(isOff("Delete")).toBe(false);
  show(drawer());
  expect(isOff("Delete")).toBe(true);
});

const viewport = { width: 900, height: 600 };
// The gap to the button is 4 and the margin to the window 8. Under the button: 100 + 28 + 4 = 132,
// with 600 - 132 - 8 = 460 of room. Over it: 500 - 4 - 200 = 296. At the right edge: 900 - 200 - 8
// = 692. In the last row 360 below beats 188 above.
test.each([
  ["under its button", { left: 100, top: 100 }, { height: 200 }, { left: 100, top: 132, room: 460 }],
  ["over it at the window's foot", { left: 100, top: 500 }, { height: 200 }, { left: 100, top: 296, room: 488 }],
  ["inside the window at its right edge", { left: 850, top: 100 }, { height: 200 }, { left: 692, top: 132 }],
  ["where there is more room when it fits nowhere", { left: 8, top: 200 }, { height: 900 }, { top: 232, room: 360 }],
])("a menu opens %s", (_, at, size, place) => {
  const button = { width: 40, height: 28, ...at };
  // Only the fields that a row names are compared, so a row may leave out left or room.
  expect(placePopover(button, { width: 200, ...size }, viewport, "below", "left")).toMatchObject(place);
});

/**
 * Reads while drawing, so that an error is thrown where a boundary can catch it.
 */
function Badge({ read }: { read: () => string }) {
  return <span>{read()}</span>;
}

test("what is always there comes back by itself after a failure, and takes nothing along meanwhile", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const read = vi.fn(() => "3");
  read.mockImplementation(() => {
    throw new Error("The query failed.");
  });
  const show = open(null);
  show(
    <QuietBoundary section="badge">
      <Badge read={read} />
    </QuietBoundary>,
  );
  expect([screen.queryByText("3"), isOff("Delete")]).toEqual([null, false]);
  // The source is mended before the clock moves on; within these 5000 ms the boundary has to try
  // again without any press.
  read.mockImplementation(() => "3");
  pass(5000);
  expect(screen.getByText("3")).toBeTruthy();
  vi.restoreAllMocks();
});
