/** A person's or organisation's record: what guests see of it, and when a new name means somebody on file. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { mayKnowParty } from "../../access";
import { OUR_SIDE, type PartyRole } from "../conflicts/clashingRoles";
import { standings } from "../conflicts/conflictHits";
import { changeParty, insertParty } from "../conflicts/filedNames";
import { isCompanyName } from "../conflicts/matchNames";
import { refuseOpponentKnownAsGuest } from "../conflicts/opponentAsGuest";
import { invalid, notFound } from "../errors";
import { FEW } from "../fewRows";
import { sayIn } from "../ownWords";
import { isMember } from "../people";
import { audit } from "../writeAudit";
import { findKeptParty } from "./keptParty";
import { withNotes } from "./longNotes";
import { logContacts } from "./partyContactsLog";

type PartyPhone = NonNullable<Doc<"parties">["phones"]>[number];

export type PartyRecord = Doc<"parties"> &
  Required<Pick<Doc<"parties">, "aliases" | "phones" | "addresses" | "websites">>;

export function toPartyRecord(party: Doc<"parties">): PartyRecord {
  const { aliases = [], phones = [], addresses = [], websites = [] } = party;
  return { ...party, aliases, phones, addresses, websites };
}

/** What an outside guest of a matter may know about its people: who they are, and no more. */
export function toPartyForGuests({
  _id,
  _creationTime,
  organizationId,
  name,
  entityType,
}: Doc<"parties">): PartyRecord {
  return {
    _id,
    _creationTime,
    organizationId,
    name,
    entityType,
    aliases: [],
    phones: [],
    addresses: [],
    websites: [],
  };
}

/** Somebody of the firm's directory whom the caller may know, for whatever puts them on a matter. */
export async function requireKnownParty(
  ctx: MutationCtx,
  partyId: Id<"parties">,
  organizationId: Id<"organizations">,
): Promise<Doc<"parties">> {
  const party = await findKeptParty(ctx, partyId);
  const isKnown = party?.organizationId === organizationId && (await mayKnowParty(ctx, party));
  return isKnown ? party : notInDirectory(ctx, organizationId);
}

/** The same, as long as they aren't deleted. */
export async function requireLivingParty(
  ctx: MutationCtx,
  partyId: Id<"parties">,
  organizationId: Id<"organizations">,
): Promise<Doc<"parties">> {
  const party = await requireKnownParty(ctx, partyId, organizationId);
  return party.deletedAt ? notInDirectory(ctx, organizationId) : party;
}

const notInDirectory = async (ctx: MutationCtx, organizationId: Id<"organizations">): Promise<never> =>
  notFound((await sayIn(ctx, organizationId))("This person or organisation is no longer in the firm's directory."));

/** As written first, whatever the capitals. */
export function uniqueNames(names: string[]): string[] {
  const unique = new Map(names.map((name) => [name.trim().toLowerCase(), name.trim()]));
  unique.delete("");
  return [...unique.values()];
}

/** The attorney who looks after a client is one of the firm's own people. */
export async function checkRelationshipAttorney(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users"> | null | undefined,
): Promise<void> {
  if (userId && !(await isMember(ctx, organizationId, userId)))
    invalid((await sayIn(ctx, organizationId))("This person is not a member of the firm."));
}

/**
 * The record of somebody who is named on the other side of a new matter. An organisation keeps its one record; a person
 * of the same name who stands elsewhere may be somebody else, and two records are sooner mended than two lives in one.
 */
export async function takeOpposingParty(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  name: string,
): Promise<Id<"parties">> {
  const known = await findNamed(ctx, organizationId, name, ({ clientOfFirm, entityType = "individual" }, roles) => {
    const isOurs = clientOfFirm !== undefined || roles.some((role) => OUR_SIDE.includes(role));
    return !isOurs && (entityType !== "individual" || isCompanyName(name) || roles.length === 0);
  });
  if (known) return known;
  const partyId = await insertParty(ctx, {
    organizationId,
    name,
    ...(isCompanyName(name) && { entityType: "corporation" }),
  });
  await audit(ctx, { action: "party.create", organizationId, partyId, metadata: { name } });
  return partyId;
}

/**
 * The client of exactly this name. Whoever stands on no matter yet counts: an import that broke off may have made the
 * client, but nothing for them.
 */
export const findClientNamed = (
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  name: string,
): Promise<Id<"parties"> | undefined> =>
  findNamed(
    ctx,
    organizationId,
    name,
    ({ archivedAt }, roles) => !archivedAt && (roles.length === 0 || roles.includes("client")),
  );

/**
 * The first record of exactly this name that is meant, by what it says and the roles that it has on matters. Of
 * hundreds who share a name only some are looked at: each record may be long, and a second one can be merged.
 */
async function findNamed(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  name: string,
  isMeant: (party: Doc<"parties">, roles: PartyRole[]) => boolean,
): Promise<Id<"parties"> | undefined> {
  const same = ctx.db
    .query("parties")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId).eq("name", name))
    .filter((q) => q.and(...GONE.map((mark) => q.eq(q.field(mark), undefined))));
  for (const party of await same.take(FEW)) {
    const places = await standings(ctx, party._id, { withDeleted: true });
    const roles = places.map(({ link }) => link.role);
    if (isMeant(party, roles)) return party._id;
  }
  return undefined;
}

const GONE = ["deletedAt", "mergedInto", "benchmark"] as const;

/**
 * What somebody wrote down anew about a person on file: it fills what the record lacks and replaces nothing. Another
 * telephone number or address stands beside those that are there.
 */
export async function completeParty(
  ctx: MutationCtx,
  party: Doc<"parties">,
  given: Partial<
    Pick<Doc<"parties">, "email" | "employer" | "dateOfBirth" | "primaryContact" | "relationshipAttorneyId">
  > & { phone?: PartyPhone; address?: string },
): Promise<void> {
  const { phone, address, ...facts } = given;
  const { phones = [], addresses = [] } = party;
  const missing = Object.entries(facts).filter(([name, value]) => value && !party[name as keyof typeof facts]);
  const plain = (text: string) => text.replace(/[^\p{L}\d]/gu, "").toLowerCase();
  const isNewPhone = phone && !phones.some(({ number }) => plain(number) === plain(phone.number));
  const isNewAddress = address && !addresses.some(({ value }) => plain(value) === plain(address));
  const added: Partial<Doc<"parties">> = Object.fromEntries(missing);
  await refuseOpponentKnownAsGuest(ctx, party, added);
  const former = await withNotes(ctx, party);
  await changeParty(ctx, party._id, {
    ...added,
    ...(isNewPhone && { phones: [...phones, { ...phone, preferred: phones.length === 0 }] }),
    ...(isNewAddress && {
      addresses: [...addresses, { kind: "mailing", value: address, preferred: addresses.length === 0 }],
    }),
  });
  await logContacts(ctx, former);
}
