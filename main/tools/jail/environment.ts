/** What a jailed program learns of the desktop process's environment: nothing secret, and no say over Python. */

const SECRET_NAME = /TOKEN|SECRET|KEY|PASSWORD|CONVEX|WORKOS|AWS|ANTHROPIC|OPENAI|API/i;

export type Environment = Record<string, string>;

export function scrubEnv(env: NodeJS.ProcessEnv): Environment {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !SECRET_NAME.test(entry[0]),
  );
  return Object.fromEntries(kept);
}

export function sealPythonEnv(env: Environment): void {
  for (const name of Object.keys(env)) if (/^PYTHON/i.test(name)) delete env[name];
  env.PYTHONUTF8 = "1";
  env.PYTHONNOUSERSITE = "1";
}
