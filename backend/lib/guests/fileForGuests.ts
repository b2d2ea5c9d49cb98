/**
 * What guests get of a Word file: its pages, and not what Tolvo has kept beside them for the editor. That may still say
 * what somebody took out of the pages later.
 */
import { fileTypeOf } from "../documents/fileTypes";
import { copyWithoutModel } from "../word/wordService";

/** Lies beside the file from the first time that a guest asks for it, and goes with it. */
const copyOf = (storageKey: string) => `${storageKey}.for-guests.docx`;

export async function keyForGuests(storageKey: string): Promise<string> {
  if (fileTypeOf(storageKey) !== "docx") return storageKey;
  const copy = copyOf(storageKey);
  return (await copyWithoutModel(storageKey, copy)) ? copy : storageKey;
}

export const withCopyForGuests = (storageKey: string): string[] =>
  fileTypeOf(storageKey) === "docx" ? [storageKey, copyOf(storageKey)] : [storageKey];
