/*
 * Checks the pure planning functions behind the pool dialog, without rendering anything. Small
 * helpers build matters and targets, and tables of cases run them through planPoolSubmit and
 * planPoolEdit, comparing labels, the flag for spanning clients and the reasons that block saving.
 * Two further tests pin down the order of the ids sent and the merging of ticks with changes made
 * meanwhile.
 */
import { expect, test } from "vitest";
import { type ClientMatter, type PoolTarget, planPoolEdit, planPoolSubmit, withChanges } from "./pool-plans";

/**
 * The cast lets short strings stand in for backend ids.
 */
const matter = (id: string, client?: string) => ({ id, client }) as ClientMatter;
/**
 * Ids and clients are taken from the same members, so the two collections cannot disagree.
 */
const pool = (...members: ClientMatter[]): PoolTarget => ({
  kind: "existing",
  pool: {
    poolId: "p" as never,
    name: "Lamont",
    memberIds: new Set(members.map(({ id }) => id)),
    memberClients: members.map(({ client }) => client),
  },
});
const fresh = (name: string): PoolTarget => ({ kind: "new", name });

// The viewed matter has the id "v" in every case. In "a pool of others' matters" it joins alone:
// the clients x, y and x make two distinct keys, hence true, and one matter is added.
test.each([
  [
    "nothing ticked",
    fresh("Lamont"),
    "bakery",
    [],
    "Create pool with 1 matter",
    false,
    "Check at least one other matter",
  ],
  ["no name", fresh(" "), "bakery", [matter("b", "bakery")], "Create pool with 2 matters", false, "Name the pool"],
  ["two clients", fresh("L"), "bakery", [matter("b", "florist")], "Create pool with 2 matters", true, undefined],
  ["two without a client", fresh("L"), undefined, [matter("b")], "Create pool with 2 matters", true, undefined],
  [
    "all members already",
    pool(matter("v", "x"), matter("b", "x")),
    "x",
    [matter("b", "x")],
    "Already in Lamont",
    false,
    "Everything checked is already in this pool",
  ],
  [
    "a pool of others' matters",
    pool(matter("a", "x"), matter("b", "y")),
    "x",
    [],
    "Add 1 matter to Lamont",
    true,
    undefined,
  ],
  [
    "members without a client",
    pool(matter("a"), matter("b")),
    undefined,
    [],
    "Add 1 matter to Lamont",
    true,
    undefined,
  ],
] as const)("joining a pool: %s", (_, target, viewedClient, checked, label, crossClient, disabledReason) => {
  const plan = planPoolSubmit({ target, viewedId: "v" as never, viewedClient, checked });
  expect(plan).toMatchObject({ label, crossClient, disabledReason });
});

test("whoever joins is sent in the order of the ticks, this matter first", () => {
  // With "v" in front the order is v, c, a, b; "a" is already a member and drops out.
  const checked = [matter("c", "x"), matter("a", "x"), matter("b", "x")];
  const plan = planPoolSubmit({ target: pool(matter("a", "x")), viewedId: "v" as never, viewedClient: "x", checked });
  expect(plan.matterIds).toEqual(["v", "c", "b"]);
});

/**
 * Two clients at the start, so the unchanged pool spans clients. Taking out "b" leaves x alone.
 */
const members = [matter("a", "x"), matter("b", "y"), matter("c", "x")];
// The trailing space in "Lamont " is trimmed before comparing, so it does not count as a rename.
test.each([
  ["nothing", "Lamont ", members, { label: "No changes", disabledReason: "Nothing changed", crossClient: true }],
  [
    "a new name",
    "Lamont Street",
    members,
    { label: "Save pool · rename", renamedTo: "Lamont Street", crossClient: true },
  ],
  [
    "one out, one in",
    "Lamont",
    [matter("a", "x"), matter("c", "x"), matter("d", "x")],
    { label: "Save pool · add 1 · remove 1", addMatterIds: ["d"], removeMatterIds: ["b"], crossClient: false },
  ],
  ["one left", "Lamont", [matter("a", "x")], { label: "Save and dissolve pool", dissolves: true, crossClient: false }],
  ["no name", " ", [matter("a", "x")], { disabledReason: "Name the pool" }],
] as const)("changing a pool: %s", (_, name, checked, expected) => {
  // toMatchObject compares just the fields a case names.
  expect(planPoolEdit({ currentName: "Lamont", name, members, checked })).toMatchObject(expected);
});

test("a matter that a colleague adds to the pool, or takes out, isn't put back by a save", () => {
  // "d" is new in the pool and gets ticked; "b" was there before and had been unticked, so it
  // stays out.
  expect(withChanges(["a", "c"], ["a", "b"], ["a", "b", "d"])).toEqual(["a", "c", "d"]);
  // "b" left the pool meanwhile and loses its tick, while "c", not yet a member, keeps its own.
  expect(withChanges(["a", "b", "c"], ["a", "b"], ["a"])).toEqual(["a", "c"]);
});
