/** What happens when somebody opens a matter or leaves it, and what its screens can do that others can't. */
import { useAction, useMutation } from "convex/react";
import { useEffect, useMemo } from "react";
import { useParams } from "react-router";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { reportError } from "../kit/report";
import { FirmOfMatter } from "../platform/firm";
import { PlatformProvider, usePlatform } from "../platform/platform";
import { CourtFormatFixHost } from "./court-fix/fix-host";
import { reopenCourtFormatOffer } from "./court-fix/offers";
import { MatterHeader } from "./header/matter-header";
import { MatterWorkspace } from "./matter-workspace";
import { removeDeletedPaper } from "./sync/remove-deleted-paper";
import { useFirmOfMatter } from "./use-firm-of-matter";

type MatterId = Id<"projects">;

/** The screen of one matter, with what only a matter's screens may do. */
export function MatterWorkspaceScreen() {
  const matterId = useParams().matterId as MatterId | undefined;
  const base = usePlatform();
  const platform = useMemo(
    () => ({
      ...base,
      deleteWorkspaceFile: (matterId: string, path: string) => removeDeletedPaper(api.workspace, matterId, path),
      openCourtFormatFix: reopenCourtFormatOffer,
    }),
    [base],
  );
  useMatterChores(matterId);
  const firmId = useFirmOfMatter(matterId);
  if (!matterId) return null;
  return (
    <PlatformProvider platform={platform}>
      <FirmOfMatter value={firmId}>
        <MatterWorkspace matterId={matterId} chrome={<MatterHeader matterId={matterId} />} />
        <CourtFormatFixHost matterId={matterId} />
      </FirmOfMatter>
    </PlatformProvider>
  );
}

/** What the backend does when the user arrives at a matter, and when they leave it. */
function useMatterChores(matterId: MatterId | undefined): void {
  const ensureManifests = useAction(backend.manifests.ensureForMatter);
  const release = useMutation(backend.matterAgentLock.release);
  useEffect(() => {
    if (!matterId) return;
    ensureManifests({ matterId }).catch((error: unknown) => reportError("matter-manifests", error, { matterId }));
    return () => {
      release({ matterId }).catch((error: unknown) => reportError("matter-agent-lock", error, { matterId }));
    };
  }, [matterId, ensureManifests, release]);
}
