import { Navigate } from "react-router";
import { useOwnEdition } from "../../platform/firm";
import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { ClientsDirectory } from "./clients-directory";

/** What “Clients” opens: the firm's list, or the company itself where a legal department has no other client. */
export function ClientsScreen() {
  const { activeOrg } = useUser();
  const { inHouse } = useOwnEdition();
  useCrumbs([{ label: "Clients" }]);
  if (inHouse) return <Navigate to="/company" replace />;
  if (!activeOrg) return <p className="px-(--page-edge) text-muted">No active firm.</p>;
  return <ClientsDirectory key={activeOrg._id} organizationId={activeOrg._id} />;
}
