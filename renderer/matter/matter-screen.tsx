import { useAction, useMutation, useQuery } from "convex/react";
import { useEffect, useMemo } from "react";
import { useParams } from "react-router";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { reportError } from "../kit/report";
import { PlatformProvider, usePlatform } from "../platform/platform";
import { useUser } from "../platform/session/user";
import { CourtFormatFixHost } from "./court-fix/fix-host";
import { reopenCourtFormatOffer } from "./court-fix/offers";
import { MatterHeader } from "./header/matter-header";
import { MatterWorkspace } from "./matter-workspace";

type MatterId = Id<"projects">;

/** The screen of one matter, with what only a matter's screens may do. */
export function MatterWorkspaceScreen() {
  const matterId = useParams().matterId as MatterId | undefined;
  const base = usePlatform();
  const platform = useMemo(
    () => ({
      ...base,
      deleteWorkspaceFile: api.workspace.deleteFile,
      openCourtFormatFix: reopenCourtFormatOffer,
    }),
    [base],
  );
  useMatterChores(matterId);
  useFirmOfMatter(matterId);
  if (!matterId) return null;
  return (
    <PlatformProvider platform={platform}>
      <MatterWorkspace matterId={matterId} chrome={<MatterHeader matterId={matterId} />} />
      <CourtFormatFixHost matterId={matterId} />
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

/** After a change of firm, Back leads to matters of the one before: whoever opens them works in that firm again. */
function useFirmOfMatter(matterId: MatterId | undefined): void {
  const firmId = useQuery(backend.projects.get, matterId ? { matterId } : "skip")?.organizationId;
  const { orgs, activeOrg } = useUser();
  const enterFirm = useMutation(backend.users.setActiveOrganization);
  const isOutside = firmId !== activeOrg?._id && orgs?.some(({ _id }) => _id === firmId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: on arrival only, since a change of firm begins on the old one's matter
  useEffect(() => {
    if (!firmId || !isOutside) return;
    enterFirm({ organizationId: firmId }).catch((error) =>
      reportError("firm-switcher", error, { organizationId: firmId }),
    );
  }, [firmId]);
}
