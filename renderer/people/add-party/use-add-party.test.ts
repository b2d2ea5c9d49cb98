// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { beforeEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";

// The backend, as far as the dialog sees it: what each query answers, and what was sent.
const answers: Record<string, unknown> = {};
/**
 * Calls in the order they were made, including refused ones, since each is noted before the
 * refusal is thrown.
 */
const sent: [name: string, args: Record<string, unknown>][] = [];
let refuses = false;

vi.mock("convex/react", async (original) => {
  const { getFunctionName } = await import("convex/server");
  // Turns "projects:get" into "projects.get", the form in which answers and the expectations name
  // a function.
  const nameOf = (reference: never) => getFunctionName(reference).replace(":", ".");
  return {
    ...(await original<object>()),
    useQuery: (reference: never, args: unknown) => (args === "skip" ? undefined : answers[nameOf(reference)]),
    usePaginatedQuery: (reference: never) => ({ results: answers[nameOf(reference)], status: "Exhausted" }),
    useMutation: (reference: never) => async (args: Record<string, unknown>) => {
      sent.push([nameOf(reference), args]);
      if (refuses && nameOf(reference) === "matterParties.add") {
        throw new ConvexError({ code: "ROLE_CONFLICT", message: "They are against us elsewhere.", conflicts: [] });
      }
      // Every mutation that isn't refused answers this, so a newly created party has the id
      // "made".
      return "made";
    },
  };
});
const { useAddParty } = await import("./use-add-party");

const open = (initialName?: string) =>
  renderHook(() =>
    useAddParty(
      {
        matterId: "m" as Id<"projects">,
        organizationId: "o" as Id<"organizations">,
        defaultRole: "client",
        initialName,
        onClose: () => {},
      },
      () => {},
    ),
  );

beforeEach(() => {
  // Emptied in place, because the mocked mutations keep pushing to this same array.
  sent.length = 0;
  refuses = false;
  Object.assign(answers, {
    "projects.get": { _id: "m", name: "Harlow v. Kern", clientPartyId: "harlow" },
    "parties.get": { _id: "harlow", name: "Harlow Freight" },
    "parties.listPage": [{ _id: "ann", name: "Ann Lee", aliases: [], phones: [] }],
    "matterParties.recentForClient": [],
  });
});

test("another name of the client waits for the client, and never becomes a second one", () => {
  // Undefined is what a query gives while it loads. The matter already names a client, so
  // canCreate stays false and nothing is sent.
  answers["parties.get"] = undefined;
  const { result, rerender } = open("Harlow Lines");
  act(() => result.current.submitNew());
  expect(sent).toEqual([]);
  answers["parties.get"] = { _id: "harlow", name: "Harlow Freight" };
  // The mocked query doesn't announce a new answer; the hook reads it only when it renders again.
  rerender();
  act(() => result.current.submitNew());
  expect(sent).toEqual([["parties.addAlias", { partyId: "harlow", alias: "Harlow Lines", matterId: "m" }]]);
});

test("the reason for one person's conflict isn't sent for another", async () => {
  const { result } = open();
  refuses = true;
  act(() => result.current.go({ id: "create" }, "Ann Leigh"));
  act(() => result.current.change({ email: "ann@mail.example" }));
  await act(async () => result.current.takeExisting("ann" as Id<"parties">));
  expect(result.current.conflict).toBeDefined();
  act(() => result.current.setReason("She only owns the house."));
  // The form still says "Ann Leigh", but the hook remembers that she was taken to be "ann". It
  // therefore places that party again, without looking for near matches or creating a record, and
  // sends the typed contact along.
  await act(async () => result.current.submitNew());
  expect(sent.at(-1)?.[1]).toMatchObject({
    partyId: "ann",
    roleConflictReason: "She only owns the house.",
    contact: { email: "ann@mail.example" },
  });

  // Another name makes the hook forget both the party taken and the conflict, so the next submit
  // creates a record.
  act(() => result.current.change({ name: "Somebody Else" }));
  expect([result.current.conflict, result.current.reason]).toEqual([undefined, ""]);
  // The record is made, but its place on the matter is refused. The hook keeps the id for the next
  // try, and the new conflict has no reason yet.
  await act(async () => result.current.submitNew());
  expect(sent.at(-1)?.[1]).toMatchObject({ partyId: "made" });
  expect(sent.at(-1)?.[1]).not.toHaveProperty("roleConflictReason");

  // Its record is there already; what was added since goes onto it.
  act(() => result.current.change({ email: "else@mail.example" }));
  const before = sent.length;
  await act(async () => result.current.submitNew());
  expect(sent).toHaveLength(before); // Without a reason it would only be refused again.
  act(() => result.current.setReason("Only a witness."));
  await act(async () => result.current.submitNew());
  // The name is the same but the email has changed since the record was made, so an update goes
  // out before the second try, and no second create.
  expect(sent.slice(-2)).toMatchObject([
    ["parties.update", { partyId: "made", email: "else@mail.example" }],
    ["matterParties.add", { partyId: "made" }],
  ]);
});
