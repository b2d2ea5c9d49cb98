/** Two people changed the same version of a paper: whoever saves later takes no word from the other. */
import { baseName } from "../../../shared/file-names";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { type DocumentRow, findGenerated, registerDocument } from "../documents/documentRecords";
import { contentTimeOf, latestVersion } from "../documents/documentVersions";
import { cleanFileName, extensionOf } from "../documents/paths";
import { keepClosed } from "../guests/closedPapers";
import { nameOfActor } from "../namesakes";
import { nameOfUser } from "../people";
import { paperOf } from "./draftSteps";
import { saveStructure } from "./editorStructures";

/** What a computer knew of the firm's paper when its own text was written. */
export type Base = {
  /** When the firm got the version that the text is made from; 0 for none. */
  contentUpdatedAt: number;
  /** Under which keys it has sent versions since, without hearing whether they arrived. */
  sentKeys?: string[];
  /** Of the text itself: the same text twice is no difference. */
  contentHash?: string;
};

export const isMadeFrom = (current: DocumentRow, { contentUpdatedAt, sentKeys = [], contentHash }: Base): boolean =>
  contentTimeOf(current) === contentUpdatedAt ||
  sentKeys.includes(current.storageKey) ||
  (contentHash !== undefined && current.contentHash === contentHash);

/**
 * Gives the present version a document of its own where the next one is not made from it, and takes its place all the
 * same. Answers whose it is, and its name.
 */
export async function keepBeside(ctx: MutationCtx, current: DocumentRow, base: Base) {
  const version = await latestVersion(ctx, current._id);
  const { matterId, sourcePath } = current;
  if (!version || !matterId || !sourcePath || isMadeFrom(current, base)) return undefined;
  const by = (await nameOfUser(ctx, version.actorUserId)) ?? "Tolvo";
  const revisedBy = (await nameOfActor(ctx, { ...version, organizationId: current.organizationId })) || by;
  const path = await pathBeside(ctx, matterId, sourcePath, by);
  const filename = baseName(path);
  const { organizationId, provenance, docType, fileType, reviewFlags, contentHash } = current;
  const { generatedFromChatId, generatedFromMessageId, sourceDocumentIds } = current;
  const { storageKey, sizeBytes, source, byAgent, actorUserId } = version;
  const note = `Changed at the same time as “${current.filename}”`;
  const documentId = await registerDocument(
    ctx,
    {
      organizationId,
      matterId,
      filename,
      sourcePath: path,
      besides: sourcePath,
      source: "generated",
      provenance,
      docType,
      fileType,
      reviewFlags,
      generatedFromChatId,
      generatedFromMessageId,
      sourceDocumentIds,
      storageKey,
      sizeBytes,
      contentHash,
      uploadedBy: actorUserId ?? current.uploadedBy,
      versionMeta: { versionNumber: 1, revisedBy, revisedAt: version._creationTime, note },
    },
    { source, byAgent, note },
  );
  await keepClosed(ctx, current, documentId);
  await saveStructure(ctx, documentId, await paperOf(ctx, version));
  return { filename, by };
}

/** Where this person's version of the paper goes: the first place that is free, or holds a paper that may be replaced. */
export async function pathBeside(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  path: string,
  by: string,
  mayReplace: (paper: DocumentRow) => Promise<boolean> = () => Promise.resolve(false),
): Promise<string> {
  const folder = path.slice(0, path.length - baseName(path).length);
  const extension = extensionOf(path);
  const stem = extension ? baseName(path).slice(0, -extension.length - 1) : baseName(path);
  const person = cleanFileName(by.replaceAll(/[\\/:*?"<>|]/g, " "));
  for (let number = 1; ; number++) {
    const name = `${stem} (${person}’s version${number > 1 ? ` ${number}` : ""})`;
    const candidate = `${folder}${name}${extension && `.${extension}`}`;
    const there = await findGenerated(ctx, matterId, candidate);
    if (!there || (await mayReplace(there))) return candidate;
  }
}
