/*
 * Runs whole imports against the backend from openFirm, with a fake disk whose folders hold no
 * files, so that clients, matters, teams and conflicts are what is tried out. Each test proposes
 * rows from made-up folders, marks them as included, awaits the run's start and then reads the
 * rows back from the run. The first breaks the adding of colleagues and repeats it; the second
 * settles one conflict and looks at which other rows are offered the same note.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import { openFirm } from "../../../backend/firm.fixture";
import type { BackendCalls } from "./copy-case-files";
import { createImportRun } from "./import-run";
import { proposeRows, stateOf } from "./proposed-cases";

const nothing = { files: [], unreadable: [], links: [], truncated: false };
const cases = { scanFolder: async () => nothing, hashFiles: async () => ({}), uploadFile: vi.fn() };
const counts = { fileCount: 0, totalBytes: 0, truncated: false };
const folderOf = (name: string, ...casesOfClient: string[]) => {
  const subdirs = casesOfClient.map((each) => ({ name: each, absPath: `/disk/${name}/${each}`, ...counts }));
  return { name, absPath: `/disk/${name}`, ...counts, directFileCount: 0, subdirs };
};

beforeEach(() => {
  // Answers null to each read, so no folder link remembered by one test can reach the other.
  vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => undefined });
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
});

test("a colleague who could not be added is added by another try, and until then the user stays", async () => {
  const { as, organizationId, people, backend } = await openFirm();
  const real = as("owner") as unknown as BackendCalls;
  let isOffline = true;
  const client = {
    ...real,
    query: real.query,
    mutation: async (call: typeof api.matterTeam.assign, args: never) => {
      // Breaks just the calls that carry a role. Creating the client and the matter has none, so
      // the import gets as far as the team.
      if (isOffline && "role" in (args as object)) throw new Error("The connection broke.");
      return real.mutation(call, args);
    },
  } as unknown as BackendCalls;
  const rows = proposeRows({ folders: [folderOf("Henry, James")], looseFiles: 0, capped: false }, "flat", []);

  const run = createImportRun();
  const team = new Map([
    [people.stranger, "second_chair" as const],
    [people.outsider, "paralegal" as const],
  ]);
  const wanted = rows.map((row) => ({ ...row, include: true }));
  await run.start(wanted, { organizationId, cases, client, team, leaves: people.owner });
  const [row] = run.get()?.rows ?? [];
  if (!row?.importedInto) throw new Error("The matter was made.");
  expect(stateOf(row)).toBe("error");
  const matterId = row.importedInto;
  const onTeam = async () => (await real.query(api.matterTeam.list, { matterId })).map(({ userId }) => userId);
  expect(await onTeam()).toEqual([people.owner]);
  // The leaving user stands last, behind the two who are still missing, and has no role because
  // that step takes them off the matter.
  expect(row.teamSteps?.map(({ userId, role }) => [userId, role])).toEqual([...team, [people.owner, undefined]]);

  isOffline = false;
  await run.retryTeam(row.absPath);
  // Who is no member of the firm holds up nobody else, and stays to be read.
  expect(run.get()?.rows[0]?.teamSteps).toMatchObject([{ userId: people.stranger, isRefused: true }]);
  // One retry settles two of the three steps: the outsider has joined and the owner has left,
  // although the stranger was refused.
  expect(await onTeam()).toEqual([people.outsider]);
  // The retry works on the existing matter, so there is still one of that name.
  const made = await backend.run((ctx) => ctx.db.query("projects").collect());
  expect(made.filter(({ name }) => name === row.matterName)).toHaveLength(1);
});

test("how a conflict was settled is ready for the client's next matter, and nobody else's", async () => {
  const { as, organizationId } = await openFirm();
  const client = as("lead") as unknown as BackendCalls;
  const folders = [folderOf("Harlow Freight", "Lease", "Wages"), folderOf("Harlow Freight Co", "Permit")];
  const rows = proposeRows({ folders, looseFiles: 0, capped: false }, "nested", []);
  const run = createImportRun();
  const wanted = rows.map((row) => ({ ...row, include: true }));
  await run.start(wanted, { organizationId, cases, client, team: new Map() });
  expect(run.get()?.rows.map(stateOf)).toEqual(["conflicts", "conflicts", "conflicts"]);

  const [first] = rows;
  if (!first) throw new Error();
  run.write(first.absPath, "Another company.");
  await run.resolve(first.absPath);
  // The second row has the first one's client and gets the note but stays held back until the user
  // confirms it. The third belongs to another client and gets nothing.
  expect(run.get()?.rows.map((row) => [stateOf(row), row.conflictNote])).toEqual([
    ["done", "Another company."],
    ["conflicts", "Another company."],
    ["conflicts", undefined],
  ]);
});
