/*
 * Calls the backend's own functions as different people and checks who may change, read or join
 * what on a matter. MATTER_ACTIONS pairs a function and its arguments with the callers expected to
 * succeed, and the first test runs its rows through whoMay against the rows that openMatter lays
 * down. The other tests open a backend of their own, through openMatter or straight from openFirm,
 * put extra rows into the database with backend.run, act through as(...) and compare answers or
 * the codes that codeOf gives. Steps within a test build on the rows that earlier steps left, so
 * their order is part of what is tested.
 */
import { expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { codeOf, openFirm } from "./firm.fixture";
import { whoMay } from "./whoMay.fixture";

// Files are deleted and mail is sent by services that aren't there, after the tests have ended.
vi.spyOn(console, "error").mockImplementation(() => undefined);

/**
 * These names are the keys of callers in the first test, not those of the fixture's people: there
 * the fixture's stranger is called contributor and its guest viewer. A name that is no key of
 * callers could never turn up in an answer, so its row would fail.
 */
const TEAM = ["owner", "lead", "paralegal"];
/**
 * Support belongs here because openMatter gives them an active grant that names no matters.
 */
const FIRM = [...TEAM, "support"];
const ADMINS = ["owner", "lead", "support"];
/**
 * ADMINS without support: for rows where a grant is not enough, such as placing a lead attorney or
 * taking the lead off the team.
 */
const OWN_ADMINS = ["owner", "lead"];
/**
 * Contributor is the one caller from outside the firm in this list. Viewer, outsider and nobody
 * stay out, so a row with it also checks that a mere viewer is refused.
 */
const EVERYBODY_ON_IT = [...FIRM, "contributor"];
/** Who works on a second matter, too. */
const OF_BOTH = ["owner", "support"];

/** What can be brought about on a matter, and by whom. */
const MATTER_ACTIONS: [name: string, args: (ids: MatterIds) => object, who: string[]][] = [
  ["documents:deleteDocument", ({ firmsId: documentId }) => ({ documentId }), TEAM],
  ["documents:deleteDocument", ({ guestsId: documentId }) => ({ documentId }), TEAM],
  ["workProductNode:removeDraft", ({ draftId: workProductId }) => ({ workProductId }), TEAM],
  ["fileRequestsNode:decide", ({ uploadId }) => ({ uploadId, accept: false }), TEAM],
  ["fileRequestsNode:decide", ({ uploadId }) => ({ uploadId, accept: true }), FIRM],
  ["documents:removeFolder", ({ matterId }) => ({ matterId, folderPath: "Evidence" }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.firmsId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.guestsId] }), EVERYBODY_ON_IT],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.guestsId, ids.firmsId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.asEmployeeId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.adoptedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.revisedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.reliedOnId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.reliedOnSinceId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.sentTwiceId] }), EVERYBODY_ON_IT],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.olderId] }), FIRM],
  ["documents:moveToFolder", (ids) => ({ ...matter(ids), documentIds: [ids.olderId], folder: "Old" }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.heardId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.loggedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.evidenceId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.doubtedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.exhibitId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.citedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.quotedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.pinnedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.filedId] }), FIRM],
  ["documents:setArchived", (ids) => ({ ...archived(ids), documentIds: [ids.privilegedId] }), FIRM],
  ["documents:setDisplayTitle", ({ firmsId: documentId }) => ({ documentId, title: "Draft" }), FIRM],
  ["documents:setDisplayTitle", ({ guestsId: documentId }) => ({ documentId, title: "Draft" }), EVERYBODY_ON_IT],
  ["documents:setAgentNote", ({ guestsId: documentId }) => ({ documentId, note: "Genuine." }), EVERYBODY_ON_IT],
  ["documents:setAgentNote", ({ doubtedId: documentId }) => ({ documentId, note: "Genuine." }), FIRM],
  ["documents:restoreVersion", ({ firmsVersionId: versionId }) => ({ versionId }), FIRM],
  // Nobody gives a file an endless name: with a few of them the list of all files could not be read any more.
  ["documents:setDisplayTitle", ({ guestsId: documentId }) => ({ documentId, title: ENDLESS }), []],
  ["documents:moveToFolder", (ids) => ({ ...matter(ids), documentIds: [ids.guestsId], folder: ENDLESS }), []],
  ["documentSets:setEvidenceStatus", (ids) => ({ ...matter(ids), documentIds: [ids.guestsId] }), FIRM],
  ["memories:addNote", (ids) => ({ ...matter(ids), content: "She speaks Dutch." }), EVERYBODY_ON_IT],
  ["memories:updateNote", (ids) => ({ ...matter(ids), memoryId: ids.noteId, content: "Settle." }), FIRM],
  ["memories:removeNote", (ids) => ({ ...matter(ids), memoryId: ids.noteId }), FIRM],
  ["memories:removeNote", (ids) => ({ ...matter(ids), memoryId: ids.guestsNoteId }), EVERYBODY_ON_IT],
  ["chats:deleteChat", ({ asEmployeeChatId: chatId }) => ({ chatId }), ["owner"]],
  ["matterCalendarEvents:remove", ({ eventId }) => ({ eventId }), FIRM],
  ["matterCalendarEvents:seedSol", (ids) => ({ ...matter(ids), incidentDate: "2026-05-04" }), FIRM],
  ["matterCalendarEvents:seedSol", (ids) => ({ ...matter(ids), incidentDate: "2016-05-04" }), ADMINS],
  ["matterTeam:assign", (ids) => place(ids, ids.paralegal, "lead_attorney"), OWN_ADMINS],
  ["matterTeam:assign", (ids) => place(ids, ids.outsider, "second_chair"), OWN_ADMINS],
  ["matterTeam:assign", (ids) => place(ids, ids.outsider, "paralegal"), TEAM],
  ["matterTeam:assign", (ids) => place(ids, ids.lead, "paralegal"), OWN_ADMINS],
  ["matterTeam:unassign", (ids) => ({ ...matter(ids), userId: ids.lead }), OWN_ADMINS],
  ["matterSetup:confirm", (ids) => setup(ids, ids.partyId, ids.lead), FIRM],
  ["matterSetup:confirm", (ids) => setup(ids, ids.partyId, ids.paralegal), OWN_ADMINS],
  ["matterSetup:confirm", (ids) => setup(ids, ids.otherPartyId), ADMINS],
  ["projects:reassignClient", (ids) => ({ ...matter(ids), clientPartyId: ids.otherPartyId }), ADMINS],
  ["parties:merge", (ids) => ({ keepId: ids.otherPartyId, mergeId: ids.partyId }), ADMINS],
  ["parties:merge", (ids) => ({ keepId: ids.otherPartyId, mergeId: ids.witnessId }), FIRM],
  ["parties:merge", (ids) => ({ keepId: ids.witnessId, mergeId: ids.otherPartyId }), [...FIRM, "outsider"]],
  ["parties:merge", (ids) => ({ keepId: ids.partyId, mergeId: ids.formerClientId }), ["owner"]],
  // What joins matters asks each side; either may leave.
  ["matterAssociations:link", (ids) => ({ matterAId: ids.matterId, matterBId: ids.closedId, ...LINK }), OF_BOTH],
  ["matterAssociations:acknowledgeConflict", ({ associationId }) => ({ associationId }), OF_BOTH],
  ["matterAssociations:unlink", ({ associationId }) => ({ associationId }), FIRM],
  ["matterPools:createPool", (ids) => ({ name: "Family", matterIds: [ids.matterId, ids.closedId] }), OF_BOTH],
  ["matterPools:addMatters", (ids) => ({ poolId: ids.poolId, matterIds: [ids.matterId] }), OF_BOTH],
  ["matterPools:updatePool", ({ ownPoolId: poolId }) => ({ poolId, ...NO_CHANGE, conflictsReviewed: true }), OF_BOTH],
  ["matterPools:removeMatter", (ids) => ({ poolId: ids.ownPoolId, matterId: ids.matterId }), FIRM],
  ["parties:remove", ({ witnessId: partyId }) => ({ partyId }), FIRM],
  ["projects:archive", (ids) => matter(ids), ADMINS],
  ["projectInvites:create", (ids) => ({ ...matter(ids), email: "a@mail.example", role: "viewer" }), TEAM],
  ["tasks:create", (ids) => ({ ...matter(ids), title: "Call" }), FIRM],
  ["documents:recordSidecarAttempt", ({ guestsId: documentId }) => ({ documentId }), FIRM],
  ["extractionAudio:attachSidecar", (ids) => ({ documentId: ids.guestsId, ...SOUND }), FIRM],
  ["citationStats:recordUnresolvedCitations", (ids) => ({ ...matter(ids), patterns: ["1 U.S. 1"] }), FIRM],
];
/**
 * The table above uses this constant and the helpers below inside arrow functions, which run once
 * the whole module has loaded. Written straight into a row, they would be read before they are
 * set, and the module would fail to load.
 */
const ENDLESS = "a".repeat(5000);
const LINK = { type: "same_incident" };
/**
 * With both lists empty, the updatePool row tests the right to declare conflicts reviewed and
 * nothing about who may add or remove matters.
 */
const NO_CHANGE = { addMatterIds: [], removeMatterIds: [] };
const SOUND = { audioKeys: [], segmentOffsetsSec: [], durationMs: 1 };
/**
 * Picks the one key out of ids, so that a row's arguments don't carry the dozens of other ids
 * along.
 */
const matter = ({ matterId }: MatterIds) => ({ matterId });
const place = (ids: MatterIds, userId: Id<"users">, role: string) => ({ ...matter(ids), userId, role });
/**
 * Without a third argument the key leadUserId is absent rather than undefined, because spreading
 * undefined adds nothing. The table needs both forms: naming the present lead is for the whole
 * firm, while naming the paralegal is for OWN_ADMINS.
 */
const setup = (ids: MatterIds, clientPartyId: Id<"parties">, leadUserId?: Id<"users">) => ({
  ...matter(ids),
  clientPartyId,
  ...(leadUserId && { leadUserId }),
});
/**
 * Rows spread this and add documentIds, so they differ in the papers alone and a different list of
 * callers must come from the paper itself.
 */
