/** The folders of an upload that somebody has to decide about, and what their names suggest. */
import type { Filed } from "./folder-tree";

/** A folder of an upload that nobody has decided about yet. */
export type FolderSummary = { folder: string; label: string; count: number };

/** The folders right below the one that all documents of the case file have in common. */
export function summarizeFolders(
  documents: readonly (Pick<Filed, "relativePath"> & { folderMappingAppliedAt?: number })[],
): FolderSummary[] {
  const paths = documents.flatMap(({ relativePath = "", folderMappingAppliedAt }) => {
    const segments = relativePath.split("/").filter(Boolean).slice(0, -1);
    return segments.length > 0 && !folderMappingAppliedAt ? [segments] : [];
  });
  const [first] = paths;
  if (!first) return [];
  let depth = 0;
  while (paths.every((path) => path.length > depth && path[depth] === first[depth])) depth++;
  const counts = new Map<string, number>();
  for (const { [depth]: label } of paths) if (label) counts.set(label, (counts.get(label) ?? 0) + 1);
  const shared = first.slice(0, depth);
  return [...counts].map(([label, count]) => ({ folder: [...shared, label].join("/"), label, count }));
}

export type FolderAction = "create_set" | "existing_set" | "firm_work_product" | "ignore";
export type SetKind = "exhibits" | "evidence" | "custom";

/** What a folder's name suggests to do with it. */
export function prefill(label: string): { action: FolderAction; setKind: SetKind } {
  if (/work\s*product|draft/i.test(label)) return { action: "firm_work_product", setKind: "custom" };
  if (/exhibit/i.test(label)) return { action: "create_set", setKind: "exhibits" };
  if (/admissible|evidence/i.test(label)) return { action: "create_set", setKind: "evidence" };
  return { action: "create_set", setKind: "custom" };
}
