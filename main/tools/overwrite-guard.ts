/**
 * Lawyers work in Word on the papers that the assistant has drafted. So it may replace only a paper that it has written
 * or read as it stands now: whatever somebody changed since would be gone from it.
 */
import { basename } from "node:path";
import { foldSegment } from "../../shared/disk-file-names";
import type { ReportCaught } from "../../shared/reports";
import { GENERATED_DIR } from "../../shared/workspace-paths";
import { expectedToolFailure } from "../agent/failure-marks";
import type { Tool } from "../agent/tool";
import { type Input, keyOf, papersIn, toldToProgram, versionOf } from "./generated-papers";

/** Whether a call may write to the paper. */
type Touches = (paper: string) => boolean;

const GENERATED_KEY = `${keyOf(GENERATED_DIR)}/`;

export function createKnownPapers(reportCaught: ReportCaught) {
  /** The version of each paper that the assistant last had before it. */
  const known = new Map<string, string>();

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
        const before = papersIn(root, reportCaught);
        const touched = [...before].filter(touchedBy(input, root));
        const unknown = touched.filter((paper) => known.get(keyOf(paper)) !== versionOf(root, paper));
        if (unknown.length > 0 && input.append !== true) throw expectedToolFailure(refusal(unknown));
        const result = yield* tool.execute(input, context);
        const made = [...papersIn(root, reportCaught)].filter((paper) => !before.has(paper));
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

export const touchedByRun = (input: Input, root: string): Touches => {
  const told = foldSegment(toldToProgram(input, root));
  return (paper) => told.includes(foldSegment(basename(paper)));
};

function refusal(papers: string[]): string {
  const names = papers.map((paper) => `"${paper}"`).join(" and ");
  const it = papers.length > 1 ? "them" : "it";
  return `Nothing was written or run, because ${names} may hold changes that somebody made in Word and that you have not seen. Read ${it} with readDocument, keep every such change in what you write, then make this call again.`;
}
