/** One pass over a matter's local folder: out with what no document accounts for, in with the documents' texts. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Api } from "../../../bridge/channels";
import { foldSegment } from "../../../shared/disk-file-names";
import { isArriving } from "../../../shared/documents/being-read";
import { copyTime, readMirrorText, textMirrorPath } from "../../../shared/documents/text-mirror";
import { errorCode } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { CLIENT_FILES_DIR, GENERATED_DIR, SOURCES_DIR, TOLVO_TEXT_DIR } from "../../../shared/workspace-paths";
import { reportCaught, reportError } from "../../kit/report";
import { docsWithText, generatedPath, holdersOf, type MirrorDoc, type PlacedDoc, sourcePaths } from "./local-paths";

/** What is known of the matter's folder from one pass to the next. */
export type MatterCopy = {
  matterId: string;
  /** Which version of which document lies at each path. */
  holders: ReadonlyMap<string, string>;
  /** Paths whose files still have to go, also when the next pass has begun meanwhile. */
  outdated: Set<string>;
  /** The document and version whose text each file holds; a document without text has none there. */
  texts: Map<string, string>;
};

export const newCopy = (matterId: string): MatterCopy => ({
  matterId,
  holders: new Map(),
  outdated: new Set(),
  texts: new Map(),
});

type Surroundings = {
  matterDocs: readonly MirrorDoc[];
  libraryDocs: readonly MirrorDoc[];
  client: Pick<ConvexReactClient, "query">;
  files: Pick<Api["workspace"], "resolve" | "deleteFile" | "removeCopy" | "list" | "exists" | "stat" | "writeFile">;
  signal: AbortSignal;
  /** Thousands of texts are fetched one by one: whoever scrolls or types meanwhile comes first. */
  whenIdle: () => Promise<void>;
};

export async function refreshCopy(copy: MatterCopy, surroundings: Surroundings): Promise<void> {
  const { matterDocs, libraryDocs, files, signal } = surroundings;
  const { matterId } = copy;
  try {
    const paths = await sourcePaths(matterDocs, libraryDocs);
    if (signal.aborted) return;
    const holders = await holdersOf([...matterDocs, ...libraryDocs], paths);
    if (signal.aborted) return;
    // Where one of several "Lease.pdf" goes, the next one moves up to its path.
    for (const [path, holder] of copy.holders) if (holders.get(path) !== holder) copy.outdated.add(path);
    copy.holders = holders;
    await files.resolve(matterId);

    const remove = async (path: string, area: string, reasonPrefix = "") => {
      const text = textMirrorPath(path);
      try {
        copy.texts.delete(text);
        await files.removeCopy(matterId, path, holders.has(path));
        await files.deleteFile(matterId, text);
      } catch (error) {
        reportCaught(area, reasonPrefix + errorCode(error), { matterId });
      }
    };
    for (const path of copy.outdated) {
      if (signal.aborted) return;
      await remove(path, "matter-deleted-doc-drop");
      copy.outdated.delete(path);
    }
    if (![...matterDocs, ...libraryDocs].some(isArriving)) {
      // Compared as the name of a disk may come back: with other capitals, or with its accents apart.
      const known = new Set<string>();
      await inSlices(paths.values(), (path) => known.add(foldSegment(path)));
      for (const folder of [SOURCES_DIR, CLIENT_FILES_DIR]) {
        for (const path of await listAll(files, matterId, folder)) {
          if (signal.aborted) return;
          // A download that still runs belongs to its document.
          if (!known.has(foldSegment(path.replace(/\.part$/, ""))))
            await remove(path, "matter-orphan-sweep", "delete:");
        }
      }
    }
    // In its text a draft would live on for the assistant that the firm has deleted or renamed.
    const drafts = matterDocs.filter(({ source }) => source === "generated").map(generatedPath);
    const draftTexts = new Set(drafts.map((path) => foldSegment(textMirrorPath(path))));
    for (const path of await listAll(files, matterId, `${TOLVO_TEXT_DIR}/${GENERATED_DIR}`)) {
      if (signal.aborted) return;
      if (!path.endsWith(".txt") || draftTexts.has(foldSegment(path))) continue;
      copy.texts.delete(path);
      await files
        .deleteFile(matterId, path)
        .catch((error) => reportCaught("matter-orphan-sweep", `delete:${errorCode(error)}`, { matterId }));
    }
    for (const placed of docsWithText(matterDocs, libraryDocs, paths)) {
      if (signal.aborted) return;
      await mirrorText(copy, placed, surroundings);
    }
  } catch (error) {
    reportError("matter-materialize", error, { matterId });
  }
}

async function listAll(files: Surroundings["files"], matterId: string, folder: string): Promise<string[]> {
  try {
    const entries = await files.list(matterId, folder);
    const below = await Promise.all(
      entries.map((entry) => (entry.isDirectory ? listAll(files, matterId, entry.relativePath) : [])),
    );
    return [...entries.filter((entry) => entry.isFile).map((entry) => entry.relativePath), ...below.flat()];
  } catch (error) {
    reportCaught("matter-orphan-sweep", `list:${errorCode(error)}`, { matterId, dir: folder });
    return [];
  }
}

async function mirrorText(
  { matterId, texts }: MatterCopy,
  { doc, path }: PlacedDoc,
  { client, files, signal, whenIdle }: Surroundings,
): Promise<void> {
  const changedAt = doc.updatedAt ?? doc.createdAt;
  const version = `${doc._id} ${changedAt}`;
  const mirror = textMirrorPath(path);
  if (texts.get(mirror) === version) return;
  await whenIdle();
  if (signal.aborted) return;
  try {
    const there = (await files.exists(matterId, mirror)) ? await files.stat(matterId, mirror) : undefined;
    // A power cut may leave the name and the date of a text with nothing in it.
    const isThere = there && there.size > 0 && Date.parse(there.modified) === copyTime(changedAt);
    if (!isThere) {
      const text = await readMirrorText((startPage) =>
        client.query(backend.documents.getExtractedPages, { documentId: doc._id, startPage }),
      );
      if (text !== undefined) await files.writeFile(matterId, mirror, text, copyTime(changedAt));
    }
    texts.set(mirror, version);
  } catch (error) {
    reportError("matter-text-mirror", error, { matterId, documentId: doc._id });
  }
}
