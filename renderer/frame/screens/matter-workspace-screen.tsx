/*
 * Shows the workspace for the matter in the address, and releases that matter's agent lock when
 * the user goes elsewhere. Nothing here takes the lock; this screen only gives it up.
 */
import { useMutation } from "convex/react";
import { useEffect } from "react";
import { useParams } from "react-router";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { MatterHeader } from "../../matter/matter-header";
import { MatterWorkspace } from "../../matter/matter-workspace";
import { reportError } from "../session/report";

/** The screen of one matter, and what the backend has to know when the user leaves it. */
export function MatterWorkspaceScreen() {
  // The cast checks nothing: whatever stands in the address goes to the backend as an id.
  const matterId = useParams().matterId as Id<"projects"> | undefined;
  const release = useMutation(api.matterAgentLock.release);
  // The cleanup keeps the id it was set up with. Going from matter A to matter B therefore
  // releases A, even if this component stays mounted.
  useEffect(() => {
    if (!matterId) return;
    return () => {
      // The screen is already going away, so a failure can only be reported.
      release({ matterId }).catch((error: unknown) => reportError("matter-agent-lock", error, { matterId }));
    };
  }, [matterId, release]);
  return matterId ? <MatterWorkspace matterId={matterId} chrome={<MatterHeader matterId={matterId} />} /> : null;
}