const archived = (ids: MatterIds) => ({ ...matter(ids), archived: true });
/**
 * Taken from what openMatter returns, so an id added there can be used in the table at once, and
 * one removed there breaks the rows that use it when types are checked.
 */
type MatterIds = Awaited<ReturnType<typeof openMatter>>["ids"];

/** A firm's matter with people of every kind, and with what they have put into it. */
async function openMatter() {
  // The fixture has already given its guest a place on this matter, which is what the caller
  // viewer rests on; the stranger has none until the row that is inserted below.
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  // The common part of every paper here, split from facts because the former client's paper
  // further down reuses both but must lose its matterId.
  const file = { organizationId, matterId, filename: "Terms.pdf", fileType: "pdf" as const, sizeBytes: 1 };
  const facts = { storageKey: "k", status: "ready" as const, source: "upload" as const, updatedAt: 1 };
  // Writes a paper straight into the table, past the checks of the upload functions. As more is
  // spread last it wins over the defaults: { filename: "Rent.pdf" } replaces "Terms.pdf", and the
  // rest stays.
  const add = (userId: Id<"users">, more: Partial<Doc<"documents">> = {}) =>
    backend.run((ctx) => ctx.db.insert("documents", { ...file, ...facts, uploadedBy: userId, ...more }));
  const note = { scope: "matter" as const, ownerId: matterId, category: "fact" as const, state: "active" as const };
  // The two notes made with this differ in author and in byGuest. The table expects the guest's to
  // be removable by everybody who works on the matter, and the lead's by the firm alone.
  const noteBy = (authorUserId: Id<"users">, byGuest: boolean) =>
    backend.run((ctx) =>
      ctx.db.insert("memories", { ...note, content: "Don't settle.", writtenBy: "person", authorUserId, byGuest }),
    );

  // Must come before the stranger's place in projectMembers is inserted below: this paper is then
  // older than their time as a guest. The table expects the firm alone to archive it although the
  // stranger uploaded it, unlike guestsId, which comes afterwards.
  const asEmployeeId = await add(people.stranger);
  // The stranger owns this chat, yet the table lets the owner of the firm alone delete it. Like
  // the paper above, it dates from before the stranger's place as a guest.
  const asEmployeeChatId = await backend.run((ctx) =>
    ctx.db.insert("chats", { organizationId, matterId, ownerId: people.stranger, updatedAt: 1 }),
  );
  // The firm's plain paper. Several relations below start from it: a duplicate put aside, a draft,
  // a version, an evidence log and a report that cites others.
  const firmsId = await add(people.lead);
  // Here two of the callers get their rights: the stranger becomes contributor by the role member,
  // and support gets an active grant. The grant has no matterIds and so isn't bound to a list of
  // matters, unlike the one in the test about support staff further down.
  await backend.run(async (ctx) => {
    await ctx.db.insert("projectMembers", { matterId, userId: people.stranger, role: "member" });
    const grant = { organizationId, staffUserId: people.support, initiatedBy: "staff" as const, reason: "help" };
    await ctx.db.insert("supportGrants", { ...grant, status: "active" });
  });
  // The version number is fixed at 1, so call this once for a document. The actor is the lead,
  // which makes it a version by the firm whoever uploaded the paper.
  const versionByFirm = (documentId: Id<"documents">) =>
    backend.run((ctx) => {
      const version = { versionNumber: 1, source: "upload" as const, storageKey: "k", sizeBytes: 1, byAgent: false };
      return ctx.db.insert("documentVersions", { documentId, ...version, actorUserId: people.lead });
    });
  // The stranger's upload with a version by the lead on top. That version is what sets it apart
  // from the stranger's other papers, and the table then leaves archiving it to the firm.
  const revisedId = await add(people.stranger);
  await versionByFirm(revisedId);
  // The first argument is the copy put aside, the second the one kept in its place. Swapping them
  // turns the meaning round, since the tests ask who may archive the one that was kept.
  const putAside = (documentId: Id<"documents">, targetId: Id<"documents">) =>
    backend.run((ctx) => {
      const pair = { matterId, documentId, targetId, type: "duplicate_of" as const, confidence: 1 };
      return ctx.db.insert("duplicateRelationships", { ...pair, decision: "skip" });
    });
  // The firm's own paper is put aside in favour of the stranger's, so the firm now relies on a
  // guest's upload. Were the guest able to archive it, the firm would be left without either copy
  // in view.
  const reliedOnId = await add(people.stranger);
  await putAside(firmsId, reliedOnId);
  // A third file has taken the place of the second.
  const reliedOnSinceId = await add(people.stranger);
  // Makes a chain: firmsId gives way to reliedOnId, which gives way to reliedOnSinceId. The paper
  // put aside here is itself the stranger's, so the row for reliedOnSinceId holds only if the
  // whole chain back to the firm's paper counts.
  await putAside(reliedOnId, reliedOnSinceId);
  // Gives the matter the facts that seedSol works from. One row of the table sends this same
  // incident date and is open to the firm; the other sends a date ten years earlier and is left to
  // ADMINS.
  await backend.run((ctx) =>
    ctx.db.patch(matterId, { matterType: "pi", jurisdiction: "FL", incidentDate: "2026-05-04" }),
  );
  // Of two copies that a guest sent the firm has put one aside.
  const sentTwiceId = await add(people.stranger, { filename: "Photos.pdf" });
  // The counterpart to the chain above: both copies are the stranger's and nothing of the firm's
  // was put aside, so the table lets the contributor archive the one that is left.
  await putAside(await add(people.stranger), sentTwiceId);
  // On disks the firm's of the same name has a number because of it.
  const olderId = await add(people.stranger, { filename: "Rent.pdf" });
  // Has to follow the stranger's paper of the same name, as it is the later one that gets the
  // number. Archiving or moving the older one would free the name, and so the table keeps both
  // steps for the firm.
  await add(people.lead, { filename: "Rent.pdf" });
  const trial = { title: "Trial", eventType: "hearing" as const, startAt: 1, source: "user_entered" as const };
  await as("lead").mutation(api.matterCalendarEvents.create, { matterId, ...trial });
  // create is not asked for the id here; the event is read back instead. first() takes the oldest
  // row, so this relies on no other calendar event having been inserted before.
  const event = await backend.run((ctx) => ctx.db.query("matterCalendarEvents").first());
  // A draft on the firm's paper and a file that somebody sent over a request link, which is still
  // pending. Refusing that file is for TEAM while accepting it is open to support as well, so the
  // same upload serves two rows.
  const leaving = await backend.run(async (ctx) => {
    const { lead: userId } = people;
    const draft = { organizationId, matterId, userId, title: "Terms", kind: "letter", status: "draft" as const };
    const asked = { matterId, createdByUserId: userId, recipientName: "Elena Reyes", recipientEmail: "e@mail.example" };
    // 1e9 milliseconds are about eleven and a half days, so the link can't run out while the tests
    // are running.
    const link = { expiresAt: Date.now() + 1e9, state: "live" as const, tokenHash: "", linkNumber: 1 };
    // The request goes in first because the upload below refers to its id.
    const requestId = await ctx.db.insert("fileRequests", { ...asked, ...link });
    const sent = { requestId, matterId, filename: "Lease.pdf", fromName: "Elena Reyes", uploadedAt: 1, sizeBytes: 1 };
    return {
      draftId: await ctx.db.insert("workProduct", { ...draft, documentId: firmsId }),
      uploadId: await ctx.db.insert("requestedUploads", { ...sent, storageKey: "k", state: "pending" }),
    };
  });
  // A party who is on the matter but is not its client. Merging the witness into another party is
  // for the firm, whereas merging the client away is for ADMINS: the role on the matter makes the
  // difference.
  const witnessId = await backend.run(async (ctx) => {
    const partyId = await ctx.db.insert("parties", { organizationId, name: "Joanne Pike" });
    await ctx.db.insert("matterParties", { organizationId, matterId, partyId, role: "witness" });
    return partyId;
  });
  // A party with a paper of its own that belongs to the client and to no matter. Merging this
  // party into the present client is expected of the owner alone, since the paper would then
  // change hands with it.
  const formerClientId = await backend.run(async (ctx) => {
    const clientPartyId = await ctx.db.insert("parties", { organizationId, name: "Quill Interiors" });
    // file holds a matterId, and the destructuring takes it out again. Left in, the paper would be
    // one of the matter's rather than one of the client's.
    const { matterId: _, ...charter } = { ...file, ...facts, clientPartyId, uploadedBy: people.owner };
    await ctx.db.insert("documents", charter);
    return clientPartyId;
  });
  const [citedId, quotedId] = [await add(people.stranger), await add(people.stranger)];
  // One report on the firm's paper covers both: it cites the first document and finds a quotation
  // in the second. Each of them has its own row in the table, so citing and quoting are tested
  // apart. The call is made on backend itself, as the function is an internal one.
  await backend.mutation(internal.reviews.store, { documentId: firmsId, ...reviewCiting(citedId, quotedId) });
  // Two more uploads by the stranger that the firm has put to use, one as a member of a set of
  // exhibits and one pinned to a party.
  const [exhibitId, pinnedId] = [await add(people.stranger), await add(people.stranger)];
  const joined = await backend.run(async (ctx) => {
    const setId = await ctx.db.insert("documentSets", { matterId, name: "Exhibits", kind: "exhibits" });
    await ctx.db.insert("documentSetMembers", { matterId, setId, documentId: exhibitId });
    await ctx.db.insert("partyDocuments", { matterId, partyId, documentId: pinnedId });

    // Makes a client and a matter of the same name. Nobody is given a place on it, so the lead and
    // the paralegal, who work on the first matter, have no part in these; that is why joining them
    // is for OF_BOTH.
    const of = async (name: string) => {
      const clientPartyId = await ctx.db.insert("parties", { organizationId, name });
      const row = { organizationId, name, status: "active" as const, createdByUserId: people.owner, updatedAt: 1 };
      return ctx.db.insert("projects", { ...row, clientPartyId });
    };
    // Zeta shares a pool with the matter, Quince is linked to it, and Moth is in both pools. No
    // pair is joined in two ways, so a test can tell which tie opened a matter.
    const [closedId, linkedId, pooledId] = [await of("Zeta"), await of("Quince"), await of("Moth")];
    // conflictReviewed is false for the pools and for the link, so there is something left to
    // settle. The memberIds below are read by position in the test about deleted matters: first
    // the matter itself, then Zeta, then Moth.
    const pool = { organizationId, name: "Family", conflictReviewed: false };
    const link = { type: "same_incident" as const, shareCorpus: true, conflictReviewed: false };
    return {
      closedId,
      associationId: await ctx.db.insert("matterAssociations", {
        fromMatterId: matterId,
        toMatterId: linkedId,
        ...link,
      }),
      ownPoolId: await ctx.db.insert("matterPools", { ...pool, memberIds: [matterId, closedId, pooledId] }),
      poolId: await ctx.db.insert("matterPools", { ...pool, memberIds: [closedId, pooledId] }),
    };
  });
  // The awaits in this literal run from top to bottom, so the papers are created in the order
  // written, all of them after the stranger became a guest. guestsId is the plain case, with a
  // file name that no other paper here has; filedId, privilegedId, heardId, loggedId, evidenceId,
  // adoptedId and doubtedId each bear a mark that, by the table, leaves archiving to the firm.
  // Spreading people adds the user ids, which rows such as those of matterTeam:assign use.
  const ids = {
    ...joined,
    ...leaving,
    exhibitId,
    citedId,
    quotedId,
    pinnedId,
    filedId: await add(people.stranger, { provenance: "court_filing" }),
    privilegedId: await add(people.stranger, { privilegeFlag: "attorney_client", privilegeState: "confirmed" }),
    organizationId,
    partyId,
    formerClientId,
    witnessId,
    matterId,
    ...people,
    otherPartyId: await backend.run((ctx) => ctx.db.insert("parties", { organizationId, name: "Elena Reyes" })),
    asEmployeeId,
    asEmployeeChatId,
    firmsId,
    firmsVersionId: await versionByFirm(firmsId),
    revisedId,
    reliedOnId,
    reliedOnSinceId,
    sentTwiceId,
    olderId,
    heardId: await add(people.stranger, { speakersNamedAt: 1 }),
    loggedId: await add(people.stranger, { evidenceLogDocId: firmsId }),
    evidenceId: await add(people.stranger, { evidenceStatus: "evidence" }),
    guestsId: await add(people.stranger, { filename: "Plan.pdf" }),
    adoptedId: await add(people.stranger, { provenance: "firm_work_product" }),
    doubtedId: await add(people.stranger, { agentNote: "Forged, says the bank." }),
    noteId: await noteBy(people.lead, false),
    guestsNoteId: await noteBy(people.stranger, true),
    eventId: event?._id,
  };
  return { backend, as, ids };
}

