/** From where Python takes its libraries in the jail: no document of a matter may run in the place of one. */
import { dirname, relative, resolve, sep } from "node:path";
import { TOLVO_BUILD_DIR, TOLVO_SKILLS_DIR } from "../../../shared/workspace-paths";
import type { Environment, SandboxRunOptions } from "./types";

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
const hasOwnNeighbours = (options: SandboxRunOptions) => looksIn(TOLVO_SKILLS_DIR, options);

/** Whether Python looks for libraries there: beside its script, or in the folder it works in when it has none. */
function looksIn(folder: string, { root, cwd = ".", args = [] }: SandboxRunOptions): boolean {
  const { kind, place } = startOf(args);
  const home = resolve(root, cwd, kind === "script" ? dirname(args[place] ?? "") : ".");
  return `${relative(root, home).replaceAll(sep, "/")}/`.startsWith(`${folder}/`);
}

/** Where Python is told what to run. "-W" and "-X" take the word behind them. */
function startOf(args: readonly string[]): { kind: string; place: number } {
  let place = 0;
  for (let arg = args[0]; arg?.startsWith("-"); arg = args[place]) {
    if (/^-(?:[^-WX]*[cm]|$)/.test(arg)) return { kind: arg, place };
    place += /^-[^-WX]*[WX]$/.test(arg) ? 2 : 1;
  }
  return { kind: place < args.length ? "script" : "", place };
}

const LIBRARIES_FIRST: Record<string, string> = {
  script: `import os, sys
del sys.argv[0]
__file__ = sys.argv[0]
sys.path.append(os.path.dirname(os.path.abspath(__file__)))
exec(compile(open(__file__, "rb").read(), __file__, "exec"))`,
  "-c": `import os, sys
sys.path.append(os.getcwd())
exec(sys.argv.pop(1))`,
  "-m": `import os, runpy, sys
sys.path.append(os.getcwd())
del sys.argv[0]
runpy.run_module(sys.argv[0], run_name="__main__", alter_sys=True)`,
};

/**
 * The assistant's own scripts find their parts beside them, but behind the libraries: it also unpacks there what others
 * have sent.
 */
export function withLibrariesFirst(options: SandboxRunOptions): string[] {
  const { args = [], command } = options;
  const { kind, place } = startOf(args);
  const start = LIBRARIES_FIRST[kind];
  if (!start || command !== process.env.TOLVO_SKILL_PYTHON || !looksIn(TOLVO_BUILD_DIR, options)) return args;
  return args.toSpliced(place, kind === "script" ? 0 : 1, "-c", start);
}
