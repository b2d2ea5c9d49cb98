/** Makes two records of one person or organisation one: the kept one takes over all that hangs on the other. */
import { editionProfile } from "../../../shared/editions";
import { withStop } from "../../../shared/text/with-stop";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { findRecord, isMatterAdmin, libraryAccess, matterScope, requireUser } from "../../access";
import { moveSites } from "../companySites/sites";
import { areOpposed, OTHER_SIDE, OUR_SIDE } from "../conflicts/clashingRoles";
import {
  findClosedPlace,
  isMarkedClient,
  nameForCheck,
  opponentsNamed,
  placeForCheck,
  standings,
} from "../conflicts/conflictHits";
import { allNamesOf, changeParty, fileNames } from "../conflicts/filedNames";
import { refuseOpponentKnownAsGuest } from "../conflicts/opponentAsGuest";
import { invalid, refuse } from "../errors";
import { linksOfMatter, linksOfParty } from "../matters/placesOnMatters";
import { forgetReviewsWith } from "../matters/relatedMatters";
import { sayIn } from "../ownWords";
import { reopenClient } from "./clientMark";
import { oldestToAsk } from "./oldestToAsk";
import { logContacts } from "./partyContactsLog";
import { uniqueNames } from "./partyRecords";

type Party = Doc<"parties">;
type Standing = Awaited<ReturnType<typeof standings>>[number];

/** What the kept record takes over where it says nothing itself. */
const KNOWN_ONCE = [
  "preferredContactMethod",
  "employer",
  "dateOfBirth",
  "legalName",
  "legalForm",
  "stateOfOrganization",
  "relationshipAttorneyId",
  "email",
  "primaryContact",
  "knowledgeNote",
] as const;
/** What goes below the kept record's notes when both say something else. */
const ALSO_KNOWN = {
  email: "Other e-mail",
  primaryContact: "Other contact",
  employer: "Also",
  dateOfBirth: "Date of birth on the merged record",
  knowledgeNote: "What Tolvo should know",
} as const;

/** A former client whose other record has matters is a client of today. */
const LIVELIER_FIRST = ["active", "prospect", "inactive"] as const;

/** Both come with their notes. */
export async function mergeParties(ctx: MutationCtx, keep: Party, merged: Party): Promise<void> {
  await refuseForeignMatters(ctx, keep, merged);
  await refuseForeignLibrary(ctx, keep, merged);
  await refuseBothSides(ctx, keep, merged);
  const joined = joinFacts(keep, merged);
  await refuseOpponentKnownAsGuest(ctx, keep, joined);
  await refuseOpponentKnownAsGuest(ctx, merged, { ...keep, ...joined, _id: merged._id });
  await noteChosenClient(ctx, keep, merged);
  await forgetReviewsBetween(ctx, keep, merged);
  const sites = [...(keep.websites ?? []), ...(merged.websites ?? [])];
  await moveSites(ctx, merged._id, keep._id);
  const isOrganisation = (keep.entityType ?? "individual") !== "individual";
  await changeParty(ctx, keep._id, {
    ...joined,
    ...(isOrganisation && { websites: sites.filter((site, i) => sites.findIndex((s) => s.url === site.url) === i) }),
    clientOfFirm: keep.clientOfFirm ?? merged.clientOfFirm,
    clientStatus: LIVELIER_FIRST.find((status) => [keep.clientStatus, merged.clientStatus].includes(status)),
  });
  // Until all its matters have moved, conflict checks find them by these; of a closed record nobody files any.
  await fileNames(ctx, merged._id);
  // A current client must not leave the firm's lists with a closed record.
  if (!merged.archivedAt) await reopenClient(ctx, keep._id);
  await ctx.db.patch(merged._id, {
    mergedInto: keep._id,
    archivedAt: merged.archivedAt ?? Date.now(),
    websites: undefined,
  });
  await fileNames(ctx, keep._id);
  await logContacts(ctx, keep);
  const rest = { fromId: merged._id, toId: keep._id };
  if (await moveSome(ctx, merged._id, keep._id)) await ctx.scheduler.runAfter(0, internal.mergedParties.moveRest, rest);
}

