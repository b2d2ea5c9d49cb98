/*
 * Runs one import against the fixture's backend with a connection that fails for team additions,
 * then lets the same run try the team again. The matter itself is made the first time, and what is
 * left of the team stays on its row as steps. The retry works from those steps, so it must follow
 * the run on the same `createImportRun` object.
 */
import { expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import { openFirm } from "../../../backend/firm.fixture";
import { proposeRows, stateOf } from "./import-rows";
import { createImportRun } from "./import-run";
import type { BackendCalls } from "./ingest";

test("a colleague who could not be added is added by another try, and until then the user stays", async () => {
  vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => undefined });
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const { as, organizationId, people, backend } = await openFirm();
  const real = as("owner") as unknown as BackendCalls;
  let isOffline = true;
  const client = {
    ...real,
    query: real.query,
    // Just the calls with a role fail. Taking the owner off would succeed even now, so the owner's
    // staying shows that the step was held back, not that it failed.
    mutation: async (call: typeof api.matterTeam.assign, args: never) => {
      if (isOffline && "role" in (args as object)) throw new Error("The connection broke.");
      return real.mutation(call, args);
    },
  } as unknown as BackendCalls;
  const nothing = { files: [], unreadable: [], links: [], truncated: false };
  const cases = { scanFolder: async () => nothing, hashFiles: async () => ({}), uploadFile: vi.fn() };
  const counts = { fileCount: 0, totalBytes: 0, truncated: false, directFileCount: 0, subdirs: [] };
  const folder = { name: "Henry, James", absPath: "/disk/Henry, James", ...counts };
  const rows = proposeRows({ folders: [folder], looseFiles: 0, capped: false }, "flat", []);

  const run = createImportRun();
  // The one who will be refused comes first, so the retry also shows that the steps after a
  // refusal are still taken.
  const team = new Map([
    [people.stranger, "second_chair" as const],
    [people.outsider, "paralegal" as const],
  ]);
  const wanted = rows.map((row) => ({ ...row, include: true }));
  await run.start(wanted, { organizationId, cases, client, team, leaves: people.owner });
  const [row] = run.get()?.rows ?? [];
  if (!row?.importedInto) throw new Error("The matter was made.");
  // The import itself is done, but open team steps turn that into "error".
  expect(stateOf(row)).toBe("error");
  const matterId = row.importedInto;
  const onTeam = async () => (await real.query(api.matterTeam.list, { matterId })).map(({ userId }) => userId);
  expect(await onTeam()).toEqual([people.owner]);
  expect(row.teamSteps?.map(({ userId, role }) => [userId, role])).toEqual([...team, [people.owner, undefined]]);

  isOffline = false;
  await run.retryTeam(row.absPath);
  // Who is no member of the firm holds up nobody else, and stays to be read.
  expect(run.get()?.rows[0]?.teamSteps).toMatchObject([{ userId: people.stranger, isRefused: true }]);
  // The one step left is a refused one, which no longer holds the owner back.
  expect(await onTeam()).toEqual([people.outsider]);
  const made = await backend.run((ctx) => ctx.db.query("projects").collect());
  expect(made.filter(({ name }) => name === row.matterName)).toHaveLength(1);
});
