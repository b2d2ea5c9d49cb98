/** Logs who changes where a client is reached, and what Tolvo is told of them on each of their matters. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { lastWriter } from "../newerTexts";
import { audit } from "../writeAudit";
import { withNotes } from "./longNotes";

type Party = Doc<"parties">;

const CHANGE = "party.contact_change";

/**
 * Where letters and calls go, the preferred one first: whoever changes that can have them sent to somebody else. And the
 * web sites: with one goes what was written about it, on all matters.
 */
const REACHED_BY: Record<string, (party: Party) => string> = {
  address: ({ addresses = [] }) => inOrder(addresses, ({ value }) => value),
  phone: ({ phones = [] }) =>
    inOrder(phones, ({ number, extension }) => [number, extension].filter(Boolean).join(" x")),
  "e-mail": ({ email = "" }) => email,
  "web sites": ({ websites = [] }) => websites.map(({ url }) => url).join("; "),
};

/** What Tolvo reads of a client on each of their matters, also on those that are closed to whoever writes it. */
const TOLD_TOLVO: typeof REACHED_BY = {
  notes: ({ notes = "" }) => notes,
  "notes for every matter": ({ knowledgeNote = "" }) => knowledgeNote,
};

/** Who last wrote one of these notes about a party. */
export const writerOfNote = (ctx: QueryCtx, partyId: Id<"parties">, field: string): Promise<string | undefined> =>
  lastWriter(
    ctx,
    partyId,
    ({ action, metadata }) =>
      action === CHANGE && metadata?.what === (field === "knowledgeNote" ? "notes for every matter" : "notes"),
  );

const inOrder = <Entry extends { preferred?: boolean }>(entries: Entry[], textOf: (entry: Entry) => string): string =>
  entries
    .toSorted((a, b) => Number(b.preferred ?? false) - Number(a.preferred ?? false))
    .map(textOf)
    .join("; ");

/** To be called after each change, with the whole record as it was before. */
export async function logContacts(ctx: MutationCtx, former: Party): Promise<void> {
  const stored = await ctx.db.get(former._id);
  if (!stored) return;
  const party = await withNotes(ctx, stored);
  for (const [what, textOf] of Object.entries({ ...REACHED_BY, ...TOLD_TOLVO })) {
    const before = textOf(former);
    if (textOf(party) !== before) await logToldChange(ctx, party, what, what in REACHED_BY ? before : undefined);
  }
}

export const logToldChange = (
  ctx: MutationCtx,
  { _id: partyId, organizationId, name: partyName }: Party,
  what: string,
  former?: string,
): Promise<void> =>
  audit(ctx, {
    action: CHANGE,
    organizationId,
    partyId,
    metadata: { partyName, what, former: former || undefined },
  });
