/** What a jailed program learns of the desktop process's environment: nothing secret, and no say over Python. */

import { relative, resolve, sep } from "node:path";
import { TOLVO_BUILD_DIR, TOLVO_SKILLS_DIR } from "../../../shared/workspace-paths";
import type { SandboxRunOptions } from "./types";

const SECRET_NAME = /TOKEN|SECRET|KEY|PASSWORD|CONVEX|WORKOS|AWS|ANTHROPIC|OPENAI|API/i;

export type Environment = Record<string, string>;

export function scrubEnv(env: NodeJS.ProcessEnv): Environment {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !SECRET_NAME.test(entry[0]),
  );
  return Object.fromEntries(kept);
}

export function sealPythonEnv(env: Environment, options: SandboxRunOptions): void {
  for (const name of Object.keys(env)) if (/^PYTHON/i.test(name)) delete env[name];
  env.PYTHONUTF8 = "1";
  env.PYTHONNOUSERSITE = "1";
  if (!hasOwnNeighbours(options)) env.PYTHONSAFEPATH = "1";
}

/**
 * Python takes libraries from the folder of the script, or the one it works in, before its own. Among the documents a
 * guest's "docx.py" would run in the place of the library, with all that the firm has there before it.
 */
function hasOwnNeighbours({ root, cwd = ".", args = [] }: SandboxRunOptions): boolean {
  const script = args.find((arg) => !arg.startsWith("-"));
  const path = script === undefined ? "" : relative(root, resolve(root, cwd, script)).replaceAll(sep, "/");
  return [TOLVO_SKILLS_DIR, TOLVO_BUILD_DIR].some((folder) => path.startsWith(`${folder}/`));
}
