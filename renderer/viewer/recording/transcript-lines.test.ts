/*
 * Checks, without a player or backend, how stamped lines become captions, which lines a quote
 * marks, and when an expired address is renewed.
 */
import { expect, test } from "vitest";
import { decideMediaError } from "./playback-errors";
import { buildCaptions, clock, lineTimestampSeconds, quotedLines } from "./transcript-lines";

// "Heard" is dropped because the next stamp is the same second; the wordless line at 12 makes no
// cue but ends the one before.
test("captions last until the next stamp, and the last one for six seconds", () => {
  expect(
    buildCaptions(
      "[00:00:05] spk_0: Good morning.\n[00:00:09] spk_1: Heard\n[00:00:09] spk_1: Morning.\n[00:00:12] \nno stamp",
    ),
  ).toBe(
    "WEBVTT\n\n00:00:05.000 --> 00:00:09.000\nSPK 0: Good morning.\n\n00:00:09.000 --> 00:00:12.000\nSPK 1: Morning.",
  );
  expect(buildCaptions("[no audio track]")).toBeUndefined();
  expect([clock(3725.9), clock(-1), lineTimestampSeconds(" [01:00:01] x")]).toEqual(["01:02:05", "00:00:00", 3601]);
});

/**
 * The last three lines share one time and so form one turn.
 */
const LINES = [
  { t: 1, text: "MARSH: Is this your van?" },
  { t: 4, text: "DALE: I was looking at the next stop" },
  { t: 4, text: "on the tablet. I did not see" },
  { t: 4, text: "her until I hit her." },
];

// A quote across two lines marks the whole turn; 01:00:00 lies beyond the last turn's minute.
test.each([
  ["is this your van", [0]],
  ["next stop on the tablet", [1, 2, 3]],
  ["the light was green", []],
  ["00:00:02", [0]],
  ["00:00:09", [1, 2, 3]],
  ["01:00:00", []],
])("“%s” stands in the lines %s", (quote, places) => expect([...quotedLines(LINES, quote).places]).toEqual(places));

// An expiry at 20 000 is within the 30-second window at time 0; one at 300 000 isn't.
test.each([
  ["ran out", { code: 2, expiresAt: 20_000, now: 0, isResigned: false }, "resign"],
  ["ran out again at once", { code: 2, expiresAt: 20_000, now: 0, isResigned: true }, "network"],
  ["is still good", { code: 2, expiresAt: 300_000, now: 0, isResigned: false }, "network"],
  ["holds another format", { code: 4, expiresAt: 0, now: 1, isResigned: false }, "unsupported"],
] as const)("when the address %s", (_, error, decision) => expect(decideMediaError(error)).toBe(decision));
