/** Finds the document behind a path that the assistant wrote, also when it wrote it imprecisely. */
import { CORPUS_ROOTS } from "../../shared/workspace-paths";

/** Of each document, its place in the workspace by id. */
export type CatalogPaths = ReadonlyMap<string, string>;
/**
 * Gives the document's id, or undefined when nothing matches or a loose match fits several
 * documents.
 */
export type PathIndex = { find(path: string): string | undefined };

/**
 * Builds four lookups once, from strict to loose, and `find` takes the first that answers. The
 * strict ones come first so that an exact path is never lost to a namesake. The two loosest, which
 * ignore case or folders, answer only when a single document fits.
 */
export function createPathIndex(paths: CatalogPaths): PathIndex {
  const exact = new Map([...paths].map(([id, path]) => [path, id]));
  const canonical = groupIds(paths, canonicalPath);
  const withoutCase = groupIds(paths, (path) => canonicalPath(path).toLowerCase());
  const byName = groupIds(paths, baseName);
  const only = (ids: string[] | undefined) => (ids?.length === 1 ? ids[0] : undefined);
  return {
    find: (path) =>
      exact.get(path) ??
      canonical.get(canonicalPath(path))?.[0] ??
      only(withoutCase.get(canonicalPath(path).toLowerCase())) ??
      only(byName.get(baseName(path))),
  };
}

/** Why a path names no document, with the closest ones that exist. */
export function describeMiss(paths: CatalogPaths, path: string): { ambiguous: boolean; reason: string } {
  const name = baseName(path);
  const known = [...paths.values()];
  // Names are compared in lower case and without folders, just as in the last step of `find`.
  const namesakes = known.filter((candidate) => baseName(candidate) === name);
  if (namesakes.length >= 2) {
    const examples = namesakes.slice(0, 3).join("; ");
    return {
      ambiguous: true,
      reason: `${namesakes.length} documents are named "${name}" — give the full path: ${examples}`,
    };
  }
  // The extension and words under three letters would match far too many names. `Lease of
  // Flat.pdf` leaves `lease` and `flat`, so `flat-lease-2.pdf` scores 2 and `lease.pdf` scores 1.
  const asked = new Set(words(name.replace(/\.[a-z0-9]+$/, "")).filter((word) => word.length >= 3));
  const closest = known
    .map((candidate) => ({ candidate, score: words(baseName(candidate)).filter((word) => asked.has(word)).length }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, 3)
    .map(({ candidate }) => candidate);
  const hint = closest.length > 0 ? `closest: ${closest.join("; ")}` : "list the files to find the exact path";
  return { ambiguous: false, reason: `no document in this matter has that path — ${hint}` };
}

/**
 * Ids keep the order of the catalog within a group, which decides which one `find` takes for a
 * canonical match.
 */
function groupIds(paths: CatalogPaths, keyOf: (path: string) => string): Map<string, string[]> {
  const groups = new Map<string, string[]>();
  for (const [id, path] of paths) {
    const key = keyOf(path);
    const ids = groups.get(key);
    if (ids) ids.push(id);
    else groups.set(key, [id]);
  }
  return groups;
}

function canonicalPath(path: string): string {
  // Backslashes are turned first, so that a leading `.\` is dropped like `./`.
  const plain = path.replaceAll("\\", "/").replace(/^\.\//, "");
  const root = CORPUS_ROOTS.find((corpus) => plain.startsWith(`${corpus}/`));
  // The corpus folder is optional in what was asked, so it is dropped on both sides. NFC makes an
  // accented letter equal whether it was typed as one character or as two.
  return (root ? plain.slice(root.length + 1) : plain).replace(/\/+/g, "/").normalize("NFC").trim();
}

/**
 * A path that ends in a slash has an empty name.
 */
const baseName = (path: string) => canonicalPath(path).toLowerCase().split("/").at(-1) ?? "";
/**
 * Expects lower case, as `baseName` gives it: capitals would act as separators.
 */
const words = (name: string) => name.split(/[^a-z0-9]+/).filter(Boolean);
