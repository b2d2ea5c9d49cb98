/*
 * Checks on small transcripts when the layout puts a speaker's name before a line.
 */
import { expect, test } from "vitest";
import { layOutTranscript } from "./transcripts";

const LINES = "[00:00:01] Is this your van?\n[00:00:04] Yes.\n[00:00:05] It is.\n[00:00:09] And yours?";
const textsOf = (text: string, speakers: Parameters<typeof layOutTranscript>[1]) =>
  layOutTranscript(text, speakers).flatMap((page) => page.lines.map((line) => line.text));

test("names stand where the voice changes, and only once they are confirmed", () => {
  const speakers = [
    { key: "spk_0", name: "Officer Marsh" },
    { key: "spk_1", role: "driver" },
  ];
  // One entry for each spoken line: the second "spk_1" adds no name because the voice goes on, and
  // the empty key reads "Unidentified".
  const turns = ["spk_0", "spk_1", "spk_1", ""];
  expect(textsOf(LINES, { status: "proposed", speakers, turns })[0]).toBe("Is this your van?");
  expect(textsOf(LINES, { status: "confirmed", speakers, turns })).toEqual([
    "Officer Marsh: Is this your van?",
    "driver: Yes.",
    "It is.",
    "Unidentified: And yours?",
  ]);
  // A label in the line itself needs no confirmed speakers.
  expect(textsOf("[00:00:01] spk_1: Yes.", null)).toEqual(["Speaker 1: Yes."]);
});
