import { useConvex, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { courtFormatOffers } from "../../editor/court-format/offers";
import { reportError } from "../../kit/report";
import { syncFailures } from "../../platform/sync-failures";
import { firstReportOfVersion } from "./reported-versions";
import { createWorkProductSync } from "./work-product";

/** Carries what the assistant writes on this computer to the firm for as long as the matter is shown. */
export function useSyncWorkProduct(matterId: Id<"projects">): void {
  const client = useConvex();
  const [reconciledId, setReconciledId] = useState<string>();
  // A long list, which is needed once for each opening: nobody should pay for its every change.
  const isDone = reconciledId === matterId;
  const cloud = useQuery(backend.documents.listGeneratedForReconcile, isDone ? "skip" : { matterId });

  const open = useMemo(() => {
    const sync = createWorkProductSync({
      matterId,
      client,
      failures: syncFailures,
      isFirstReport: firstReportOfVersion,
      files: api.workspace,
      put: api.file.put,
      alone: (place, work) => navigator.locks.request(place, work),
      onSaved: (file) => courtFormatOffers.noteSaved(matterId, file),
    });
    return { sync, watching: Promise.resolve() };
  }, [matterId, client]);

  useEffect(() => {
    const report = (error: unknown) => reportError("work-product-watcher", error, { matterId });
    const stopHearing = api.workspace.onFileEvent((event) => void open.sync.handleEvent(event));
    const stopSettling = api.workspace.onTurnSettled((turn) => courtFormatOffers.turnSettled(turn.matterId));
    const stopRetrying = syncFailures.registerSyncRetrier(async (ofMatter, file) => {
      if (ofMatter === matterId) await open.sync.upload(file);
    });
    open.watching = api.workspace.watch(matterId).catch(report);
    return () => {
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
}
