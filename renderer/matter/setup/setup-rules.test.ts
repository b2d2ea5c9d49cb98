/*
 * Checks how fees are worded, how typed amounts are stored and when a limitation date counts
 * towards the setup. The tables hold partial objects that are cast to the full types, so a row
 * names just the fields that matter to it. Dates are built relative to today, which keeps the
 * results the same on whichever day the tests run.
 */
import { expect, test } from "vitest";
import { DAY_MS } from "../../../shared/day-ms";
import { startOfTodayUtc } from "../../kit";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { type FeeArrangement, feeText, hundredths } from "./fee-rules";
import { setupProgress } from "./setup-rules";

// Whole amounts drop their decimals and others show two: 150,000 cents read $1,500, 28,750 read
// $287.50.
test.each([
  [{ arrangementType: "contingency", contingencyBps: 3300 }, "Contingency · 33%"],
  [{ arrangementType: "contingency", contingencyBps: 3350 }, "Contingency · 33.50%"],
  [{ arrangementType: "hourly", hourlyRateCents: 150_000 }, "Hourly · $1,500/hr"],
  [{ arrangementType: "hourly", hourlyRateCents: 28_750 }, "Hourly · $287.50/hr"],
  [{ arrangementType: "retainer", retainerCents: 25_050 }, "Retainer · $250.50"],
  [{ arrangementType: "pro_bono" }, "Pro bono"],
])("%j reads %s", (fee, text) => expect(feeText(fee as FeeArrangement)).toBe(text));

test.each([
  ["12.5", 1250],
  ["0", undefined],
  ["", undefined],
])("the amount %j is stored as %s", (typed, stored) => expect(hundredths(typed)).toBe(stored));

const florida = { incidentDate: "2026-01-05", matterType: "pi", jurisdiction: "FL" };
/**
 * Day 0 is today, -1 yesterday. The fields come last in the object, so they can replace the source
 * or add a closing.
 */
const limitation = (days: number, fields: Partial<CalendarEvent> = {}) =>
  ({
    eventType: "statute_of_limitations",
    startAt: startOfTodayUtc() + days * DAY_MS,
    source: "user_entered",
    ...fields,
  }) as CalendarEvent;
const found = { source: "ai_generated" } as const;

// No row has a client, fee or letter, so the number of finished items is the limitation date
// alone: 0 or 1.
test.each([
  ["nothing has come", {}, undefined, 0],
  ["an incident date alone has put nothing on the calendar", florida, [], 0],
  ["its computed date counts unconfirmed", florida, [limitation(90, found)], 1],
  ["what the assistant found does not", {}, [limitation(90, found)], 0],
  ["a date that a lawyer entered counts, also today", {}, [limitation(0)], 1],
  ["one that has passed does not", florida, [limitation(-1), limitation(90)], 0],
  ["until it was met", florida, [limitation(-1, { closed: "done" })], 1],
  ["or isn't needed", { ...florida, solWaived: true }, [limitation(-1, { closed: "dismissed" })], 1],
  ["a waiver counts without a date", { solWaived: true }, [], 1],
  ["and no longer when a date runs", { solWaived: true }, [limitation(-1)], 0],
])("%s", (_, matter, events, done) => {
  expect(setupProgress({ matter: matter as MatterRecord, events }).done).toBe(done);
});
