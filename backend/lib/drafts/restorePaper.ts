/*
 * Puts an older version's stored file and editor structure back on top of a document's history as
 * its newest version, so the versions in between stay. Within one mutation it reads both papers,
 * adds the version, then brings structure, flags, open draft and audit log into line.
 */
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { DocumentRow } from "../documents/documentRecords";
import { addVersion, latestVersion } from "../documents/documentVersions";
import { nameOfActor } from "../namesakes";
import { audit } from "../writeAudit";
import { paperOf } from "./draftSteps";
import { saveStructure } from "./editorStructures";
import { receiveExternal } from "./externalVersions";
import { followEdit } from "./mendedFlags";

/** Makes a further version with the content of an older one. */
export async function restorePaper(
  ctx: MutationCtx,
  document: DocumentRow,
  version: Doc<"documentVersions">,
  user: Doc<"users">,
): Promise<void> {
  const { storageKey, sizeBytes, contentHash } = version;
  const actor = { actorUserId: user._id, organizationId: document.organizationId };
  const revisedBy = await nameOfActor(ctx, actor);
  const facts = { source: "restore" as const, byAgent: false, actorUserId: user._id, revisedBy };
  const note = `Version ${version.versionNumber} restored`;
  // Has to be read before addVersion: afterwards the latest version would be the restored one, and
  // followEdit would compare that text with itself.
  const current = await latestVersion(ctx, document._id);
  const before = current && (await paperOf(ctx, current));
  const restored = await paperOf(ctx, version);
  const restoredId = await addVersion(ctx, document, { storageKey, sizeBytes, contentHash }, { ...facts, note });
  // Takes the document's id, not a version's, so the new version must exist by now.
  await saveStructure(ctx, document._id, restored);
  await followEdit(ctx, document._id, before?.spec, restored?.spec);
  await receiveExternal(ctx, document._id);
  // The note names the older version's number; the audit entry gets the new one's, read back
  // because addVersion returns an id.
  const versionNumber = (await ctx.db.get(restoredId))?.versionNumber;
  const metadata = { filename: document.filename, versionNumber, sizeBytes };
  const where = { matterId: document.matterId, documentId: document._id, organizationId: document.organizationId };
  await audit(ctx, { action: "doc.generated.revised", ...where, metadata });
}