/** What is found in the firm's paper, which cites one document, and perhaps quotes another. */
const reviewCiting = (citedDocumentId: Id<"documents">, foundInId?: Id<"documents">) => ({
  storageKey: "k",
  lintVerdict: { pass: true, rules: [] },
  report: {
    placeholderCount: 0,
    recordCites: [{ raw: "Terms.pdf, p. 1", status: "verified" as const, citedDocumentId }],
    legalCites: [],
    proseQuotes: foundInId ? [{ quote: "time is of the essence", status: "verified" as const, foundInId }] : [],
  },
  laws: [],
  uses: [],
});

test("what can be brought about on a matter, and by whom", async () => {
  const { backend, as, ids } = await openMatter();
  // The keys are the names that whoMay answers with. nobody is the backend without any identity,
  // which stands for a caller who isn't signed in.
  const callers = {
    owner: as("owner"),
    lead: as("lead"),
    paralegal: as("paralegal"),
    support: as("support"),
    contributor: as("stranger"),
    viewer: as("guest"),
    outsider: as("outsider"),
    nobody: backend,
  };
  for (const [name, args, allowed] of MATTER_ACTIONS) {
    // whoMay answers in alphabetical order, so the expected names are sorted too: ADMINS becomes
    // lead, owner, support. sort() changes an array in place, and many rows share the same one,
    // hence the copy. The message carries the function and its arguments because many rows have
    // the same name.
    expect(await whoMay(callers, name, args(ids)), `${name} ${JSON.stringify(args(ids))}`).toEqual([...allowed].sort());
  }
});

test("the log of a matter names who took it out of a pool from another one", async () => {
  const { as, ids } = await openMatter();
  // The paralegal works on the matter that stays in the pool and has no place on Zeta, the one
  // taken out. The entry is then looked up in Zeta's log, by the owner, who can read it.
  await as("paralegal").mutation(api.matterPools.removeMatter, { poolId: ids.ownPoolId, matterId: ids.closedId });
  const [entry] = await as("owner").query(api.audit.listForMatter, { matterId: ids.closedId, limit: 1 });
  expect(entry).toMatchObject({ action: "matter.parted", actor: { name: "paralegal" } });
});

test("nobody joins a deleted matter, or settles a conflict with it, so that its files are open once it is back", async () => {
  const { backend, as, ids } = await openMatter();
  const { matterId, organizationId, ownPoolId: poolId, associationId } = ids;
  const owner = as("owner");
  const [link, pool] = await backend.run((ctx) => Promise.all([ctx.db.get(associationId), ctx.db.get(poolId)]));
  // The first member is the matter that the test looks from, so it is skipped. The fallback to an
  // empty list leads to the error below instead of a confusing failure later on.
  const [, zeta, moth] = pool?.memberIds ?? [];
  const quince = link?.toMatterId;
  if (!zeta || !moth || !quince) throw new Error("A joined matter is missing.");
  // Puts the paralegal on Moth as well. With Zeta deleted they work on each matter that is left in
  // the pool, and so may declare its conflicts reviewed; without this row updatePool would not be
  // expected to succeed.
  await backend.run((ctx) =>
    ctx.db.insert("matterTeam", { organizationId, matterId: moth, userId: ids.paralegal, role: "paralegal" }),
  );
  // Deletes the matters, runs act, brings them back and only then lists what the owner sees as
  // related. Reading the list after the return is the point: it shows whether something done in
  // the meantime has opened a matter that could not be checked at the time.
  const whileDeleted = async (matterIds: Id<"projects">[], act: () => Promise<unknown>) => {
    for (const id of matterIds) await owner.mutation(api.projects.softDelete, { matterId: id });
    await act();
    for (const id of matterIds) await owner.mutation(api.projects.restore, { matterId: id });
    return (await owner.query(api.relatedMattersAgent.list, { matterId })).map(({ name }) => name);
  };
  const reviewPool = { poolId, addMatterIds: [], removeMatterIds: [], conflictsReviewed: true as const };
  // Both steps happen while Zeta and Quince are deleted. The review of the pool goes through for
  // Moth's sake, but the link's other side is gone, so settling its conflict finds nothing.
  // Afterwards only Moth is related: Zeta came back without having been reviewed.
  const seen = whileDeleted([zeta, quince], async () => {
    expect(await codeOf(as("paralegal").mutation(api.matterPools.updatePool, reviewPool))).toBe("done");
    expect(await codeOf(as("paralegal").mutation(api.matterAssociations.acknowledgeConflict, { associationId }))).toBe(
      "NOT_FOUND",
    );
  });
  expect(await seen).toEqual(["Moth"]);

  await owner.mutation(api.matterAssociations.acknowledgeConflict, { associationId });
  // The control: a conflict settled while Quince was there survives a deletion in which nothing
  // else happens. It shows that the last expectation below is due to the new opponent and not to
  // the deletion.
  expect(await whileDeleted([quince], async () => undefined)).toEqual(["Quince", "Moth"]);
  // Quince's own client, who is next put on the other side of the matter that Quince is linked to.
  const partyId = (await owner.query(api.projects.get, { matterId: quince }))?.clientPartyId;
  const opponent = { matterId, role: "opposing_party" as const, roleConflictReason: "Both have agreed to it." };
  // The check of partyId satisfies the types. Were it ever missing, nothing would be added, Quince
  // would stay in the list and the expectation below would fail.
  const oppose = async () => partyId && owner.mutation(api.matterParties.add, { ...opponent, partyId });
  // A new opponent undoes what was settled, even when the matter concerned is deleted at that
  // moment. Otherwise Quince's files would be open again as soon as it came back.
  expect(await whileDeleted([quince], oppose)).toEqual(["Moth"]);
});

