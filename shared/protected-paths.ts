/**
 * What in a matter's folder the assistant can't change, such as other matters' files, the firm's letterhead and its
 * skills.
 */
import { foldSegment } from "./disk-file-names";
import {
  CLIENT_FILES_DIR,
  RELATED_MATTERS_DIR,
  SOURCES_DIR,
  TOLVO_APPROVED_SKILLS_FILE,
  TOLVO_KNOWLEDGE_DIR,
  TOLVO_LEGACY_CITATION_CACHE_FILE,
  TOLVO_LENT_DIR,
  TOLVO_LETTERHEAD_DIR,
  TOLVO_ORIGINALS_DIR,
  TOLVO_RENDER_DIR,
  TOLVO_SKILLS_DIR,
  TOLVO_TEXT_DIR,
} from "./workspace-paths";

type ProtectedSet = { set: "immutable" | "write-tool-only"; dirs: readonly string[]; files: readonly string[] };

/** What the assistant never changes, neither by a tool nor from inside the jail; the host writes it itself. */
const MODEL_IMMUTABLE: ProtectedSet = {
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

/** Closed to the assistant's write tools: its own page renders land there, and the firm's record is fetched there. */
const WRITE_TOOL_ONLY_DENY: ProtectedSet = {
  set: "write-tool-only",
  dirs: [TOLVO_RENDER_DIR, TOLVO_ORIGINALS_DIR, TOLVO_LENT_DIR],
  files: [],
};

type ProtectedPathHit = { entry: string; kind: "dir" | "file"; set: ProtectedSet["set"] };

/**
 * What programs in the jail can only read. The evidence belongs to it, although the assistant may write there by a tool
 * that asks the user first: nobody is asked about what a script does.
 */
export const JAIL_READ_ONLY = {
  dirs: [...MODEL_IMMUTABLE.dirs, SOURCES_DIR, TOLVO_ORIGINALS_DIR, TOLVO_LENT_DIR],
  files: MODEL_IMMUTABLE.files,
} as const;

export function immutableRelPaths(): string[] {
  return [...JAIL_READ_ONLY.dirs, ...JAIL_READ_ONLY.files];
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

/** With or without it, Windows finds the same folder. */
const WINDOWS_ENDING = /[. ]*(?::.*)?$/;

function matchIn({ set, dirs, files }: ProtectedSet, segments: readonly string[]): ProtectedPathHit | undefined {
  const names = segments.map((segment) => segment.replace(WINDOWS_ENDING, ""));
  const startsWith = (entry: string) => entry.split("/").every((part, index) => foldSegment(part) === names[index]);
  const dir = dirs.find(startsWith);
  if (dir) return { entry: dir, kind: "dir", set };
  const file = files.find((entry) => entry.split("/").length === segments.length && startsWith(entry));
  return file ? { entry: file, kind: "file", set } : undefined;
}
