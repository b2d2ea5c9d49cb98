/*
 * Checks how a draft is followed, from plain data: which revision is offered, whether it opens,
 * asks or does nothing, which papers came of one turn, and which is newest.
 */
import { expect, test } from "vitest";
import { areOfOneTurn, type Draft, draftChangedElsewhere, draftSwitchDecision, newestDraft } from "./follow-rules";

const draft = (_id: string, revisedAt: number, revisedBy = "Tolvo") =>
  ({ _id, filename: `${_id}.docx`, createdAt: 1, versionMeta: { versionNumber: 2, revisedBy, revisedAt } }) as Draft;

// With a baseline of 3, a revision at 3 is too old. "c" is later than "b" but Ann's, and the open
// draft never offers itself.
test.each([
  ["the latest of Tolvo's", [draft("open", 9), draft("a", 5), draft("b", 7), draft("c", 8, "Ann")], "b"],
  ["none before the document was opened", [draft("open", 9), draft("a", 3)], undefined],
  ["none while an upload is open", [draft("a", 5)], undefined],
])("of revised drafts %s is offered", (_, drafts, id) => {
  expect(draftChangedElsewhere({ drafts, baseline: 3, openDocumentId: "open" })?.documentId).toBe(id);
});

// The order of the checks matters: the open draft yields "none" even under "always", and with
// nothing open there is no question to ask.
test.each([
  [{ openId: "a", candidateId: "a", pref: "always" }, "none"],
  [{ openId: undefined, candidateId: "a", pref: "ask" }, "open"],
  [{ openId: "b", candidateId: "a", pref: "always" }, "open"],
  [{ openId: "b", candidateId: "a", pref: "ask" }, "ask"],
  [{ openId: "b", candidateId: "declined", pref: "ask" }, "none"],
] as const)("%j: %s", (facts, decision) => {
  expect(draftSwitchDecision({ ...facts, declined: ["declined"] })).toBe(decision);
});

test("only papers that came of one turn belong together", () => {
  const made = (_id: string, generatedFromMessageId?: string) =>
    ({ ...draft(_id, 1), generatedFromMessageId }) as Draft;
  // The last two have no message, and two unknown turns must not pass for the same one.
  const drafts = [made("motion", "m1"), made("order", "m1"), made("memo", "m2"), made("old"), made("older")];
  const pairs = [
    ["motion", "order"],
    ["motion", "memo"],
    ["old", "older"],
    [undefined, "motion"],
  ];
  expect(pairs.map((pair) => areOfOneTurn(drafts, pair))).toEqual([true, false, false, false]);
  // Without `isSameTurn` these facts would give "ask".
  expect(
    draftSwitchDecision({ openId: "motion", candidateId: "order", pref: "ask", declined: [], isSameTurn: true }),
  ).toBe("none");
});

test("of drafts made at the same moment the earlier in the list is the newest", () => {
  // The first of two equals stays, because a later one must be strictly newer.
  const drafts = [{ createdAt: 1 }, { createdAt: 4, name: "first" }, { createdAt: 4 }];
  expect(newestDraft(drafts)).toBe(drafts[1]);
});
