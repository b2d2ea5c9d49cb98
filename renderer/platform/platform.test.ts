/*
 * Checks plain lookups without drawing anything: the words and the forum that an edition shows,
 * and how a matter's status and rights read when nothing is known of them.
 */
import { expect, test } from "vitest";
import { matterTypeLabel, PRACTICE_LABEL, showsForum } from "../../shared/editions";
import { statusWord } from "./matter/matter-record";
import { isMatterAdmin, mayAsk } from "./matter/matter-rights";

test("each edition has its own words, and borrows the other's for what it lacks", () => {
  // "odd" has no label in either edition, so the id itself comes back.
  const labels = ["civil", "pi", "privacy", "odd"].map((id) => matterTypeLabel("in_house", id));
  expect(labels).toEqual(["Disputes", "Personal injury", "Privacy & data", "odd"]);
  expect(PRACTICE_LABEL.civil).toBe("Civil");
  expect([showsForum("firm"), showsForum("in_house", "civil"), showsForum("in_house")]).toEqual([true, true, false]);
});

test("what is not said about a matter counts as its careful reading", () => {
  expect([statusWord("archived"), statusWord("on_hold")]).toEqual(["closed", "on hold"]);
  // Unknown rights allow asking, but never administration.
  expect([mayAsk(undefined), mayAsk(null), isMatterAdmin(null)]).toEqual([true, true, false]);
});
