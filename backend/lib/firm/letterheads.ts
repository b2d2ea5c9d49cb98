/** The letterhead that a firm has uploaded, whether it is turned on or not, and which address it shows. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export function findLetterhead(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"letterheads"> | null> {
  return ctx.db
    .query("letterheads")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();
}

/** The first of an address's lines that the letterhead shows, also if the street is abbreviated there. */
export function findShownLine(frameText: string, lines: readonly string[]): string | undefined {
  const words = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  const shown = ` ${words(frameText).join(" ")} `;
  return lines.find((line) => {
    const parts = words(line);
    // "1200 K Street NW" may be "1200 K St., N.W." there.
    const sought = /\d/.test(parts[0] ?? "") ? parts.slice(0, 2) : parts;
    return sought.length > 0 && shown.includes(` ${sought.join(" ")} `);
  });
}
