/**
 * How a matter's workspace folder is laid out, and under which names documents appear in it.
 * Both processes compute these names and must agree, so the rules live here alone.
 * Relative paths always use "/".
 */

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

export type RelatedMatterRef = { id: string; name: string; docs: CorpusDocRef[] };

const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;
/** Disks take 255 bytes. The rest is room for a number, and for the endings of a text and of a download. */
const MAX_SEGMENT_BYTES = 240;
const MAX_EXTENSION_CHARS = 10;

/** One path segment that every file system accepts and that cannot climb. */
export function sanitizePathSegment(segment: string): string {
  const clean = segment
    .replace(/[<>:"|?*\\/\u0000-\u001f]/g, "_")
    .trim()
    .replace(/[. ]+$/, "");
  if (clean === "") return "_";
  return shorten(DEVICE_NAME.test(clean.split(".", 1)[0]?.trimEnd() ?? "") ? `_${clean}` : clean);
}

/** Keeps the extension. A page of a web site, or a file named in another script, may bring a name that no disk takes. */
function shorten(segment: string): string {
  if (segment.length * 3 <= MAX_SEGMENT_BYTES) return segment;
  const bytes = new TextEncoder().encode(segment);
  if (bytes.length <= MAX_SEGMENT_BYTES) return segment;
  const dot = segment.lastIndexOf(".");
  const extension = dot > 0 && segment.length - dot <= MAX_EXTENSION_CHARS ? segment.slice(dot) : "";
  const room = MAX_SEGMENT_BYTES - new TextEncoder().encode(extension).length;
  // As if more were to come: so half a character at the end is left out.
  const stem = new TextDecoder().decode(bytes.subarray(0, room), { stream: true });
  return stem.replace(/[. ]+$/, "") + extension;
}

export function sanitizeRelPath(path: string): string {
  return path
    .split(/[\\/]+/)
    .filter(Boolean)
    .map(sanitizePathSegment)
    .join("/");
}

/** A relative path from outside, safe to become a path on somebody's computer: no empty, "." or ".." parts. */
export function cleanRelPath(path: string): string {
  return path
    .split(/[\\/]+/)
    .map((part) => part.replace(/[\u0000-\u001f\u007f]/g, "").trim())
    .filter((part) => part !== "" && part !== "." && part !== "..")
    .join("/");
}

/** A document's place in the workspace before names that clash are told apart. */
export function sourceRelPath(doc: CorpusDocRef, baseDir: string = SOURCES_DIR): string {
  const name = doc.relativePath?.trim() ? sanitizeRelPath(doc.relativePath) : sanitizePathSegment(doc.filename);
  return `${baseDir}/${name || sanitizePathSegment(doc.filename)}`;
}

/** A document's id and its place in the workspace. One after another, since a matter may hold very many. */
export type PlacedDocs = Iterable<readonly [id: string, path: string]>;

/** The oldest document keeps the plain name, later ones get " (2)", " (3)", … */
export function* uniqueSourceRelPaths(
  docs: readonly CorpusDocRef[],
  { baseDir = SOURCES_DIR }: { baseDir?: string } = {},
): PlacedDocs {
  const takeName = createNameTaker();
  const byAge = [...docs].sort((a, b) => a.createdAt - b.createdAt || compareText(a.id, b.id));
  for (const doc of byAge) yield [doc.id, takeName(sourceRelPath(doc, baseDir), extensionStart)];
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
    yield* uniqueSourceRelPaths(received, { baseDir: folder });
    yield* uniqueSourceRelPaths(drafted, { baseDir: `${folder}/${RELATED_WORK_PRODUCT_DIR}` });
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

type ProtectedSet = { set: "immutable" | "write-tool-only"; dirs: readonly string[]; files: readonly string[] };

/** What the assistant never changes, neither by a tool nor from inside the jail; the host writes it itself. */
export const MODEL_IMMUTABLE: ProtectedSet = {
  set: "immutable",
  dirs: [
    TOLVO_TEXT_DIR,
    TOLVO_SKILLS_DIR,
    TOLVO_LETTERHEAD_DIR,
    TOLVO_KNOWLEDGE_DIR,
    CLIENT_FILES_DIR,
    RELATED_MATTERS_DIR,
  ],
  files: [TOLVO_APPROVED_SKILLS_FILE, TOLVO_LEGACY_CITATION_CACHE_FILE],
};

/** Closed to the assistant's write tools only: its own page renders land there. */
export const WRITE_TOOL_ONLY_DENY: ProtectedSet = { set: "write-tool-only", dirs: [TOLVO_RENDER_DIR], files: [] };

export type ProtectedPathHit = { entry: string; kind: "dir" | "file"; set: ProtectedSet["set"] };

/**
 * What programs in the jail can only read. The evidence belongs to it, although the assistant may write there by a tool
 * that asks the user first: nobody is asked about what a script does.
 */
export const JAIL_READ_ONLY = {
  dirs: [...MODEL_IMMUTABLE.dirs, SOURCES_DIR, TOLVO_ORIGINALS_DIR],
  files: MODEL_IMMUTABLE.files,
} as const;

export function immutableRelPaths(): string[] {
  return [...JAIL_READ_ONLY.dirs, ...JAIL_READ_ONLY.files];
}

/** Protected paths are compared without letter case and Unicode composition, as file systems may do. */
export function foldSegment(segment: string): string {
  return segment.normalize("NFC").toLowerCase();
}

/** The path's folded segments, or null when it is absolute or climbs above its start. */
export function normalizeRelSegments(path: string): string[] | null {
  if (/^(?:[a-z]:)?[\\/]/i.test(path)) return null;
  const segments: string[] = [];
  for (const piece of path.split(/[\\/]+/)) {
    if (piece === "..") {
      if (segments.length === 0) return null;
      segments.pop();
    } else if (piece !== "" && piece !== ".") segments.push(foldSegment(piece));
  }
  return segments;
}

export function matchProtectedPath(
  path: string | readonly string[],
  { includeWriteToolOnly = false }: { includeWriteToolOnly?: boolean } = {},
): ProtectedPathHit | undefined {
  const segments = typeof path === "string" ? normalizeRelSegments(path) : path;
  if (!segments) return undefined;
  return (
    matchIn(MODEL_IMMUTABLE, segments) ?? (includeWriteToolOnly ? matchIn(WRITE_TOOL_ONLY_DENY, segments) : undefined)
  );
}

function matchIn({ set, dirs, files }: ProtectedSet, segments: readonly string[]): ProtectedPathHit | undefined {
  const startsWith = (entry: string) => entry.split("/").every((part, index) => foldSegment(part) === segments[index]);
  const dir = dirs.find(startsWith);
  if (dir) return { entry: dir, kind: "dir", set };
  const file = files.find((entry) => entry.split("/").length === segments.length && startsWith(entry));
  return file ? { entry: file, kind: "file", set } : undefined;
}

/**
 * Hands out each name once. Names are told apart without letter case, because some disks do not
 * know it, and a numbered name is never one that an earlier document already has.
 */
function createNameTaker() {
  const taken = new Set<string>();
  /** Where to go on counting: ten thousand e-mails may each bring an "image001.png". */
  const nextCounts = new Map<string, number>();
  return (name: string, suffixPlace: (name: string) => number): string => {
    const folded = foldSegment(name);
    if (!taken.has(folded)) {
      taken.add(folded);
      return name;
    }
    const place = suffixPlace(name);
    for (let count = nextCounts.get(folded) ?? 2; ; count++) {
      const free = `${name.slice(0, place)} (${count})${name.slice(place)}`;
      if (taken.has(foldSegment(free))) continue;
      taken.add(foldSegment(free));
      nextCounts.set(folded, count + 1);
      return free;
    }
  };
}

function extensionStart(path: string): number {
  const dot = path.lastIndexOf(".");
  return dot > path.lastIndexOf("/") ? dot : path.length;
}

const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
const isAtOrBelow = (path: string, root: string) => path === root || path.startsWith(`${root}/`);
