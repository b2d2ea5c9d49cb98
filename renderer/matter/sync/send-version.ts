/** Brings one version of a generated file to the firm: reads it, uploads it and has it recorded, in several tries. */

import type { ConvexReactClient } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import { errorDetail } from "../../../shared/error-detail";
import { uploadRefusal } from "../../../shared/full-disk";
import { messageOf } from "../../../shared/reports";
import { refusalCode } from "../../kit/errors";
import { reportError } from "../../kit/report";
import type { createSyncFailures } from "../../platform/sync-failures";
import { generatedRecord } from "./generated-record";
import type { SavedCopies } from "./saved-copies";

const MAX_ATTEMPTS = 4;
const FIRST_PAUSE_MS = 500;
const LOCKED_MESSAGE = "Another program has this file open. It goes up once it can be read.";

export type SyncedFile = GeneratedFileEntry & {
  agentTurnRunning?: boolean;
  /** The firm got it then, and has it no more. */
  missingSince?: number;
};

export type Sending = {
  matterId: Id<"projects">;
  client: Pick<ConvexReactClient, "action" | "mutation">;
  files: Pick<Api["workspace"], "readVersion" | "sendVersion" | "exists" | "noteSending">;
  failures: Pick<ReturnType<typeof createSyncFailures>, "markSyncFailed" | "clearSyncFailure">;
  pause?: (ms: number) => Promise<void>;
};

/** `left`: it could not be saved, or is not what was announced any more. */
type Outcome = "saved" | "known" | "left";
type Recorded = FunctionReturnType<typeof backend.documents.createGenerated>;
type Version = Awaited<ReturnType<Sending["files"]["readVersion"]>>;
type Tries = {
  /** How far the current one has come. */
  step: "read" | "upload-url" | "put" | "save";
  /** By their storage keys, uploads that the firm has refused for good. */
  refused: Set<string>;
};

export function createVersionSender(
  { matterId, client, files, failures, pause = (ms) => new Promise((done) => setTimeout(done, ms)) }: Sending,
  copies: Pick<SavedCopies, "note">,
  onRecorded: (file: SyncedFile, recorded: Recorded) => void,
) {
  /** Papers that can't be read while another program, such as Excel, has them open. */
  const locked = new Map<string, SyncedFile>();

  /** Where the file can't be saved after several tries, the user sees it and may try again. */
  async function send(file: SyncedFile): Promise<Outcome> {
    const tries: Tries = { step: "read", refused: new Set() };
    for (let count = 1; ; count++) {
      try {
        return await trySending(file, tries);
      } catch (error) {
        if (tries.step === "read" && (await isGoneOrLocked(file))) return "left";
        if (count === MAX_ATTEMPTS) {
          tellFailure(file, tries, error);
          return "left";
        }
        console.warn(`[sync] upload retry ${count}/${MAX_ATTEMPTS} for ${file.relativePath}:`, error);
        await pause(FIRST_PAUSE_MS * 2 ** (count - 1));
      }
    }
  }

  async function trySending(file: SyncedFile, tries: Tries): Promise<Outcome> {
    const { relativePath } = file;
    tries.step = "read";
    const version = await files.readVersion(matterId, relativePath);
    const { sizeBytes, hash, cloudUpdatedAt, base } = version;
    locked.delete(relativePath);
    // Nobody has checked what lies there now: it is announced as well, and goes up if it passes.
    if (file.hash !== undefined && file.hash !== hash) {
      failures.clearSyncFailure(matterId, relativePath, file.hash);
      return "left";
    }
    if (cloudUpdatedAt !== undefined && cloudUpdatedAt !== file.missingSince) return "known";

    // Where only the answer was lost, also by a power cut, asking for the same again makes no second version.
    const sent = base?.sent?.find((each) => each.hash === hash && !tries.refused.has(each.storageKey));
    const storageKey = sent?.storageKey ?? (await upload(file, version, tries));
    tries.step = "save";
    const madeFrom = {
      contentUpdatedAt: base?.cloudUpdatedAt ?? 0,
      sentKeys: base?.sent?.map((each) => each.storageKey) ?? [],
      contentHash: hash,
    };
    const record = generatedRecord(matterId, file, { storageKey, sizeBytes, base: madeFrom }, Date.now());
    const recorded = await client.mutation(backend.documents.createGenerated, record).catch((error) => {
      if (refusalCode(error)) tries.refused.add(storageKey);
      throw error;
    });
    if (recorded) await copies.note(relativePath, { hash, cloudUpdatedAt: recorded.contentUpdatedAt });
    onRecorded(file, recorded);
    return "saved";
  }

  /** Gives the key under which the storage has it. */
  async function upload({ relativePath, fileName }: SyncedFile, { sizeBytes, hash }: Version, tries: Tries) {
    tries.step = "upload-url";
    const { storageKey, uploadUrl, requiredHeaders } = await client.action(backend.storage.requestUploadUrl, {
      matterId,
      filename: fileName,
      contentType: contentTypeFor(fileName) ?? "",
      sizeBytes,
      kind: "generated",
    });
    tries.step = "put";
    const { ok, status } = await files.sendVersion(matterId, relativePath, hash, uploadUrl, requiredHeaders);
    if (!ok) throw uploadRefusal(status, `S3 PUT failed (${status})`);
    await files
      .noteSending(matterId, relativePath, { hash, storageKey })
      .catch((error) => reportError("work-product-saved-note", error, { matterId }));
    return storageKey;
  }

  /** Whether a file that can't be read was removed or renamed meanwhile, or is known to be open elsewhere. */
  async function isGoneOrLocked(file: SyncedFile): Promise<boolean> {
    const { relativePath } = file;
    if (!(await files.exists(matterId, relativePath))) {
      locked.delete(relativePath);
      return true;
    }
    if (!locked.has(relativePath)) return false;
    locked.set(relativePath, file);
    return true;
  }

  function tellFailure(file: SyncedFile, { step }: Tries, error: unknown): void {
    const { relativePath, fileName } = file;
    console.error(`[sync] work-product upload FAILED for ${relativePath} after ${MAX_ATTEMPTS} attempts:`, error);
    if (step === "read") locked.set(relativePath, file);
    const message = step === "read" ? LOCKED_MESSAGE : messageOf(error) || "upload failed";
    failures.markSyncFailed({ matterId, relativePath, fileName, message, failedAt: Date.now() }, file);
    // Names of files can name a client.
    const msg = errorDetail(error, [relativePath, fileName]);
    const ext = fileExtension(fileName) || "none";
    reportError("work-product-upload", error, { matterId, attempts: String(MAX_ATTEMPTS), step, ext, msg });
  }

  return { send, locked: () => [...locked.values()] };
}
