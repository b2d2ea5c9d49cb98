/** Which warnings on a draft are settled, because an edit took out the words that they were about. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { noteReviewOfPaper } from "../chats/placesToReview";

type Flags = NonNullable<Doc<"documents">["reviewFlags"]>;

/** After a person's edit or the return of an earlier version: what the checks found counts as long as it stands there. */
export async function followEdit(
  ctx: MutationCtx,
  documentId: Id<"documents">,
  before: string | undefined,
  after: string | undefined,
): Promise<void> {
  const paper = await ctx.db.get(documentId);
  if (!paper?.reviewFlags) return;
  // A version without a text to compare with has whatever was ever found.
  const texts = before && after ? ([before, after] as const) : [];
  await ctx.db.patch(documentId, { reviewFlags: flagsOf(paper.reviewFlags, ...texts) });
  const { generatedFromChatId, sourcePath } = paper;
  if (generatedFromChatId && sourcePath) await noteReviewOfPaper(ctx, generatedFromChatId, sourcePath);
}

/** Only words that stood in the text before can be seen to go: what was told in other words stays until the next check. */
export function flagsOf({ mended = [], ...flags }: Flags, before?: string, after?: string): Flags {
  const stands = (match: string, spec?: string) =>
    spec === undefined || spec.includes(JSON.stringify(match).slice(1, -1));
  const isGone = ({ match, unit }: Flags["items"][number]) =>
    unit > 0 && match.trim() !== "" && stands(match, before) && !stands(match, after);
  const gone = [...flags.items.filter(isGone), ...mended.filter(({ match }) => !stands(match, after))];
  const items = [...flags.items, ...mended].filter((item) => !gone.includes(item));
  const count = flags.count + items.length - flags.items.length;
  return { ...flags, items, count, ...(gone.length > 0 && { mended: gone }) };
}
