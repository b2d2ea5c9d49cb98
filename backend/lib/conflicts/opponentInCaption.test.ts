/*
 * Checks which side of a "v." caption is read as the client's opponent, and when none is named, by
 * running captions through the matcher for a fixed client.
 */
import { expect, test } from "vitest";
import { opponentInCaption } from "./opponentInCaption";

// "Reyes v. Birch Supply" gives undefined because neither side matches the client: both score 0,
// and a tie names nobody. "Lease of the mill" never splits in two.
test.each([
  ["Vantrell Industries v. Birch Supply (appeal)", "Birch Supply"],
  ["Birch Supply vs. Vantrell Industries, Inc.", "Birch Supply"],
  ["VANTRELL INDUSTRIES VS BIRCH SUPPLY", "BIRCH SUPPLY"],
  ["Vantrell Industries Vs. Birch Supply", "Birch Supply"],
  ["Birch Supply -v- Vantrell Industries", "Birch Supply"],
  ["Birch Supply, Inc. v. Vantrell Industries, No. 26-cv-17", "Birch Supply, Inc."],
  ["Vantrell Industries v. Birch Supply, Case No. 26-cv-17", "Birch Supply"],
  // Of one house, and yet on two sides
  ["Vantrell Industries v. Vantrell International", "Vantrell International"],
  ["Vantrell Industries v. Vantrell Industries LLC", undefined],
  ["Reyes v. Birch Supply", undefined],
  ["Lease of the mill", undefined],
])("against a client Vantrell Industries, %s names %s", (matter, opponent) => {
  expect(opponentInCaption(matter, { name: "Vantrell Industries" })).toBe(opponent);
});

test("a case may call the client by the first word of their name", () => {
  const client = { name: "Harlow Freight Lines" };
  // "Harlow" equals the client's first word; "Freight" is the second.
  expect(opponentInCaption("Harlow v. Zorin Pharma", client)).toBe("Zorin Pharma");
  expect(opponentInCaption("Freight v. Zorin Pharma", client)).toBeUndefined();
});
