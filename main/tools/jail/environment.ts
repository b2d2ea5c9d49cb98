/** What a jailed program learns of the desktop process's environment: nothing secret. */
import type { Environment } from "./types";

const SECRET_NAME = /TOKEN|SECRET|KEY|PASSWORD|CONVEX|WORKOS|AWS|ANTHROPIC|OPENAI|API/i;

export function scrubEnv(env: NodeJS.ProcessEnv): Environment {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !SECRET_NAME.test(entry[0]),
  );
  return Object.fromEntries(kept);
}
