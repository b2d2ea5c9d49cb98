/** Finds the document behind a path that the assistant wrote, also when it wrote it imprecisely. */
import { inSlices } from "../../shared/slices";
import { CORPUS_ROOTS } from "../../shared/workspace-paths";

const MAX_EXAMPLES = 3;
const MIN_TELLING_WORD = 3;

export type PathIndex = ReturnType<typeof createPathIndex>;

export function createPathIndex() {
  const paths = new Map<string, string>();
  /** However loosely a path is written, its last part is right: everything else is compared among these few. */
  const idsByName = new Map<string, string[]>();

  return {
    add(id: string, path: string): void {
      paths.set(id, path);
      const name = baseName(path);
      const namesakes = idsByName.get(name);
      if (namesakes) namesakes.push(id);
      else idsByName.set(name, [id]);
    },

    /** Each document's place in the workspace, by id. */
    paths: paths as ReadonlyMap<string, string>,

    findExact: (path: string): string | undefined =>
      idsByName.get(baseName(path))?.find((id) => paths.get(id) === path),

    find(path: string): string | undefined {
      const namesakes = idsByName.get(baseName(path)) ?? [];
      const exact = namesakes.find((id) => paths.get(id) === path);
      if (exact !== undefined) return exact;
      const canonical = canonicalPath(path);
      const folded = canonical.toLowerCase();
      const alike: string[] = [];
      for (const id of namesakes) {
        const other = canonicalPath(paths.get(id) ?? "");
        if (other === canonical) return id;
        if (other.toLowerCase() === folded) alike.push(id);
      }
      return only(alike) ?? only(namesakes);
    },

    isOnlyOfName: (path: string): boolean => idsByName.get(baseName(path))?.length === 1,

    /** Why a path names no document, with the closest ones that exist. */
    async explainMiss(path: string): Promise<{ ambiguous: boolean; reason: string }> {
      const name = baseName(path);
      const namesakes = idsByName.get(name) ?? [];
      if (namesakes.length >= 2) {
        const examples = namesakes.slice(0, MAX_EXAMPLES).map((id) => paths.get(id));
        return {
          ambiguous: true,
          reason: `${namesakes.length} documents are named "${name}" — give the full path: ${examples.join("; ")}`,
        };
      }
      const closest = await closestTo(name, paths.values());
      const hint = closest.length > 0 ? `closest: ${closest.join("; ")}` : "list the files to find the exact path";
      return { ambiguous: false, reason: `no document in this matter has that path — ${hint}` };
    },
  };
}

/** Those with the most words of the name in their own, the earlier first where they are equal. */
async function closestTo(name: string, paths: Iterable<string>): Promise<string[]> {
  const asked = new Set(words(name.replace(/\.[a-z0-9]+$/, "")).filter((word) => word.length >= MIN_TELLING_WORD));
  const best: { path: string; score: number }[] = [];
  await inSlices(paths, (path) => {
    const score = words(baseName(path)).filter((word) => asked.has(word)).length;
    if (score === 0 || score <= (best[MAX_EXAMPLES - 1]?.score ?? 0)) return;
    best.splice(best.findLastIndex((known) => known.score >= score) + 1, 0, { path, score });
    best.splice(MAX_EXAMPLES);
  });
  return best.map(({ path }) => path);
}

function canonicalPath(path: string): string {
  const plain = path.replaceAll("\\", "/").replace(/^\.\//, "");
  const root = CORPUS_ROOTS.find((corpus) => plain.startsWith(`${corpus}/`));
  return (root ? plain.slice(root.length + 1) : plain).replace(/\/+/g, "/").normalize("NFC").trim();
}

const baseName = (path: string) => canonicalPath(path).toLowerCase().split("/").at(-1) ?? "";
const words = (name: string) => name.split(/[^a-z0-9]+/).filter(Boolean);
const only = (ids: string[]) => (ids.length === 1 ? ids[0] : undefined);