/** Nothing of what was written on either record is lost. */
function joinFacts(keep: Party, merged: Party): Partial<Party> {
  const missing = KNOWN_ONCE.filter((field) => !keep[field] && merged[field]);
  const both = Object.entries(ALSO_KNOWN).flatMap(([name, label]) => {
    const field = name as keyof typeof ALSO_KNOWN;
    const isOther = keep[field] && merged[field] && keep[field] !== merged[field];
    return isOther ? [`${label}: ${merged[field]}`] : [];
  });
  const notes = [keep.notes, merged.notes !== keep.notes && merged.notes, ...both].filter(Boolean).join("\n\n");
  const names = uniqueNames([
    ...(keep.aliases ?? []),
    merged.name,
    ...(keep.legalName && merged.legalName ? [merged.legalName] : []),
    ...(merged.aliases ?? []),
  ]);
  const own = new Set([keep.name, keep.legalName ?? ""].map((name) => name.toLowerCase()));
  const replacedNames = [...(keep.replacedNames ?? []), ...(merged.replacedNames ?? [])];
  const formerlyAgainst = [...(keep.formerlyAgainst ?? []), ...(merged.formerlyAgainst ?? [])];
  return {
    ...Object.fromEntries(missing.map((field) => [field, merged[field]])),
    ...(replacedNames.length > 0 && { replacedNames }),
    ...(formerlyAgainst.length > 0 && { formerlyAgainst }),
    ...(notes && { notes }),
    aliases: names.filter((name) => !own.has(name.toLowerCase())),
    phones: joinLists(keep.phones, merged.phones, ({ number, extension = "" }) => `${number} ${extension}`),
    addresses: joinLists(keep.addresses, merged.addresses, ({ value }) => value),
  };
}

/**
 * The kept record's entries first, and what the other one has besides; one of them at most is preferred. What is noted
 * beside an entry that both have stays with it.
 */
function joinLists<Entry extends { preferred?: boolean; notes?: string }>(
  kept: readonly Entry[] = [],
  others: readonly Entry[] = [],
  textOf: (entry: Entry) => string,
): Entry[] | undefined {
  const plain = (entry: Entry) =>
    textOf(entry)
      .replace(/[^\p{L}\d]/gu, "")
      .toLowerCase();
  const known = new Set(kept.map(plain));
  const added = others.filter((entry) => !known.has(plain(entry)));
  const own = kept.map((entry) => {
    const same = [entry, ...others.filter((other) => plain(other) === plain(entry))];
    const notes = [...new Set(same.flatMap((each) => each.notes || []))].join("\n");
    return notes ? { ...entry, notes } : entry;
  });
  const hasPreferred = kept.some((entry) => entry.preferred);
  const all = [...own, ...added.map((entry) => (hasPreferred ? { ...entry, preferred: false } : entry))];
  return all.length > 0 ? all : undefined;
}

// What prevents it

/**
 * A merge changes the client of the merged record's matters, as their settings do, and puts the kept record in its place
 * among the people of all others.
 */
async function refuseForeignMatters(ctx: QueryCtx, keep: Party, merged: Party): Promise<void> {
  if ((await matterScope(ctx, merged.organizationId)) === "all") return;
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", merged._id));
  for await (const matter of matters) {
    if (await isMatterAdmin(ctx, matter)) continue;
    const where = await nameForCheck(ctx, matter);
    refuse(
      "FORBIDDEN",
      `The merge changes the client of ${withStop(where)} Only somebody who runs that matter can do this.`,
    );
  }
  const closed = await findClosedPlace(ctx, merged);
  if (!closed) return;
  const say = await sayIn(ctx, merged.organizationId);
  const where = await nameForCheck(ctx, closed);
  refuse(
    "FORBIDDEN",
    say`${merged.name} stands on ${where}, whose people only its team changes. Keep ${merged.name} and merge ${keep.name} into it, or ask an owner or admin of the firm.`,
  );
}

/** From then on its files are read on all matters of the kept record, also by their guests. */
async function refuseForeignLibrary(ctx: MutationCtx, keep: Party, merged: Party): Promise<void> {
  const oldest = await oldestFileOf(ctx, merged);
  if (!oldest) return;
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", keep._id));
  const mayTake = (await findRecord(ctx, "write", "documents", oldest._id)) !== null;
  const mayAdd = !(await matters.first()) || (await libraryAccess(ctx, await requireUser(ctx), "write", keep._id));
  if (mayTake && mayAdd) return;
  const say = await sayIn(ctx, merged.organizationId);
  refuse(
    "FORBIDDEN",
    say`The merge moves files from ${merged.name} to ${withStop(keep.name)} Ask an owner or admin of the firm to do it.`,
  );
}

/** As where a matter's client is changed: whoever does it gets no right to what was in the next client's library. */
async function noteChosenClient(ctx: MutationCtx, keep: Party, merged: Party): Promise<void> {
  const oldest = await oldestFileOf(ctx, keep);
  if (!oldest || (await findRecord(ctx, "write", "documents", oldest._id))) return;
  const clientChosen = { byUserId: (await requireUser(ctx))._id, at: Date.now() };
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", merged._id));
  for (const { _id } of await matters.collect()) await ctx.db.patch(_id, { clientChosen });
}

