/** Uploads files as the window does, for tests of what becomes of them. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isBeingRead } from "../../../shared/documents/being-read";
import { type LocalServices, startServices } from "../index";

export const newData = () => mkdtempSync(join(tmpdir(), "tolvo-uploads-"));

/**
 * Starts the services on the given folder, signs in and picks the first matter of the first firm.
 * The services are still running when they are handed to the caller.
 */
export async function openMatter(data: string) {
  const services = await startServices({ data });
  const client = new ConvexHttpClient(services.addresses.backend);
  /** Again in a long test: it lasts for some minutes. */
  const signIn = async () => client.setAuth(await newToken(services));
  // The calls below go out with this token, so it has to be set first.
  await signIn();
  await client.action(api.usersNode.syncFromWorkos, {});
  const [firm] = await client.query(api.organizations.listForUser, {});
  const [matter] = firm ? await client.query(api.projects.list, { organizationId: firm._id }) : [];
  if (!matter) throw new Error("The example firm has no matter for its attorney.");
  const matterId = matter._id;

  // One page of at most 75 documents: `find`, and with it `settled`, knows nothing of those beyond
  // it.
  const list = async () =>
    (await client.query(api.documents.listPage, { matterId, paginationOpts: { numItems: 75, cursor: null } })).page;
  const find = async (filename: string) => {
    const document = (await list()).find((each) => each.filename === filename);
    if (!document) throw new Error(`There is no ${filename}.`);
    return document;
  };
  return {
    services,
    client,
    signIn,
    matterId,
    list,
    find,
    // Asks for an address, puts the bytes there, then records the document under the key from the
    // ticket.
    async upload(filename: string, body: Uint8Array<ArrayBuffer> | string) {
      // Bytes, not characters: "Ü" counts as two.
      const sizeBytes = Buffer.byteLength(body);
      const request = { matterId, filename, contentType: "application/octet-stream", sizeBytes };
      const ticket = await client.action(api.storage.requestUploadUrl, request);
      const { uploadUrl, requiredHeaders: headers, storageKey, fileType } = ticket;
      const put = await fetch(uploadUrl, { method: "PUT", headers, body });
      // `fetch` doesn't reject on a refusal, and without this check a document would be recorded
      // whose file was never stored.
      if (!put.ok) throw new Error(`The storage answered ${put.status}.`);
      await client.mutation(api.documents.create, { matterId, filename, fileType, sizeBytes, storageKey });
    },
    /** The document once nothing is being done with it any more. */
    async settled(filename: string) {
      // Has no limit of its own, so the test's timeout must end a wait that leads nowhere. A name
      // that isn't listed fails at once in `find`, so upload first.
      for (;;) {
        const document = await find(filename);
        if (!isBeingRead(document) && document.pdfRenditionStatus !== "pending") return document;
        await new Promise((done) => setTimeout(done, 100));
      }
    },
    // A page without text becomes an empty string and keeps its place in the list.
    textOf: async (documentId: Id<"documents">) =>
      (await client.query(api.documents.getExtractedPages, { documentId })).map((page) => page.text ?? ""),
  };
}

async function newToken({ addresses }: LocalServices): Promise<string> {
  const path = "/desktop-auth?callbackPort=4567&state=s&as=attorney@firm.example";
  // The redirect is not followed, because the tokens are read from its address: base64url around
  // JSON, in the `tokens` parameter. Without a `location` header, `new URL` throws.
  const answer = await fetch(addresses.web + path, { redirect: "manual" });
  const tokens = new URL(answer.headers.get("location") ?? "").searchParams.get("tokens") ?? "";
  return JSON.parse(Buffer.from(tokens, "base64url").toString()).accessToken;
}
