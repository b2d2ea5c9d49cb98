/** Whether a long text may be saved whole: never over words that somebody else has saved and its writer hasn't seen. */
import { v } from "convex/values";
import type { Doc } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { refuse } from "./errors";
import { nameInLog } from "./namesakes";

/** For the fields of a call that hold such texts: what stood there when the writer last looked. */
export const seenTexts = v.optional(v.record(v.string(), v.string()));

const plain = (text: unknown): string => (typeof text === "string" ? text.trim() : "");
/** Whether what is stored is neither what the writer has seen nor what is to be saved. */
export const isNewer = (stored: unknown, given: unknown, seen: string): boolean =>
  plain(stored) !== plain(seen) && plain(stored) !== plain(given);

/** How far back the log is read for a name. */
const MAX_ENTRIES = 100;

/**
 * `stored` and `given` hold the texts under the names that `seen` has for them. `findWriter` tells whose the newer text is,
 * where that is known. Callers that don't say what they have seen replace whatever stands there.
 */
export async function refuseOverNewer(
  stored: Record<string, unknown>,
  given: Record<string, unknown>,
  seen: Record<string, string> = {},
  findWriter: (field: string) => Promise<string | undefined> = async () => undefined,
): Promise<void> {
  for (const [field, text] of Object.entries(seen)) {
    if (given[field] === undefined || !isNewer(stored[field], given[field], text)) continue;
    const newer = plain(stored[field]);
    const writer = (await findWriter(field)) || "Somebody";
    refuse("NEWER_TEXT", `${writer} has changed this text since you began to write.`, { newer, writer });
  }
}

/** Who last made a change of this kind to a party, by its log. */
export async function lastWriter(
  ctx: QueryCtx,
  partyId: string,
  isIt: (entry: Doc<"auditEntries">) => boolean,
): Promise<string | undefined> {
  const log = ctx.db.query("auditEntries").withIndex("by_party", (q) => q.eq("partyId", partyId));
  const entry = (await log.order("desc").take(MAX_ENTRIES)).find(isIt);
  return entry && nameInLog(ctx, entry);
}
