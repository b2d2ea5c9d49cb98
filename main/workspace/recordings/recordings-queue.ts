/**
 * Asks the backend which recordings wait for a speech file, and hands it over. A conversion can outlast a token, so
 * every call asks for its own.
 */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { withBackend } from "../../account/backend";
import { downloadAllowed, uploadFile } from "../../files/allowed-transfers";
import type { SidecarBackend } from "./make-speech-files";

export const sidecarBackend: SidecarBackend = {
  // The only call that lets undefined through: for the drain, nobody signed in simply means
  // nothing to do.
  listWaiting: (matterId) =>
    withBackend((client) => client.query(api.documents.docsNeedingSidecar, { matterId: matterId as Id<"projects"> })),
  recordAttempt: (id) => signedIn((client) => client.mutation(api.documents.recordSidecarAttempt, document(id))),
  downloadUrl: async (id) =>
    (await signedIn((client) => client.action(api.storage.requestDownloadUrl, document(id)))).downloadUrl,
  uploadTicket: ({ matterId, ...file }) =>
    signedIn((client) =>
      client.action(api.storage.requestUploadUrl, {
        ...file,
        matterId: matterId as Id<"projects">,
        contentType: "audio/ogg",
        kind: "derived-audio",
      }),
    ),
  // The document's id is split off for its cast; the keys, offsets and duration go along as they
  // are.
  handOff: ({ documentId, ...audio }) =>
    signedIn((client) => client.action(api.extractionAudio.sidecarUploaded, { ...document(documentId), ...audio })),
  download: downloadAllowed,
  // The storage key is not needed for the transfer itself; the drain keeps it for the handoff.
  upload: ({ uploadUrl, requiredHeaders }, path) => uploadFile(uploadUrl, requiredHeaders, path),
};

/**
 * Turns the missing answer of a signed-out person into an error, so that a step cannot pass as
 * done. Convex answers null, not undefined, for a function that returns nothing, so such calls
 * still succeed.
 */
async function signedIn<T>(job: (client: ConvexHttpClient) => Promise<T>): Promise<T> {
  const answer = await withBackend(job);
  if (answer === undefined) throw new Error("not signed in");
  return answer;
}

/**
 * The cast satisfies the compiler only; the id is not checked here.
 */
const document = (id: string) => ({ documentId: id as Id<"documents"> });