/** What ends the right of whoever sent an invitation, and what gives it back. */
test.each([
  ["is suspended", { status: "suspended" as const }, { status: "active" as const }],
  ["is no admin any more", { role: "member" as const }, { role: "admin" as const }],
])("an invitation ends when its sender %s, and what was accepted stays", async (_, lost, back) => {
  const { backend, as, ids } = await openMatter();
  const { matterId, organizationId } = ids;
  // Changes the outsider's seat in the table itself, so no function for members gets a chance to
  // tidy up the invitations. What the test then sees comes from how invitations are read and
  // accepted.
  const seatOfSender = async (change: typeof lost | typeof back) =>
    backend.run(async (ctx) => {
      const seats = await ctx.db.query("organizationMembers").collect();
      const seat = seats.find(({ userId }) => userId === ids.outsider);
      if (seat) await ctx.db.patch(seat._id, change);
    });
  // The sender has to be an admin before inviting anybody; both cases of the table start from here
  // and take that right away in different ways.
  await seatOfSender({ role: "admin" });
  const sender = as("outsider");
  await sender.mutation(api.teamInvites.create, { organizationId, email: "guest@firm.example", role: "admin" });
  await sender.mutation(api.projectInvites.create, { matterId, email: "support@firm.example", role: "member" });
  // Both invitations must be seen as pending first. Otherwise the empty lists further down would
  // prove nothing.
  const [toFirm] = await as("guest").query(api.teamInvites.listMyPending, {});
  const [toMatter] = await as("support").query(api.projectInvites.listMyPending, {});
  if (!toFirm || !toMatter) throw new Error("Nobody was invited.");

  // From here on the invitations vanish from the lists of those invited and from the matter's,
  // while the firm's own list still shows the one to the firm, as revoked.
  await seatOfSender(lost);
  expect(await as("guest").query(api.teamInvites.listMyPending, {})).toEqual([]);
  expect(await as("support").query(api.projectInvites.listMyPending, {})).toEqual([]);
  expect(await as("lead").query(api.projectInvites.listByMatter, { matterId })).toEqual([]);
  expect(await as("owner").query(api.teamInvites.listByOrg, { organizationId })).toMatchObject([{ status: "revoked" }]);
  // Called twice: while the sender has no right, which must find nothing, and once the right is
  // back, when it must work.
  const accept = () => codeOf(as("guest").mutation(api.teamInvites.acceptOwn, { inviteId: toFirm._id }));
  expect(await accept()).toBe("NOT_FOUND");
  const open = { inviteId: toMatter._id };
  expect(await codeOf(as("support").mutation(api.projectInvites.acceptOwn, open))).toBe("NOT_FOUND");

  // By the next morning the firm has forgotten it: with the sender's right it must not come back.
  await as("lead").mutation(api.projectInvites.create, { matterId, email: "counsel@other.example", role: "viewer" });
  // The invitation that the lead has just sent is the control. Its sender still has the right, so
  // it must outlast endDead, while the one by the outsider is gone for good.
  await backend.mutation(internal.projectInvites.endDead, {});
  // The right comes back after endDead has run. The matter's invitation stays dead because it was
  // cleared away, whereas the one to the firm is good again and can be accepted.
  await seatOfSender(back);
  expect(await codeOf(as("support").mutation(api.projectInvites.acceptOwn, open))).toBe("NOT_FOUND");
  expect(await as("lead").query(api.projectInvites.listByMatter, { matterId })).toMatchObject([
    { email: "counsel@other.example" },
  ]);
  expect(await accept()).toBe("done");
  // Once accepted, the seat no longer hangs on the sender: taking the right away a second time
  // leaves the guest an admin.
  await seatOfSender(lost);
  expect(await as("guest").query(api.organizationMembers.myRole, { organizationId })).toBe("admin");
});

test("what a guest has made of the firm's draft arrives as a paper of their own, under their name", async () => {
  const { as, ids } = await openMatter();
  const { matterId } = ids;
  // Goes through both steps of a computer's upload: a storage key is issued for the file, then the
  // paper is registered with it. The same request is sent twice and must get the same answer,
  // without a second paper or a further version.
  const send = async (who: "lead" | "stranger", filename = "Terms.txt") => {
    const file = { filename, sizeBytes: 1 };
    const upload = { matterId, ...file, contentType: "text/plain", kind: "generated" as const };
    const storageKey = await as(who).mutation(internal.storage.issueForMatter, upload);
    const paper = { matterId, ...file, fileType: "other" as const, storageKey };
    const sent = { ...paper, sourcePath: `Generated Documents/${filename}` };
    const answer = await as(who).mutation(api.documents.createGenerated, sent);
    // A computer that the answer hasn't reached sends the same again.
    expect(await as(who).mutation(api.documents.createGenerated, sent)).toEqual(answer);
    return answer;
  };
  // The firm's paper must be there first, for what the guest sends under its name to be a revision
  // of it.
  await send("lead");
  // The apostrophe is the typographic one. The comparisons below go by the exact text, so a
  // straight one would not match.
  const savedAs = "Terms (guest stranger’s version).txt";
  // The last two are the firm's file on a Mac or on Windows.
  for (const name of ["Terms.txt", "TERMS.txt", "Terms.txt."]) {
    // Each spelling ends up in the guest's one paper and leaves the firm's alone. contentUpdatedAt
    // is 0 in each answer, and savedAs tells the computer which name the paper has instead.
    expect(await send("stranger", name)).toEqual({ contentUpdatedAt: 0, savedAs });
  }
  // Three names were sent twice each, six requests in all, and the guest's paper stands at version
  // 3. So a repeated request adds none, while each new spelling continues the same paper. The
  // firm's is still at version 1.
  const drafts = await as("lead").query(api.documents.listGenerated, { matterId });
  expect(
    drafts.map(({ filename, versionMeta }) => [filename, versionMeta?.revisedBy, versionMeta?.versionNumber]),
  ).toEqual([
    [savedAs, "stranger (stranger@firm.example)", 3],
    ["Terms.txt", "Tolvo", 1],
  ]);
  // Tries to give the guest's paper another place. The file name stays terms.txt in each try, so
  // what is judged is the path.
  const rename = (toSourcePath: string) => {
    const names = { fromSourcePath: `Generated Documents/${savedAs}`, toSourcePath, filename: "terms.txt" };
    return as("stranger").mutation(api.documents.renameGenerated, { matterId, ...names });
  };
  // A path outside the folder of generated documents is refused, and so is the next one, whose
  // folder is itself named like a document.
  expect(await codeOf(rename("sources/Lease.pdf"))).toBe("INVALID");
  expect(await codeOf(rename("Generated Documents/Motion.docx.txt/terms.txt"))).toBe("INVALID");
  // This path is well formed, so it is no error, but it differs from the firm's Terms.txt in case
  // alone. The answer is that nothing was renamed.
  expect(await rename("Generated Documents/terms.txt")).toEqual({ renamed: false });
  expect(await codeOf(send("stranger", "Setup.exe"))).toBe("INVALID");
  // The one entry asked for is still the guest's last revision, so neither the failed renames nor
  // the refused program has left a trace above it.
  const log = await as("owner").query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(log).toMatchObject([{ action: "doc.generated.revised", actor: { name: "stranger (stranger@firm.example)" } }]);
  // The firm's own papers stay two, as on a disk that tells their names apart; a guest's is none of them.
  expect(await send("lead", "TERMS.txt")).not.toHaveProperty("renamedTo");
  // The lead sends the guest's name in capitals and is told the spelling that the paper already
  // has, so the computer can correct its own copy.
  expect(await send("lead", savedAs.toUpperCase())).toMatchObject({ renamedTo: `Generated Documents/${savedAs}` });
  // drafts was read before the lead sent more, and its first entry is the guest's paper. Having
  // written it doesn't let the guest delete it, in line with the rows for deleteDocument in the
  // table.
  const [own] = drafts;
  if (own)
    expect(await codeOf(as("stranger").mutation(api.documents.deleteDocument, { documentId: own._id }))).toBe(
      "FORBIDDEN",
    );
});

test("a guest's drafts are never so many that a matter can't be closed any more", async () => {
  const { as, backend, people, organizationId, matterId } = await openFirm();
  await backend.run(async (ctx) => {
    // The fixture's guest has the first place in the table. As a mere viewer they could not send
    // drafts, so they are made a member.
    const place = await ctx.db.query("projectMembers").first();
    if (place) await ctx.db.patch(place._id, { role: "member" });
    await ctx.db.insert("openMatterCounts", { organizationId, count: 1, drafts: 0 });
    const file = { organizationId, matterId, fileType: "other" as const, sizeBytes: 1, storageKey: "k", updatedAt: 1 };
    const facts = { source: "generated" as const, status: "ready" as const, uploadedBy: people.guest };
    // The character takes three bytes in UTF-8, so lengths that look modest weigh three times as
    // much: 300, 1500 and 200 characters come to 6000 bytes a paper, and 499 papers to about 3 MB
    // of text.
    const texts = { displayTitle: "語".repeat(300), agentNote: "語".repeat(1500), agentNoteByGuest: true };
    // 499 papers leave room for exactly one more below the limit of 500 that the next expectations
    // show.
    for (let count = 0; count < 499; count++)
      await ctx.db.insert("documents", { ...file, ...facts, ...texts, filename: `${"語".repeat(200)}${count}` });
  });
  const add = async (filename: string) => {
    const file = { matterId, filename, sizeBytes: 1 };
    const upload = { ...file, contentType: "text/plain", kind: "generated" as const };
    const storageKey = await as("guest").mutation(internal.storage.issueForMatter, upload);
    const paper = { ...file, fileType: "other" as const, storageKey, sourcePath: `Generated Documents/${filename}` };
    return codeOf(as("guest").mutation(api.documents.createGenerated, paper));
  };
  // The awaits run in order. Last.txt is the 500th and goes in, More.txt would be the 501st and is
  // refused, and Last.txt again is a paper that exists, so it still goes through at the limit.
  expect([await add("Last.txt"), await add("More.txt"), await add("Last.txt")]).toEqual(["done", "INVALID", "done"]);
  expect((await as("lead").query(api.home.overview, { organizationId })).kpis.workProduct).toBe(500);

  // Each former name stays, and members' computers ask for all of them.
  const rename = (from: string, to: string) => {
    const [fromSourcePath, toSourcePath] = [`Generated Documents/${from}`, `Generated Documents/${to}`];
    return codeOf(
      as("guest").mutation(api.documents.renameGenerated, { matterId, fromSourcePath, toSourcePath, filename: to }),
    );
  };
  expect(await rename("Last.txt", "Later.txt")).toBe("done");
  await backend.run(async (ctx) => {
    // The rename above has left this one row, which serves as the pattern for the copies.
    const former = await ctx.db.query("generatedTombstones").first();
    if (!former) throw new Error("The former name is missing.");
    // _id and _creationTime are set by the database and can't be inserted. Dropping byGuest as
    // well makes the copies count as the firm's.
    const { _id, _creationTime, byGuest, ...row } = former;
    // 500 further former names, none of them a guest's, so the guest may still rename next.
    for (let count = 0; count < 500; count++)
      await ctx.db.insert("generatedTombstones", { ...row, sourcePath: `${count}` });
  });
  // The firm's own are none of theirs.
  expect(await rename("Later.txt", "Latest.txt")).toBe("done");
  await backend.run(async (ctx) => {
    // Now the same rows count as the guest's, more than 500 of them, and the next rename is
    // refused. Nothing but the mark has changed in between.
    for (const { _id } of await ctx.db.query("generatedTombstones").collect())
      await ctx.db.patch(_id, { byGuest: true });
  });
  expect(await rename("Latest.txt", "Last of all.txt")).toBe("INVALID");
  // With the papers and former names at their limit, the owner must still get the matter closed;
  // that is what the limits are for.
  expect(await codeOf(as("owner").mutation(api.projects.archive, { matterId }))).toBe("done");
});

