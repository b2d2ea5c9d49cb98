/** What a jailed program learns of the desktop process's environment: nothing secret, and no say over Python. */
import { relative, resolve, sep } from "node:path";
import { TOLVO_BUILD_DIR, TOLVO_SKILLS_DIR } from "../../../shared/workspace-paths";
import type { Environment, SandboxRunOptions } from "./types";

const SECRET_NAME = /TOKEN|SECRET|KEY|PASSWORD|CONVEX|WORKOS|AWS|ANTHROPIC|OPENAI|API/i;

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
 * guest's "docx.py" would run in the place of the library, with all that the firm has there before it. Nothing from
 * outside gets among the skills.
 */
const hasOwnNeighbours = (options: SandboxRunOptions) => isScriptIn(TOLVO_SKILLS_DIR, options);

const isScriptIn = (folder: string, options: SandboxRunOptions): boolean => {
  const { root, cwd = ".", args = [] } = options;
  const script = args[placeOfScript(args)];
  return (
    script !== undefined &&
    relative(root, resolve(root, cwd, script))
      .replaceAll(sep, "/")
      .startsWith(`${folder}/`)
  );
};

const placeOfScript = (args: readonly string[]) => args.findIndex((arg) => !arg.startsWith("-"));

const LIBRARIES_FIRST = `import os, sys
del sys.argv[0]
__file__ = sys.argv[0]
sys.path.append(os.path.dirname(os.path.abspath(__file__)))
exec(compile(open(__file__, "rb").read(), __file__, "exec"))`;

/**
 * The assistant's own scripts find their parts beside them, but behind the libraries: it also unpacks there what others
 * have sent.
 */
export function withLibrariesFirst(options: SandboxRunOptions): string[] {
  const { args = [], command } = options;
  if (command !== process.env.TOLVO_SKILL_PYTHON || !isScriptIn(TOLVO_BUILD_DIR, options)) return args;
  return args.toSpliced(placeOfScript(args), 0, "-c", LIBRARIES_FIRST);
}
