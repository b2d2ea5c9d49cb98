// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { usePoolDialog } from "./use-pool-dialog";

/**
 * Gives a whole query result with one pool whose id stays "p", so a second call stands for a newer
 * state of the same pool.
 */
const pool = (name: string, ...members: string[]) => [{ poolId: "p", name, members: members.map((_id) => ({ _id })) }];
/**
 * Vitest lifts vi.mock above the imports, so what its factory uses has to be hoisted too.
 */
const server = vi.hoisted(() => ({ pools: [] as unknown[], update: vi.fn(async (_change: object) => null) }));
vi.mock("convex/react", () => ({ useQuery: () => server.pools, useMutation: () => server.update }));

test("a save leaves a pool the name that a colleague has given it meanwhile", async () => {
  server.pools = pool("Lamont", "a", "b");
  const props = {
    matterId: "a" as Id<"projects">,
    organizationId: "o" as Id<"organizations">,
    preselect: [],
    initialMode: "existing" as const,
    editPoolId: "p" as Id<"matterPools">,
    onClose: () => {},
  };
  const { result, rerender } = renderHook(() => usePoolDialog(props, () => {}));
  act(() => result.current.tick("c" as Id<"projects">, true));
  // A new object for the same pool is what makes the hook take in the colleague's change on the
  // rerender.
  server.pools = pool("Lamont Street", "a", "b", "d");
  rerender();
  await act(() => result.current.save());
  // The untouched name counts as no rename, and "d" is neither added nor removed; just the user's
  // own tick is sent.
  expect(server.update.mock.calls[0]?.[0]).toMatchObject({ name: undefined, addMatterIds: ["c"], removeMatterIds: [] });
});
