// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { StatBar } from "./stat-bar";

// `useSay` hands the text back unchanged, so the bar renders without any firm behind it.
vi.mock("../../platform/firm", () => ({ useSay: () => (text: string) => text }));

test("nothing is called overdue or not before it is known", () => {
  // Without figures the caption must stay blank, although the component counts a missing `overdue`
  // as 0; only a 0 that was answered may read "none overdue".
  const { rerender } = render(<StatBar seesAll />);
  expect(screen.queryByText(/overdue/)).toBeNull();
  const figures = { activeMatters: 1, deadlinesThisWeek: 0, overdue: 0, openTasks: 0, workProduct: 0 };
  rerender(<StatBar seesAll figures={figures} />);
  expect(screen.getByText("none overdue")).toBeTruthy();
  rerender(<StatBar seesAll figures={{ ...figures, overdue: 2 }} />);
  expect(screen.getByText("2 overdue")).toBeTruthy();
});
