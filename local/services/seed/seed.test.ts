/*
 * Starts the local services once on an empty temporary folder and checks the seeded firm through
 * the backend's own API. The tests get their client from clientOf, which signs a seeded person in
 * by address, and then find the firm and a matter by the start of its name, as ids differ from one
 * start to the next. They share one set of records, so what one test adds is there for those after
 * it.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import { type LocalServices, startServices } from "../index";

const data = mkdtempSync(join(tmpdir(), "tolvo-seed-"));
let services: LocalServices;
beforeAll(async () => {
  services = await startServices({ data });
});
// The services stop first, as they keep their files in the folder that is then removed.
afterAll(async () => {
  await services.stop();
  rmSync(data, { recursive: true });
});

/** The backend as one of the seeded people sees it. */
async function clientOf(email: string): Promise<ConvexHttpClient> {
  const { web, backend } = services.addresses;
  // Encoded as a whole, or the & before state would end returnTo and make state a parameter of the
  // sign-in page.
  const returnTo = encodeURIComponent("/desktop-auth?callbackPort=4567&state=s");
  // Redirects are not followed, because the answer is wanted for its location header: the first
  // one leads on within the web service, the second carries the tokens.
  const page = await fetch(`${web}/sign-in?returnTo=${returnTo}&as=${email}`, { redirect: "manual" });
  const handOver = await fetch(web + page.headers.get("location"), { redirect: "manual" });
  const tokens = new URL(handOver.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  const client = new ConvexHttpClient(backend);
  // The tokens parameter is JSON in base64url; the backend client needs only the access token out
  // of it.
  client.setAuth(JSON.parse(Buffer.from(tokens, "base64url").toString("utf8")).accessToken);
  return client;
}

test("everybody sees the matters that are theirs", async () => {
  const owner = await clientOf("owner@firm.example");
  const [firm] = await owner.query(api.organizations.listForUser, {});
  const organizationId = firm?._id ?? "";
  const mattersOf = async (client: ConvexHttpClient) => client.query(api.projects.list, { organizationId });
  const all = await mattersOf(owner);
  expect(all.length).toBe(7);
  // The empty string stands in only to satisfy the type; a matter that was not found makes the
  // checks below fail.
  const review = all.find((matter) => matter.name.startsWith("Northgate"))?._id ?? "";
  const estate = all.find((matter) => matter.name.startsWith("Estate"))?._id ?? "";

  const second = await clientOf("second@firm.example");
  // The matter is missing from the list and also can't be opened by its id, so knowing the id
  // gains this person nothing.
  expect((await mattersOf(second)).map((matter) => matter.name)).not.toContain("Northgate Clinic: internal review");
  expect(await second.query(api.projects.get, { matterId: review })).toBeNull();

  const guest = await clientOf("guest@firm.example");
  expect(await guest.query(api.projects.myAccess, { matterId: estate })).toMatchObject({ source: "guest", level: 1 });
  expect(await guest.query(api.projects.get, { matterId: review })).toBeNull();
  // The guest's own list of firms is asked for after this sync, and the id it gives is the one
  // used to list the matters.
  await guest.action(api.usersNode.syncFromWorkos, {});
  const [own] = await guest.query(api.organizations.listForUser, {});
  const shared = await guest.query(api.projects.list, { organizationId: own?._id ?? "" });
  // An array given to toMatchObject must agree in length too, so this also proves that the guest
  // sees one matter and no second.
  expect(shared).toMatchObject([{ _id: estate, mine: true }]);
});

test("one chat holds two thousand messages", async () => {
  const client = await clientOf("attorney@firm.example");
  const [firm] = await client.query(api.organizations.listForUser, {});
  const matters = await client.query(api.projects.list, { organizationId: firm?._id ?? "" });
  const matterId = matters.find((matter) => matter.name.startsWith("Calloway"))?._id ?? "";
  const [chat] = await client.query(api.chats.listChats, { matterId });
  // The messages come back from a single query without paging, so the count covers the whole chat.
  expect((await client.query(api.chats.listMessages, { chatId: chat?._id ?? "" })).length).toBe(2000);
});

test("a file that somebody adds is stored, read and given back", async () => {
  const client = await clientOf("paralegal@firm.example");
  const [firm] = await client.query(api.organizations.listForUser, {});
  const matters = await client.query(api.projects.list, { organizationId: firm?._id ?? "" });
  const matterId = matters.find((matter) => matter.name.startsWith("Hartwell"))?._id;
  if (!matterId) throw new Error("The paralegal does not see the matter.");

  const text = "The landlord agreed on the telephone to repair the roof in January.";
  // The length counts characters, which equals the bytes here because the text is plain ASCII; an
  // accented letter would make the two differ.
  const file = { filename: "Note of a call.txt", contentType: "text/plain", sizeBytes: text.length };
  const ticket = await client.action(api.storage.requestUploadUrl, { matterId, ...file });
  // The headers come from the ticket and have to be sent as given, since the upload goes straight
  // to the storage and not through the backend.
  const put = await fetch(ticket.uploadUrl, { method: "PUT", headers: ticket.requiredHeaders, body: text });
  expect(put.status).toBe(200);
  const { fileType, storageKey } = ticket;
  const { filename, sizeBytes } = file;
  await client.mutation(api.documents.create, { matterId, filename, fileType, sizeBytes, storageKey });

  const paginationOpts = { numItems: 100, cursor: null };
  // Creating the document only registers it, and its status turns to ready later, so the list is
  // asked again every 50 ms until it does.
  const added = await vi.waitFor(
    async () => {
      const { page } = await client.query(api.documents.listLite, { matterId, paginationOpts });
      const found = page.find((document) => document.filename === filename);
      expect(found?.status).toBe("ready");
      return found;
    },
    { interval: 50 },
  );
  const { downloadUrl } = await client.action(api.storage.requestDownloadUrl, { documentId: added?._id as never });
  expect(await (await fetch(downloadUrl)).text()).toBe(text);
});
