/*
 * Shows the active firm's matters, or a short line when there is none.
 */
import { MattersDirectory } from "../../clients/matters-directory";
import { useUser } from "../session/user";
import { useCrumbs } from "../shell/top-bar-slots";

export function MattersList() {
  const { activeOrg } = useUser();
  useCrumbs([{ label: "Matters" }]);
  if (!activeOrg) return <p className="px-6 text-muted">No active firm.</p>;
  // The key mounts the directory anew for another firm, so no state carries over from the last
  // one.
  return <MattersDirectory key={activeOrg._id} organizationId={activeOrg._id} />;
}
