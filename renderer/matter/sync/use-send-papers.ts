import { useConvex, useQuery } from "convex/react";
import { useCallback, useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { baseName } from "../../../shared/file-names";
import { useLatest } from "../../kit/held-values";
import { notify } from "../../kit/layers/passing-notices";
import { reportError } from "../../kit/report";
import { useSay } from "../../platform/firm";
import { useCorpusLite } from "../../platform/matter/lite-docs";
import { syncFailures } from "../../platform/sync-failures";
import { courtFormatOffers } from "../court-fix/offers";
import { firstReportOfVersion } from "./reported-versions";
import { createWorkProductSync } from "./send-papers";

const FOLLOW_AGAIN_MS = 20_000;

/** By matter, how often it is shown in this window. */
const shown = new Map<string, number>();

/** Carries what the assistant writes on this computer to the firm for as long as the matter is shown. */
export function useSyncWorkProduct(matterId: Id<"projects">): void {
  const openSync = useOpenSync();
  const [reconciledId, setReconciledId] = useState<string>();
  // A long list, which is needed once for each opening: nobody should pay for its every change.
  const isDone = reconciledId === matterId;
  const cloud = useQuery(backend.documents.listGeneratedForReconcile, isDone ? "skip" : { matterId });
  const open = useMemo(() => ({ sync: openSync(matterId), watching: Promise.resolve() }), [matterId, openSync]);

  useEffect(() => {
    const report = (error: unknown) => reportError("work-product-watcher", error, { matterId });
    const stopHearing = api.workspace.onFileEvent((event) => void open.sync.handleEvent(event));
    const stopSettling = api.workspace.onTurnSettled((turn) => courtFormatOffers.turnSettled(turn.matterId));
    const stopRetrying = syncFailures.registerSyncRetrier(async (ofMatter, file) => {
      if (ofMatter === matterId) await open.sync.upload(file);
    });
    open.watching = api.workspace.watch(matterId).catch(report);
    shown.set(matterId, (shown.get(matterId) ?? 0) + 1);
    return () => {
      shown.set(matterId, (shown.get(matterId) ?? 1) - 1);
      stopHearing();
      stopSettling();
      stopRetrying();
      api.workspace.unwatch(matterId).catch(report);
    };
  }, [matterId, open]);

  useEffect(() => {
    if (!cloud?.readable) return;
    setReconciledId(matterId);
    // Only after the watcher has begun: what is written in between would escape both.
    void open.watching.then(() => open.sync.reconcile(cloud));
  }, [cloud, matterId, open]);

  const { rows, complete } = useCorpusLite(matterId);
  useEffect(() => {
    if (!complete || !rows) return;
    const live = rows.flatMap(({ _id: documentId, sourcePath, besides, createdAt, contentUpdatedAt = createdAt }) =>
      sourcePath ? [{ documentId, sourcePath, besides, contentUpdatedAt }] : [],
    );
    const follow = () => void open.sync.follow(live);
    follow();
    // What was being worked on here comes once that has ended.
    const timer = setInterval(follow, FOLLOW_AGAIN_MS);
    return () => clearInterval(timer);
  }, [rows, complete, open]);
}

/** Carries to the firm what a turn has written whose user has turned to something else: nobody waits for him to return. */
export function FinishedPapersHost() {
  const openSync = useOpenSync();
  const client = useConvex();
  useEffect(
    () =>
      api.workspace.onTurnSettled(async (turn) => {
        const matterId = turn.matterId as Id<"projects">;
        if (shown.get(matterId)) return;
        try {
          const local = await api.workspace.listGenerated(matterId);
          const cloud = await client.query(backend.documents.listGeneratedForReconcile, { matterId });
          if (cloud.readable) await openSync(matterId).reconcile(cloud, local);
        } catch (error) {
          reportError("work-product-reconcile", error, { matterId });
        }
      }),
    [client, openSync],
  );
  return null;
}

function useOpenSync() {
  // Known late, the words must not begin the work anew: the list that it begins with is read only once.
  const say = useLatest(useSay());
  const client = useConvex();
  return useCallback(
    (matterId: Id<"projects">) =>
      createWorkProductSync({
        matterId,
        client,
        failures: syncFailures,
        isFirstReport: firstReportOfVersion,
        files: api.workspace,
        alone: (place, work) => navigator.locks.request(place, work),
        onSaved: (file) => courtFormatOffers.noteSaved(matterId, file),
        onChangedTwice: (path, otherPath) =>
          // Whoever was away when it happened has to find it as well: it stays until it is closed.
          notify(
            `Two people changed “${baseName(path)}” at the same time. Both texts are kept: the other one is “${baseName(otherPath)}”.`,
            { tone: "bad" },
          ),
        onRenamed: ({ fileName }, path) =>
          notify(`“${fileName}” is called “${baseName(path)}” now. What you wrote is saved there.`),
        onSavedAs: ({ fileName }, name) =>
          notify(say.current`“${fileName}” is the firm’s. Your version stands beside it as “${name}”.`),
      }),
    [client, say],
  );
}
