// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { CalendarEvent } from "../../platform/calendar-events";
import { CalRow } from "./cal-row";
import { MonthGrid } from "./month-grid";

afterEach(cleanup);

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
  render(<MonthGrid events={[proposed]} onDay={onDay} onEvent={onEvent} />);
  fireEvent.click(screen.getByRole("button", { name: "Answer due" }));
  expect(onEvent).toHaveBeenCalledWith(proposed);
  expect(onDay).not.toHaveBeenCalled();
  fireEvent.click(screen.getAllByRole("button", { name: /\d{4}$/ })[10] as HTMLElement);
  expect(onDay).toHaveBeenCalledOnce();
});

test("where a date comes from stays readable once it is confirmed", () => {
  render(<CalRow event={{ ...proposed, confirmedAt: 1 }} />);
  expect(screen.getByText("Fed. R. Civ. P. 12(a) · Counted from service on March 2")).toBeTruthy();
});
