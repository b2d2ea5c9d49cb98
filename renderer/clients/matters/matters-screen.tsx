/** What “Matters” opens: the matters of the firm that the user works in. */
import { useSay } from "../../platform/firm";
import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { MattersDirectory } from "./matters-directory";

export function MattersList() {
  const say = useSay();
  const { activeOrg } = useUser();
  useCrumbs([{ label: "Matters" }]);
  if (!activeOrg) return <p className="px-(--page-edge) text-muted">{say("No active firm.")}</p>;
  return <MattersDirectory key={activeOrg._id} organizationId={activeOrg._id} />;
}
