/** Finds the files of a set that the matter already holds under whatever name, or that the set holds twice. */
import type { Id } from "../../../backend/_generated/dataModel";
import { sha256 } from "../../../shared/sha256";
import { MAX_HASH_BYTES } from "../../../shared/upload-rules";
import { errName, reportCaught } from "../../kit";
import { type IntakeItem, itemName } from "./queue";
import type { UploadFile } from "./transfer";

/** Of two files in one set the other is `alsoHere`, not on file. */
export type Duplicate = { item: IntakeItem; existingFilename: string; alsoHere?: true };
/**
 * Handed in from outside, so the sorting below depends neither on how a hash is computed nor on
 * how the backend is asked.
 */
export type HashDeps = {
  hash: (file: UploadFile) => Promise<string | undefined>;
  checkDuplicates: (contentHashes: string[]) => Promise<{ contentHash: string; filename: string }[]>;
};

/**
 * So many files are read at a time; hashing takes a file's whole content into memory, so a higher
 * number costs memory as well.
 */
const HASH_CONCURRENCY = 2;
const DUP_CHECK_CHUNK = 100;

/**
 * Repeats within the set are taken out first, so a hash goes to the backend once at most. What
 * remains is then split by whether its content is on file. An item without a hash can't be
 * compared and ends up in `fresh`, so that a doubt leads to an upload and not to a file left out.
 */
export async function splitDuplicates(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  deps: HashDeps,
  onHashed: (done: number) => void,
): Promise<{ fresh: IntakeItem[]; duplicates: Duplicate[] }> {
  const { unique, duplicates } = splitRepeated(await hashItems(matterId, items, deps, onHashed));
  // A failed question is reported and goes no further: the files it concerned are treated as new.
  const onFile = await namesOnFile(unique, deps.checkDuplicates, (error) =>
    reportCaught("upload-dedupe", errName(error), { matterId }),
  );
  const fresh: IntakeItem[] = [];
  for (const item of unique) {
    const existingFilename = item.contentHash && onFile.get(item.contentHash);
    if (existingFilename) duplicates.push({ item, existingFilename });
    else fresh.push(item);
  }
  return { fresh, duplicates };
}

/** SHA-256 in hex; nothing when the file cannot be read. */
export async function sha256HexOfFile(file: Blob): Promise<string | undefined> {
  try {
    return await sha256(await file.arrayBuffer());
  } catch (error) {
    reportCaught("upload-hash", errName(error));
    return undefined;
  }
}

async function hashItems(
  matterId: Id<"projects">,
  items: readonly IntakeItem[],
  { hash }: HashDeps,
  onHashed: (done: number) => void,
): Promise<IntakeItem[]> {
  // Results are written back by place, so the order of the set survives although the files finish
  // in any order.
  const hashed = [...items];
  // One iterator is shared by all workers. Taking an entry from it removes it for the others, so
  // no file is hashed twice and a worker that gets a small file simply goes on to the next.
  const waiting = items.entries();
  let done = 0;
  const work = async () => {
    for (const [place, item] of waiting) {
      if (item.file.size <= MAX_HASH_BYTES) {
        // Caught for the single file; otherwise one unreadable file would make `Promise.all`
        // reject and bring down the whole set.
        const contentHash = await hash(item.file).catch((error: unknown) => {
          reportCaught("upload-hash", errName(error), { matterId });
          return undefined;
        });
        hashed[place] = { ...item, contentHash };
      }
      // Counts files too large to hash and files that failed as well, so the count ends at the
      // length of the set.
      onHashed(++done);
    }
  };
  await Promise.all(Array.from({ length: HASH_CONCURRENCY }, work));
  return hashed;
}

/**
 * Goes through the items twice: first to choose which file stands for each content, then to sort
 * them in their old order. One pass wouldn't do, as the better name may come later.
 */
function splitRepeated(items: readonly IntakeItem[]) {
  const kept = new Map<string, IntakeItem>();
  for (const item of items) {
    const before = item.contentHash && kept.get(item.contentHash);
    // The first file of a content is kept unless its name looks like a copy's and a later one's
    // doesn't. With "Order (1).pdf" before "Order.pdf", the second replaces the first; in the
    // other order nothing changes.
    if (item.contentHash && (!before || (isNamedAsCopy(before) && !isNamedAsCopy(item)))) {
      kept.set(item.contentHash, item);
    }
  }
  const unique: IntakeItem[] = [];
  const duplicates: Duplicate[] = [];
  for (const item of items) {
    const other = item.contentHash ? kept.get(item.contentHash) : undefined;
    if (!other || other === item) unique.push(item);
    else duplicates.push({ item, existingFilename: itemName(other), alsoHere: true });
  }
  return { unique, duplicates };
}

/** As browsers and computers name a second copy: "Order (1).pdf", "Order - Copy.pdf", "Copy of Order.pdf". */
const isNamedAsCopy = ({ file }: IntakeItem): boolean =>
  /^copy (?:\(\d+\) )?of |(?: \(\d+\)|(?: -)? copy(?: \(?\d+\)?)?)(?:\.[^.]*)?$/i.test(file.name);

/** The names under which contents are on file already. What cannot be asked counts as new. */
export async function namesOnFile(
  items: readonly { contentHash?: string }[],
  ask: HashDeps["checkDuplicates"],
  onFailed: (error: unknown) => void,
): Promise<Map<string, string>> {
  // Items without a hash drop out here, since an empty array adds nothing to the result.
  const hashes = items.flatMap(({ contentHash }) => contentHash ?? []);
  const names = new Map<string, string>();
  try {
    // 250 hashes are asked in three calls of 100, 100 and 50. If the second fails, the third isn't
    // made, but the names found by the first are still returned.
    for (let from = 0; from < hashes.length; from += DUP_CHECK_CHUNK) {
      const matches = await ask(hashes.slice(from, from + DUP_CHECK_CHUNK));
      for (const { contentHash, filename } of matches) names.set(contentHash, filename);
    }
  } catch (error) {
    onFailed(error);
  }
  return names;
}
