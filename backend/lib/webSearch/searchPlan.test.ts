/*
 * Pins down which searches come out of a request by rules alone, and what is kept of a model's
 * answer. The table compares only the texts for the web source, while the later tests look at
 * source and place too.
 */
import { expect, test } from "vitest";
import { planByRules, readPlan } from "./searchPlan";

// A subject of several words gives a quoted search and then a plain one; without such a subject
// there is one search per question. The order counts in the comparison.
test.each([
  [
    "Please find code violations at Oakwood Apartments, Boca Raton, since 2022",
    ['"Oakwood Apartments" code violations Boca Raton', "Oakwood Apartments code violations Boca Raton"],
  ],
  ["permits of Harlow  Freight Lines", ['"Harlow Freight Lines" permits', "Harlow Freight Lines permits"]],
  [
    "Can you look up whether Bank of America was sued in Miami, FL?",
    ['"Bank of America" sued Miami FL', "Bank of America sued Miami FL"],
  ],
  ["who owns 1418 Lamont Street", ['"1418 Lamont Street" owns', "1418 Lamont Street owns"]],
  ["elevator accidents more recent, only court records", ["elevator accidents court records"]],
  ["weather", ["weather"]],
  ["Roof collapse reports; elevator accidents", ["Roof collapse reports", "elevator accidents"]],
])("%s", (ask, texts) => {
  expect(planByRules(ask, ["web"]).map(({ text }) => text)).toEqual(texts);
});

test("dockets are found by their parties, public records by their place", () => {
  expect(planByRules("lawsuits against Hartwell Bakehouse, LLC in Washington", ["dockets", "records"])).toEqual([
    { source: "dockets", text: "Hartwell Bakehouse LLC" },
    { source: "records", text: "Hartwell Bakehouse LLC lawsuits Washington public records", place: "Washington" },
  ]);
});

test("of a model's plan only what was asked for counts", () => {
  // Only the first entry survives, with its spaces tidied: dockets weren't asked for, the third
  // has no text, and null gives nothing.
  const plan = [
    { source: "web", text: " roof  permits " },
    { source: "dockets", text: "Kern" },
    { source: "web" },
    null,
  ];
  expect(readPlan(`Here you are:\n${JSON.stringify(plan)}`, ["web"])).toEqual([
    { source: "web", text: "roof permits" },
  ]);
  // Brackets around something that isn't JSON must give an empty plan instead of an error.
  expect(readPlan("[not a plan]", ["web"])).toEqual([]);
});
