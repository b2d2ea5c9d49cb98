/**
 * Remembers on this computer which files were on their way, and tells the next window which of them never arrived: a
 * window that is loaded anew, or crashes, loses its uploads, and half a folder would pass for the whole.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import { readStoredJson, writeStored, writeStoredJson } from "../../kit/stored";
import type { UploadRow } from "./queue";

type MatterId = Id<"projects">;
/** What tells files apart, by the folder that was chosen; "" stands for files that were chosen one by one. */
type Folders = Record<string, string[]>;
/** `going`: on their way in the window of this name. `lost`: of windows that ended before. */
type Kept = { window: string; going: Folders; lost: Folders };

const keyOf = (matterId: MatterId) => `tolvo-law.uploads.${matterId}`;
const MARK_CHARS = 12;

type Marked = { contentHash?: string; sizeBytes: number; filename: string };

/** Short, for there may be ten thousand. Large files have no hash. */
const markOf = ({ contentHash, sizeBytes, filename }: Marked): string =>
  contentHash?.slice(0, MARK_CHARS) ?? `${sizeBytes} ${filename.slice(filename.lastIndexOf("/") + 1)}`;

const merge = (a: Folders, b: Folders): Folders =>
  Object.fromEntries(
    [...new Set([...Object.keys(a), ...Object.keys(b)])].map((folder) => [
      folder,
      [...new Set([...(a[folder] ?? []), ...(b[folder] ?? [])])],
    ]),
  );

function without(folders: Folders, isThere: (mark: string) => boolean): Folders {
  const left = Object.entries(folders).map(
    ([folder, marks]) => [folder, marks.filter((mark) => !isThere(mark))] as const,
  );
  return Object.fromEntries(left.filter(([, marks]) => marks.length > 0));
}

function stillLost(lost: Folders, documents: readonly Marked[]): Folders {
  if (Object.keys(lost).length === 0) return lost;
  const there = new Set(documents.flatMap((each) => [markOf(each), markOf({ ...each, contentHash: undefined })]));
  return without(lost, (mark) => there.has(mark));
}

const countOf = (folders: Folders): number => Object.values(folders).flat().length;

export type CutOff = { folder: string; count: number };

export function createUploadMemory(storage?: () => Storage, window: string = crypto.randomUUID()) {
  const read = (matterId: MatterId): Kept => {
    const kept = readStoredJson(keyOf(matterId), storage) as Kept | undefined;
    if (!kept?.going || !kept.lost) return { window, going: {}, lost: {} };
    return kept.window === window ? kept : { window, going: {}, lost: merge(kept.lost, kept.going) };
  };
  const write = (matterId: MatterId, kept: Kept) => {
    const isEmpty = Object.keys(kept.going).length + Object.keys(kept.lost).length === 0;
    if (isEmpty) writeStored(keyOf(matterId), null, storage);
    else writeStoredJson(keyOf(matterId), kept, storage);
  };

  const listeners = new Set<() => void>();
  let changes = 0;
  const tell = () => {
    changes += 1;
    for (const listener of listeners) listener();
  };

  return {
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    changeCount: (): number => changes,

    /** Takes note of all that a matter still waits for; files that are sent again are no longer lost. */
    remember(matterId: MatterId, rows: readonly UploadRow[]): void {
      const going: Folders = {};
      for (const row of rows) {
        const folder = row.filename.includes("/") ? row.filename.slice(0, row.filename.indexOf("/")) : "";
        going[folder] ??= [];
        going[folder].push(markOf(row));
      }
      const marks = new Set(Object.values(going).flat());
      write(matterId, { window, going, lost: without(read(matterId).lost, (mark) => marks.has(mark)) });
      tell();
    },

    /** Who deletes a document that had arrived doesn't miss it. */
    settle(matterId: MatterId, documents: readonly Marked[]): void {
      const kept = read(matterId);
      const lost = stillLost(kept.lost, documents);
      if (countOf(lost) < countOf(kept.lost)) write(matterId, { ...kept, lost });
    },

    /** The files of earlier windows that are not among the matter's documents, which have to be all of them. */
    cutOff(matterId: MatterId, documents: readonly Marked[]): CutOff[] {
      return Object.entries(stillLost(read(matterId).lost, documents)).map(([folder, marks]) => ({
        folder,
        count: marks.length,
      }));
    },

    forget(matterId: MatterId): void {
      write(matterId, { ...read(matterId), lost: {} });
      tell();
    },
  };
}
