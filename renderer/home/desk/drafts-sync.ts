/**
 * Drafts of the desk stay on the computer where they were written. The firm gets a copy of each, so that a chat takes
 * them along into a matter; afterwards this computer's own copies follow it there.
 */

import type { ConvexReactClient } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import type { DeskGeneratedFileEntry } from "../../../bridge/records";
import { contentTypeFor } from "../../../shared/content-types";
import { uploadRefusal } from "../../../shared/full-disk";
import { createLimiter } from "../../../shared/limiter";
import { oversizeReasonFor } from "../../../shared/upload-rules";
import { errKind, refusalCode, reportCaught, reportError } from "../../kit";

const MAX_ATTEMPTS = 3;
const FIRST_PAUSE_MS = 500;
const AREA = "desk-work-product-sync";

type Row = FunctionReturnType<typeof backend.workProduct.listDesk>[number];

export type DeskSurroundings = {
  organizationId: Id<"organizations">;
  client: Pick<ConvexReactClient, "query" | "mutation" | "action">;
  files: Pick<
    Api["workspace"],
    "listPersonalGenerated" | "measurePersonalFile" | "sendPersonalFile" | "movePersonalToMatter"
  >;
  pause?: (ms: number) => Promise<void>;
};

export type DraftsSync = ReturnType<typeof createDraftsSync>;

/**
 * Builds the sync for one organization. Its three entry points share the set of known versions and
 * a single queue, so they belong to one instance: a second one would neither know what the first
 * has uploaded nor wait for it.
 */
