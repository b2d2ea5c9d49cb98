/**
 * The import under way. It belongs to the window, not to the screen: whoever leaves the screen finds it again, and can't
 * start a second one beside it that would make every matter twice.
 */
import { registerCloseGuardSource } from "../../files/uploads";
import { type ImportSetup, importRow } from "./import-one-case";
import { type ImportRow, newClientGroups } from "./proposed-cases";
import { settleTeam } from "./team-steps";

export type ImportRun = {
  organizationId: string;
  rows: readonly ImportRow[];
  /** Of the row that is being imported. */
  index: number;
  files?: { done: number; total: number };
  isDone: boolean;
};

type Setup = Omit<ImportSetup, "newClients" | "made" | "onFiles">;

export function createImportRun() {
  let run: ImportRun | undefined;
  let setup: Setup | undefined;
  const listeners = new Set<() => void>();
  const set = (next: ImportRun | undefined) => {
    run = next;
    for (const listener of listeners) listener();
  };
  const patch = (changed: Partial<ImportRun>) => run && set({ ...run, ...changed });
  const patchRow = (place: number, changed: Partial<ImportRow>) =>
    patch({ rows: run?.rows.map((row, at) => (at === place ? { ...row, ...changed } : row)) ?? [] });
  const placeOf = (absPath: string) => run?.rows.findIndex((row) => row.absPath === absPath) ?? -1;
  /** A matter that was held back is still to be copied when all others are done. */
  const isBusy = () => run !== undefined && (!run.isDone || run.rows.some(({ runState }) => runState === "working"));

  async function importOne(place: number, made: ImportSetup["made"], resolution?: string): Promise<void> {
    const row = run?.rows[place];
    if (!row || !run || !setup) return;
    const newClients = new Map([...newClientGroups(run.rows)].map(([key, { name }]) => [key, name]));
    await importRow(
      row,
      { ...setup, newClients, made, onFiles: (files) => patch({ files }) },
      (changed) => patchRow(place, changed),
      resolution,
    );
  }

  /** The same question about the same client is answered once; that it holds for the next matter, the user confirms. */
  function offerAnswer({ clientChoice, conflictHits = [] }: ImportRow, conflictNote: string): void {
    const answered = new Set(conflictHits.map(({ matchedPartyId }) => matchedPartyId));
    const isAsked = (row: ImportRow) =>
      row.runState === "conflicts" &&
      row.clientChoice === clientChoice &&
      !row.conflictNote &&
      row.conflictHits?.every(({ matchedPartyId }) => answered.has(matchedPartyId));
    patch({ rows: run?.rows.map((row) => (isAsked(row) ? { ...row, conflictNote } : row)) ?? [] });
  }

  return {
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    get: () => run,
    isBusy,
    /** Forgets an import that has ended. */
    close(): void {
      if (!isBusy()) set(undefined);
    },
    async start(rows: readonly ImportRow[], chosen: Setup): Promise<void> {
      if (isBusy()) return;
      setup = chosen;
      const waiting = rows
        .filter(({ include }) => include)
        .map((row) => ({ ...row, runState: "waiting" as const, runNote: undefined }));
      set({ organizationId: chosen.organizationId, rows: waiting, index: 0, isDone: false });
      const made: ImportSetup["made"] = { clients: new Map(), matters: new Set() };
      for (const place of waiting.keys()) {
        patch({ index: place });
        await importOne(place, made);
      }
      patch({ isDone: true });
    },
    /** The note lives here, not in its field, which goes when the list is scrolled. */
    write: (absPath: string, conflictNote: string): void => void patchRow(placeOf(absPath), { conflictNote }),
    /** Opens a matter that the conflict check held back, with the note written for it. */
    async resolve(absPath: string): Promise<void> {
      const place = placeOf(absPath);
      const row = run?.rows[place];
      const note = row?.conflictNote?.trim();
      if (!run || row?.runState !== "conflicts" || !note) return;
      const matters = new Set(run.rows.flatMap(({ importedInto }) => importedInto ?? []));
      await importOne(place, { clients: new Map(), matters }, note);
      if (run.rows[place]?.importedInto) offerAnswer(row, note);
    },
    /** Adds to a matter those who could not be added when it was made. */
    async retryTeam(absPath: string): Promise<void> {
      const place = placeOf(absPath);
      const { importedInto, teamSteps } = run?.rows[place] ?? {};
      if (!setup || !importedInto || !teamSteps) return;
      patchRow(place, { teamSteps: await settleTeam(setup.client, importedInto, teamSteps) });
    },
  };
}

export const importRun = createImportRun();
registerCloseGuardSource(() => (importRun.isBusy() ? 1 : 0), importRun.subscribe);
