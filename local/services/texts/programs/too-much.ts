/** Remembers which files have just taken too much: asked for again and again, they would hold up everybody else's. */
import { HttpError } from "../../http";
import type { Objects } from "../../storage/objects";
import { type Problem, refuse } from "./problems";

const WHILE_MS = 10 * 60_000;
const TOO_MUCH: Problem = "too_large";

/** When each may be tried again. */
const refused = new Map<string, number>();

/** Does the work, unless the same content ran into its limits a short while ago. */
export async function unlessTooMuch<Result>(
  objects: Pick<Objects, "find">,
  storageKey: string,
  task: string,
  work: () => Promise<Result>,
): Promise<Result> {
  for (const [file, until] of refused) if (until <= Date.now()) refused.delete(file);
  const file = `${task} ${(await objects.find(storageKey))?.contentHash ?? storageKey}`;
  if (refused.has(file)) refuse(TOO_MUCH);
  try {
    return await work();
  } catch (error) {
    if (error instanceof HttpError && error.code === TOO_MUCH) refused.set(file, Date.now() + WHILE_MS);
    throw error;
  }
}
