/** The handle by which a firm is found, made from its name. */
import type { Doc } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

export function slugOf(name: string): string {
  return (
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, "-")
      .replace(/^-|-$/g, "") || "workspace"
  );
}

export const findBySlug = (ctx: QueryCtx, slug: string): Promise<Doc<"organizations"> | null> =>
  ctx.db
    .query("organizations")
    .withIndex("by_slug", (q) => q.eq("slug", slug.trim().toLowerCase()))
    .first();

/** "hale", or "hale-2" and so on when others are called the same. */
export async function freeSlug(ctx: QueryCtx, name: string): Promise<string> {
  const slug = slugOf(name);
  for (let count = 1; ; count++) {
    const wanted = count === 1 ? slug : `${slug}-${count}`;
    if (!(await findBySlug(ctx, wanted))) return wanted;
  }
}
