// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import { codeOf, openFirm } from "./firm.fixture";

/**
 * One address can stand for the services because beforeEach replaces fetch, so nothing has to
 * listen on it.
 */
const origin = "http://localhost:9000";
/**
 * Spread into the stubbed replies next to the page text, so one answer serves a caller that wants
 * pages as well as one that wants the facts of the stored file. The size of 10 is the one that the
 * upload below declares.
 */
const STORED = { fileType: "pdf", sizeBytes: 10, contentHash: "aa" };

beforeEach(() => {
  // Months count from zero here, so the clock stands at 8 March 2027, 09:00 UTC. The incident of
  // January 2027 is then past and its deadline in 2029 still ahead.
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  vi.stubGlobal("tolvoServices", services);
  // The stub looks at neither address nor body. A test that needs other pages replaces it before
  // the work that reads them is run.
  vi.stubGlobal("fetch", async () => Response.json({ pages: ["The permit was issued."], pageCount: 1, ...STORED }));
});
afterEach(() => {
  // Clock and globals belong to the whole process, so both are given back or the next test would
  // start with them.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("files of a joined matter are read along once a conflict across clients is reviewed", async () => {
  const { backend, as, people, matterId, organizationId } = await openFirm();
  const lead = as("lead");
  const clientPartyId = await lead.mutation(api.parties.create, { organizationId, name: "Zephyr Orchards" });
  const made = await lead.mutation(api.projects.create, { organizationId, name: "Orchard lease", clientPartyId });
  // The result may come without a matterId, as it does in another shape of the union. Throwing
  // narrows the type for the lines below and stops the test where the cause is.
  if (!("matterId" in made)) throw new Error("The matter was not made.");
  const pair = { matterAId: matterId, matterBId: made.matterId, type: "same_incident" as const };
  await lead.mutation(api.matterAssociations.link, pair);
  // The pair is one link: joining the same two matters a second time is refused instead of making
  // a second row.
  expect(await codeOf(lead.mutation(api.matterAssociations.link, pair))).toBe("ALREADY_THERE");
  // A function and not a value, because the answer is worked out anew from the present state. The
  // test sees it go from empty to one matter and back twice.
  const related = () => lead.query(api.relatedMattersAgent.list, { matterId });
  // Linked is not enough: the two matters have different clients, so the other one stays hidden
  // until the conflict is reviewed.
  expect(await related()).toEqual([]);
  const [link] = await lead.query(api.matterAssociations.listForMatter, { matterId });
  expect(link?.otherMatter.name).toBeTruthy();
  expect(await as("guest").query(api.matterAssociations.listForMatter, { matterId })).toEqual([]);
  expect(link).toMatchObject({ crossClient: true, corpusActive: false });
  // The condition only satisfies the type checker. A missing link would have failed the
  // expectation just above.
  if (link) await lead.mutation(api.matterAssociations.acknowledgeConflict, { associationId: link.associationId });
  // One review has to leave its trace on both matters, since somebody may look at the history of
  // either.
  for (const id of [matterId, made.matterId]) {
    const entries = await lead.query(api.audit.listForMatter, { matterId: id, limit: 50 });
    expect(entries.map(({ action }) => action)).toContain("matter.conflict_reviewed");
  }
  expect(await related()).toEqual([{ matterId: made.matterId, name: "Orchard lease", relation: "same_incident" }]);
  // The review opens the link, not the access: the paralegal still gets nothing, while the lead
  // sees the matter.
  expect(await as("paralegal").query(api.relatedMattersAgent.list, { matterId })).toEqual([]);

  // A reply names files as they are called in the workspace.
  const addFiles = (filenames: string[]) =>
    backend.run(async (ctx) => {
      // The rows go straight into the table, past the upload, so they can share one storage key
      // and need no file behind them.
      const file = { organizationId, matterId: made.matterId, fileType: "pdf" as const, sizeBytes: 1, storageKey: "a" };
      const more = { status: "ready" as const, source: "upload" as const, uploadedBy: people.lead, updatedAt: 1 };
      for (const filename of filenames) await ctx.db.insert("documents", { ...file, ...more, filename });
    });
  const names = ["Lease.pdf", "Notice: late.pdf", "Notices.pdf", ".Signed.pdf"];
  await addFiles(names);
  // Cites carry the names used on disk: the colon has become an underscore, a leading dot has one
  // before it, and case doesn't count. Five names are asked for and four come back, since no
  // document is called Letter.pdf.
  const cited = { matterId, filenames: ["Lease.pdf", "Notice_ late.pdf", "NOTICEs.PDF", "_.Signed.pdf", "Letter.pdf"] };
  const found = await lead.query(api.relatedMattersAgent.findCitedDocuments, cited);
  expect(found.map(({ filename }) => filename)).toEqual(names);
  const list = { matterId, relatedMatterId: made.matterId };
  expect(await lead.query(api.relatedMattersAgent.listDocuments, list)).not.toHaveProperty("note");
  // With the 4 from before this makes 501 documents, one more than the 500 that are listed, which
  // is what brings the note.
  await addFiles(Array.from({ length: 497 }, (_, index) => `${index}.pdf`));
  const listed = await lead.query(api.relatedMattersAgent.listDocuments, list);
  expect(listed).toMatchObject({ documents: { length: 500 }, note: expect.stringContaining("more documents") });

  // Nobody has looked at a conflict with the client who comes in their place.
  const nextClient = await lead.mutation(api.parties.create, { organizationId, name: "Ostrava Cold Storage" });
  const change = { matterId: made.matterId, clientPartyId: nextClient };
  // The helper answers "done" where the call goes through, so the change of client itself is
  // allowed. What it ends is the review.
  expect(await codeOf(lead.mutation(api.projects.reassignClient, change))).toBe("done");
  expect(await related()).toEqual([]);

  // Nor with the one who stands against this matter's client since.
  if (link) await lead.mutation(api.matterAssociations.acknowledgeConflict, { associationId: link.associationId });
  // The link has outlived the change of client, so the same association can be reviewed again and
  // counts at once.
  expect(await related()).toHaveLength(1);
  const opponent = { matterId, partyId: nextClient, role: "opposing_party" as const };
  // The reason lets the party be added although it is the client of the joined matter. It doesn't
  // stand in for a review of the link, which ends here.
  await lead.mutation(api.matterParties.add, { ...opponent, roleConflictReason: "Both agreed in writing." });
  expect(await related()).toEqual([]);
});

