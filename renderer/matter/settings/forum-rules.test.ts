/*
 * Pins down the line that courtNote returns for a court system and state, including a system that
 * gets no line at all.
 */
import { expect, test } from "vitest";
import { courtNote } from "./forum-rules";

// Florida has courts listed and Texas has none, so the same “state” system leads to two different
// texts.
test.each([
  ["state", "FL", "Florida state courts. Switch to Federal for the federal districts."],
  ["state", "TX", "No court list for Texas yet — type the court as it appears in the caption."],
  ["state", undefined, "Pick the jurisdiction first."],
  ["federal", "FL", "Federal districts in this state. Clear the jurisdiction to see all 94."],
  ["federal", undefined, "All 94 federal districts."],
  ["none", "FL", undefined],
])("%s in %s: %s", (courtSystem, stateCode, note) => expect(courtNote({ courtSystem, stateCode })).toBe(note));
