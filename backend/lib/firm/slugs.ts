/** The handle by which a firm is found, made from its name. */
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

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

const MOST_COUNTED = 20;

/** "hale", or "hale-2" and so on when others are called the same. */
export async function freeSlug(ctx: QueryCtx, name: string): Promise<string> {
  const slug = slugOf(name);
  for (let count = 1; count <= MOST_COUNTED; count++) {
    const wanted = count === 1 ? slug : `${slug}-${count}`;
    if (!(await findBySlug(ctx, wanted))) return wanted;
  }
  // Anybody may found firms, and thousands of one name must not keep others from it.
  return `${slug}-${crypto.randomUUID().slice(0, 8)}`;
}
