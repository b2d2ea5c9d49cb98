/** What a jailed program learns of the desktop process's environment: nothing secret. */
import type { Environment } from "./types";

const SECRET_NAME = /TOKEN|SECRET|KEY|PASS|CREDENTIAL|AUTH|CONVEX|WORKOS|AWS|ANTHROPIC|OPENAI|API/i;
/** The way to a company's proxy or database may hold a password, whatever its name. */
const SECRET_ADDRESS = /:\/\/[^/]*:[^/]*@/;

export function scrubEnv(env: NodeJS.ProcessEnv): Environment {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] =>
      entry[1] !== undefined && !SECRET_NAME.test(entry[0]) && !SECRET_ADDRESS.test(entry[1]),
  );
  return Object.fromEntries(kept);
}
