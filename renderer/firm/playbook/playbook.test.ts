// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { source } from "./firm-memory-origin";
import { patternText } from "./proposal-text";
import { compose } from "./quick-start-questions";
import { CLOSE_MS, useLingering } from "./use-lingering";

test("answers become a playbook in the order of the questions, and unanswered ones leave nothing", () => {
  // The keys stand in another order than the questions, to prove that the order comes from the
  // questions. " \n" is blank once trimmed and loses its heading; the blank line inside "limits"
  // survives.
  const answers = { limits: "\n Ask first.\n\nAlways. ", style: "Plain English.", practice: " \n" };
  expect(compose(answers, "firm")).toBe(
    "# Firm playbook\n\n## House style\n\nPlain English.\n\n## Hard limits\n\nAsk first.\n\nAlways.\n",
  );
});

test("a proposal tells what the team did and its two commonest reasons", () => {
  // "weather" has no label and appears as it is; "other" is third and falls away.
  const basisCounts = [
    { basis: "counterparty_leverage", count: 3 },
    { basis: "weather", count: 2 },
    { basis: "other", count: 1 },
  ];
  expect(patternText({ direction: "conceded_beyond_standard", count: 5, matterCount: 1, basisCounts })).toBe(
    "The team conceded beyond the standard in 5 reviews across 1 matter — most common basis: counterparty leverage (3), weather (2).",
  );
  // "both" has no wording of its own and takes the general one, and without bases the part after
  // the dash is gone.
  expect(patternText({ direction: "both", count: 1, matterCount: 0, basisCounts: [] })).toBe(
    "The team deviated inconsistently in 1 review across 0 matters.",
  );
});

test("a note says who wrote it, and where when that is known", () => {
  // Months count from zero, so 2 is March. The date is built in local time.
  const createdAt = new Date(2026, 2, 5).getTime();
  expect(source({ writtenBy: "agent", inSessionOf: "Ana", fromMatter: "Reyes", createdAt })).toBe(
    "Written by Tolvo while working with Ana · in Reyes · Mar 5, 2026",
  );
  expect(source({ writtenBy: "person", inSessionOf: undefined, fromMatter: undefined, createdAt })).toBe(
    "Saved earlier · Mar 5, 2026",
  );
});

test("a note that left keeps its place until it has closed, unless it comes back", () => {
  vi.useFakeTimers();
  const rows = [1, 2, 3].map((createdAt) => ({ _id: `note-${createdAt}`, createdAt }));
  const [, middle, newest] = rows;
  const { result, rerender } = renderHook(useLingering, { initialProps: rows });
  // A row that is leaving shows as a negative number, so order and state fit into one list.
  const shown = () => result.current.map(({ createdAt, leaving }) => (leaving ? -createdAt : createdAt));
  rerender([newest, middle].flatMap((row) => row ?? []));
  rerender([newest].flatMap((row) => row ?? []));
  expect(shown()).toEqual([3, -2, -1]);
  // The middle row comes back while its timer still runs. The timer must then remove only the
  // oldest row, which is still leaving.
  rerender([newest, middle].flatMap((row) => row ?? []));
  act(() => void vi.advanceTimersByTime(CLOSE_MS));
  expect(shown()).toEqual([3, 2]);
  vi.useRealTimers();
});