// Both directions are run, because a merge keeps one record and moves the places of the other:
// once the opponent's place has to move, once the client's.
test.each(["client", "opponent"])(
  "a joined matter's client who turns out to be the opponent ends the review, kept as %s",
  async (kept) => {
    const { as, matterId, organizationId } = await openFirm();
    const lead = as("lead");
    const client = await lead.mutation(api.parties.create, { organizationId, name: "Ruth Kell" });
    const opponent = await lead.mutation(api.parties.create, { organizationId, name: "R. Kell" });
    const estate = { organizationId, name: "Kell estate", clientPartyId: client };
    const made = await lead.mutation(api.projects.create, { ...estate, conflictResolution: "Nobody is against her." });
    if (!("matterId" in made)) throw new Error("The matter was not made.");
    const pair = { matterAId: matterId, matterBId: made.matterId, type: "same_incident" as const };
    await lead.mutation(api.matterAssociations.link, pair);
    const [link] = await lead.query(api.matterAssociations.listForMatter, { matterId });
    if (link) await lead.mutation(api.matterAssociations.acknowledgeConflict, { associationId: link.associationId });
    const place = { matterId, partyId: opponent, role: "opposing_party" as const };
    await lead.mutation(api.matterParties.add, { ...place, roleConflictReason: "Another person of that name." });
    const related = async () => (await lead.query(api.relatedMattersAgent.list, { matterId })).length;
    // As long as the two are separate records, the added opponent leaves the review in force. This
    // makes sure that the merge below is what ends it.
    expect(await related()).toBe(1);
    // Only the order differs: the first id survives and the second is merged into it.
    const [keepId, mergeId] = kept === "client" ? [client, opponent] : [opponent, client];
    await lead.mutation(api.parties.merge, { keepId, mergeId });
    expect(await related()).toBe(0);
  },
);

