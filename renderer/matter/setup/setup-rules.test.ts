import { expect, test } from "vitest";
import type { CalendarEvent } from "../../platform/calendar-events";
import type { MatterRecord } from "../../platform/matter-record";
import { type FeeArrangement, feeText, hundredths } from "./fee-rules";
import { setupProgress } from "./setup-rules";

test.each([
  [{ arrangementType: "contingency", contingencyBps: 3300 }, "Contingency · 33%"],
  [{ arrangementType: "contingency", contingencyBps: 3350 }, "Contingency · 33.50%"],
  [{ arrangementType: "hourly", hourlyRateCents: 150_000 }, "Hourly · $1500/hr"],
  [{ arrangementType: "retainer", retainerCents: 25_050 }, "Retainer · $250.50"],
  [{ arrangementType: "pro_bono" }, "Pro bono"],
])("%j reads %s", (fee, text) => expect(feeText(fee as FeeArrangement)).toBe(text));

test.each([
  ["12.5", 1250],
  ["0", undefined],
  ["", undefined],
])("the amount %j is stored as %s", (typed, stored) => expect(hundredths(typed)).toBe(stored));

const injury = { incidentDate: "2026-01-05", matterType: "pi" };
const event = (fields: Partial<CalendarEvent>) => fields as CalendarEvent;

test.each([
  ["nothing has come", {}, 0],
  ["an incident date counts where the deadline follows from it", { ...injury, jurisdiction: "FL" }, 1],
  ["elsewhere it doesn't", { ...injury, jurisdiction: "TN" }, 0],
  ["and the step can be waived there", { ...injury, jurisdiction: "TN", solWaived: true }, 1],
  ["a waiver counts", { solWaived: true }, 1],
  ["a deadline that a lawyer entered counts", {}, 1, event({ source: "user_entered" })],
  ["one that nobody has checked does not", {}, 0, event({ source: "ai_generated" })],
])("%s", (_, matter, done, limitation?: CalendarEvent) => {
  expect(setupProgress({ matter: matter as MatterRecord, limitation }).done).toBe(done);
});
