/** Which documents may be privileged, by their own words, and which of them wait for somebody's decision. */
import { MAX_ASKED } from "../../../shared/documents/review-queue";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createRowReader, WHOLE_ANSWER } from "../rowsWithRoom";

type Flag = NonNullable<Doc<"documents">["privilegeFlag"]>;

const WORDS: [Flag, RegExp][] = [
  ["attorney_client", /\battorney[\s–-]+client (?:privileged?|communication)/i],
  ["work_product", /\battorney work[\s-]product\b|\bprepared in anticipation of litigation\b/i],
  // Stands above work product too, which then says so.
  ["attorney_client", /\bprivileged (?:and|&) confidential\b/i],
];

/** The privilege that a paper claims for itself. */
export const privilegeIn = (text: string): Flag | undefined => WORDS.find(([, pattern]) => pattern.test(text))?.[0];

/**
 * What may be privileged comes first: a folder of pleadings would bury it. Last come papers of which only the author is
 * still asked, as after their privilege was accepted together. What was put aside waits for nobody.
 */
export async function needingReview(ctx: QueryCtx, id: Id<"projects">, most = MAX_ASKED): Promise<Doc<"documents">[]> {
  const read = createRowReader(WHOLE_ANSWER);
  const proposed = (flag: Flag | undefined) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_privilege", (q) =>
        q.eq("matterId", id).eq("privilegeState", "proposed").eq("privilegeFlag", flag),
      )
      .filter((q) => q.eq(q.field("archivedAt"), undefined));
  const found: Doc<"documents">[] = [];
  for (const flag of ["attorney_client", "work_product", "maybe", undefined] as const)
    found.push(...(await read(proposed(flag), most - found.length)));
  found.sort((a, b) => a._creationTime - b._creationTime);
  found.push(...(await read(proposed("none"), most - found.length)));
  const ofUnsureOrigin = ctx.db
    .query("documents")
    .withIndex("by_matter_proposed_origin", (q) =>
      q.eq("matterId", id).eq("privilegeState", "confirmed").gt("proposedProvenance", undefined),
    )
    .filter((q) => q.and(q.eq(q.field("archivedAt"), undefined), q.neq(q.field("proposedProvenance"), "received")));
  return [...found, ...(await read(ofUnsureOrigin, most - found.length))];
}
