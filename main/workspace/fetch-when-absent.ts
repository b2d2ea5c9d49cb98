/** Gets a document of the matter, or its text, to this disk before somebody reads it. */
import { textMirrorPath } from "../../shared/documents/text-mirror";
import { isCorpusRelPath, isGeneratedDocPath } from "../../shared/workspace-paths";
import { exists, lookAt, resolveInRoot } from "./safe-paths";

export type HydrateOptions = {
  allowOversize?: boolean;
  /** Fetches nothing: the answer says whether there is such a document. */
  onlyLook?: boolean;
};
export type LocalResult =
  | { ok: true }
  | {
      ok: false;
      reason: string;
      /** The path of the document that must have been meant: no other one has its name. */
      liesAt?: string;
    };
/** Fetches a document of the matter to its place in the workspace. */
export type Hydrate = (relPath: string, options?: HydrateOptions) => Promise<LocalResult>;
/** Fetches a document's extracted text; true when it lies in the text mirror afterwards. */
export type HydrateText = (relPath: string) => Promise<boolean>;

/** Makes sure that a file is on this disk, fetching a document of the matter when it is not. */
export async function ensureLocal(
  root: string,
  relPath: string,
  hydrate?: Hydrate,
  options?: HydrateOptions,
): Promise<LocalResult> {
  const path = resolveInRoot(root, relPath);
  if (await exists(path)) return { ok: true };
  if (!isCorpusRelPath(relPath) && !isGeneratedDocPath(relPath)) {
    return {
      ok: false,
      reason: "not a corpus source path (expected one of sources/, Client Files/, Related Matters/)",
    };
  }
  if (!hydrate) return { ok: false, reason: "file is not materialized locally" };
  const fetched = await hydrate(relPath, options);
  if (!fetched.ok || (await exists(path))) return fetched;
  return { ok: false, reason: "hydration reported success but the file is absent" };
}

export async function ensureTextMirror(root: string, relPath: string, hydrateText?: HydrateText): Promise<boolean> {
  const path = resolveInRoot(root, textMirrorPath(relPath));
  if (await exists(path)) return !isOutdated(root, relPath, path);
  if (!hydrateText || !isCorpusRelPath(relPath)) return false;
  return (await hydrateText(relPath)) && (await exists(path));
}

/** A paper that was just saved in Word says more than the text that the firm had of it before. */
function isOutdated(root: string, relPath: string, mirror: string): boolean {
  if (isCorpusRelPath(relPath)) return false;
  const saved = lookAt(resolveInRoot(root, relPath))?.mtimeMs ?? 0;
  return saved > (lookAt(mirror)?.mtimeMs ?? 0);
}
