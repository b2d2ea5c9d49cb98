/**
 * The window's uploads. There is one queue and one store of batches for the whole window, outside of every screen, so
 * that uploads go on wherever the user is; a reload loses them, and closing the window asks first.
 *
 * `startBatch` takes files that the user still has to confirm (hashing, duplicates and refused kinds are its work);
 * `enqueueUploads` uploads at once what was agreed to elsewhere. Both want `useUploadCallers()`. Screens read with
 * `useUploads`, `useUploadRun` and `useUploadBatches`. Uploads that end in no matter use `xhrPut` and the rules of
 * `shared/upload-rules.ts`.
 */
import { createBatchStore } from "./batches";
import { createUploadMemory } from "./cut-off";
import { createUploadQueue } from "./queue";

export const uploadMemory = createUploadMemory();

export const {
  enqueueUploads,
  enqueueUploadNotices,
  canRetryUpload,
  retryUploads,
  dismissUpload,
  subscribeUploads,
  getUploads,
  getActiveUploadCount,
  getUploadRun,
  registerCloseGuardSource,
  getCloseGuardCount,
} = createUploadQueue({ remember: uploadMemory.remember });
export const retryUpload = (id: string): void => retryUploads([id]);

export const {
  startBatch,
  confirmBatch,
  discardBatch,
  discardBatchesFor,
  subscribeUploadBatches,
  getUploadBatches,
  getPendingBatchCount,
} = createBatchStore();

registerCloseGuardSource(getPendingBatchCount);

export { sha256HexOfFile } from "./already-in-matter";
export type { IntakeBatch, IntakeDeps } from "./batches";
export {
  DROP_GAVE_NOTHING,
  type HandOver,
  type IntakeMeta,
  type IntakePrep,
  noticesFor,
} from "./prepare";
export {
  type IntakeItem,
  isActive,
  type UploadRow,
  type UploadRun,
} from "./queue";
export { isNativeRef, PARTS, storeFile, type UploadCallers, xhrPut } from "./transfer";
