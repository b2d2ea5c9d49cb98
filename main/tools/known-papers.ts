/**
 * Lawyers work in Word on the papers that the assistant has drafted. So it may replace only a paper that it has written
 * or read as it stands now: whatever somebody changed since would be gone from it.
 */
import { readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { ReportCaught } from "../../shared/reports";
import { textMirrorPath } from "../../shared/text-mirror";
import { foldSegment, GENERATED_DIR, normalizeRelSegments, TOLVO_TEXT_DIR } from "../../shared/workspace-paths";
import { expectedToolFailure } from "../agent/failure-marks";
import type { Tool } from "../agent/tool";
import { listFilesRel, resolveInRoot } from "../workspace/safe-paths";

type Input = Record<string, unknown>;
/** Whether a call may write to the paper. */
type Touches = (paper: string) => boolean;

const MAX_PLAN_BYTES = 4 * 1024 ** 2;

/** The same for every spelling that a file system may take for one path. */
const keyOf = (path: unknown): string => normalizeRelSegments(String(path))?.join("/") ?? "";
const GENERATED_KEY = `${keyOf(GENERATED_DIR)}/`;

export function createKnownPapers(reportCaught: ReportCaught) {
  /** The version of each paper that the assistant last had before it. */
  const known = new Map<string, string>();

  /** Of a paper that a colleague has drafted, only the text may be on this disk. */
  const papersIn = (root: string): Set<string> => {
    const list = (folder: string) => listFilesRel(folder, (reason) => reportCaught("tool-known-papers", reason));
    const texts = list(join(root, TOLVO_TEXT_DIR, GENERATED_DIR)).map((name) => name.replace(/\.txt$/, ""));
    return new Set([...list(join(root, GENERATED_DIR)), ...texts].map((name) => `${GENERATED_DIR}/${name}`));
  };

  return {
    /** For a tool that shows the model the file at its `path`. */
    reading: (tool: Tool): Tool => ({
      ...tool,
      async *execute(input, context) {
        const key = keyOf(input.path);
        const version = key.startsWith(GENERATED_KEY) ? versionOf(context.projectPath, String(input.path)) : "";
        const result = yield* tool.execute(input, context);
        if (version) known.set(key, version);
        return result;
      },
    }),

    writing: (tool: Tool, touchedBy: (input: Input, root: string) => Touches): Tool => ({
      ...tool,
      async *execute(input, context) {
        const { projectPath: root } = context;
        const before = papersIn(root);
        const touched = [...before].filter(touchedBy(input, root));
        const unknown = touched.filter((paper) => known.get(keyOf(paper)) !== versionOf(root, paper));
        if (unknown.length > 0 && input.append !== true) throw expectedToolFailure(refusal(unknown));
        const result = yield* tool.execute(input, context);
        const made = [...papersIn(root)].filter((paper) => !before.has(paper));
        const revised = touched.filter((paper) => !unknown.includes(paper));
        for (const paper of [...made, ...revised]) known.set(keyOf(paper), versionOf(root, paper));
        return result;
      },
    }),
  };
}

export const touchedByWrite = ({ path }: Input): Touches => {
  const written = keyOf(path);
  return (paper) => keyOf(paper) === written;
};

/** A program is told its papers in its arguments, or in a plan or script that these name. */
export const touchedByRun = ({ args }: Input, root: string): Touches => {
  const texts = Array.isArray(args) ? args.map(String) : [];
  const told = foldSegment([...texts, ...texts.map((path) => readPlan(root, path))].join("\n"));
  return (paper) => told.includes(foldSegment(basename(paper)));
};

function readPlan(root: string, path: string): string {
  try {
    const file = resolveInRoot(root, path);
    const { size } = statSync(file);
    return size <= MAX_PLAN_BYTES ? readFileSync(file, "utf8") : "";
  } catch {
    return ""; // Most arguments are no files.
  }
}

function refusal(papers: string[]): string {
  const names = papers.map((paper) => `"${paper}"`).join(" and ");
  const it = papers.length > 1 ? "them" : "it";
  return `Nothing was written or run, because ${names} may hold changes that somebody made in Word and that you have not seen. Read ${it} with readDocument, keep every such change in what you write, then make this call again.`;
}

function versionOf(root: string, paper: string): string {
  const find = (path: string) => statSync(join(root, path), { throwIfNoEntry: false });
  const file = find(paper) ?? find(textMirrorPath(paper));
  return file ? `${file.size}:${file.mtimeMs}` : "";
}