test("however many long drafts a matter has, its people's pages open and further ones come in", async () => {
  const { as, backend, people, organizationId, matterId } = await openFirm();
  const file = { organizationId, matterId, fileType: "other" as const, sizeBytes: 1, storageKey: "k", updatedAt: 1 };
  const facts = { source: "generated" as const, status: "ready" as const, uploadedBy: people.support };
  // 1000, 1500 and 1000 characters of three bytes each, together with sourcePath below, come to
  // about 10,500 bytes a paper. The 2000 papers hold some 21 MB of text, more than a page can be
  // expected to read at once.
  const texts = { filename: "語".repeat(1000), agentNote: "語".repeat(1500) };
  // Takes the first number so that the two calls give different paths, 0 to 999 and 1000 to 1999.
  // Each call is a transaction of its own, which keeps one from having to write all 21 MB.
  const fill = (from: number) =>
    backend.run(async (ctx) => {
      for (let count = from; count < from + 1000; count++)
        await ctx.db.insert("documents", { ...file, ...facts, ...texts, sourcePath: `${"語".repeat(1000)}${count}` });
    });
  await fill(0);
  await fill(1000);
  // There are 2000 drafts, but the expectation asks for more than 100 only. What matters is that
  // the page opens, not that it counts to the end.
  expect((await as("lead").query(api.home.overview, { organizationId })).kpis.workProduct).toBeGreaterThan(100);
  // Registers another Letter.txt and reads back the name that it was given, which is not part of
  // what register answers.
  const named = async () => {
    const upload = { matterId, filename: "Letter.txt", sizeBytes: 1 };
    const issued = { ...upload, contentType: "text/plain", kind: "generated" as const };
    const storageKey = await as("lead").mutation(internal.storage.issueForMatter, issued);
    const documentId = await as("lead").mutation(internal.papers.register, { ...upload, storageKey, by: "person" });
    return (await backend.run((ctx) => ctx.db.get(documentId)))?.filename;
  };
  expect([await named(), await named()]).toEqual(["Letter.txt", "Letter (2).txt"]);
  // Right after an update stored papers have no mark of their place on disks.
  await backend.run(async (ctx) => {
    // A missing field sorts before every string, so gt("") finds just the papers that have a mark
    // and passes over the 2000 that were inserted without one. They are collected before any is
    // changed, since patching diskPlace moves a row in this very index.
    const letters = ctx.db.query("documents").withIndex("by_disk_place", (q) => q.gt("diskPlace", ""));
    for (const { _id } of await letters.collect()) await ctx.db.patch(_id, { diskPlace: undefined });
  });
  // Even without the marks both earlier letters are noticed, so the number goes on to 3 instead of
  // starting again.
  expect(await named()).toBe("Letter (3).txt");
});

test("whoever joins the firm, leaves it and comes back has only the places they were given since", async () => {
  const { as, people, organizationId, matterId } = await openFirm();
  const [owner, guest] = [as("owner"), as("guest")];
  // Used twice, for joining and for coming back. The owner's approval is what makes a member of
  // the guest.
  const join = async () => {
    await guest.mutation(api.joinRequests.ask, { handle: "whitcombe" });
    await owner.mutation(api.joinRequests.approve, { organizationId, userId: people.guest });
  };
  const isOpen = async () => (await guest.query(api.projects.get, { matterId })) !== null;
  const place = { matterId, userId: people.guest };
  // The place that the fixture gave the guest opens the matter at first. Without this check the
  // later refusals could have another cause.
  expect(await isOpen()).toBe(true);
  await join();
  // Joining ends the old place as a guest. Otherwise it would open the matter again once the place
  // on the team is taken away, which the next three steps try.
  expect(await owner.query(api.projectMembers.listByMatter, { matterId })).toEqual([]);
  await owner.mutation(api.matterTeam.assign, { ...place, role: "paralegal" });
  await owner.mutation(api.matterTeam.unassign, place);
  expect(await isOpen()).toBe(false);

  // The second round ends otherwise: the guest still has a place on the team when they leave the
  // firm. That place must not wait for them when they return.
  await owner.mutation(api.matterTeam.assign, { ...place, role: "lead_attorney" });
  const members = await owner.query(api.organizationMembers.list, { organizationId });
  const memberId = members.find(({ userId }) => userId === people.guest)?._id;
  if (memberId) await owner.mutation(api.organizationMembers.remove, { organizationId, memberId });
  await join();
  expect(await isOpen()).toBe(false);
  // Leaving the firm has taken the guest off the matter's team, and its log says so, with the
  // owner who removed them as the actor. Coming back has put no entry above it.
  const [entry] = await owner.query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(entry).toMatchObject({
    action: "matter_team.unassign",
    actor: { name: "owner" },
    metadata: { name: "guest" },
  });
});

test("nobody keeps a firm from ending somebody's access by letting them in elsewhere, thousands of times", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  // The paralegal is the one to be removed. The stranger plays the owner of another firm, who
  // piles up invitations and places for them.
  const { paralegal: userId, stranger: createdByUserId } = people;
  const invite = { email: "paralegal@firm.example", role: "viewer" as const, status: "pending" as const };
  await backend.run(async (ctx) => {
    const other = { name: "Other", isPersonal: false, slug: "other", edition: "firm" as const };
    const otherId = await ctx.db.insert("organizations", other);
    const owner = { organizationId: otherId, userId: createdByUserId, role: "owner" as const };
    await ctx.db.insert("organizationMembers", { ...owner, status: "active" });
    const matter = {
      organizationId: otherId,
      name: "Theirs",
      status: "active" as const,
      createdByUserId,
      updatedAt: 1,
    };
    const theirs = await ctx.db.insert("projects", matter);
    // 4500 invitations and as many places, 9000 rows that removing the paralegal must not have to
    // go through in one step.
    for (let count = 0; count < 4500; count++) {
      await ctx.db.insert("projectInvites", { ...invite, matterId: theirs, inviterUserId: createdByUserId });
      await ctx.db.insert("projectMembers", { matterId: theirs, userId, role: "viewer" });
    }
    // The firm's own invitation is inserted last, behind the 4500 others, where a step that starts
    // with the oldest would reach it latest.
    await ctx.db.insert("projectInvites", { ...invite, matterId, inviterUserId: people.lead });
  });
  const seats = await as("owner").query(api.organizationMembers.list, { organizationId });
  const memberId = seats.find((seat) => seat.userId === userId)?._id as Id<"organizationMembers">;
  await as("owner").mutation(api.organizationMembers.remove, { organizationId, memberId });
  // The way into the matter is closed at once, before any of the further steps has run.
  expect(await as("paralegal").query(api.projects.get, { matterId })).toBeNull();
  // Gives the names of the matters as the paralegal sees them, so the firm's invitation can be
  // told from the 4500 for Theirs.
  const pending = async () =>
    (await as("paralegal").query(api.projectInvites.listMyPending, {})).map(({ matterName }) => matterName);
  // What others send hides nothing, and further steps reach the firm's own.
  expect(await pending()).toContain("Harlow v. Ostrava");
  // stepsOf is asked once, before the loop starts, so the marks stay the same while the steps
  // decline invitations. Each step gets the creation time after which it is to go on.
  for (const after of await stepsOf(backend)) {
    const step = { organizationId, userId, answer: "declined" as const, after };
    await backend.mutation(internal.organizationMembers.closeMore, step);
  }
  // The firm's invitation is gone, while the other firm's are untouched: it has no say over those.
  // The list shows 20 of them, however many there are.
  expect(await pending()).toEqual(Array(20).fill("Theirs"));
});

/** Where each of the steps begins that are left for later. */
const stepsOf = (backend: Awaited<ReturnType<typeof openFirm>>["backend"]): Promise<number[]> =>
  backend.run(async (ctx) => {
    // Takes each hundredth row in the order of creation. In a table of 4501 rows these are the
    // ones at 99, 199 and so on up to 4499, which makes 45 steps; the empty array leaves a row
    // out.
    const invites = await ctx.db.query("projectInvites").collect();
    return invites.flatMap(({ _creationTime }, place) => (place % 100 === 99 ? _creationTime : []));
  });

test("a colleague who was the matter's guest before is none any more, and is taken onto its team", async () => {
  const { backend, as, people, matterId } = await openFirm();
  // Inserted directly, because the function for invitations refuses a colleague, as the end of the
  // test shows. The row stands for a place from the time before the outsider had a seat in the
  // firm.
  await backend.run((ctx) => ctx.db.insert("projectMembers", { matterId, userId: people.outsider, role: "viewer" }));
  const guests = await as("lead").query(api.projectMembers.listByMatter, { matterId });
  expect(guests.map(({ name }) => name)).toEqual(["guest"]);
  const invitation = { matterId, email: "outsider@firm.example", role: "viewer" as const };
  // The colleague is turned away with a message that names the right way in. The text is matched
  // in part, so what stands around it may change.
  await expect(as("lead").mutation(api.projectInvites.create, invitation)).rejects.toThrow(
    "Add them to the matter's team",
  );
});

