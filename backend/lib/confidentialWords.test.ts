/*
 * Tries both checks on short texts: one looks for a text's word runs in a deal's paper, the other
 * for the words that name a party.
 */
import { expect, test } from "vitest";
import { createLiftedTextCheck, createPartyCheck } from "./confidentialWords";

const deal =
  "12.2 Supplier's total liability shall not exceed the fees paid by Calloway in the twelve months before the claim arose.";
const standard =
  "Liability is capped at the fees paid in the twelve months before the claim arose, with no exceptions.";

// A run is ten words, or the whole text if shorter, with six as the least: the third text matches
// with all its eight, the fourth shares only six of the ten it needs.
test.each([
  ["Supplier's total LIABILITY shall not exceed the fees\npaid by Calloway in any year.", true],
  ["The total liability of either side is capped at twice the yearly fees.", false],
  ["The fees paid by Calloway in the twelve.", true], // all there is
  ["Cap it at the fees paid by Calloway in a year.", false],
  ["Twice the fees.", false],
])("%j is lifted: %s", (text, isLifted) => expect(Boolean(createLiftedTextCheck(text, [])(deal))).toBe(isLifted));

// Runs reaching into the fraud sentence stay suspect, but the page lacks them.
test("the firm may keep its own words, also where a deal uses them", () => {
  const text = `${standard} Fraud is excepted.`;
  const page = `As agreed: ${standard}`;
  expect(createLiftedTextCheck(text, [])(page)).toBeDefined();
  expect(createLiftedTextCheck(text, [standard])(page)).toBeUndefined();
});

// A hit needs a space or a capital: a lone "price" wouldn't name Mark Price.
test.each([
  ["Liability of Calloway Farms is capped.", "Calloway Farms, Inc.", "Calloway Farms"],
  ["Twice the yearly fees, as Calloway agreed.", "Calloway Farms, Inc.", "Calloway"],
  ["The landlord bears what Ms. Reyes could not.", "Elena Reyes", "Ms. Reyes"],
  ["The price rises once a year.", "Mark Price", undefined],
  ["Each party may end it on thirty days' notice.", "Party City, Inc.", undefined],
])("%j names %s: %s", (text, name, words) => expect(createPartyCheck(text)({ name })).toBe(words));
