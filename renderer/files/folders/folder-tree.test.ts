/*
 * Pins down how file paths become folders: the tree with its totals and order, the list of folders
 * to decide about, and the action suggested for a label.
 */
import { expect, test } from "vitest";
import { prefill, summarizeFolders } from "./folder-mapping-rules";
import { allFolderPaths, buildFolderTree } from "./folder-tree";

/**
 * Gives documents that have already arrived, so their folders show up in the tree.
 */
const at = (...paths: string[]) => paths.map((relativePath) => ({ relativePath, status: "ready" as const }));

test("folders hold what lies below them, and appear with the first that is there to look at", () => {
  const tree = buildFolderTree([
    ...at("Exhibits/10/a.pdf", "Exhibits/9/b.pdf", "Exhibits/c.pdf", "d.pdf"),
    { relativePath: "New/e.pdf", status: "pending" },
    { relativePath: "Exhibits/f.pdf", status: "processing_ocr" },
    { relativePath: "Video/g.mp4", status: "processing_transcribe" },
    { status: "ready" },
  ]);
  // Exhibits counts a, b, c and also f, whose OCR is still running. New is missing because its one
  // file is pending, while Video shows although its recording is still being transcribed.
  const subfolders = tree.subfolders.map(({ path, total }) => [path, total]);
  expect(subfolders).toEqual([
    ["Exhibits", 4],
    ["Video", 1],
  ]);
  // These are d.pdf and the document without a path; both belong to the root.
  expect(tree.docs).toHaveLength(2);
  expect(tree.subfolders[0]?.docs).toHaveLength(2);
  // Numbers are compared by value; as plain text "10" would come before "9".
  expect(tree.subfolders[0]?.subfolders.map(({ path }) => path)).toEqual(["Exhibits/9", "Exhibits/10"]);
  // "a" is listed although no file lies directly in it.
  expect(allFolderPaths(at("a/b/c.pdf", "d.pdf"))).toEqual(["a", "a/b"]);
});

// A folder that wraps the whole upload is not asked about, even with files directly in it, nor are
// loose files. Documents whose mapping was applied yield nothing.
test.each([
  [at("Case/Pleadings/a", "Case/Exhibits/b", "Case/Exhibits/c"), "Case/Pleadings 1, Case/Exhibits 2"],
  [at("Case/a", "Case/b"), ""],
  [at("Case/a", "Case/Sub/b"), "Case/Sub 1"],
  [at("A/a", "B/b", "loose"), "A 1, B 1"],
  [at("A/a", "B/b").map((document) => ({ ...document, folderMappingAppliedAt: 1 })), ""],
])("folders to decide about %#", (documents, expected) => {
  expect(
    summarizeFolders(documents)
      .map(({ folder, count }) => `${folder} ${count}`)
      .join(", "),
  ).toBe(expected);
});

// The first rows show precedence: "Draft" wins over "exhibits", and "Exhibits" over "Evidence". A
// label without a known word becomes a custom set.
test.each([
  ["Work  Product", "firm_work_product", "custom"],
  ["Draft exhibits", "firm_work_product", "custom"],
  ["Exhibits and Evidence", "create_set", "exhibits"],
  ["Admissible", "create_set", "evidence"],
  ["Medical", "create_set", "custom"],
])("%s suggests %s, %s", (label, action, setKind) => expect(prefill(label)).toEqual({ action, setKind }));
