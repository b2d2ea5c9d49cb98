/*
 * Runs one cast through proposedSide twice, with and without a known client, and compares the
 * sides by position, so the expected lists must keep the order of the cast.
 */
import { expect, test } from "vitest";
import { proposedSide } from "./proposed-side";

const cast = [
  { name: "VEGA TILE, LLC", role: "plaintiff" },
  { name: "Harborline, Inc.", role: "defendant" },
  { name: "Marisol Vega", role: "Plaintiff" },
  { name: "Lorraine Pitt", role: "counsel" },
  { name: "M. K. Sorensen, J." },
  { name: "Dana Reed", role: "witness" },
  { name: "Owen Hale", role: "Counsel for defendant" },
  { name: "Ada Marlow", role: "Attorney for the Plaintiff" },
];
/**
 * Spelled unlike "VEGA TILE, LLC" in the cast on purpose of the match: Harborline becomes the
 * opposing party only if both spellings give the same key.
 */
const client = { name: "Vega Tile LLC", role: "client" } as const;

test("somebody from the papers is put on the side that they give, or on none", () => {
  const sides = (people: Parameters<typeof proposedSide>[2]) => cast.map((each) => proposedSide(each, cast, people));
  expect(sides([client])).toEqual([
    undefined,
    "opposing_party",
    undefined,
    undefined,
    undefined,
    "witness",
    "opposing_counsel",
    undefined,
  ]);
  // Without the client among the people nobody knows which side is the firm's.
  expect(sides([])).toEqual([undefined, undefined, undefined, undefined, undefined, "witness", undefined, undefined]);
});
