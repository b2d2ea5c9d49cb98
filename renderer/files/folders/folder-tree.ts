/** Turns the paths that files came with into the folders of the case file. */
import { baseName } from "../../../shared/file-names";
import { folderOf, isIngesting } from "../page/document-rules";

type Filed = { relativePath?: string; status: Parameters<typeof isIngesting>[0]["status"] };

export type FolderNode<T> = {
  /** Segments joined by "/"; empty for the case file itself. */
  path: string;
  name: string;
  subfolders: FolderNode<T>[];
  /** Those directly in the folder, in the order in which they were given. */
  docs: T[];
  /** Documents that have been read, here and in all subfolders: a folder appears when it holds one. */
  total: number;
};

const byName = new Intl.Collator(undefined, { numeric: true }).compare;

export function buildFolderTree<T extends Filed>(documents: readonly T[]): FolderNode<T> {
  const root: FolderNode<T> = { path: "", name: "", subfolders: [], docs: [], total: 0 };
  const nodes = new Map([["", root]]);
  const nodeAt = (path: string): FolderNode<T> => {
    const known = nodes.get(path);
    if (known) return known;
    const name = baseName(path);
    const node: FolderNode<T> = { path, name, subfolders: [], docs: [], total: 0 };
    nodes.set(path, node);
    nodeAt(folderOf({ relativePath: path })).subfolders.push(node);
    return node;
  };
  for (const document of documents) {
    const node = nodeAt(folderOf(document));
    node.docs.push(document);
    if (!isIngesting(document)) node.total++;
  }
  settle(root);
  return root;
}

function settle<T>(node: FolderNode<T>): void {
  for (const folder of node.subfolders) {
    settle(folder);
    node.total += folder.total;
  }
  node.subfolders = node.subfolders.filter(({ total }) => total > 0).sort((a, b) => byName(a.name, b.name));
}

/** Every folder of the documents, and all that these lie in. */
export function allFolderPaths(documents: readonly Pick<Filed, "relativePath">[]): string[] {
  const paths = new Set<string>();
  for (const document of documents) {
    for (let path = folderOf(document); path && !paths.has(path); path = folderOf({ relativePath: path })) {
      paths.add(path);
    }
  }
  return [...paths].sort(byName);
}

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
