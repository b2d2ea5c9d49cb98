/** Sorts a set of files before its upload: what may not become a document, what is there already, what is left. */
import type { Id } from "../../../backend/_generated/dataModel";
import { isLeftByPrograms } from "../../../shared/file-names";
import { counted } from "../../../shared/text/counted";
import { type BlockedKind, intakeVerdictFor, MAX_FOLDER_FILES } from "../../../shared/upload-rules";
import { type Duplicate, type HashDeps, splitDuplicates } from "./already-in-matter";
import { type IntakeItem, itemName, type UploadNotice } from "./queue";

/** What the collector of a set knows about the set as a whole. */
export type IntakeMeta = {
  /** Paths that could not be read; those of folders end in "/". */
  unreadable?: readonly string[];
  /** More files than one set may have. */
  capped?: boolean;
};

/** What a drop hands over. */
export type HandOver = { items: IntakeItem[]; meta: IntakeMeta & { folder?: boolean } };

export const DROP_GAVE_NOTHING =
  "Windows didn't hand these files to Tolvo — this happens with some network drives (Z:\\ or \\\\server\\…). Click this box to pick the files instead, or copy them in File Explorer and right-click here → Paste.";

export type Blocked = { item: IntakeItem; kind: BlockedKind };
export type IntakePrep = {
  toUpload: IntakeItem[];
  blocked: Blocked[];
  duplicates: Duplicate[];
  unreadable: readonly string[];
  capped: boolean;
};

const MAX_NAMED_UNREADABLE = 8;

export async function prepareItems(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  meta: IntakeMeta,
  deps: HashDeps,
  onHashed: (done: number) => void,
): Promise<IntakePrep> {
  const blocked: Blocked[] = [];
  const rest: IntakeItem[] = [];
  for (const item of items) {
    if (isLeftByPrograms(item.file.name)) continue;
    const kind = intakeVerdictFor(item.file.name, item.file.size);
    if (kind) blocked.push({ item, kind });
    else rest.push(item);
  }
  const { fresh, duplicates } = await splitDuplicates(matterId, rest, deps, onHashed);
  return { toUpload: fresh, blocked, duplicates, unreadable: meta.unreadable ?? [], capped: meta.capped ?? false };
}

export type BlockedSummary = Pick<BlockedKind, "key" | "summary"> & { count: number; size: boolean };

/** One line for each kind of refused file, in the order in which the kinds first occur. */
function summarizeBlocked(blocked: readonly Blocked[]): BlockedSummary[] {
  const lines = new Map<BlockedKind["key"], BlockedSummary>();
  for (const { kind } of blocked) {
    const { key, summary } = kind;
    const count = (lines.get(key)?.count ?? 0) + 1;
    lines.set(key, { key, summary, count, size: key === "oversize" || key === "empty" });
  }
  return [...lines.values()];
}

/** What the user reads about everything in the set that is not uploaded. */
export function noticesFor({ blocked, duplicates, unreadable, capped }: Omit<IntakePrep, "toUpload">): UploadNotice[] {
  const unnamed = unreadable.length - MAX_NAMED_UNREADABLE;
  return [
    ...blocked.map(({ item, kind }) => ({ filename: itemName(item), error: kind.message })),
    ...duplicates.map(({ item, existingFilename, alsoHere }) => ({
      filename: itemName(item),
      info: `${alsoHere ? "The same as" : "Already on file as"} “${existingFilename}” — skipped (identical content).`,
    })),
    ...unreadable.slice(0, MAX_NAMED_UNREADABLE).map((filename) => ({
      filename,
      error:
        "Couldn't read this file from disk — close it in other apps (or shorten its folder path) and drop it again.",
    })),
    ...(unnamed > 0
      ? [
          {
            filename: `…and ${counted(unnamed, "more unreadable file")}`,
            error: "Drop those files again after closing them in other apps.",
          },
        ]
      : []),
    ...(capped
      ? [
          {
            filename: `More than ${MAX_FOLDER_FILES.toLocaleString()} files in one drop`,
            error: `Nothing was added. Split it into folders of fewer than ${MAX_FOLDER_FILES.toLocaleString()} files and drop those.`,
          },
        ]
      : []),
  ];
}

export function leftOutLines({ duplicates, blocked, unreadable }: IntakePrep): string[] {
  const copies = duplicates.filter(({ alsoHere }) => alsoHere).length;
  const onFile = duplicates.length - copies;
  return [
    ...(onFile > 0 ? [`${onFile} already on file — skipped (identical content)`] : []),
    ...(copies > 0
      ? [`${counted(copies, "second copy", "second copies")} among these files — skipped (identical content)`]
      : []),
    ...summarizeBlocked(blocked).map(
      ({ count, summary, size }) => `${counted(count, ...summary)} — ${size ? "" : "not supported, "}will be skipped`,
    ),
    ...(unreadable.length > 0 ? [`${counted(unreadable.length, "file")} couldn't be read from disk`] : []),
  ];
}
