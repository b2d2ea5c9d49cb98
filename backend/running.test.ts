/*
 * Exercises the backend over real HTTP against services started on this machine, as a client
 * would. One set of services runs from before the first test until after the last, so the four
 * tests share a database and meet what earlier ones left there. They get their clients from
 * signIn, then ask for an upload URL, PUT the bytes there and register the storage key, in that
 * order. Work that goes on after a call has answered is awaited by polling with vi.waitFor.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type LocalServices, startServices } from "../local/services";
import { api } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { place } from "./firm.fixture";
import { DOCX_MIME, readWordParts, writeWord } from "./lib/word/wordFile";

/**
 * Assigned only once beforeAll has finished, so it may be read inside tests and helpers but not
 * while the module loads.
 */
let services: LocalServices;
beforeAll(async () => {
  // A fresh temporary folder for each run, so no rows or files of a previous run can change what
  // the tests count.
  services = await startServices({ data: mkdtempSync(join(tmpdir(), "tolvo-functions-")) });
});
afterAll(() => services.stop());

/**
 * Returns a client that acts as the person with this address. The sign-in page answers with a
 * redirect whose query holds base64url-encoded JSON with the access token. The redirect must not
 * be followed, because its location header is what is read here. Without that header or the
 * tokens, parsing throws and the test ends at once. The sync action is awaited before the client
 * is handed out, so no query of a test can run ahead of it.
 */
