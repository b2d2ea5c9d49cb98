/*
 * Checks that the in-house wording replaces whole phrases, keeps capitals and inserted names, and
 * that the firm's wording changes nothing.
 */
import { expect, test } from "vitest";
import { SAY } from "./edition-words";

test("a legal department reads the texts in its own words, and names in them as they are", () => {
  const say = SAY.in_house;
  // Each key is the text put in, its value what must come out; "Confirm it" holds "firm" inside a
  // word.
  const texts = {
    "Client documents": "Company documents",
    "Ask a firm admin.": "Ask an admin.",
    "Your firm’s opposing party": "Your legal department’s counterparty",
    "Attorney–client privilege": "Attorney–client privilege",
    "Confirm it": "Confirm it",
    "Bring your caseload in": "Bring your matters in",
  };
  expect(Object.keys(texts).map((text) => say(text))).toEqual(Object.values(texts));
  expect(say`The client “${"Client Firm LLP"}” \\ the firm`).toBe(
    "The company “Client Firm LLP” \\ the legal department",
  );
  // Even unchanged wording has to put a template's pieces and values together.
  expect(SAY.firm`The client of ${"a"} firm`).toBe("The client of a firm");
});
