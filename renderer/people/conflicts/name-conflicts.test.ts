/*
 * Checks how the hits of a name search become lines for the reader: folded by role, put into
 * words, and tested for a clash of sides. The tests build their hits with one small factory and
 * hand them straight to the rule functions, so nothing is rendered and no backend is asked.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { type ConflictHit, foldHits, placesOf, sidesClash } from "./name-conflict-rules";

/**
 * Hits from here all carry the same party id, so they count as one person. The full name scores 1
 * and the surname alone 0.75; without a matter the key is left out altogether.
 */
const hit = (matchedRole: ConflictHit["matchedRole"], matter?: string, matchedQueryName = "Velt"): ConflictHit => ({
  matchedPartyId: "velt" as Id<"parties">,
  matchedPartyName: "Mara Velt",
  matchedQueryName,
  score: matchedQueryName === "Mara Velt" ? 1 : 0.75,
  matchType: "fuzzy",
  matchedRole,
  ...(matter && { matchedMatterId: matter as Id<"projects"> }),
});

test("somebody on many matters is one line for each role of theirs", () => {
  // The three client hits name only two matters, since b is found under both spellings: the count
  // is 2, and the score is the better of 0.75 and 1.
  const hits = [hit("client", "a"), hit("client", "b"), hit("client", "b", "Mara Velt"), hit("witness", "b")];
  expect(foldHits(hits).map((found) => [found.hit.matchedRole, found.matters, found.hit.score])).toEqual([
    ["client", 2, 1],
    ["witness", 1, 0.75],
  ]);
  // As the client's own name it is no conflict, as the other side's it is.
  expect(foldHits([hit("client", "a"), hit("client", "a", "Mara Velt")], ["Mara Velt"])).toHaveLength(2);
  const former = placesOf(0, { isFormer: true });
  expect(placesOf(0, { notCompared: 1299 })).toBe("people of such names: 1,299, too many to look up one by one");
  expect([placesOf(0), former, placesOf(0, { isDeleted: true }), placesOf(1), placesOf(3)]).toEqual([
    "of the firm, without a matter at present",
    "of the firm in the past",
    "of the firm, deleted but not erased yet",
    "on another matter",
    "on 3 other matters",
  ]);
});

test("a place on the matter itself is none on another one", () => {
  // One role would fold into one line, but the third argument sets matter a apart from b.
  const hits = [hit("opposing_party", "a"), hit("opposing_party", "b")];
  expect(foldHits(hits, [], "a").map(({ isHere, matterIds }) => [isHere, matterIds])).toEqual([
    [true, ["a"]],
    [false, ["b"]],
  ]);
});

test("a colleague from another firm is no client", () => {
  // Just the text before the first full stop is compared below, so the rest of the reason may be
  // reworded freely.
  const reasons = (["client", "co_counsel"] as const).map((role) => sidesClash(hit(role, "a"), ["Velt"]));
  expect(reasons.map((reason) => reason?.split(".")[0])).toEqual([
    "This person is the firm's client on another matter",
    "This person is the firm's co-counsel on another matter",
  ]);
});