async function signIn(email: string) {
  const path = `/desktop-auth?callbackPort=4567&state=s&as=${encodeURIComponent(email)}`;
  const answer = await fetch(services.addresses.web + path, { redirect: "manual" });
  const tokens = new URL(answer.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  const client = new ConvexHttpClient(services.addresses.backend);
  client.setAuth(JSON.parse(Buffer.from(tokens, "base64url").toString()).accessToken);
  await client.action(api.usersNode.syncFromWorkos, {});
  return client;
}

test("a member signs in, adds a paper to a matter, asks about it and reads an opinion", async () => {
  const attorney = await signIn("attorney@firm.example");
  const me = await attorney.query(api.users.me, {});
  expect(me).toMatchObject({ email: "attorney@firm.example", accountStatus: "active" });
  expect(me?.onboardingCompletedAt).toBeGreaterThan(0);
  const organizations = await attorney.query(api.organizations.listForUser, {});
  // The order counts as well: the firm comes before the personal organization, and the next line
  // takes the first entry as the firm.
  expect(organizations.map((organization) => organization.isPersonal)).toEqual([false, true]);
  const organizationId = organizations[0]?._id ?? "";
  const [matter] = await attorney.query(api.projects.list, { organizationId });
  if (!matter) throw new Error("The example firm has no matter for its attorney.");
  const matterId = matter._id;

  // Plain ASCII, so the number of characters is also the number of bytes that sizeBytes has to
  // state.
  const body = "MEMORANDUM\n\nThe answer is due on March 3, 2027.";
  const upload = { matterId, filename: "Deadline memo.txt", contentType: "text/plain", sizeBytes: body.length };
  const { uploadUrl, requiredHeaders, storageKey, fileType } = await attorney.action(
    api.storage.requestUploadUrl,
    upload,
  );
  const put = await fetch(uploadUrl, { method: "PUT", headers: requiredHeaders, body });
  expect(put.status).toBe(200);
  const file = { matterId, filename: upload.filename, fileType, sizeBytes: body.length, storageKey };
  await attorney.mutation(api.documents.create, file);
  // Asks again on each call, since a query of the HTTP client gives one answer and does not follow
  // later changes.
  const newest = async () => {
    const page = { matterId, paginationOpts: { numItems: 1, cursor: null } };
    return (await attorney.query(api.documents.listPage, page)).page[0];
  };
  // Creating the row does not wait for the text to be extracted. The pages are asked for only
  // after the status is ready, with ten seconds allowed instead of the default one.
  await vi.waitFor(async () => expect((await newest())?.status).toBe("ready"), 10_000);
  const document = await newest();
  if (!document) return;
  const pages = await attorney.query(api.documents.getExtractedPages, { documentId: document._id });
  expect(pages).toMatchObject([{ pageNumber: 1, text: body }]);
  const { downloadUrl } = await attorney.action(api.storage.requestDownloadUrl, { documentId: document._id });
  expect(await (await fetch(downloadUrl)).text()).toBe(body);

  const chatId = await attorney.mutation(api.chats.createChat, { matterId, title: "Deadline" });
  const turn = { chatId, content: "When is the answer due?", place };
  // No assistant runs here. The test takes the part of the computer that does the turn: it opens
  // the turn, then writes the finished reply and its tool events itself.
  const { assistantMessageId } = await attorney.mutation(api.chats.startLocalTurn, turn);
  await attorney.mutation(api.chats.patchAssistantMessage, {
    assistantMessageId,
    status: "complete",
    content: [{ type: "text", text: "On March 3." }],
    toolEvents: [{ kind: "call", id: "1", name: "readDocument", input: { path: "sources/Deadline memo.txt" } }],
  });
  // The count comes from the tool events: one readDocument call whose path names the uploaded memo
  // gives 1.
  expect(await attorney.query(api.chats.chatContext, { chatId })).toMatchObject({ filesReadCount: 1 });
  expect(await attorney.action(api.chatExport.saveTranscript, { chatId })).toEqual({ title: "Deadline" });
  // The export answers with the title alone, and the draft turns up among the generated documents
  // afterwards, named after the chat.
  await vi.waitFor(async () => {
    const [draft] = await attorney.query(api.documents.listGenerated, { matterId });
    expect(draft).toMatchObject({ filename: "Deadline.docx", status: "ready" });
  });

  const [draft] = await attorney.query(api.documents.listGenerated, { matterId });
  await vi.waitFor(async () => {
    const verdict = await attorney.query(api.docQuality.getForDocument, { documentId: draft?._id ?? "" });
    // An empty arrayContaining matches any array, so the verdict must pass and carry a list of
    // rules, whatever they are.
    expect(verdict?.lintVerdict).toMatchObject({ pass: true, rules: expect.arrayContaining([]) });
  });

  const opinion = await attorney.action(api.citationsResearch.readOpinion, { citation: "259 U.S. 20", reader: true });
  expect(opinion.text?.length).toBeGreaterThan(1000);
  // Spacing inside the reporter's name must make no difference: “U. S.” has to give the same
  // answer as “U.S.”.
  expect(await attorney.action(api.citationsResearch.readOpinion, { citation: "259 U. S. 20", reader: true })).toEqual(
    opinion,
  );
  // Two kinds of failure are kept apart: a case that is known but has no text here comes back with
  // its name in the error, while a citation that leads to no case is marked unresolved.
  expect(await attorney.action(api.citationsResearch.readOpinion, { citation: "65 A.3d 1144" })).toMatchObject({
    text: null,
    error: expect.stringMatching(/^The case exists \(Kittle v\. .*its opinion is not on file here/),
  });
  expect(await attorney.action(api.citationsResearch.readOpinion, { citation: "1 U.S. 999999" })).toMatchObject({
    unresolved: true,
  });

  // A refused document reads as null and not as an error. The last test invites this same guest to
  // a matter, so this one relies on running before it.
  const outsider = await signIn("guest@firm.example");
  expect(await outsider.query(api.documents.get, { documentId: document._id })).toBeNull();
});

test("a locked PDF is opened with its password, and read", async () => {
  const attorney = await signIn("attorney@firm.example");
  const [firm] = await attorney.query(api.organizations.listForUser, {});
  const [matter] = await attorney.query(api.projects.list, { organizationId: firm?._id ?? "" });
  if (!matter) throw new Error("The example firm has no matter for its attorney.");
  const matterId = matter._id;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-locked-"));
  // The PDF library of Python writes the encrypted file, so the system's Python must have the fitz
  // module installed.
  const script = `import fitz; d = fitz.open(); d.new_page().insert_text((72, 72), "Sealed terms")
d.save("${folder}/locked.pdf", encryption=fitz.PDF_ENCRYPT_AES_256, user_pw="open sesame")`;
  execFileSync("/usr/bin/python3", ["-c", script]);
  const body = readFileSync(join(folder, "locked.pdf"));
  const upload = { matterId, filename: "Locked.pdf", contentType: "application/pdf", sizeBytes: body.length };
  const { uploadUrl, requiredHeaders, storageKey, fileType } = await attorney.action(
    api.storage.requestUploadUrl,
    upload,
  );
  await fetch(uploadUrl, { method: "PUT", headers: requiredHeaders, body });
  const file = { matterId, filename: upload.filename, fileType, sizeBytes: body.length, storageKey };
  await attorney.mutation(api.documents.create, file);
  // Exactly one is expected, so no other test may leave a locked PDF behind for this attorney.
  await vi.waitFor(async () => expect(await attorney.query(api.lockedPdfs.mine, {})).toHaveLength(1), 10_000);
  const [locked] = await attorney.query(api.lockedPdfs.mine, {});
  if (!locked) return;
  const unlock = (password: string) => attorney.action(api.lockedPdfsNode.unlock, { documentId: locked._id, password });
  // A wrong password is an ordinary answer, not an exception, and must leave the file locked but
  // still open to a second try.
  expect(await unlock("guess")).toEqual({ ok: false, reason: "wrong_password" });
  expect(await unlock("open sesame")).toEqual({ ok: true });
  await vi.waitFor(async () => {
    const pages = await attorney.query(api.documents.getExtractedPages, { documentId: locked._id });
    expect(pages).toMatchObject([{ text: "Sealed terms" }]);
  });
});

test("an engagement letter stands on the firm's letterhead", async () => {
  const owner = await signIn("owner@firm.example");
  const [organization] = await owner.query(api.organizations.listForUser, {});
  const organizationId = organization?._id;
  if (!organizationId) throw new Error("The owner has no firm.");
  const files = unzipSync(new Uint8Array(writeWord([{ text: "Dear [Recipient Name]:" }])));
  // A Word file is a zip archive, so a header is added as one more part. Its placeholder lets the
  // end of the test see that the header is filled in too, not only the body.
  files["word/header1.xml"] = strToU8("<w:hdr><w:p><w:r><w:t>Re: [Matter Name]</w:t></w:r></w:p></w:hdr>");
  const body = zipSync(files).slice();
  const fileName = "Letterhead.docx";
  const upload = { organizationId, fileName, contentType: DOCX_MIME, sizeBytes: body.length };
  const { uploadUrl, requiredHeaders, storageKey } = await owner.action(api.letterheadNode.requestUploadUrl, upload);
  await fetch(uploadUrl, { method: "PUT", headers: requiredHeaders, body });
  await owner.action(api.letterheadNode.finalizeUpload, { storageKey, fileName });

  const matter = (await owner.query(api.projects.list, { organizationId })).find((each) => each.clientPartyId);
  if (!matter) throw new Error("No matter of the example firm has a client.");
  const matterId = matter._id;
  const leads = (await owner.query(api.matterTeam.list, { matterId })).filter(({ role }) => role === "lead_attorney");
  // Must come before the letter is generated, because the signature expected below depends on the
  // matter having no lead.
  for (const { userId } of leads) await owner.mutation(api.matterTeam.unassign, { matterId, userId });
  await owner.mutation(api.feeArrangements.create, { matterId, arrangementType: "pro_bono" });
  const engagementLetterId = (await owner.query(api.engagementLetters.current, { matterId }))?._id;
  if (!engagementLetterId) throw new Error("The fee brought no letter.");
  await owner.action(api.engagementLettersNode.generate, { engagementLetterId });
  // Asked for again, because the document belongs to the letter as it stands after generating.
  const documentId = (await owner.query(api.engagementLetters.current, { matterId }))?.documentId ?? "";
  const { downloadUrl } = await owner.action(api.storage.requestDownloadUrl, {
    documentId: documentId as Id<"documents">,
  });
  const [letter, header] = readWordParts(await (await fetch(downloadUrl)).arrayBuffer()) ?? [];
  // Tags become spaces, so that words of neighbouring paragraphs do not run together; the pattern
  // for the signature therefore allows any whitespace.
  const words = letter?.xml.replace(/<[^>]+>/g, " ");
  expect(words).toContain("We charge no fee for this work.");
  // Nobody leads the matter, so the firm signs, and is named once.
  expect(words).toMatch(/Sincerely,\s+Whitcombe Hale LLP\s+Agreed:/);
  expect(header?.xml).toContain(matter.name);
});

test("a guest's copy of a Word file says no more than its pages, which somebody may have changed", async () => {
  const [owner, guest] = [await signIn("owner@firm.example"), await signIn("guest@firm.example")];
  const [organization] = await owner.query(api.organizations.listForUser, {});
  const [matter] = await owner.query(api.projects.list, { organizationId: organization?._id ?? "" });
  if (!matter) throw new Error("The example firm has no matter.");
  const matterId = matter._id;
  await owner.mutation(api.projectInvites.create, { matterId, email: "guest@firm.example", role: "viewer" });
  const invites = await guest.query(api.projectInvites.listMyPending, {});
  // The invitation has to be accepted by the guest's own client before the downloads below can
  // succeed for them.
  for (const { _id: inviteId } of invites) await guest.mutation(api.projectInvites.acceptOwn, { inviteId });

  const model = "customXml/item1.xml";
  const files = { ...unzipSync(new Uint8Array(writeWord([{ text: "We offer 100,000 dollars." }]))) };
  // The extra part goes into a copy, so “files” keeps the parts as first written for the
  // comparison in modelFor.
  const body = zipSync({ ...files, [model]: strToU8("<tolvoStructure>b3VyIGxpbWl0</tolvoStructure>") }).slice();
  const filename = "Offer.docx";
  const upload = { matterId, filename, contentType: DOCX_MIME, sizeBytes: body.length };
  const sent = await owner.action(api.storage.requestUploadUrl, { ...upload, kind: "generated" });
  await fetch(sent.uploadUrl, { method: "PUT", headers: sent.requiredHeaders, body });
  const { storageKey, fileType } = sent;
  const file = { matterId, filename, fileType, sizeBytes: body.length, storageKey };
  await owner.mutation(api.documents.createGenerated, { ...file, sourcePath: `Generated Documents/${filename}` });
  const papers = await owner.query(api.documents.listGenerated, { matterId });
  const documentId = papers.find((paper) => paper.filename === filename)?._id as Id<"documents">;
  const [version] = await owner.query(api.documents.listVersions, { documentId });
  const versionId = version?._id as Id<"documentVersions">;
  // Fetches the file by both routes, as the current document and as a stored version, and returns
  // the text of the extra part from each. The page itself must be byte for byte the same for
  // everybody.
  const modelFor = async (person: ConvexHttpClient) => {
    const answers = [
      await person.action(api.storage.requestDownloadUrl, { documentId }),
      await person.action(api.storage.requestVersionDownloadUrl, { versionId }),
    ];
    return Promise.all(
      answers.map(async ({ downloadUrl }) => {
        const parts = unzipSync(new Uint8Array(await (await fetch(downloadUrl)).arrayBuffer()));
        expect(parts["word/document.xml"]).toEqual(files["word/document.xml"]);
        return strFromU8(parts[model] ?? new Uint8Array());
      }),
    );
  };
  expect((await modelFor(owner)).join()).toContain("b3VyIGxpbWl0");
  // A part that was missing would read as an empty string, so this shows that the guest's copies
  // keep the part but with nothing in it.
  expect(await modelFor(guest)).toEqual(["<tolvoStructure/>", "<tolvoStructure/>"]);
});
