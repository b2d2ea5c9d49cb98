/** Sorts a set of files before its upload: what may not become a document, what is there already, what is left. */
import type { Id } from "../../../backend/_generated/dataModel";
import { type BlockedKind, intakeVerdictFor, MAX_FOLDER_FILES, MAX_HASH_BYTES } from "../../../shared/intake-rules";
import { errName, reportCaught } from "../../kit";
import type { IntakeItem, UploadNotice } from "./queue";
import type { UploadFile } from "./transfer";

/** What the collector of a set knows about the set as a whole. */
export type IntakeMeta = {
  /** Paths that could not be read; those of folders end in "/". */
  unreadable?: readonly string[];
  /** More files than one set may have. */
  capped?: boolean;
};

export type Blocked = { item: IntakeItem; kind: BlockedKind };
export type IntakePrep = {
  toUpload: IntakeItem[];
  blocked: Blocked[];
  duplicates: { item: IntakeItem; existingFilename: string }[];
  unreadable: readonly string[];
  capped: boolean;
};

export type DuplicateMatch = { contentHash: string; filename: string };
export type PrepareDeps = {
  hash: (file: UploadFile) => Promise<string | undefined>;
  checkDuplicates: (contentHashes: string[]) => Promise<DuplicateMatch[]>;
};

const HASH_CONCURRENCY = 2;
const DUP_CHECK_CHUNK = 100;
const MAX_NAMED_UNREADABLE = 8;

export const itemName = ({ relativePath, file }: IntakeItem): string => relativePath ?? file.name;

export async function prepareItems(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  meta: IntakeMeta,
  deps: PrepareDeps,
  onHashed: (done: number) => void,
): Promise<IntakePrep> {
  const blocked: Blocked[] = [];
  const rest: IntakeItem[] = [];
  for (const item of items) {
    const kind = intakeVerdictFor(item.file.name, item.file.size);
    if (kind) blocked.push({ item, kind });
    else rest.push(item);
  }
  const hashed = await hashItems(matterId, rest, deps, onHashed);
  const { unique, duplicates } = splitRepeated(hashed);
  const onFile = await findOnFile(matterId, unique, deps);
  const toUpload: IntakeItem[] = [];
  for (const item of unique) {
    const existingFilename = item.contentHash && onFile.get(item.contentHash);
    if (existingFilename) duplicates.push({ item, existingFilename });
    else toUpload.push(item);
  }
  return { toUpload, blocked, duplicates, unreadable: meta.unreadable ?? [], capped: meta.capped ?? false };
}

async function hashItems(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  { hash }: PrepareDeps,
  onHashed: (done: number) => void,
): Promise<IntakeItem[]> {
  const hashed = [...items];
  const waiting = items.entries();
  let done = 0;
  const work = async () => {
    for (const [place, item] of waiting) {
      if (item.file.size <= MAX_HASH_BYTES) {
        const contentHash = await hash(item.file).catch((error: unknown) => {
          reportCaught("upload-hash", errName(error), { matterId });
          return undefined;
        });
        hashed[place] = { ...item, contentHash };
      }
      onHashed(++done);
    }
  };
  await Promise.all(Array.from({ length: HASH_CONCURRENCY }, work));
  return hashed;
}

function splitRepeated(items: readonly IntakeItem[]) {
  const firstNames = new Map<string, string>();
  const unique: IntakeItem[] = [];
  const duplicates: IntakePrep["duplicates"] = [];
  for (const item of items) {
    const existingFilename = item.contentHash && firstNames.get(item.contentHash);
    if (existingFilename) duplicates.push({ item, existingFilename });
    else unique.push(item);
    if (item.contentHash && !existingFilename) firstNames.set(item.contentHash, itemName(item));
  }
  return { unique, duplicates };
}

/** The names that the matter already knows contents by. What cannot be asked counts as new. */
async function findOnFile(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  { checkDuplicates }: PrepareDeps,
): Promise<Map<string, string>> {
  const hashes = items.flatMap(({ contentHash }) => contentHash ?? []);
  const names = new Map<string, string>();
  try {
    for (let from = 0; from < hashes.length; from += DUP_CHECK_CHUNK) {
      const matches = await checkDuplicates(hashes.slice(from, from + DUP_CHECK_CHUNK));
      for (const { contentHash, filename } of matches) names.set(contentHash, filename);
    }
  } catch (error) {
    reportCaught("upload-dedupe", errName(error), { matterId });
  }
  return names;
}

export type BlockedSummary = Pick<BlockedKind, "key" | "summary"> & { count: number; size: boolean };

/** One line for each kind of refused file, in the order in which the kinds first occur. */
export function summarizeBlocked(blocked: readonly Blocked[]): BlockedSummary[] {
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
    ...duplicates.map(({ item, existingFilename }) => ({
      filename: itemName(item),
      info: `Already on file as “${existingFilename}” — skipped (identical content).`,
    })),
    ...unreadable.slice(0, MAX_NAMED_UNREADABLE).map((filename) => ({
      filename,
      error:
        "Couldn't read this file from disk — close it in other apps (or shorten its folder path) and drop it again.",
    })),
    ...(unnamed > 0
      ? [
          {
            filename: `…and ${unnamed} more unreadable files`,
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
