/** Turns the paths that files came with into the folders of the case file. */
import { isArriving } from "../../../shared/documents/being-read";
import { baseName } from "../../../shared/file-names";
import { folderOf } from "../page/document-rules";

export type Filed = { relativePath?: string; status: string };

export type FolderNode<T> = {
  /** Segments joined by "/"; empty for the case file itself. */
  path: string;
  name: string;
  subfolders: FolderNode<T>[];
  /** Those directly in the folder, in the order in which they were given. */
  docs: T[];
  /** Documents here and in all subfolders. */
  total: number;
  /** One of them is there to look at. Recordings are, long before their transcript. */
  hasArrived: boolean;
};

const byName = new Intl.Collator(undefined, { numeric: true }).compare;

export function buildFolderTree<T extends Filed>(documents: readonly T[]): FolderNode<T> {
  const root: FolderNode<T> = { path: "", name: "", subfolders: [], docs: [], total: 0, hasArrived: false };
  const nodes = new Map([["", root]]);
  const nodeAt = (path: string): FolderNode<T> => {
    const known = nodes.get(path);
    if (known) return known;
    const name = baseName(path);
    const node: FolderNode<T> = { path, name, subfolders: [], docs: [], total: 0, hasArrived: false };
    nodes.set(path, node);
    nodeAt(folderOf({ relativePath: path })).subfolders.push(node);
    return node;
  };
  for (const document of documents) {
    const node = nodeAt(folderOf(document));
    node.docs.push(document);
    node.total++;
    node.hasArrived ||= !isArriving(document);
  }
  settle(root);
  return root;
}

function settle<T>(node: FolderNode<T>): void {
  for (const folder of node.subfolders) {
    settle(folder);
    node.total += folder.total;
    node.hasArrived ||= folder.hasArrived;
  }
  node.subfolders = node.subfolders.filter(({ hasArrived }) => hasArrived).sort((a, b) => byName(a.name, b.name));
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
