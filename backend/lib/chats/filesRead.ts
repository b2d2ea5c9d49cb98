import { baseName } from "../../../shared/file-names";
import { SOURCES_DIR, sourceRelPath, TOLVO_TEXT_DIR, uniqueSourceRelPaths } from "../../../shared/workspace-paths";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

type FilesRead = NonNullable<Doc<"chatMessages">["filesRead"]>;
type ToolEvents = NonNullable<Doc<"chatMessages">["toolEvents"]>;

const READING_TOOLS = new Set(["readFile", "readDocument", "viewDocument", "viewVideo"]);
const MAX_FILES = 200;

/** The workspace paths of the matter's files that the assistant has opened. */
export function pathsRead(toolEvents: ToolEvents): string[] {
  const paths = toolEvents.flatMap((event) => {
    if (event.kind !== "call" || !READING_TOOLS.has(event.name)) return [];
    const path: unknown = event.input?.path;
    return typeof path === "string" ? [sourceOf(path)] : [];
  });
  return [...new Set(paths)].filter((path) => path.startsWith(`${SOURCES_DIR}/`));
}

/** The files read so far, or undefined when the reply has opened no further one. */
export async function newFilesRead(
  ctx: QueryCtx,
  { matterId, toolEvents: before = [] }: Doc<"chatMessages">,
  toolEvents: ToolEvents,
): Promise<FilesRead | undefined> {
  const paths = pathsRead(toolEvents);
  if (!matterId || paths.length === pathsRead(before).length) return undefined;
  return findFilesRead(ctx, matterId, paths);
}

/** Finds the documents behind the paths, by the rule that lays documents out in the workspace. */
export async function findFilesRead(ctx: QueryCtx, matterId: Id<"projects">, paths: string[]): Promise<FilesRead> {
  const found: FilesRead = [];
  for (const path of paths.slice(0, MAX_FILES)) {
    const name = baseName(path);
    // A second file of the same path carries a number in the workspace, not in its own name.
    const unnumbered = name.replace(/ \(\d+\)(?=\.[^.]*$|$)/, "");
    const candidates = (
      await Promise.all([...new Set([name, unnumbered])].map((filename) => documentsNamed(ctx, matterId, filename)))
    ).flat();
    const places = placesOf(candidates);
    const document =
      candidates.find(({ _id }) => places.get(_id) === path) ??
      candidates.find(({ _id, filename, relativePath }) => {
        return sourceRelPath({ id: _id, filename, relativePath, createdAt: 0 }) === path;
      });
    if (document) found.push({ documentId: document._id, filename: document.filename });
  }
  return found;
}

/**
 * By the rule that lays documents out, of which only those of one name get in each other's way. One that was put aside
 * leaves its place to the next.
 */
const placesOf = (documents: Doc<"documents">[]): Map<string, string> =>
  new Map(
    uniqueSourceRelPaths(
      documents
        .filter(({ archivedAt }) => !archivedAt)
        .map(({ _id, _creationTime, filename, relativePath }) => ({
          id: _id,
          filename,
          relativePath,
          createdAt: _creationTime,
        })),
    ),
  );

/** Where a document lies in the workspace. */
export async function placeOf(ctx: QueryCtx, matterId: Id<"projects">, document: Doc<"documents">): Promise<string> {
  const { _id, filename, sourcePath } = document;
  return sourcePath ?? placesOf(await documentsNamed(ctx, matterId, filename)).get(_id) ?? filename;
}

async function documentsNamed(ctx: QueryCtx, matterId: Id<"projects">, filename: string): Promise<Doc<"documents">[]> {
  const documents = await ctx.db
    .query("documents")
    .withIndex("by_matter_filename", (q) => q.eq("matterId", matterId).eq("filename", filename))
    .take(100);
  return documents.filter((document) => document.source !== "generated");
}

/** The corpus file that a path stands for: its extracted text counts as the file, and "sources/" may be left out. */
function sourceOf(path: string): string {
  const file = path.startsWith(`${TOLVO_TEXT_DIR}/`)
    ? path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "")
    : path;
  return file.includes("/") && !file.startsWith(`${SOURCES_DIR}/`)
    ? file
    : `${SOURCES_DIR}/${file.replace(/^sources\//, "")}`;
}
