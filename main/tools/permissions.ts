/** Sorts the assistant's side effects: those that run unasked, those that are refused, and those the user decides. */
import { relative, resolve } from "node:path";
import {
  foldSegment,
  GENERATED_DIR,
  matchProtectedPath,
  normalizeRelSegments,
  SOURCES_DIR,
  TOLVO_DIR,
} from "../../shared/workspace-paths";
import type { PermissionBroker, PermissionRequest } from "../agent/tool";
import { resolveInRoot, resolveRealPath } from "../workspace/safe-paths";

export type WriteDecision = { decision: "allow" | "deny" } | { decision: "confirm"; reason: string };

/** Tools whose effects are bounded by what they can do at all, or that only propose something to a person. */
const RUNS_UNASKED: ReadonlySet<string> = new Set([
  ...["run", "useSkill", "materializeDocuments", "remember", "savePlaybook", "updateContactCard", "renameChat"],
  ...["courtFormat", "logDeviation", "proposeCalendarEvents", "proposeSignerDetails", "proposeFilingForm"],
  "suggestWebSearch",
]);

export function buildJailedAutoBroker({
  root,
  confirm,
}: {
  root: string;
  /** True when the user approves. Without it every question is answered with no. */
  confirm?: (request: PermissionRequest) => Promise<boolean>;
}): PermissionBroker {
  const ask = async (request: PermissionRequest) => ((await confirm?.(request)) ? "allow" : "deny");
  return {
    async check(request) {
      if (RUNS_UNASKED.has(request.tool)) return "allow";
      if (request.tool !== "writeFile") return ask(request);
      const write = classifyWrite(root, String(request.input.path ?? ""));
      return write.decision === "confirm" ? ask({ ...request, reason: write.reason }) : write.decision;
    },
  };
}

/** Judges a write by where the file really lies, not by how its path is written. */
export function classifyWrite(root: string, path: string): WriteDecision {
  const segments = canonicalSegments(root, path);
  if (!segments || matchProtectedPath(segments, { includeWriteToolOnly: true })) return { decision: "deny" };
  const [first] = segments;
  if (first === foldSegment(GENERATED_DIR) || first === TOLVO_DIR) return { decision: "allow" };
  const where = first === SOURCES_DIR ? "the matter's original evidence (sources/)" : `outside ${GENERATED_DIR}/`;
  return { decision: "confirm", reason: `writes ${path} — ${where}` };
}

export function canonicalSegments(root: string, path: string): string[] | null {
  try {
    resolveInRoot(root, path);
    return normalizeRelSegments(relative(resolveRealPath(root), resolveRealPath(resolve(root, path))));
  } catch {
    // A path that can't be resolved is refused like one that leaves the workspace.
    return null;
  }
}