test("a new client's files tell who it is, and become their matter", async () => {
  const { backend, as, people, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  const { matterId } = await lead.mutation(api.intake.drafts.create, { organizationId });
  // A draft isn't a matter yet: even the owner of the firm doesn't get it, and the one who made it
  // can't archive it.
  expect(await as("owner").query(api.projects.get, { matterId })).toBeNull();
  expect(await codeOf(lead.mutation(api.projects.archive, { matterId }))).toBe("INVALID");
  // The later expectations come from this text: the plaintiff as client, the case number, and the
  // incident date, which is written out here and read as 2027-01-05.
  const text = `IN THE CIRCUIT COURT FOR ORANGE COUNTY, FLORIDA
Case No. 2027-CA-001
MARA VELT, Plaintiff,
v.
HARLOW FREIGHT LINES, Defendant.
On or about January 5, 2027, Plaintiff was struck by a truck.
Whitcombe & Okafor
Attorneys for Plaintiff`;
  // Has to be replaced before the scheduled work runs, or the complaint would be read as the one
  // sentence about a permit.
  vi.stubGlobal("fetch", async () => Response.json({ pages: [text], pageCount: 1, ...STORED }));
  const upload = { matterId, filename: "Complaint.pdf", contentType: "application/pdf", sizeBytes: 10 };
  const { storageKey, fileType } = await lead.action(api.storage.requestUploadUrl, upload);
  await lead.mutation(api.documents.create, {
    matterId,
    filename: "Complaint.pdf",
    fileType,
    sizeBytes: 10,
    storageKey,
  });
  // Recordings come along: one waits for its sound to be taken out, the other can't be written down.
  const recording = { organizationId, matterId, fileType: "video" as const, sizeBytes: 1, source: "upload" as const };
  // Returns the id of the second recording, the one in transcription. The first stays queued and
  // is not touched again.
  const documentId = await backend.run(async (ctx) => {
    const row = { ...recording, storageKey: "video", uploadedBy: people.lead, updatedAt: 1 };
    await ctx.db.insert("documents", { ...row, filename: "Lobby.mp4", status: "queued" });
    return ctx.db.insert("documents", { ...row, filename: "Call.mp4", status: "processing_transcribe" });
  });
  // Reading is scheduled work and the clock is a fake one, so the timers have to be run by hand
  // until nothing is left.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const place = { documentId, storageKey: "video", file: 0, second: 0, pageNumber: 1 };
  await backend.mutation(internal.transcription.tryAgain, { ...place, attempt: 4 });
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const read = await lead.query(api.intake.clientRead.get, { matterId });
  // Settled with one file ready: neither recording holds up the proposal of a name, though neither
  // has been read.
  expect(read).toMatchObject({ settled: true, filesReady: 1, names: { proposal: { client: { name: "Mara Velt" } } } });
  await lead.mutation(api.intake.clientRead.request, { matterId, stage: "details", clientName: "Mara Velt" });
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const { details } = await lead.query(api.intake.clientRead.get, { matterId });
  // Gives undefined for a field that wasn't proposed, so a missing one shows up in the comparison
  // and doesn't throw.
  const fieldValue = (key: string) => details?.proposal?.fields.find((field) => field.key === key)?.value;
  expect([fieldValue("matter.caseNumber"), fieldValue("matter.incidentDate")]).toEqual(["2027-CA-001", "2027-01-05"]);

  const form = {
    matterId,
    client: { name: "Mara Velt", entityType: "individual" as const, email: "mara@x.example" },
    matter: {
      name: "Velt v. Harlow",
      matterType: "pi" as const,
      jurisdiction: "FL",
      incidentDate: "2027-01-05",
      containsPhi: true,
    },
    // Two papers may name the same one.
    others: ["Harlow Freight Lines", "Harlow Freight Lines "].map((name) => ({
      name,
      role: "opposing_party" as const,
    })),
  };
  // Nobody sues themselves, under whatever spelling.
  const against = (name: string, client = {}) =>
    lead.mutation(api.intake.confirm.confirm, {
      ...form,
      client: { ...form.client, ...client },
      others: [{ name, role: "opposing_party" }],
      conflictAcknowledged: [],
    });
  // The client is written in mixed case and the opponent in capitals, yet they count as one and
  // the call is refused.
  await expect(against("MARA VELT")).rejects.toThrow("stands on both sides");
  // What the papers say of a client on file isn't shown or taken over: a misread date must not hold the matter up.
  const harlow = { existingPartyId: partyId, name: "Harlow Freight Lines", dateOfBirth: "2058-03-14" };
  // The date of birth lies decades after the test's clock, and still the call answers with the
  // conflict instead of an error.
  expect(await against("Harlow Freight Lines, LLC", harlow)).toMatchObject({ parties: [{ matchedPartyId: partyId }] });

  // A conflict is an answer and not an error. It takes both the acknowledged party and a written
  // reason to get past it: the id alone, tried next, is held again.
  const held = await lead.mutation(api.intake.confirm.confirm, { ...form, conflictAcknowledged: [] });
  expect(held).toMatchObject({ conflicts: true, parties: [{ matchedPartyId: partyId, roles: ["client"] }] });
  const unexplained = { ...form, conflictAcknowledged: [partyId] };
  expect(await lead.mutation(api.intake.confirm.confirm, unexplained)).toHaveProperty("conflicts");
  const done = { ...unexplained, conflictResolution: "Former client" };
  // The same id comes back: the draft itself has become the matter, along with the files it
  // already had.
  expect(await lead.mutation(api.intake.confirm.confirm, done)).toEqual({ matterId });
  const matter = await lead.query(api.projects.get, { matterId });
  expect(matter).toMatchObject({ status: "active", containsPhi: true, name: "Velt v. Harlow" });
  // An array has to match in length too, so the opponent entered twice, once with a trailing
  // space, must have become one row.
  expect(await lead.query(api.matterParties.list, { matterId })).toMatchObject([
    { role: "client", party: { name: "Mara Velt" } },
    { role: "opposing_party", party: { name: "Harlow Freight Lines" } },
  ]);
  // Somebody of the same name may be somebody else: the former client's record keeps out of it.
  expect(await lead.query(api.parties.listMatters, { partyId })).not.toContainEqual(
    expect.objectContaining({ role: "opposing_party" }),
  );
  const [deadline] = await lead.query(api.matterCalendarEvents.list, { matterId });
  // Two years after the incident of 2027-01-05. Without an event the fallback of 0 would give
  // 1970-01-01, and the comparison fails readably.
  expect([deadline?.eventType, new Date(deadline?.startAt ?? 0).toISOString().slice(0, 10)]).toEqual([
    "statute_of_limitations",
    "2029-01-05",
  ]);
});
