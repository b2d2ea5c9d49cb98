// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { monthOf } from "../../kit";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import { CalRow } from "./cal-row";
import { CalendarPage } from "./calendar-page";
import { MonthGrid } from "./month-grid";

/**
 * Mock factories are lifted above the imports, so the array they use must be hoisted too. Tests
 * change it in place with splice, because the mocked hook hands out this same array.
 */
const events = vi.hoisted((): CalendarEvent[] => []);
// The mocked add resolves without touching events, so a test of adding can look at the month that
// is shown but not for a new row.
vi.mock("./use-matter-events", () => ({ useMatterEvents: () => ({ events, add: async () => {} }) }));
vi.mock("../../platform/matter/use-may-write", () => ({ useMayWrite: () => ({ mayWrite: true }) }));
// With no entry in the address, the opening view depends on the events alone.
vi.mock("../../platform/use-entry-from-address", () => ({ useEntryFromAddress: () => undefined }));
vi.mock("../../platform/firm", () => ({ useSay: () => (text: string) => text }));
afterEach(cleanup);

/**
 * No confirmedAt is set, which the tests below rely on. The start is cut down to today's UTC
 * midnight, the form in which the grid's days are counted.
 */
const proposed = {
  _id: "e1",
  title: "Answer due",
  eventType: "filing_deadline",
  startAt: Math.floor(Date.now() / 86_400_000) * 86_400_000,
  source: "ai_generated",
  ruleReference: "Fed. R. Civ. P. 12(a)",
  caveat: "Counted from service on March 2",
} as unknown as CalendarEvent;

test("a press on a date in the month shows that date, and one on the day adds another", () => {
  const [onDay, onEvent] = [vi.fn(), vi.fn()];
  const shown = monthOf(proposed.startAt);
  render(<MonthGrid shown={shown} onTurn={vi.fn()} events={[proposed]} onDay={onDay} onEvent={onEvent} />);
  fireEvent.click(screen.getByRole("button", { name: "Answer due" }));
  expect(onEvent).toHaveBeenCalledWith(proposed);
  // The event's button is a sibling of the day's button, not its child, so the click must not
  // reach the day.
  expect(onDay).not.toHaveBeenCalled();
  // Day buttons are found by a name that ends in a year. Place 10 falls inside the month whatever
  // its first weekday, since at most six days of the month before lead the sheet.
  fireEvent.click(screen.getAllByRole("button", { name: /\d{4}$/ })[10] as HTMLElement);
  expect(onDay).toHaveBeenCalledOnce();
});

test("where a date comes from stays readable once it is confirmed", () => {
  render(<CalRow event={{ ...proposed, confirmedAt: 1 }} />);
  expect(screen.getByText("Fed. R. Civ. P. 12(a) · Counted from service on March 2")).toBeTruthy();
});

test("a deadline is marked as done where it stands, once, and a hearing is not", () => {
  const act = vi.fn(async () => {});
  const row = (change: Partial<CalendarEvent>) => (
    <CalRow event={{ ...proposed, ...change }} onFinish={act} onRemove={act} />
  );
  const { rerender } = render(row({}));
  fireEvent.click(screen.getByRole("button", { name: "Mark done" }));
  expect(act).toHaveBeenCalledOnce();
  // Each change alone must take the button away: a deadline already done, and an open event of
  // another type.
  for (const other of [{ closed: "done" }, { eventType: "hearing" }] as const) {
    rerender(row(other));
    expect(screen.queryByRole("button", { name: "Mark done" })).toBeNull();
  }
});

test.each([
  ["by its list while a date waits for a confirmation", {}, "List"],
  ["by its month once that date is not needed", { closed: "dismissed" as const }, "Month"],
])("the calendar opens %s", (_when, state, view) => {
  events.splice(0, events.length, { ...proposed, ...state });
  render(<CalendarPage matterId={"matter" as CalendarEvent["matterId"]} />);
  expect(screen.getByRole("button", { name: view, pressed: true })).toBeTruthy();
});

test("a date that was just added is in sight, also in another month", async () => {
  // Without events nothing waits for confirmation, so the page opens by month, where the heading
  // checked below stands.
  events.splice(0);
  render(<CalendarPage matterId={"matter" as CalendarEvent["matterId"]} />);
  fireEvent.click(screen.getByRole("button", { name: /Add event/ }));
  fireEvent.change(screen.getByLabelText("Title"), { target: { value: "Trial" } });
  fireEvent.change(screen.getByLabelText("Date"), { target: { value: "June 7, 2099" } });
  // The page's own button carries the same words; the last match is the one in the dialog, which
  // is rendered after it.
  fireEvent.click(screen.getAllByRole("button", { name: /Add event/ }).at(-1) as HTMLElement);
  // The month turns only after the awaited add, so the heading has to be waited for.
  expect(await screen.findByRole("heading", { name: "June 2099" })).toBeTruthy();
});