test("whoever takes another's name, or one that looks like it, is told apart in chats, notes and the log", async () => {
  const { backend, as, matterId } = await openFirm();
  const paralegal = as("paralegal");
  const names: string[] = [];
  // In turn: the lead's own first name, the same with a zero-width space in it, the same with two
  // Cyrillic letters that look Latin, the assistant's name, and finally one that resembles
  // nobody's. A comparison of plain text would catch the first and miss the next two.
  for (const firstName of ["lead", "le\u200bad", "l\u0435\u0430d", "Tolvo", "Marcus"]) {
    await paralegal.mutation(api.users.updateProfile, { firstName });
    const chatId = await paralegal.mutation(api.chats.createChat, { matterId });
    await paralegal.mutation(api.chats.queueUserMessage, { chatId, content: "When is it due?" });
    await paralegal.mutation(api.memories.addNote, { matterId, content: "Settle." });
    const [message] = await as("lead").query(api.chats.listMessages, { chatId });
    const [note] = await as("lead").query(api.memories.listNotes, { matterId });
    const [entry] = await as("lead").query(api.audit.listForMatter, { matterId, limit: 1 });
    // Chat, note and log must give the same name. A disguise that is seen through in one place but
    // not in the others would still deceive there.
    expect([note?.author, entry?.actor.name]).toEqual([message?.authorName, message?.authorName]);
    names.push(message?.authorName ?? "");
  }
  // The address is added to the four names that could be mistaken and not to the fifth, so
  // ordinary names stay as they are.
  expect(names.map((name) => name.endsWith(" (paralegal@firm.example)"))).toEqual([true, true, true, true, false]);
  const due = { matterId, scope: "matter" as const, category: "fact" as const, content: "It is due on May 3." };
  // Saved by the assistant on the paralegal's behalf. The log then names both, with the
  // paralegal's last name from the loop, which needs no address.
  await paralegal.mutation(api.memories.saveFromLoop, due);
  const [entry] = await as("lead").query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(entry?.actor.name).toBe("Tolvo, for Marcus");
  await backend.run(async (ctx) => {
    // The fixture's guest is raised to admin, as a viewer could not have a note saved.
    for (const { _id } of await ctx.db.query("projectMembers").collect()) await ctx.db.patch(_id, { role: "admin" });
  });
  await as("guest").mutation(api.memories.saveFromLoop, due);
  const notes = await as("lead").query(api.memories.listNotes, { matterId });
  // The newest notes come first. What the assistant saved for a guest says so, with the address,
  // while what it saved for a colleague bears its own name alone.
  expect(notes.slice(0, 2).map(({ author }) => author)).toEqual(["Tolvo, for guest (guest@firm.example)", "Tolvo"]);
});

test("what outsiders send as a newer version holds for the assistant only when the firm says so", async () => {
  const { backend, as, ids } = await openMatter();
  const { matterId, firmsId, revisedId, guestsId } = ids;
  // The manifests go in as firm's, revised, guest's, and the expectations below list them the
  // other way round, the newest first. The loop's order therefore decides where a row is found.
  await backend.run(async (ctx) => {
    for (const documentId of [firmsId, revisedId, guestsId]) {
      await ctx.db.insert("documentManifests", { documentId, matterId, summary: "A lease.", madeAt: 1 });
    }
    // Neither relation has a decision. One says that the firm's paper is a version of the guest's,
    // the other that the stranger's revised paper is a version of the firm's.
    const version = { matterId, type: "version_of" as const, confidence: 0.9 };
    await ctx.db.insert("duplicateRelationships", { ...version, documentId: firmsId, targetId: guestsId });
    await ctx.db.insert("duplicateRelationships", { ...version, documentId: revisedId, targetId: firmsId });
  });
  // Reads the first page as the lead and keeps what the assistant is to know of each paper:
  // whether it comes from outside and how it relates to another.
  const told = async () => {
    const rows = (await as("lead").query(api.manifests.listForMatter, { matterId, cursor: "" }))?.page ?? [];
    return rows.map((row) => [row.documentId, row.isFromOutside, row.duplicateOf?.type]);
  };
  // The firm's paper is not said to be a version of the guest's, as nobody in the firm has
  // confirmed it. The one that points to a paper of the firm is told, even though it comes from
  // outside itself.
  expect(await told()).toEqual([
    [guestsId, true, undefined],
    [revisedId, true, "version_of"],
    [firmsId, undefined, undefined],
  ]);
  // Over a link it came from outside, too, whoever of the firm took it in.
  await backend.run((ctx) => ctx.db.patch(firmsId, { source: "file_request" }));
  // The firm's paper now counts as one from outside, so the relation that points to it is no
  // longer told. The place in the list is the same as before, as the manifests haven't changed.
  expect((await told())[1]).toEqual([revisedId, true, undefined]);
});

test("somebody who has left the firm and takes part as a guest can't change what the firm has cited since", async () => {
  const { backend, as, ids } = await openMatter();
  const { organizationId, matterId, firmsId, guestsId, asEmployeeId, stranger: userId } = ids;
  await backend.run(async (ctx) => {
    // A suspended seat is what somebody leaves behind who once worked here. It is added to the
    // place as a guest that openMatter gave them, which still holds.
    await ctx.db.insert("organizationMembers", { organizationId, userId, role: "member", status: "suspended" });
    for (const documentId of [asEmployeeId, guestsId]) {
      await ctx.db.insert("documentManifests", { documentId, matterId, summary: "A lease.", madeAt: 1 });
    }
  });
  const rows = (await as("lead").query(api.manifests.listForMatter, { matterId, cursor: "" }))?.page ?? [];
  // The same person uploaded both. The older paper dates from before they were a guest and counts
  // as the firm's, the later one as from outside.
  expect(rows.map((row) => [row.documentId, row.isFromOutside])).toEqual([
    [guestsId, true],
    [asEmployeeId, undefined],
  ]);
  // The same call is made before and after the report is stored, so the citation alone explains
  // the different answers.
  const rename = () =>
    codeOf(as("stranger").mutation(api.documents.setDisplayTitle, { documentId: guestsId, title: "Lease" }));
  expect(await rename()).toBe("done");
  // The report belongs to a paper of the lead. Its citation is what makes the guest's own upload
  // one that the firm relies on.
  await backend.mutation(internal.reviews.store, { documentId: firmsId, ...reviewCiting(guestsId) });
  expect(await rename()).toBe("FORBIDDEN");
});

test("what is said of a paper's privilege holds for its words, wherever they are", async () => {
  const { backend, as, ids } = await openMatter();
  const { firmsId: documentId, firmsVersionId: versionId } = ids;
  const flags = [];
  // The finding comes first and the older version is restored after it, so each round asks whether
  // the finding outlasts a change of the text. work_product has to be last, since the copy below
  // is expected to inherit it.
  for (const flag of ["none", "work_product"] as const) {
    await as("lead").mutation(api.intake.privilege.confirmPrivilege, { documentId, flag });
    await as("lead").mutation(api.documents.restoreVersion, { versionId });
    flags.push((await backend.run((ctx) => ctx.db.get(documentId)))?.privilegeFlag);
  }
  // A finding of none reads back as no flag at all, so undefined is the right answer here and not
  // a lost value.
  expect(flags).toEqual([undefined, "work_product"]);
  // A copy says the same as what it was made from, also in another matter.
  const file = { matterId: ids.matterId, filename: "Copy.txt", sizeBytes: 1 };
  const upload = { ...file, contentType: "text/plain", kind: "generated" as const };
  const storageKey = await as("lead").mutation(internal.storage.issueForMatter, upload);
  // Nothing is said about privilege in this call; copyOf is the only tie to the paper whose flag
  // the copy must bear.
  const copy = { ...file, storageKey, by: "person" as const, copyOf: documentId };
  const copyId = await as("lead").mutation(internal.papers.register, copy);
  expect(await backend.run((ctx) => ctx.db.get(copyId))).toMatchObject({ privilegeFlag: "work_product" });
});

test("no file comes in under an endless name", async () => {
  const { as, ids } = await openMatter();
  const file = { matterId: ids.matterId, filename: "Note.txt", sizeBytes: 1 };
  const create = async (more: object) => {
    // The key is issued under the short name in each case and more is left out of it. A refusal
    // therefore comes from documents.create and not from the step before.
    const upload = { ...file, contentType: "text/plain" };
    const storageKey = await as("stranger").mutation(internal.storage.issueForMatter, upload);
    const sent = { ...file, storageKey, fileType: "other" as const, ...more };
    return codeOf(as("stranger").mutation(api.documents.create, sent));
  };
  const endless = [{ filename: ENDLESS }, { relativePath: `${ENDLESS}/Note.txt` }, { contentHash: ENDLESS }];
  // The empty object is the control: the same file without anything endless goes in. Promise.all
  // keeps the order of the list, so each answer belongs to its case.
  expect(await Promise.all([{}, ...endless].map(create))).toEqual(["done", "INVALID", "INVALID", "INVALID"]);
});

test("no text of an engagement letter is a guest's to read, whoever writes, copies or quotes it", async () => {
  const { backend, as, ids } = await openMatter();
  const { matterId, witnessId: partyId } = ids;
  const lead = as("lead");
  // The file bears the name of the witness from openMatter, the party for whom suggestions are
  // asked below.
  const file = { matterId, filename: "Joanne Pike.txt", sizeBytes: 1 };
  const upload = { ...file, contentType: "text/plain", kind: "generated" as const };
  const newKey = () => lead.mutation(internal.storage.issueForMatter, upload);
  // Each call gets a storage key of its own, so papers registered twice are not taken for the same
  // upload.
  const register = async (more: object) =>
    lead.mutation(internal.papers.register, { ...file, storageKey: await newKey(), by: "Tolvo", ...more });
  // The letter comes with the fee arrangement: current has something to answer once this has been
  // created.
  await lead.mutation(api.feeArrangements.create, { matterId, arrangementType: "pro_bono" });
  const letterId = (await lead.query(api.engagementLetters.current, { matterId }))?._id;
  const documentId = await register({ letterId });
  // A colleague pressed the button at the same moment.
  expect(await register({ letterId })).toBe(documentId);
  await register({ copyOf: documentId });
  // Somebody had an earlier text of it open in Word.
  const sent = { ...file, storageKey: await newKey(), fileType: "other" as const, byPerson: true as const };
  const sourcePath = "Generated Documents/Joanne Pike.txt";
  await lead.mutation(api.documents.createGenerated, { ...sent, sourcePath, base: { contentUpdatedAt: 1 } });
  // Three papers hold words of the letter: the letter, its copy and the text from Word. The second
  // registration of the letter has added none.
  expect(await lead.query(api.documents.listGenerated, { matterId })).toHaveLength(3);
  expect(await as("stranger").query(api.documents.listGenerated, { matterId })).toEqual([]);
  expect(await lead.query(api.partyDocuments.suggest, { matterId, partyId })).toHaveLength(3);
  // A suggestion would give away that the papers exist, so the guest gets none where the lead gets
  // three.
  expect(await as("stranger").query(api.partyDocuments.suggest, { matterId, partyId })).toEqual([]);
  await lead.mutation(api.documents.setAgentNote, { documentId, note: "She beat us down to nothing." });
  // Searches the matter's part of what the assistant is given for a few words of the note. A note
  // on the letter would otherwise reach the guest through the assistant's answers.
  const toldToTolvo = async (who: "lead" | "stranger") =>
    JSON.stringify((await as(who).query(api.memories.listForLoop, { matterId })).matter).includes("beat us down");
  expect([await toldToTolvo("lead"), await toldToTolvo("stranger")]).toEqual([true, false]);
  // The report on a paper says whether words that it quotes from the letter stand there.
  const quotedFrom = (paperId: Id<"documents">) =>
    backend.query(internal.reviews.findCited, { paperId, filename: file.filename });
  // Of the three papers with the letter's name, the letter itself is the answer. This is asked for
  // a paper by the lead.
  expect(await quotedFrom(ids.firmsId)).toEqual([documentId]);
  // A colleague's correction in a guest's paper opens it no more.
  expect([await quotedFrom(ids.guestsId), await quotedFrom(ids.revisedId)]).toEqual([[], []]);
});

