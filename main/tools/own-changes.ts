/**
 * What the assistant itself has changed among the papers since it was last asked something. Only these may be judged,
 * sent back or completed: people and other chats save papers in the same folder at the same time.
 */
import { statSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { foldSegment } from "../../shared/disk-file-names";
import type { ReportCaught } from "../../shared/reports";
import type { Tool } from "../agent/tool";
import { type Input, keyOf, papersIn, toldToProgram } from "./generated-papers";

export type PaperChange = {
  /** In the workspace. */
  path: string;
  /** When the call that changed it last had ended. */
  at: number;
};

/** Shorter names stand in many scripts by chance. */
const MIN_TELLING_NAME = 4;

export type RunChanges = ReturnType<typeof createRunChanges>;

export function createRunChanges(root: string, reportCaught: ReportCaught, now = Date.now) {
  const changed = new Map<string, number>();
  let atStart: ReadonlySet<string> = new Set();

  const versions = () => new Map([...papersIn(root, reportCaught)].map((paper) => [paper, versionOnDisk(root, paper)]));

  return {
    begin(): void {
      changed.clear();
      atStart = papersIn(root, reportCaught);
    },

    /** The papers that were there when the run began. A replaced file counts, though the disk calls it new. */
    atStart: (): readonly string[] => [...atStart],

    /** Without those that have gone since. */
    list: (): PaperChange[] =>
      [...changed].map(([path, at]) => ({ path, at })).filter(({ path }) => versionOnDisk(root, path) !== ""),

    /** `isOwn` tells whether a paper that changed during the call was changed by it. */
    following: (
      tool: Tool,
      isOwn: (input: Input, root: string) => (paper: string, result: unknown) => boolean,
    ): Tool => ({
      ...tool,
      async *execute(input, context) {
        const before = versions();
        const isOfCall = isOwn(input, root);
        let result: unknown;
        try {
          result = yield* tool.execute(input, context);
          return result;
        } finally {
          for (const [paper, version] of versions()) {
            if (version !== "" && version !== before.get(paper) && isOfCall(paper, result)) changed.set(paper, now());
          }
        }
      },
    }),
  };
}

export const changedByWrite = ({ path }: Input) => {
  const written = keyOf(path);
  return (paper: string) => keyOf(paper) === written;
};

/** A program works for seconds, and others save meanwhile: its own papers are those that it was told or tells of. */
export const changedByRun = (input: Input, root: string) => {
  const told = toldToProgram(input, root);
  return (paper: string, result: unknown): boolean => {
    const { stdout = "", stderr = "" } = (result ?? {}) as { stdout?: string; stderr?: string };
    const file = basename(paper);
    const stem = file.slice(0, file.length - extname(file).length);
    const name = foldSegment(stem.length < MIN_TELLING_NAME ? file : stem);
    return foldSegment([told, stdout, stderr].join("\n")).includes(name);
  };
};

function versionOnDisk(root: string, paper: string): string {
  const file = statSync(join(root, paper), { throwIfNoEntry: false });
  // A program can set the time of a change, but not that of the entry on the disk.
  return file ? `${file.size}:${file.mtimeMs}:${file.ctimeMs}` : "";
}