export function createDraftsSync({
  organizationId,
  client,
  files,
  pause = (ms) => new Promise((done) => setTimeout(done, ms)),
}: DeskSurroundings) {
  /** Versions that the firm is known to have. */
  const uploaded = new Set<string>();
  // Passes run one after another, so no pass moves files while another is uploading them. upload
  // and followFiledChats run inside a slot already and must not ask for one themselves, or they
  // would wait for their own pass to end.
  const oneByOne = createLimiter(1);
  // A change of path, size, modification time or chat makes a new key, so an edited draft is
  // looked at again although an earlier version is already in the set.
  const versionOf = ({ relativePath, fileSize, modified, deskChatId }: DeskGeneratedFileEntry) =>
    [relativePath, fileSize, modified, deskChatId].join(":");
  const listRows = () => client.query(backend.workProduct.listDesk, { organizationId });

  async function upload(file: DeskGeneratedFileEntry, rows: readonly Row[]): Promise<void> {
    const { relativePath, fileName, fileSize, deskChatId } = file;
    const contentType = contentTypeFor(fileName);
    // Files of an unknown type, files over the size limit and versions already known are passed
    // over without an error.
    if (!contentType || oversizeReasonFor(fileName, fileSize) || uploaded.has(versionOf(file))) return;
    for (let attempt = 1; ; attempt++) {
      try {
        // Measured anew on every attempt, so a retry after an edit works with the hash and size
        // the file has then.
        const measured = await files.measurePersonalFile(organizationId, relativePath);
        const { hash: contentHash, sizeBytes, editorStructure: draftStructure } = measured;
        // The same content at the same path still counts as missing if it belongs to another chat.
        // A row may hold null where the local entry has undefined, so null is turned into
        // undefined before comparing.
        const isThere = rows.some(
          (row) =>
            row.fileName === relativePath &&
            row.contentHash === contentHash &&
            (row.generatedFromChatId ?? undefined) === deskChatId,
        );
        if (!isThere) {
          const request = { organizationId, filename: fileName, contentType, sizeBytes };
          const { uploadUrl, requiredHeaders, storageKey } = await client.action(
            backend.storage.requestDeskUploadUrl,
            request,
          );
          const { ok, status } = await files.sendPersonalFile(
            organizationId,
            relativePath,
            contentHash,
            uploadUrl,
            requiredHeaders,
          );
          // A refused upload comes back as a status and not as an exception; throwing here sends
          // it through the same retries. Registering comes after it, so the firm gets no row for
          // bytes that were not stored.
          if (!ok) throw uploadRefusal(status, `S3 PUT failed (${status})`);
          await client.mutation(backend.workProduct.registerDesk, {
            organizationId,
            storageKey,
            fileName: relativePath,
            sizeBytes,
            contentHash,
            generatedFromChatId: deskChatId as Id<"chats"> | undefined,
            draftStructure,
          });
        }
        // Reached also when the firm already had the file, which spares the next pass the
        // measuring.
        uploaded.add(versionOf(file));
        return;
      } catch (error) {
        // It moves to the matter with the next pass.
        if (refusalCode(error) === "CHAT_FILED") return;
        if (attempt === MAX_ATTEMPTS) throw error;
        // The pause doubles: 500 ms after the first failure, 1000 ms after the second. The third
        // failure is thrown before any pause.
        await pause(FIRST_PAUSE_MS * 2 ** (attempt - 1));
      }
    }
  }

  /** Moves this computer's files of chats that belong to matters now; answers those of all other chats. */
  async function followFiledChats(): Promise<DeskGeneratedFileEntry[]> {
    const local = await files.listPersonalGenerated(organizationId);
    // Files without a chat drop out here, and the set asks for each chat once even if it wrote
    // several files.
    const chatIds = [...new Set(local.flatMap(({ deskChatId }) => deskChatId ?? []))];
    if (chatIds.length === 0) return local;
    const filed = await client.query(backend.deskNode.filedChats, { chatIds });
    for (const { chatId, matterId, drafts } of filed) {
      // Another chat may have written anew at a path of this one: that file is the other's.
      const paths = local.flatMap((file) => (file.deskChatId === chatId ? file.relativePath : []));
      const renamed = Object.fromEntries(drafts.map(({ from, to }) => [from, to]));
      // Drafts without a content hash get no entry, so the move is told of a saved state only
      // where there is one.
      const saved = Object.fromEntries(
        drafts.flatMap(({ from, contentHash, contentUpdatedAt }) =>
          contentHash ? [[from, { hash: contentHash, cloudUpdatedAt: contentUpdatedAt }]] : [],
        ),
      );
      await files.movePersonalToMatter(organizationId, matterId, paths, renamed, saved);
    }
    // With files of chats A and B and one without a chat, and A filed, the answer is B's file and
    // the chatless one. The list was read before the move, so A's entries would now point to old
    // paths.
    const gone = new Set<string | undefined>(filed.map(({ chatId }) => chatId));
    return local.filter(({ deskChatId }) => !gone.has(deskChatId));
  }

  return {
    /** Gives the firm what it has not got yet. */
    reconcile: (stop: AbortSignal): Promise<void> =>
      oneByOne(async () => {
        // Errors are caught at two levels: a failing file is reported and the next one goes on,
        // while a failure to follow or to list ends the pass. Either way the promise resolves.
        try {
          const local = await followFiledChats();
          const rows = await listRows();
          for (const file of local) {
            // Checked between files, so an upload that has begun runs to its end.
            if (stop.aborted) return;
            await upload(file, rows).catch((error) => {
              console.error(`[desk-sync] upload failed for ${file.relativePath}:`, error);
              reportError(AREA, error, { organizationId, attempts: String(MAX_ATTEMPTS) });
            });
          }
        } catch (error) {
          reportCaught(AREA, errKind(error), { organizationId });
        }
      }),

    /** Throws unless the firm has all drafts of a chat, as they are now. */
    finish: (chatId: string): Promise<void> =>
      oneByOne(async () => {
        const local = await files.listPersonalGenerated(organizationId);
        const rows = await listRows();
        // Unlike in reconcile, the first file that fails its last attempt rejects the whole call,
        // which lets the caller stop before moving the chat.
        for (const file of local) if (file.deskChatId === chatId) await upload(file, rows);
      }),

    // Failures reach the caller, who has to handle them.
    follow: (): Promise<void> => oneByOne(async () => void (await followFiledChats())),
  };
}
