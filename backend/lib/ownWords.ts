/** In whose words the server speaks to people: those of a law firm, or of a company's legal department. */
import { SAY, type Say } from "../../shared/edition-words";
import type { Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

/** Sentences are written for a law firm. Names go into them as a template's values, so that they stay as they are. */
export const sayIn = async (ctx: QueryCtx, organizationId: Id<"organizations"> | undefined): Promise<Say> =>
  SAY[(organizationId && (await ctx.db.get(organizationId))?.edition) ?? "firm"];
