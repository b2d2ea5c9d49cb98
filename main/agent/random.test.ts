/*
 * Plays seeded random conversations, 300 unless the environment says otherwise, and fails when any
 * seed does.
 */
import { expect, test, vi } from "vitest";
import { failedSeeds } from "../../shared/testing/seeds";
import { runRandomConversation } from "./testing/random-conversation";

/** More of them: `CONVERSATIONS=5000 FIRST_SEED=1 npx vitest run --project unit main/agent/random` */
const COUNT = Number(process.env.CONVERSATIONS ?? 300);
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);

test(`${COUNT} conversations with faults at every turn end well, from seed ${FIRST_SEED} on`, async () => {
  // Keeps the engine's own log lines from burying the result.
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // Compared with an empty string, so that a failure prints what `failedSeeds` reports.
  expect(await failedSeeds({ first: FIRST_SEED, count: COUNT }, runRandomConversation)).toBe("");
}, 600_000);
