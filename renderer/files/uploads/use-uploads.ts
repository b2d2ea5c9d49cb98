/** What screens see of the uploads, and the calls that an upload needs. */
import { useAction, useConvex, useMutation } from "convex/react";
import { useMemo, useSyncExternalStore } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { usePlatform } from "../../platform/platform";
import {
  enqueueUploadNotices,
  enqueueUploads,
  getCloseGuardCount,
  getUploadBatches,
  getUploadRun,
  getUploads,
  type IntakeBatch,
  type IntakeDeps,
  isNativeRef,
  sha256HexOfFile,
  subscribeUploadBatches,
  subscribeUploads,
  type UploadCallers,
  type UploadRow,
  type UploadRun,
} from ".";

type MatterId = Id<"projects">;

const REDRAW_MS = 100;

/** Every piece of every file tells its progress. Nobody reads it more often than this, and all places change at once. */
function calmly(subscribe: (listener: () => void) => () => void) {
  // Shared by all places that use the returned function: the first listener opens the one
  // subscription to the source, and the last to leave closes it.
  const listeners = new Set<() => void>();
  let isWaiting = false;
  let stop = () => {};
  const tell = () => {
    // Cleared before the listeners run, so that a change made by one of them starts a new wait
    // instead of being lost.
    isWaiting = false;
    for (const listener of listeners) listener();
  };
  return (listener: () => void) => {
    if (listeners.size === 0) {
      stop = subscribe(() => {
        // Only the first change starts the timer, and later ones ride along. Changes at 0, 30 and
        // 90 ms give one redraw at 100 ms; another at 130 ms gives the next at 230 ms.
        if (!isWaiting) setTimeout(tell, REDRAW_MS);
        isWaiting = true;
      });
    }
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
      // A timer already running is not stopped; it finds no listeners, or tells those who have
      // joined since.
      if (listeners.size === 0) stop();
    };
  };
}

/**
 * Made once for the module. React subscribes anew whenever it gets a different subscribe function,
 * and a function made for each component would not share its timer with the others.
 */
const calmUploads = calmly(subscribeUploads);
const calmBatches = calmly(subscribeUploadBatches);

/**
 * React compares snapshots by identity, so `getUploads` has to return the same array while nothing
 * has changed; a new one on each call would redraw without end. The two hooks below depend on the
 * same rule.
 */
export const useUploads = (matterId?: MatterId): UploadRow[] =>
  useSyncExternalStore(calmUploads, () => getUploads(matterId));

export const useUploadRun = (matterId: MatterId): UploadRun =>
  useSyncExternalStore(calmUploads, () => getUploadRun(matterId));

export const useUploadBatches = (matterId?: MatterId): IntakeBatch[] =>
  useSyncExternalStore(calmBatches, () => getUploadBatches(matterId));

/**
 * Goes to both sources directly, without the wait of `calmly`, so the count is never late. As the
 * snapshot is a number, React redraws only when it differs.
 */
function subscribeBoth(listener: () => void): () => void {
  const stops = [subscribeUploads(listener), subscribeUploadBatches(listener)];
  return () => {
    for (const stop of stops) stop();
  };
}
export const useCloseGuardCount = (): number => useSyncExternalStore(subscribeBoth, getCloseGuardCount);

export function useUploadCallers(): UploadCallers {
  const { put: nativePut, withdraw: withdrawNativePut } = usePlatform().intake;
  const requestUpload = useAction(backend.storage.requestUploadUrl);
  const startMultipart = useAction(backend.storage.startMultipartUpload);
  const signPart = useAction(backend.storage.signUploadPart);
  const completeMultipart = useAction(backend.storage.completeMultipartUpload);
  const abortMultipart = useAction(backend.storage.abortMultipartUpload);
  const createDocument = useMutation(backend.documents.create);
  // Keeps one object for as long as none of the calls changes.
  return useMemo(
    () => ({
      requestUpload,
      startMultipart,
      signPart,
      completeMultipart,
      abortMultipart,
      createDocument,
      nativePut,
      withdrawNativePut,
    }),
    [
      requestUpload,
      startMultipart,
      signPart,
      completeMultipart,
      abortMultipart,
      createDocument,
      nativePut,
      withdrawNativePut,
    ],
  );
}

export function useIntakeDeps(matterId: MatterId): IntakeDeps {
  const client = useConvex();
  const { intake } = usePlatform();
  return useMemo(
    () => ({
      // A native file is known only by its path, so the platform hashes it: the path goes in as a
      // list of one, and the hash is looked up under that path in the result. Other files are
      // hashed from their content here.
      hash: async (file) =>
        isNativeRef(file) ? (await intake.hash([file.absPath]))[file.absPath] : sha256HexOfFile(file),
      // The matter is fixed into this query, which is why `matterId` stands among the
      // dependencies.
      checkDuplicates: (contentHashes) => client.query(backend.documents.checkDuplicates, { matterId, contentHashes }),
      enqueueUploads,
      enqueueNotices: enqueueUploadNotices,
    }),
    [client, intake, matterId],
  );
}
