// @vitest-environment happy-dom
/**
 * Several people write into one chat at once; `npm run test:crowds` tries it a thousand times. Windows, desktop processes
 * and server run on a clock of their own, so a seed takes the same course on every machine.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createChance } from "../../../shared/testing/chance";
import { loadCodes, openCrowd } from "./crowd.fixture";
import { startTime } from "./time.fixture";

const RUNS = Number(process.env.RUNS ?? (process.env.npm_lifecycle_event === "test:crowds" ? 1000 : 5));
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);
const ROUNDS = 6;

const codes = await loadCodes();

let endTime: () => void;
beforeEach(() => {
  endTime = startTime();
  // React draws by itself, as in the application.
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", false);
  for (const name of ["log", "warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterEach(() => {
  endTime();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each(Array.from({ length: RUNS }, (_, run) => FIRST_SEED + run))(
  "what crowd %i writes into a chat is asked and answered once",
  async (seed) => {
    const crowd = await openCrowd(codes, createChance(seed));
    try {
      for (let round = 0; round < ROUNDS; round++) {
        await crowd.writeTogether();
        await crowd.comeToRest();
        // Before anybody writes on: the next answer often makes up for what the last one has left out.
        const { faults, chat } = await crowd.look();
        expect(faults, chat).toEqual([]);
      }
    } finally {
      crowd.close();
    }
  },
);
