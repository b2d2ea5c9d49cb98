/**
 * What the firm has written about somebody at length. It stands beside the record: lists, and checks for conflicts of
 * interest, read thousands of records and none of these texts.
 */
import { getDocumentSize } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { invalid } from "../errors";

type Party = Doc<"parties">;

const NOTES = ["notes", "knowledgeNote"] as const;
type Notes = Pick<Party, (typeof NOTES)[number]>;
const textsOf = ({ notes, knowledgeNote }: Notes) => ({ notes, knowledgeNote });
const sizeOf = ({ notes = "", knowledgeNote = "" }: Notes) => getDocumentSize({ notes, knowledgeNote });
/** All of them are read for each question about one of the client's matters. */
const MOST_BYTES = 32_000;

export function refuseLonger(bytes: number, most: number): void {
  if (bytes > most) invalid("This is too much for one record. Shorten its notes, or keep them on the matter.");
}

export const findNotes = (ctx: QueryCtx, partyId: Id<"parties">): Promise<Doc<"notesOnParties"> | null> =>
  ctx.db
    .query("notesOnParties")
    .withIndex("by_party", (q) => q.eq("partyId", partyId))
    .first();

/** The whole record. What an earlier version of the application stored may still stand in the record itself. */
export async function withNotes(ctx: QueryCtx, party: Party): Promise<Party> {
  return { ...party, ...textsOf((await findNotes(ctx, party._id)) ?? party) };
}

/** Puts the notes of a change where they belong, and answers what is left for the record. */
export async function putNotesBeside(ctx: MutationCtx, party: Party, change: Partial<Party>): Promise<Partial<Party>> {
  if (!NOTES.some((field) => field in change || party[field] !== undefined)) return change;
  const former = textsOf(await withNotes(ctx, party));
  const { notes, knowledgeNote } = { ...former, ...change };
  refuseLonger(sizeOf({ notes, knowledgeNote }), Math.max(MOST_BYTES, sizeOf(former)));
  const known = await findNotes(ctx, party._id);
  if (known) await ctx.db.patch(known._id, { notes, knowledgeNote });
  else if (notes || knowledgeNote) await ctx.db.insert("notesOnParties", { partyId: party._id, notes, knowledgeNote });
  return { ...change, notes: undefined, knowledgeNote: undefined };
}
