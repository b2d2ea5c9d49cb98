/** One JSON file for each key, read once and kept in memory; a damaged file is moved aside, never an obstacle. */
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { errorCode, type ReportCaught } from "../../../shared/reports";

export type KeyedJsonStore<Value> = {
  /** The same object for every caller: change it in place, then save it. */
  load(key: string): Promise<Value>;
  save(key: string, value: Value): Promise<void>;
};

export function createKeyedJsonStore<Value extends object>({
  dir,
  empty,
  area,
  reportCaught,
}: {
  /** Asked each time, since the user-data folder is settled late. */
  dir: () => string;
  empty: () => Value;
  area: string;
  reportCaught: ReportCaught;
}): KeyedJsonStore<Value> {
  const values = new Map<string, Promise<Value>>();
  const saving = new Map<string, Promise<void>>();
  /** Saves that have not begun: they will write whatever the value is by then. */
  const waiting = new Map<string, Promise<void>>();
  const fileOf = (key: string) => join(dir(), `${key.replace(/[^A-Za-z0-9_-]/g, "")}.json`);

  async function read(key: string): Promise<Value> {
    const file = fileOf(key);
    try {
      return JSON.parse(await readFile(file, "utf8"));
    } catch (error) {
      if (errorCode(error) !== "ENOENT") {
        reportCaught(area, error instanceof Error ? error.name : "unknown");
        await rename(file, `${file}.corrupt-${Date.now()}`).catch((failure) =>
          reportCaught(area, `quarantine-${errorCode(failure)}`),
        );
      }
      return empty();
    }
  }

  async function write(key: string): Promise<void> {
    const file = fileOf(key);
    const beside = `${file}.${process.pid}.${Date.now()}.tmp`;
    await mkdir(dir(), { recursive: true });
    try {
      // Down to the disk first: else a power cut may leave the new name with nothing in it.
      await writeFile(beside, JSON.stringify(await values.get(key), null, 2), { flush: true });
      await rename(beside, file);
    } catch (error) {
      await rm(beside, { force: true }).catch(() => undefined);
      throw error;
    }
  }

  return {
    load(key) {
      const value = values.get(key) ?? read(key);
      values.set(key, value);
      return value;
    },
    save(key, value) {
      values.set(key, Promise.resolve(value));
      const next = waiting.get(key);
      if (next) return next;
      // One after another: two at once could share a temporary file and mix their texts.
      const before = saving.get(key) ?? Promise.resolve();
      const saved = before
        .catch(() => undefined)
        .then(() => {
          waiting.delete(key);
          return write(key);
        });
      saving.set(key, saved);
      waiting.set(key, saved);
      return saved;
    },
  };
}