test("what a colleague still writes into a copy of the firm's letter is no guest's to read", async () => {
  const { as, ids } = await openMatter();
  const { matterId } = ids;
  const lead = as("lead");
  const file = { matterId, filename: "Letter.txt", sizeBytes: 1 };
  // A key belongs to the person it is issued to here, so save below asks for one as the same
  // person who then sends the paper.
  const keyFor = (who: "lead" | "stranger") =>
    as(who).mutation(internal.storage.issueForMatter, { ...file, contentType: "text/plain", kind: "generated" });
  await lead.mutation(api.feeArrangements.create, { matterId, arrangementType: "pro_bono" });
  const letterId = (await lead.query(api.engagementLetters.current, { matterId }))?._id;
  await lead.mutation(internal.papers.register, { ...file, storageKey: await keyFor("lead"), by: "Tolvo", letterId });
  const sourcePath = "Generated Documents/Letter.txt";
  const { live } = await lead.query(api.documents.listGeneratedForReconcile, { matterId });
  // Remembered before the rename: it is the state that a colleague's computer still has when it
  // sends the file under the old name.
  const contentUpdatedAt = live.find((row) => row.sourcePath === sourcePath)?.contentUpdatedAt ?? 0;
  const toSourcePath = "Generated Documents/Terms.txt";
  const names = { fromSourcePath: sourcePath, toSourcePath, filename: "Terms.txt" };
  // The letter moves away and leaves its old path free, which is where the rest of the test tries
  // to slip something in.
  await lead.mutation(api.documents.renameGenerated, { matterId, ...names });
  // more is spread last and can give another path or base. The file name stays Letter.txt
  // throughout, so papers are told apart by their sourcePath.
  const save = async (who: "lead" | "stranger", more: object) => {
    const paper = { ...file, fileType: "other" as const, sourcePath, storageKey: await keyFor(who) };
    return codeOf(as(who).mutation(api.documents.createGenerated, { ...paper, ...more }));
  };
  // A guest can't wait for it there, also where only a disk takes the name for the same.
  expect(await save("stranger", {})).toBe("INVALID");
  expect(await save("stranger", { sourcePath: "Generated Documents/letter.txt" })).toBe("INVALID");
  // Nor under another name first.
  const draft = { sourcePath: "Generated Documents/Draft.txt" };
  expect(await save("stranger", draft)).toBe("done");
  // The path first had to be refused for a new paper; here an existing draft of the guest's tries
  // to move there. The answer is that nothing was renamed, without an error.
  const renaming = { fromSourcePath: draft.sourcePath, toSourcePath: sourcePath, filename: "Letter.txt" };
  const rename = () => as("stranger").mutation(api.documents.renameGenerated, { matterId, ...renaming });
  expect(await rename()).toEqual({ renamed: false });
  // It goes into the paper under its new name, or becomes one of its own, as it does once the firm deletes the letter.
  const byPerson = true;
  // The base matches the letter's state, so the text belongs to the renamed letter. With a base of
  // 0 in the next line it matches nothing and becomes a paper of its own.
  expect(await save("lead", { byPerson, base: { contentUpdatedAt, contentHash: "terms" } })).toBe("done");
  expect(await save("lead", { byPerson, base: { contentUpdatedAt: 0 } })).toBe("done");
  // Deletes the paper that now stands under the old path and confirms the others as work product.
  // That gives the letter a flag which the copy below can be seen to inherit.
  for (const { _id: documentId, ...paper } of await lead.query(api.documents.listGenerated, { matterId })) {
    if (paper.sourcePath === sourcePath) await lead.mutation(api.documents.deleteDocument, { documentId });
    else await lead.mutation(api.intake.privilege.confirmPrivilege, { documentId, flag: "work_product" });
  }
  expect(await save("lead", { byPerson, base: { contentUpdatedAt } })).toBe("done");
  // And when he has copied the file beside it.
  const copy = {
    sourcePath: "Generated Documents/Terms - Copy.txt",
    base: { contentUpdatedAt: 0, contentHash: "terms" },
  };
  // The path is new to the server, and nothing but the base ties the file to the letter: its hash
  // is the one that was sent with the letter's state above.
  expect(await save("lead", { byPerson, ...copy })).toBe("done");
  // Nor does it help a guest to have taken the name that the copy gets.
  const taken = "Generated Documents/Fee.txt";
  // The guest takes a path first and the lead's copy is sent to the same one. Both are accepted,
  // and the list at the end shows that the guest still sees no more than their own paper there.
  expect(await save("stranger", { sourcePath: taken })).toBe("done");
  expect(await save("lead", { byPerson, ...copy, sourcePath: taken })).toBe("done");
  const papers = await lead.query(api.documents.listGenerated, { matterId });
  expect(papers.map((paper) => paper.sourcePath)).toContain(sourcePath);
  const copied = papers.find((paper) => paper.sourcePath === copy.sourcePath);
  // The copy didn't exist when the loop above confirmed the flags, so it can only have got this
  // one from the letter that it was made from.
  expect(copied?.privilegeFlag).toBe("work_product");
  // Also when a colleague has changed the letter before the copy arrives.
  if (copied) await lead.mutation(api.documents.deleteDocument, { documentId: copied._id });
  // Changes the letter under its new path. The copy sent next still names the former text as its
  // base, so it must be recognized by a state that is no longer the current one.
  expect(await save("lead", { byPerson, sourcePath: toSourcePath })).toBe("done");
  expect(await save("lead", { byPerson, ...copy, sourcePath: "Generated Documents/Mine.txt" })).toBe("done");
  const seen = await as("stranger").query(api.documents.listGenerated, { matterId });
  // Of all that was saved, the guest sees the two papers that they wrote, the newest first. None
  // of the lead's saves, under whichever path, has become readable to them.
  expect(seen.map((paper) => paper.sourcePath)).toEqual([taken, draft.sourcePath]);
  // Any other paper of theirs may come back after the firm has deleted it.
  for (const { _id: documentId } of seen) await lead.mutation(api.documents.deleteDocument, { documentId });
  expect(await save("stranger", draft)).toBe("done");
});

test("what an attorney notes of a party's web site stays with the firm", async () => {
  const { as, backend, matterId, partyId } = await openFirm();
  // The party is made a corporation, since the functions below deal with the web sites of
  // companies.
  await backend.run((ctx) => ctx.db.patch(partyId, { entityType: "corporation" }));
  const site = { partyId, url: "harlow.example" };
  const comment = "Its assets are hidden here.";
  await as("lead").mutation(api.companySites.setSiteForMatter, { ...site, matterId, comment });
  // The comment is repeated inside the brief, so it is on file in two ways: as the remark on the
  // site and as part of a longer text. Both have to be kept from the guest.
  await as("lead").mutation(api.companySites.editBrief, { ...site, text: `Freight. ${comment}` });
  const told = async (who: "lead" | "guest") => {
    const answers = await Promise.all([
      as(who).query(api.companySites.forMatter, { matterId }),
      as(who).query(api.companySites.forCompany, { partyId, site: site.url }),
      as(who).query(api.companySites.briefForMatter, { matterId }),
    ]);
    // Cutting a text at each occurrence gives one piece more than there are occurrences, hence the
    // minus one: a text with the comment twice falls into three pieces and counts 2.
    return answers.map((answer) => JSON.stringify(answer).split(comment).length - 1);
  };
  // The lead's numbers show that the comment does stand in each of the three answers, twice.
  // Without them the guest's zeros could just as well come from an empty answer.
  expect([await told("lead"), await told("guest")]).toEqual([
    [2, 2, 2],
    [0, 0, 0],
  ]);
});

