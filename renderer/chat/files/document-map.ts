/** Which document of the matter a file name in a reply stands for, also when several documents have that name. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { baseName, normalizeFilename } from "../../../shared/file-names";
import { GENERATED_DIR, SOURCES_DIR, uniqueSourceRelPaths } from "../../../shared/workspace-paths";
import { useSteady } from "../../kit";
import { type LiteDoc, useCorpusLite } from "../../platform/matter/lite-docs";
import type { DocumentMap } from "../reply/citations";

type MappedDoc = Pick<LiteDoc, "filename" | "createdAt" | "source"> &
  Partial<Pick<LiteDoc, "relativePath" | "sourcePath" | "archivedAt" | "byGuest">> & {
    _id: string;
    isDeleted?: boolean;
  };
type DeletedDoc = FunctionReturnType<typeof backend.documents.listDeleted>[number];

/** Such a name may be taken when documents of one name are numbered: each has to keep its own. */
const NUMBERED = / \(\d+\)(?:\.\w+)?$/;

const isSentFromOutside = ({ byGuest, source }: MappedDoc) => byGuest === true || source === "file_request";
/** One that the firm has put aside makes room: the assistant reads, and cites, the one that is left. */
const takesFirmsPlace = (doc: MappedDoc, other: MappedDoc) =>
  isSentFromOutside(doc) && !isSentFromOutside(other) && !other.archivedAt;

/**
 * What a file name in a reply stands for: of two documents of one name the later in the list, though none that was sent
 * from outside in place of the firm's own. Such documents are also found by their paths in the matter's folder, under
 * which the assistant has read them.
 */
export function documentMap(rows: readonly MappedDoc[]): DocumentMap {
  const ids = new Map<string, string>();
  const holders = new Map<string, MappedDoc>();
  const alike = new Set<MappedDoc>();
  for (const doc of rows) {
    const name = normalizeFilename(doc.filename);
    const other = holders.get(name);
    if (other) alike.add(other).add(doc);
    if (other && (doc.archivedAt || takesFirmsPlace(doc, other))) continue;
    holders.set(name, doc);
    ids.set(name, doc._id);
  }
  const deleted = new Set(rows.filter(({ isDeleted }) => isDeleted).map(({ _id }) => _id));
  if (deleted.size > 0) Object.assign(ids, { deleted });
  if (alike.size === 0) return ids;
  const kept = rows.filter((doc) => !doc.archivedAt && (alike.has(doc) || NUMBERED.test(doc.filename)));
  for (const { _id, filename, sourcePath } of kept.filter(({ source }) => source === "generated")) {
    ids.set(normalizeFilename(sourcePath ?? `${GENERATED_DIR}/${filename}`), _id);
  }
  const received = kept.filter(({ source }) => source !== "generated").map(({ _id: id, ...doc }) => ({ id, ...doc }));
  for (const [id, path] of uniqueSourceRelPaths(received)) {
    ids.set(normalizeFilename(path), id);
    const inside = normalizeFilename(path.slice(SOURCES_DIR.length));
    if (!ids.has(inside)) ids.set(inside, id);
  }
  return Object.assign(ids, { asOf: earlierNames(rows, alike, ids) });
}

/**
 * When one of several documents of one name is put aside, another takes over its name. A reply of before still means the
 * one that it quotes.
 */
function earlierNames(rows: readonly MappedDoc[], alike: ReadonlySet<MappedDoc>, now: DocumentMap) {
  // Every reply is drawn again with a new map.
  const known = new Map<string, DocumentMap>();
  return (time: number): DocumentMap => {
    const since = new Set([...alike].filter((doc) => doc.createdAt <= time && (doc.archivedAt ?? 0) > time));
    if (since.size === 0) return now;
    const key = Array.from(since, ({ _id }) => _id).join();
    const back = Array.from(since, ({ archivedAt: _, ...doc }) => doc);
    const names = known.get(key) ?? documentMap([...rows.filter((doc) => !since.has(doc)), ...back]);
    known.set(key, names);
    return names;
  };
}

/** What was deleted is like put aside for ever, except where somebody has added the same file again. */
export function withDeleted(rows: readonly LiteDoc[], deleted: readonly DeletedDoc[]): readonly MappedDoc[] {
  const keyOf = ({ filename, contentHash }: { filename: string; contentHash?: string | undefined }) =>
    contentHash && `${contentHash} ${normalizeFilename(filename)}`;
  const held = new Set(rows.map(keyOf));
  const gone = deleted.filter((doc) => !keyOf(doc) || !held.has(keyOf(doc)));
  const aside = gone.map(({ deletedId, deletedAt, ...doc }) => ({
    ...doc,
    _id: deletedId,
    archivedAt: deletedAt,
    isDeleted: true,
  }));
  return aside.length > 0 ? [...rows, ...aside] : rows;
}

/** The document that holds a paper which a reply has written. */
export function findPaper(
  { path, filename }: { path?: string; filename: string },
  documents: DocumentMap,
): string | undefined {
  const found = [path ?? filename, filename, baseName(filename)]
    .map((name) => documents.get(normalizeFilename(name)))
    .find((documentId) => documentId !== undefined);
  return found !== undefined && documents.deleted?.has(found) ? undefined : found;
}

/** The same map while only the states of documents change, because every reply is drawn again with a new one. */
export function useDocumentMap(matterId: string): DocumentMap {
  const { rows } = useCorpusLite(matterId);
  const deleted = useQuery(backend.documents.listDeleted, { matterId });
  const map = useMemo(() => documentMap(withDeleted(rows ?? [], deleted ?? [])), [rows, deleted]);
  return useSteady(map, (before, after) => {
    const isSame = before.size === after.size && before.deleted?.size === after.deleted?.size;
    return isSame && [...after].every(([name, id]) => before.get(name) === id);
  });
}