/** Whom the firm is against on one matter turns out to be the client of another: their files may be joined. */
async function forgetReviewsBetween(ctx: MutationCtx, keep: Party, merged: Party): Promise<void> {
  for (const [opponent, client] of [
    [keep, merged],
    [merged, keep],
  ] as const) {
    const places = await linksOfParty(ctx, opponent._id);
    const against = places.flatMap(({ role, matterId }) => (OTHER_SIDE.includes(role) ? matterId : []));
    await forgetReviewsWith(ctx, against, client._id);
  }
}

/** The oldest file of the party's library: whoever may change this one may change all of them. */
async function oldestFileOf(ctx: MutationCtx, { _id }: Party) {
  const files = () =>
    ctx.db
      .query("documents")
      .withIndex("by_client", (q) => q.eq("clientPartyId", _id))
      .filter((q) => q.neq(q.field("source"), "web_capture"));
  return oldestToAsk(files, (await requireUser(ctx))._id);
}

type Side = { party: Party; places: Standing[] };

/** What somebody can do who is refused, after which the merge goes through. */
type WayOut = (ours: string, theirs: string, where?: string) => string;
const byMakingClient: WayOut = (ours, theirs, where) =>
  where
    ? `Make ${theirs} the client in the settings of ${where} first: the conflict is reviewed there.`
    : `Make ${theirs} a client as well, under Clients, New client: the conflict is reviewed there. ${ours} can be merged then.`;
const byTakingPlace: WayOut = (ours, theirs) =>
  `Put ${ours} in the place of ${theirs} there first, under People: it asks for the reason.`;

/** Nobody sues themselves, and whoever the firm is against is not its client without a review. */
async function refuseBothSides(ctx: QueryCtx, keep: Party, merged: Party): Promise<void> {
  const own = { party: keep, places: await standings(ctx, keep._id, { withDeleted: true }) };
  const other = { party: merged, places: await standings(ctx, merged._id, { withDeleted: true }) };
  for (const { link, matter } of other.places) {
    const isAgainst = own.places.some(
      (place) => place.matter._id === matter._id && areOpposed(place.link.role, link.role),
    );
    if (!isAgainst) continue;
    const where = await placeForCheck(ctx, matter);
    invalid(`${keep.name} and ${merged.name} stand on opposite sides of ${withStop(where)} Correct that first.`);
  }
  const firm = await ctx.db.get(keep.organizationId);
  const { surfaces } = editionProfile(firm?.edition);
  await refuseUnreviewed(ctx, other, own, surfaces.clients ? byMakingClient : byTakingPlace);
  await refuseUnreviewed(ctx, own, other, byTakingPlace);
  await refuseOpponentsName(ctx, own, other);
  await refuseOpponentsName(ctx, other, own);
}

/** The matters of one will stand under the names of the other, too, which may be those of somebody against them. */
async function refuseOpponentsName(ctx: QueryCtx, ours: Side, theirs: Side): Promise<void> {
  const known = allNamesOf(ours.party);
  const names = allNamesOf(theirs.party).filter((name) => !known.includes(name));
  const found = await opponentsNamed(ctx, ours.party, names);
  if (found.length === 0) return;
  // Whoever is against both, or of a like name anyway, was looked at when they were put there.
  const reviewed = new Set(
    [...(await opponentsNamed(ctx, ours.party, known)), ...(await opponentsNamed(ctx, theirs.party, names))].map(
      ({ party }) => party._id,
    ),
  );
  const clash = found.find(({ party }) => party._id !== theirs.party._id && !reviewed.has(party._id));
  if (!clash) return;
  const { name, organizationId } = ours.party;
  const say = await sayIn(ctx, organizationId);
  const side = OUR_SIDE.includes(clash.role) ? say("on the firm's side") : "on the other side";
  const where = clash.notCompared
    ? "shares the name with too many people to look up one by one"
    : clash.matter
      ? `${clash.isFormer ? "stood" : "stands"} ${side} of ${await placeForCheck(ctx, clash.matter)}`
      : say(clash.isFormer ? "was a client of the firm" : "is a client of the firm");
  refuse(
    "ROLE_CONFLICT",
    `${clash.party.name} ${where}, and ${name} would get a name like that: “${names.join("”, “")}”. If that is right, add it to the other names of ${name} first: it asks for the reason.`,
  );
}

