/**
 * The documents on disk: one SQLite file that keeps every committed write through a crash or a kill, and through a
 * loss of power once `flushed` has said so. Texts in, texts out; what they mean is known to `records.ts`.
 */
import { closeSync, fdatasync, mkdirSync, openSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import Database from "libsql";
import { FULL_DISK } from "../../../shared/full-disk";
import { lock } from "../lock";

const CACHE_CHARACTERS = 64_000_000;
const flushFile = promisify(fdatasync);

export type Store = ReturnType<typeof openStore>;

/** The disk or the file refused a write: nothing of the transaction is stored. */
export class StoreError extends Error {}

export function openStore(folder: string) {
  mkdirSync(folder, { recursive: true });
  // Indexes live in this process's memory, so no second process may write.
  const unlock = lock(join(folder, "records.lock"));
  const database = openFile(join(folder, "records.sqlite"));
  // Every commit goes into this file first. SQLite would keep the whole process waiting for the disk.
  const log = openSync(join(folder, "records.sqlite-wal"), "r+");
  const statement = {
    read: database.prepare("SELECT json FROM documents WHERE id = ?"),
    write: database.prepare(
      "INSERT INTO documents (id, json) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET json = excluded.json",
    ),
    remove: database.prepare("DELETE FROM documents WHERE id = ?"),
    version: database.prepare("UPDATE state SET version = ?"),
  };
  const cache = createTextCache(CACHE_CHARACTERS);
  let version = (database.prepare("SELECT version FROM state").get([]) as { version: number }).version;

  let flushedVersion = version;
  const flush = sharing(async () => {
    const reached = version;
    // The round before may have come in time for these, too.
    if (flushedVersion === reached) return;
    try {
      await flushFile(log);
    } catch (error) {
      throw new StoreError("The disk that holds the backend's records failed. Start the application again.", {
        cause: error,
      });
    }
    flushedVersion = reached;
  });
  const flushed = async () => {
    if (flushedVersion < version) await flush();
  };

  /** Runs a write and tells a refusing disk from a fault of ours. */
  function guarded(write: () => void): void {
    try {
      write();
    } catch (error) {
      const code = (error as { code?: string }).code ?? "";
      if (code === "SQLITE_FULL") {
        throw new StoreError(FULL_DISK, { cause: error });
      }
      if (code.startsWith("SQLITE_")) {
        throw new StoreError(`The backend's records could not be written (${code}). Nothing was changed.`, {
          cause: error,
        });
      }
      throw error;
    }
  }

  return {
    /** Rises with every commit, also over restarts. */
    get version() {
      return version;
    },
    read(id: string): string | undefined {
      const known = cache.get(id);
      if (known !== undefined) return known;
      const row = statement.read.get([id]) as { json: string } | undefined;
      if (row) cache.set(id, row.json);
      return row?.json;
    },
    write(id: string, text: string | undefined): void {
      cache.delete(id);
      if (text === undefined) guarded(() => statement.remove.run([id]));
      else {
        guarded(() => statement.write.run([id, text]));
        cache.set(id, text);
      }
    },
    forget: (id: string) => cache.delete(id),
    begin: () => guarded(() => database.exec("BEGIN IMMEDIATE")),
    commit(): number {
      guarded(() => {
        statement.version.run([version + 1]);
        database.exec("COMMIT");
      });
      version += 1;
      return version;
    },
    /** Resolves when no loss of power can take back what has been committed until now. */
    flushed,
    rollback(): void {
      // A full disk makes SQLite end the transaction by itself.
      if (database.inTransaction) database.exec("ROLLBACK");
    },
    savepoint: (depth: number) => guarded(() => database.exec(`SAVEPOINT nested_${depth}`)),
    release: (depth: number) => guarded(() => database.exec(`RELEASE nested_${depth}`)),
    rollbackTo(depth: number): void {
      if (database.inTransaction) database.exec(`ROLLBACK TO nested_${depth}; RELEASE nested_${depth}`);
    },
    *documents(): Generator<{ id: string; json: string }> {
      yield* database.prepare("SELECT id, json FROM documents").iterate([]) as IterableIterator<{
        id: string;
        json: string;
      }>;
    },
    /** The lasting number of each table; new names get the next one. */
    tableNumbers(names: string[]): Map<string, number> {
      const add = database.prepare("INSERT INTO tables (name) VALUES (?) ON CONFLICT DO NOTHING");
      guarded(() => {
        for (const name of names) add.run([name]);
      });
      const rows = database.prepare("SELECT number, name FROM tables").all([]) as { number: number; name: string }[];
      return new Map(rows.map(({ name, number }) => [name, number]));
    },
    async close(): Promise<void> {
      try {
        await flushed();
      } finally {
        closeSync(log);
        database.close();
        unlock();
      }
    },
  };
}

/**
 * Whoever comes while the work is being done shares the next round with all others who wait. After a failure nobody is
 * served any more: a disk that lost a write tells of it only once.
 */
function sharing(work: () => Promise<void>): () => Promise<void> {
  let last = Promise.resolve();
  let next: Promise<void> | undefined;
  return () => {
    next ??= last = last.then(() => {
      next = undefined;
      return work();
    });
    return next;
  };
}

function openFile(file: string): Database.Database {
  const database = new Database(file);
  database.pragma("journal_mode = WAL");
  database.pragma("synchronous = NORMAL");
  database.exec(`
    CREATE TABLE IF NOT EXISTS documents (id TEXT PRIMARY KEY, json TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS tables (number INTEGER PRIMARY KEY, name TEXT NOT NULL UNIQUE);
    CREATE TABLE IF NOT EXISTS state (one INTEGER PRIMARY KEY CHECK (one = 1), version INTEGER NOT NULL);
    INSERT INTO state VALUES (1, 1) ON CONFLICT DO NOTHING;
  `);
  return database;
}

/** Keeps what was used lately, up to a number of characters. What nobody asks for while the newer half fills up goes. */
function createTextCache(limit: number) {
  let newer = new Map<string, string>();
  let older = new Map<string, string>();
  let size = 0;
  function remove(id: string) {
    size -= newer.get(id)?.length ?? 0;
    newer.delete(id);
    older.delete(id);
  }
  function set(id: string, text: string) {
    remove(id);
    newer.set(id, text);
    size += text.length;
    if (size > limit / 2) [older, newer, size] = [newer, new Map(), 0];
  }
  return {
    get(id: string) {
      const text = newer.get(id) ?? older.get(id);
      if (text !== undefined && !newer.has(id)) set(id, text);
      return text;
    },
    set,
    delete: remove,
  };
}
