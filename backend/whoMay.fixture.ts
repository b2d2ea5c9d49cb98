/** Lets each kind of person try an action, and takes it back: tells who may do it. */
import { makeFunctionReference } from "convex/server";
import { expect } from "vitest";
import type { openFirm } from "./firm.fixture";

type Caller = Pick<Awaited<ReturnType<typeof openFirm>>["backend"], "run">;

/** In alphabetical order. Whoever may not must have been told why. */
export async function whoMay(callers: Record<string, Caller>, name: string, args: unknown): Promise<string[]> {
  const allowed: string[] = [];
  for (const [who, caller] of Object.entries(callers)) {
    const attempt = caller.run(async (ctx) => {
      await ctx.runMutation(makeFunctionReference<"mutation">(name), args as never);
      throw new Error("Take it back.");
    });
    const failure = await attempt.catch((error: Error) => error);
    if (String(failure).includes("Take it back.")) allowed.push(who);
    else expect((failure as { data?: unknown }).data, `${name} by ${who}: ${failure}`).toBeDefined();
  }
  return allowed.sort();
}
