/*
 * Runs the sweep three times over the same fake folders and storage, with a backend that can't be
 * told anything at first. What the first run could not report has to survive in the storage until
 * a later one reports it, and then only once.
 */
import { getFunctionName } from "convex/server";
import { expect, test, vi } from "vitest";
import { sweepLocalMatters } from "./remove-closed-matters";

test("copies of closed matters go, others stay, and the backend hears of it in the end", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const local = new Set(["open", "closed", "gone"]);
  // The stored list can't be parsed, and the sweep has to start from an empty one instead of
  // failing.
  const stored = new Map([["tolvo.reclaimedMatters", "[damaged"]]);
  const told: string[] = [];
  let isUp = false;
  const sweep = () =>
    sweepLocalMatters({
      client: {
        query: async (_reference: unknown, { matterIds }: { matterIds: string[] }) =>
          matterIds.map((matterId) => ({ matterId, state: matterId === "open" ? "keep" : "reclaim" })),
        mutation: async (reference: never, { matterId }: { matterId: string }) => {
          expect(getFunctionName(reference)).toBe("projects:ackLocalReclaim");
          if (!isUp) throw new Error("down");
          told.push(matterId);
        },
      } as never,
      files: {
        listLocalMatterIds: async () => [...local],
        // For "gone" the removal answers false, so its copy stays and the backend isn't told of
        // it.
        reclaimMatter: async (id) => id !== "gone" && local.delete(id),
      },
      storage: { getItem: (key) => stored.get(key) ?? null, setItem: (key, value) => void stored.set(key, value) },
      signal: new AbortController().signal,
    });
  await sweep();
  expect([...local]).toEqual(["open", "gone"]);
  expect(told).toEqual([]);
  isUp = true;
  await sweep();
  // A third run finds nothing left to tell, so "closed" isn't reported twice.
  await sweep();
  expect(told).toEqual(["closed"]);
});