test("support staff who were let into one matter learn there nothing of the firm's others", async () => {
  const { as, backend, people, organizationId, matterId, partyId } = await openFirm();
  // One phrase is put into everything that tells of the other matter: its name, the client's
  // contact and the remark on the web site. A single search then finds any of it in an answer.
  const elsewhere = "Kell divorce";
  await backend.run(async (ctx) => {
    const grant = { organizationId, staffUserId: people.support, initiatedBy: "staff" as const, reason: "help" };
    // This grant names the one matter it is for, unlike that of openMatter. The difference decides
    // what support may see and do throughout this test.
    await ctx.db.insert("supportGrants", { ...grant, status: "active", matterIds: [matterId] });
    await ctx.db.patch(partyId, { primaryContact: `Her lawyer in the ${elsewhere}` });
    const other = { organizationId, name: elsewhere, status: "active" as const, createdByUserId: people.owner };
    const otherId = await ctx.db.insert("projects", { ...other, updatedAt: 1 });
    const link = { fromMatterId: matterId, toMatterId: otherId, type: "same_incident" as const, shareCorpus: true };
    await ctx.db.insert("matterAssociations", { ...link, conflictReviewed: false });
    const pool = { organizationId, name: "Family", memberIds: [matterId, otherId], conflictReviewed: false };
    await ctx.db.insert("matterPools", pool);
  });
  const site = { matterId, partyId, url: "harlow.example" };
  const comment = `Found in the ${elsewhere}.`;
  await as("lead").mutation(api.companySites.setSiteForMatter, { ...site, comment });
  // Asks four functions that show something of other matters in different ways: by a link, by a
  // pool, by a party's card and by a remark on a site.
  const told = async (who: "paralegal" | "support") => {
    const answers = await Promise.all([
      as(who).query(api.matterAssociations.listForMatter, { matterId }),
      as(who).query(api.matterPools.listForMatter, { matterId }),
      as(who).query(api.matterParties.list, { matterId }),
      as(who).query(api.companySites.forMatter, { matterId }),
    ]);
    return answers.map((answer) => JSON.stringify(answer).includes(elsewhere));
  };
  // The paralegal is the control. The phrase is in each answer for the firm's own staff, so its
  // absence for support means that it was held back.
  expect(await told("paralegal")).toEqual([true, true, true, true]);
  expect(await told("support")).toEqual([false, false, false, false]);
  expect(await codeOf(as("support").mutation(api.companySites.removeSiteForMatter, site))).toBe("FORBIDDEN");
  // A pool keeps its name when the other matter is deleted.
  await backend.run(async (ctx) => {
    // The status is set in the table itself, so the pool keeps both its name and its list of
    // members. With its other matter out of sight, the pool's mere existence would still tell that
    // there was one.
    const [other] = (await ctx.db.query("projects").collect()).filter(({ name }) => name === elsewhere);
    if (other) await ctx.db.patch(other._id, { status: "deleted" });
  });
  const pools = await Promise.all(
    (["paralegal", "support", "guest"] as const).map((who) =>
      as(who).query(api.matterPools.listForMatter, { matterId }),
    ),
  );
  // In the order of the callers: the paralegal still sees the pool, support and the guest see
  // none.
  expect(pools.map((shown) => shown.length)).toEqual([1, 0, 0]);

  // A witness may be a client elsewhere, whose library would be open on this matter, too.
  const witness = await backend.run(async (ctx) => {
    const clientPartyId = await ctx.db.insert("parties", { organizationId, name: "Joanne Pike" });
    await ctx.db.insert("matterParties", { organizationId, matterId, partyId: clientPartyId, role: "witness" });
    return { matterId, clientPartyId };
  });
  // Two ways of giving the matter another client: the change itself and confirming the setup. Both
  // must be closed to support, or one would serve in place of the other.
  const choices = (["projects:reassignClient", "matterSetup:confirm"] as const).map((name) =>
    whoMay({ lead: as("lead"), support: as("support") }, name, witness),
  );
  expect(await Promise.all(choices)).toEqual([["lead"], ["lead"]]);

  // Where the firm keeps the client's library from this matter, nobody opens it to themselves.
  await as("lead").mutation(api.projects.update, { matterId, clientLibrary: "off" });
  // Switching the library on again would show support the client's papers from beyond the matter
  // they were let into.
  const library = { matterId, clientLibrary: "on" };
  const callers = { lead: as("lead"), support: as("support") };
  expect(await whoMay(callers, "projects:update", library)).toEqual(["lead"]);
  // What is on somebody's card holds for all matters.
  const again = { matterId, partyId, role: "other", contact: {} };
  const phone = { kind: "work", number: "+13055550100" };
  expect(await whoMay(callers, "matterParties:add", again)).toEqual(["lead", "support"]);
  expect(await whoMay(callers, "matterParties:add", { ...again, contact: { phone } })).toEqual(["lead"]);
  const file = { partyId, filename: "Bylaws.txt", contentType: "text/plain", sizeBytes: 1 };
  expect(await whoMay(callers, "storage:issueForClient", file)).toEqual(["lead"]);
});

test("a guest who is against the client on another matter reads nothing of what it shares with all of them", async () => {
  const { as, backend, people, organizationId, matterId, partyId } = await openFirm();
  const file = { filename: "Settlement limits.pdf", fileType: "pdf", storageKey: "limits", sizeBytes: 1 } as const;
  const facts = { uploadedBy: people.lead, source: "upload", status: "ready", updatedAt: 1 } as const;
  // A paper with a client and no matterId belongs to the client's library and is open on the
  // client's matters. It is inserted directly, with the lead as the one who uploaded it.
  const documentId = await backend.run((ctx) =>
    ctx.db.insert("documents", { ...file, ...facts, organizationId, clientPartyId: partyId }),
  );
  const page = { matterId, paginationOpts: { numItems: 9, cursor: null } };
  // Three ways to the same paper: whether the library is shown at all, how many papers its list
  // has, and the paper by its id. Hiding it in the first two would be of no use if the third still
  // answered.
  const reads = async (who: "lead" | "guest") => [
    (await as(who).query(api.clientLibrary.forMatter, { matterId }))?.visible,
    (await as(who).query(api.documents.listClientLibraryForMatter, page)).page.length,
    (await as(who).query(api.documents.get, { documentId }))?.filename,
  ];
  const all = [true, 1, file.filename];
  // Both can read everything at first, so what the guest loses further down is due to the
  // conflict.
  expect([await reads("lead"), await reads("guest")]).toEqual([all, all]);

  const lead = as("lead");
  const next = { organizationId, clientPartyId: partyId, name: "Appeal", conflictsAsResult: true };
  const opened = await lead.mutation(api.projects.create, { ...next, opposingPartyNames: ["Olga Ostrava"] });
  // create can also answer without a matterId, when it reports conflicts as its result. The check
  // rules this out and lets the types know.
  if (!("matterId" in opened)) throw new Error("Nobody is known by this name.");
  // The new matter has an opponent, but nothing yet ties that name to the guest, who therefore
  // loses nothing.
  expect(await reads("guest")).toEqual(all);
  // The second party on the new matter is taken for the opponent and the first, the client, is
  // skipped.
  const [, opponent] = await lead.query(api.matterParties.list, { matterId: opened.matterId });
  if (!opponent) throw new Error("Nobody stands on the other side.");
  // The address is the guest's but for a capital letter. The guest is recognized as the opponent
  // only if case doesn't count.
  await lead.mutation(api.parties.update, { partyId: opponent.partyId, email: "Guest@firm.example" });
  // The guest is shut out on the first matter although the conflict lies in the second: the
  // library is shared by both. The lead's answers are unchanged.
  expect([await reads("lead"), await reads("guest")]).toEqual([all, [false, 0, undefined]]);
});

test("nobody of the other side comes into a matter as its guest, nor does a guest change sides unseen", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  // The address is optional, because some of the cases below must be recognized by the name alone.
  const create = (name: string, email?: string) => lead.mutation(api.parties.create, { organizationId, name, email });
  const oppose = async (partyId: Id<"parties">) =>
    codeOf(lead.mutation(api.matterParties.add, { matterId, partyId, role: "opposing_counsel" }));
  const invite = (email: string) =>
    codeOf(lead.mutation(api.projectInvites.create, { matterId, email, role: "viewer" }));
  // Invited while nobody has been named on the other side. The next line makes sure that the
  // invitation did arrive, so its disappearance can be observed.
  await invite("stranger@firm.example");
  expect(await as("stranger").query(api.projectInvites.listMyPending, {})).toHaveLength(1);
  await oppose(await create("Ruth Kell", "Ruth@kell-law.example"));
  // Has no address, only the name of the person who was just invited. That is enough to make the
  // pending invitation vanish.
  await oppose(await create("Stranger"));
  await oppose(await create("Sole Practitioner", "sole@comcast.net"));
  expect(await as("stranger").query(api.projectInvites.listMyPending, {})).toEqual([]);
  // In turn: the first opponent's address, another one at the same law firm's domain, somebody
  // known by name only, and an exact address at a public mail provider.
  const opponents = [
    "ruth@kell-law.example",
    "associate@kell-law.example",
    "stranger@firm.example",
    "sole@comcast.net",
  ];
  expect(await Promise.all(opponents.map(invite))).toEqual(opponents.map(() => "CONFLICT"));
  // Others have their mail from the same company.
  expect(await Promise.all(["ann@co.example", "expert@comcast.net"].map(invite))).toEqual(["done", "done"]);
  // The other direction: the guest already has a place on the matter, so naming them as opposing
  // counsel is refused instead of silently ending or keeping that place.
  expect(await oppose(await create("Gus Tate", "guest@firm.example"))).toBe("PRECONDITION_FAILED");
  // Two people may have one name: then the address tells, also one that is entered only now.
  const namesake = { matterId, partyId: await create("Guest"), role: "opposing_party" as const };
  expect(await codeOf(lead.mutation(api.matterParties.add, namesake))).toBe("PRECONDITION_FAILED");
  const contact = { email: "another@mail.example" };
  expect(await codeOf(lead.mutation(api.matterParties.add, { ...namesake, contact }))).toBe("done");

  // Nor does who they are come out later without a word, whichever way it gets on file.
  const [partyId, email] = [await create("Gustav Tate"), "guest@firm.example"];
  // Neither name nor address points to the guest yet, so this party is accepted on the other side.
  // The four calls below would each reveal the connection afterwards.
  expect(await oppose(partyId)).toBe("done");
  // The address can get on file by a change, with a further role or by merging a card that has it,
  // and an alias can bring the guest's name. Each way is refused, since a gap in one would make
  // the others pointless.
  const later = [
    lead.mutation(api.parties.update, { partyId, email }),
    lead.mutation(api.parties.addAlias, { partyId, matterId, alias: "Guest" }),
    lead.mutation(api.matterParties.add, { matterId, partyId, role: "witness", contact: { email } }),
    lead.mutation(api.parties.merge, { keepId: partyId, mergeId: await create("G. Tate", email) }),
  ];
  expect(await Promise.all(later.map(codeOf))).toEqual(later.map(() => "PRECONDITION_FAILED"));
  // Shows that the card itself isn't locked: an address that is not the guest's is accepted.
  expect(await codeOf(lead.mutation(api.parties.update, { partyId, email: "gustav@mail.example" }))).toBe("done");
  // And an intake, of which nobody knows yet who is against it, has no guests.
  const intake = await lead.mutation(api.intake.drafts.create, { organizationId });
  // The address was invited to the other matter above without trouble, so the refusal is due to
  // the matter still being an intake.
  const guest = { ...intake, email: "ann@co.example", role: "viewer" as const };
  expect(await codeOf(lead.mutation(api.projectInvites.create, guest))).toBe("INVALID");
});
