/** Finds the one document that decides whether somebody may change all of a client's library, or all that wait there. */
import type { NamedTableInfo, OrderedQuery } from "convex/server";
import type { DataModel, Doc, Id } from "../../_generated/dataModel";

/**
 * Who may change the oldest may change the later ones, but what people have added themselves is always theirs: it says
 * nothing of the rest, and counts only where there is nothing else.
 */
export async function oldestToAsk(
  documents: () => OrderedQuery<NamedTableInfo<DataModel, "documents">>,
  userId: Id<"users">,
): Promise<Doc<"documents"> | null> {
  const ofOthers = documents().filter((q) => q.neq(q.field("uploadedBy"), userId));
  return (await ofOthers.first()) ?? documents().first();
}
