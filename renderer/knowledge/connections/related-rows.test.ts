/*
 * Checks how pools, links and same-client matters merge into one list of rows, and how a section's
 * short texts are worded. The builders `pool` and `link` fill in a whole record, so a case names
 * just the fields it is about. Rows are built with a wording function from SAY, which lets the
 * same link be read in a firm's words and in a legal department's. The count and the summary are
 * tested on small literals instead.
 */
import { expect, test } from "vitest";
import { SAY } from "../../../shared/edition-words";
import { connectionCount, connectionSummary, type MatterLink, type MatterPool, relatedRows } from "./related-rows";

/**
 * Members start as "on_hold", so a row with another status must have taken it from the firm's
 * list.
 */
const pool = (poolId: string, ...ids: string[]) =>
  ({
    poolId,
    name: `Pool ${poolId}`,
    members: ids.map((_id) => ({ _id, name: _id, status: "on_hold", mayOpen: true })),
    crossClient: false,
    conflictReviewed: false,
    corpusActive: true,
  }) as unknown as MatterPool;
/**
 * `change` is spread last and replaces whole fields: a case that closes the other matter has to
 * give its _id and name again.
 */
const link = (id: string, change: Partial<MatterLink> = {}) =>
  ({
    associationId: `link-${id}`,
    otherMatter: { _id: id, name: id, mayOpen: true },
    type: "appeal_of",
    directed: true,
    viewedIsFrom: true,
    shareCorpus: true,
    corpusActive: true,
    crossClient: false,
    conflictReviewed: false,
    ...change,
  }) as unknown as MatterLink;

test("each matter stands once: pools first, then links, then what is not connected", () => {
  // Eight entries go in and five come out: "two" is in both pools, "one" is also a link, and
  // "three" also shares the client.
  const rows = relatedRows(
    {
      pools: [pool("A", "one", "two"), pool("B", "two", "three")],
      links: [link("one"), link("four")],
      sameClient: [{ _id: "three" }, { _id: "five" }] as never,
      firmMatters: [{ _id: "one", matterType: "real_estate", status: "active", firmRole: "observer" }] as never,
    },
    SAY.firm,
  );
  expect(rows.map(({ matterId, connection }) => `${matterId} ${connection.kind}`)).toEqual([
    "one pool",
    "two pool",
    "three pool",
    "four link",
    "five apart",
  ]);
  expect(rows.map(({ isReached }) => isReached)).toEqual([true, true, true, true, false]);
  expect(rows[0]).toMatchObject({ matterType: "real_estate", status: "active", observed: true });
  // "two" is missing from the firm's list, so the member's own status stays, and the first of its
  // two pools gives the stamp.
  expect(rows[1]).toMatchObject({ status: "on_hold", observed: false, stamp: "Pool A · pool" });
});

test.each([
  [{}, "linked · corpus shared", "Appeal of · corpus shared with the agent"],
  [
    { viewedIsFrom: false, note: "On costs" },
    "linked · corpus shared",
    "Appeal of ← · corpus shared with the agent · On costs",
  ],
  [
    { otherMatter: { _id: "x", name: "x", mayOpen: false } },
    "linked · corpus shared",
    "Appeal of · you can’t open it, so Tolvo doesn’t read it for you",
  ],
  [{ shareCorpus: false, corpusActive: false }, "linked only", "Appeal of · corpus not shared"],
  [
    { crossClient: true, corpusActive: false },
    "linked · review conflicts",
    "Appeal of · different client — review before the agent uses it",
  ],
  [
    { crossClient: true, corpusActive: false, shareCorpus: false },
    "linked · review conflicts",
    "Appeal of · corpus not shared",
  ],
  [{ crossClient: true, conflictReviewed: true }, "linked · corpus shared", "Appeal of · corpus shared with the agent"],
] as const)("a link %j reads %s", (change, stamp, subline) => {
  const [row] = relatedRows({ links: [link("x", change as never)] }, SAY.firm);
  // The expected isReached is read off the subline: "corpus not shared" lacks the words "shared
  // with the agent", so it counts as not reached.
  expect(row).toMatchObject({ stamp, subline, isReached: subline.includes("shared with the agent") });
});

test("a legal department reads its own words, and a note as somebody wrote it", () => {
  const change = { crossClient: true, corpusActive: false, note: "The client's old firm has this file" };
  // The fixed phrase changes from "client" to "company", while the same word inside the note
  // stays.
  expect(relatedRows({ links: [link("x", change)] }, SAY.in_house)[0]?.subline).toBe(
    "Appeal of · different company — review before the agent uses it · The client's old firm has this file",
  );
});

test("the folded section tells what is connected", () => {
  expect(connectionCount(0, 1)).toBe("1 matter");
  expect(connectionCount(1, 3)).toBe("1 pool · 3 matters");
  expect(connectionSummary([{ name: "Lamont" }], { enabled: true, fileCount: 38 }, 2, SAY.firm)).toBe(
    "Lamont (pool) · Client documents · 38 · 2 not connected",
  );
  // A library of null, no pools and a zero leave no parts, which brings up the fallback text.
  expect(connectionSummary([], null, 0, SAY.firm)).toBe("Nothing connected yet");
});
