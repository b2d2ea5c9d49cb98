/**
 * The import under way. It belongs to the window, not to the screen: whoever leaves the screen finds it again, and can't
 * start a second one beside it that would make every matter twice.
 */
import { registerCloseGuardSource } from "../../files/uploads";
import { type ImportSetup, importRow } from "./import-row";
import { type ImportRow, newClientGroups } from "./import-rows";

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

  async function importOne(place: number, made: ImportSetup["made"], resolution?: string): Promise<void> {
    const row = run?.rows[place];
    if (!row || !run || !setup) return;
    const newClients = new Map([...newClientGroups(run.rows)].map(([key, { name }]) => [key, name]));
    await importRow(
      row,
      { ...setup, newClients, made, onFiles: (files) => patch({ files }) },
      (changed) => patch({ rows: run?.rows.map((each, at) => (at === place ? { ...each, ...changed } : each)) ?? [] }),
      resolution,
    );
  }

  return {
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    get: () => run,
    isBusy: () => run !== undefined && !run.isDone,
    /** Forgets an import that has ended. */
    close(): void {
      if (run?.isDone) set(undefined);
    },
    async start(rows: readonly ImportRow[], chosen: Setup): Promise<void> {
      if (run && !run.isDone) return;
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
    /** Opens a matter that the conflict check held back. */
    async resolve(absPath: string, note: string): Promise<void> {
      const place = run?.rows.findIndex((row) => row.absPath === absPath) ?? -1;
      if (run?.rows[place]?.runState !== "conflicts" || !note.trim()) return;
      const matters = new Set(run.rows.flatMap(({ importedInto }) => importedInto ?? []));
      await importOne(place, { clients: new Map(), matters }, note.trim());
    },
  };
}

export const importRun = createImportRun();
registerCloseGuardSource(() => (importRun.isBusy() ? 1 : 0));
