/** What this computer keeps for the window. A store that is full, forbidden or damaged counts as empty. */
import { errName } from "./errors";
import { reportCaught } from "./report";

type Read = () => Pick<Storage, "getItem">;

export function readStored(key: string, storage: Read = () => localStorage): string | null {
  try {
    return storage().getItem(key);
  } catch {
    return null;
  }
}

/** Null takes the entry away; false when it could not be kept, which is reported. */
export function writeStored(key: string, value: string | null, storage: () => Storage = () => localStorage): boolean {
  try {
    if (value === null) storage().removeItem(key);
    else storage().setItem(key, value);
    return true;
  } catch (error) {
    reportCaught("storage", errName(error), { key });
    return false;
  }
}

/** The stored object or list; undefined without one. Its shape is the caller's to check. */
export function readStoredJson(key: string, storage?: Read): unknown {
  try {
    return JSON.parse(readStored(key, storage) ?? "null") ?? undefined;
  } catch {
    return undefined;
  }
}

export const writeStoredJson = (key: string, value: unknown, storage?: () => Storage): boolean =>
  writeStored(key, JSON.stringify(value), storage);
