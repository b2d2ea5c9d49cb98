/**
 * How a matter's workspace folder is laid out, and under which names documents appear in it.
 * Both processes compute these names and must agree, so the rules live here alone.
 * Relative paths always use "/".
 */
import { createNameTaker, extensionStart, foldSegment, sanitizePathSegment, sanitizeRelPath } from "./disk-file-names";

export const SOURCES_DIR = "sources";
export const GENERATED_DIR = "Generated Documents";
export const CLIENT_FILES_DIR = "Client Files";
export const RELATED_MATTERS_DIR = "Related Matters";
/** Inside each related matter's folder. */
export const RELATED_WORK_PRODUCT_DIR = "Work Product";
export const CORPUS_ROOTS = [SOURCES_DIR, CLIENT_FILES_DIR, RELATED_MATTERS_DIR] as const;

export const TOLVO_DIR = ".tolvo";
/** The extracted text of corpus file X lies at `.tolvo/text/X.txt`. */
export const TOLVO_TEXT_DIR = ".tolvo/text";
export const TOLVO_SKILLS_DIR = ".tolvo/skills";
export const TOLVO_LETTERHEAD_DIR = ".tolvo/letterhead";
export const TOLVO_KNOWLEDGE_DIR = ".tolvo/knowledge";
export const TOLVO_RENDER_DIR = ".tolvo/render";
/** The assistant's scratch copies: specifications, test renders, working drafts. */
export const TOLVO_BUILD_DIR = ".tolvo/build";
/** Holds the firm's own version of documents whose copy was changed on this computer. */
export const TOLVO_ORIGINALS_DIR = ".tolvo/originals";
/** Copies of the assistant's papers, while one of its programs works on them. */
export const TOLVO_LENT_DIR = ".tolvo/lent";
export const TOLVO_APPROVED_SKILLS_FILE = ".tolvo/approved-skills.json";
export const TOLVO_LEGACY_CITATION_CACHE_FILE = ".tolvo/citation-cache.json";
/** Below the user-data `Tolvo` folder, not inside a workspace. */
export const WEB_QUARANTINE_DIRNAME = "web-quarantine";

export type CorpusDocRef = {
  id: string;
  filename: string;
  /** Where the document lay within its upload, folders included. */
  relativePath?: string;
  createdAt: number;
  /** True for the other matter's own work product. */
  generated?: boolean;
};

type RelatedMatterRef = { id: string; name: string; docs: CorpusDocRef[] };

/** A Mac takes 1,024 bytes for a whole path, with all the folders above. One file that can't come ends every export. */
const MAX_PATH_BYTES = 600;
const isTooLong = (path: string) =>
  path.length * 3 > MAX_PATH_BYTES && new TextEncoder().encode(path).length > MAX_PATH_BYTES;

/** A document's place in the workspace before names that clash are told apart. */
export function sourceRelPath(doc: CorpusDocRef, baseDir: string = SOURCES_DIR): string {
  const path = sanitizeRelPath(doc.relativePath?.trim() ?? "");
  // The text of "Notes" lies at "Notes.txt", where there can be no folder.
  const place = isTooLong(path) ? "" : path.replace(/\.txt(?=\/)/gi, "$&_");
  return `${baseDir}/${place || sanitizePathSegment(doc.filename)}`;
}

/** A document's id and its place in the workspace. One after another, since a matter may hold very many. */
type PlacedDocs = Iterable<readonly [id: string, path: string]>;

/** The oldest document keeps the plain name, later ones get " (2)", " (3)", … So does a folder with the name of a file. */
export function* uniqueSourceRelPaths(
  docs: readonly CorpusDocRef[],
  { baseDir = SOURCES_DIR, taken }: { baseDir?: string; taken?: string } = {},
): PlacedDocs {
  const takeName = createNameTaker();
  if (taken) takeName(taken, extensionStart);
  const placeFolder = createFolderPlaces(baseDir, takeName);
  const byAge = [...docs].sort((a, b) => a.createdAt - b.createdAt || compareText(a.id, b.id));
  for (const doc of byAge) {
    const path = sourceRelPath(doc, baseDir);
    const slash = path.lastIndexOf("/");
    yield [doc.id, takeName(placeFolder(path.slice(0, slash)) + path.slice(slash), extensionStart)];
  }
}

/** No disk has a file and a folder of one name: one of them would keep all documents in the other from coming. */
function createFolderPlaces(baseDir: string, takeName: ReturnType<typeof createNameTaker>) {
  const places = new Map([[baseDir, baseDir]]);
  const numbers = new Map<string, string>();
  return function placeOf(folder: string): string {
    const known = places.get(folder);
    if (known !== undefined) return known;
    const slash = folder.lastIndexOf("/");
    const path = placeOf(folder.slice(0, slash)) + folder.slice(slash);
    // In other letters it is the same folder.
    const number = numbers.get(foldSegment(path)) ?? takeName(path, ({ length }) => length).slice(path.length);
    numbers.set(foldSegment(path), number);
    places.set(folder, path + number);
    return path + number;
  };
}

/** The folder of each related matter, by matter id. */
export function relatedMatterFolders(matters: readonly { id: string; name: string }[]): Map<string, string> {
  const takeName = createNameTaker();
  const byId = [...matters].sort((a, b) => compareText(a.id, b.id));
  return new Map(
    byId.map(({ id, name }) => [
      id,
      takeName(`${RELATED_MATTERS_DIR}/${sanitizePathSegment(name)}`, (path) => path.length),
    ]),
  );
}

/** Every related matter's documents; its own drafts lie flat in one folder. */
export function* relatedCorpusRelPaths(matters: readonly RelatedMatterRef[]): PlacedDocs {
  const folders = relatedMatterFolders(matters);
  for (const { id, docs } of matters) {
    const folder = folders.get(id) ?? RELATED_MATTERS_DIR;
    const received = docs.filter((doc) => !doc.generated);
    const drafted = docs.filter((doc) => doc.generated).map(({ relativePath: _, ...doc }) => doc);
    const workProduct = `${folder}/${RELATED_WORK_PRODUCT_DIR}`;
    // Whoever sends files may call their folder so, too: those are no drafts of the firm, and lie in place of none.
    yield* uniqueSourceRelPaths(received, { baseDir: folder, taken: workProduct });
    yield* uniqueSourceRelPaths(drafted, { baseDir: workProduct });
  }
}

export function isCorpusRelPath(path: string): boolean {
  return CORPUS_ROOTS.some((root) => isAtOrBelow(path, root));
}

/** Whether a workspace path names a file under "Generated Documents", however it was written. */
export function isGeneratedDocPath(path: unknown): boolean {
  if (typeof path !== "string" || path === "" || path.includes("\0")) return false;
  const kept: string[] = [];
  for (const piece of path.replaceAll("\\", "/").split("/")) {
    if (piece === "..") {
      if (kept.length === 0) return false;
      kept.pop();
    } else if (piece !== "." && piece !== "") kept.push(piece);
  }
  return !/[\\/]$/.test(path) && !/^[\\/]/.test(path) && kept.length > 1 && kept[0] === GENERATED_DIR;
}

const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
const isAtOrBelow = (path: string, root: string) => path === root || path.startsWith(`${root}/`);
