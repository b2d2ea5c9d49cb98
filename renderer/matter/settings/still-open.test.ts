/*
 * Checks `stillOpen` against a fixed clock: once with something in every group, once with nothing
 * left to do. Whole results are compared, so the order of the groups and their wording count, too.
 */
import { expect, test } from "vitest";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import { stillOpen } from "./still-open";

/**
 * Nine in the evening of March 8, local time, while events start at midnight UTC. At UTC-5 it is
 * already 02:00 UTC on March 9, yet the hearing of that day must not be overdue.
 */
const NOW = new Date(2027, 2, 8, 21).getTime();
const event = (title: string, day: number, eventType: CalendarEvent["eventType"], closed?: "done") =>
  ({ title, startAt: Date.UTC(2027, 2, day), eventType, closed }) as CalendarEvent;

type Requests = Parameters<typeof stillOpen>[3];
const asked = (recipientName: string, live: boolean) => ({ recipientName, live }) as Requests["requests"][number];

test("a closing file names its dates, tasks and unsaved drafts, and what others still send", () => {
  const events = [
    event("Answer due", 5, "filing_deadline"),
    event("Met", 6, "filing_deadline", "done"),
    event("Past hearing", 7, "hearing"),
    event("Motion hearing", 9, "hearing"),
  ];
  // The first is the deadline from above, which must not turn up again under "Tasks".
  const tasks = [
    { title: "Answer due", isTask: false },
    { title: "Call the clerk", isTask: true },
  ];
  const pending = [{ filename: "W-2.pdf" }] as Requests["pending"];
  const requests = [asked("Ann Ruiz", true), asked("Tom Brandt", false)];
  expect(stillOpen(events, tasks, ["Brief.docx"], { requests, pending }, NOW)).toEqual([
    { label: "Dates", names: ["Mar 5, 2027: Answer due (overdue)", "Mar 9, 2027: Motion hearing"] },
    { label: "Tasks", names: ["Call the clerk"] },
    { label: "Drafts with unsaved edits", names: ["Brief.docx"] },
    { label: "Open file requests", names: ["Ann Ruiz"] },
    { label: "Files awaiting review", names: ["W-2.pdf"] },
  ]);
  // A past hearing is nothing to do, and groups without names are left out.
  const nothing = { requests: [], pending: [] };
  expect(stillOpen([event("Past hearing", 7, "hearing")], [], [], nothing, NOW)).toEqual([]);
});
