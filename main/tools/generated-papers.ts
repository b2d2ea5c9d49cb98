/** The papers that lie under "Generated Documents", and what a call of a tool says about them. */
import { readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { textMirrorPath } from "../../shared/documents/text-mirror";
import { normalizeRelSegments } from "../../shared/protected-paths";
import type { ReportCaught } from "../../shared/reports";
import { GENERATED_DIR, TOLVO_TEXT_DIR } from "../../shared/workspace-paths";
import { listFilesRel } from "../workspace/files-on-disk";
import { contentVersion } from "../workspace/generated/paper-writers";
import { resolveInRoot } from "../workspace/safe-paths";

export type Input = Record<string, unknown>;

const MAX_PLAN_BYTES = 4 * 1024 ** 2;

/** The same for every spelling that a file system may take for one path. */
export const keyOf = (path: unknown): string => normalizeRelSegments(String(path))?.join("/") ?? "";

/** Their paths in the workspace. Of a paper that a colleague has drafted, only the text may be on this disk. */
export function papersIn(root: string, reportCaught: ReportCaught): Set<string> {
  const list = (folder: string) => listFilesRel(folder, (reason) => reportCaught("tool-known-papers", reason));
  const texts = list(join(root, TOLVO_TEXT_DIR, GENERATED_DIR)).map((name) => name.replace(/\.txt$/, ""));
  return new Set([...list(join(root, GENERATED_DIR)), ...texts].map((name) => `${GENERATED_DIR}/${name}`));
}

/** Of what the assistant reads: the file, or else its text. */
export const versionOf = (root: string, paper: string): string =>
  contentVersion(join(root, paper)) || contentVersion(join(root, textMirrorPath(paper)));

export const savedAt = (root: string, paper: string): number =>
  statSync(join(root, paper), { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** A program is told its documents in its arguments, or in a plan or script that these name. */
export function toldToProgram({ args, cwd }: Input, root: string): string {
  const texts = Array.isArray(args) ? args.map(String) : [];
  const folder = typeof cwd === "string" ? cwd : ".";
  return [...texts, ...texts.map((path) => readPlan(root, join(folder, path)))].join("\n");
}

function readPlan(root: string, path: string): string {
  try {
    const file = resolveInRoot(root, path);
    const { size } = statSync(file);
    return size <= MAX_PLAN_BYTES ? readFileSync(file, "utf8") : "";
  } catch {
    return ""; // Most arguments are no files.
  }
}