async function refuseUnreviewed(ctx: QueryCtx, ours: Side, theirs: Side, wayOut: WayOut): Promise<void> {
  const against = theirs.places.filter(({ link }) => areOpposed(link.role, "client"));
  const withUs = ours.places.filter(({ link }) => OUR_SIDE.includes(link.role));
  const names = [ours.party.name, theirs.party.name] as const;
  const say = await sayIn(ctx, ours.party.organizationId);
  for (const enemy of against) {
    const other = await placeForCheck(ctx, enemy.matter);
    for (const place of withUs) {
      if (await wasReviewed(ctx, [ours.party, theirs.party], place, enemy)) continue;
      const where = await placeForCheck(ctx, place.matter);
      const stands = say`${names[0]} is on the firm's side of ${where}, and ${names[1]} on the other side of ${withStop(other)}`;
      refuse("ROLE_CONFLICT", `${stands} ${wayOut(...names, where)}`);
    }
    // A client without a matter; that the other one is a client too was looked at when they became one.
    const isKnown = isMarkedClient(theirs.party) || theirs.places.some(({ link }) => OUR_SIDE.includes(link.role));
    if (withUs.length > 0 || !isMarkedClient(ours.party) || isKnown) continue;
    const stands = say`${names[0]} is a client of the firm, and ${names[1]} stands on the other side of ${withStop(other)}`;
    refuse("ROLE_CONFLICT", `${stands} ${wayOut(...names)}`);
  }
}

/** Whether a check of one matter showed the other, or somebody gave a reason for a place that clashes. */
async function wasReviewed(ctx: QueryCtx, parties: readonly Party[], a: Standing, b: Standing): Promise<boolean> {
  const ids = new Set(parties.map(({ _id }) => _id));
  for (const [one, other] of [
    [a, b],
    [b, a],
  ] as const) {
    const checks = await ctx.db
      .query("conflictChecks")
      .withIndex("by_matter", (q) => q.eq("matterId", one.matter._id))
      .collect();
    const isSeen = checks.some(
      ({ hits, resolution }) =>
        resolution && hits.some((hit) => ids.has(hit.matchedPartyId) && hit.matchedMatterId === other.matter._id),
    );
    if (isSeen) return true;
    const log = await ctx.db
      .query("auditEntries")
      .withIndex("by_party", (q) => q.eq("partyId", one.link.partyId))
      .collect();
    if (log.some(({ matterId, metadata }) => matterId === one.matter._id && metadata?.roleConflictReason)) return true;
  }
  return false;
}

// What moves

const STEP = 100;

/** Moves some of what hangs on the merged record; true while more may be left. Its names stay filed until the end. */
export async function moveSome(ctx: MutationCtx, fromId: Id<"parties">, toId: Id<"parties">): Promise<boolean> {
  const links = await ctx.db
    .query("matterParties")
    .withIndex("by_party", (q) => q.eq("partyId", fromId))
    .take(STEP);
  for (const link of links) await moveLink(ctx, link, toId);
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", fromId))
    .take(STEP);
  for (const matter of matters) await ctx.db.patch(matter._id, { clientPartyId: toId });
  const library = await ctx.db
    .query("documents")
    .withIndex("by_client", (q) => q.eq("clientPartyId", fromId))
    .take(STEP);
  for (const document of library) await ctx.db.patch(document._id, { clientPartyId: toId });
  if ([links, matters, library].some((some) => some.length === STEP)) return true;
  await fileNames(ctx, fromId);
  return false;
}

async function moveLink(ctx: MutationCtx, link: Doc<"matterParties">, toId: Id<"parties">): Promise<void> {
  const { matterId, partyId: fromId } = link;
  const there = await linksOfMatter(ctx, matterId);
  const same = there.find((other) => other.partyId === toId && other.role === link.role);
  if (same) {
    const notes = new Set([same.matterNotes, link.matterNotes].filter(Boolean));
    await ctx.db.patch(same._id, {
      designation: same.designation ?? link.designation,
      matterNotes: [...notes].join("\n\n") || undefined,
    });
    await ctx.db.delete(link._id);
  } else await ctx.db.patch(link._id, { partyId: toId });
  const pinsOf = (partyId: Id<"parties">) =>
    ctx.db
      .query("partyDocuments")
      .withIndex("by_matter_party", (q) => q.eq("matterId", matterId).eq("partyId", partyId))
      .collect();
  const pinned = new Set((await pinsOf(toId)).map((pin) => pin.documentId));
  for (const pin of await pinsOf(fromId)) {
    if (pinned.has(pin.documentId)) await ctx.db.delete(pin._id);
    else await ctx.db.patch(pin._id, { partyId: toId });
  }
}
