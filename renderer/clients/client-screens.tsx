/** A firm's clients, or the one company of an in-house legal department. */
import { Navigate, useParams } from "react-router";
import type { Id } from "../../backend/_generated/dataModel";
import { Spinner } from "../kit";
import { useEdition } from "../platform/firm";
import { NotHereYet } from "../platform/not-here-yet";
import { useUser } from "../platform/session/user";
import { useChrome, useCrumbs } from "../platform/top-bar-slots";
import { ClientHeader } from "./client-header";
import { ClientsDirectory } from "./directory/clients-directory";

type PartyId = Id<"parties">;

export function ClientsScreen() {
  const { activeOrg } = useUser();
  const { inHouse } = useFirmEdition();
  useCrumbs([{ label: "Clients" }]);
  if (inHouse) return <Navigate to="/company" replace />;
  if (!activeOrg) return <p className="px-6 text-muted">No active firm.</p>;
  return <ClientsDirectory key={activeOrg._id} organizationId={activeOrg._id} />;
}

export function ClientDetailScreen() {
  const partyId = useParams().partyId as PartyId | undefined;
  useClientChrome(partyId);
  return partyId ? <ClientPage /> : null;
}

export function CompanyScreen() {
  const { inHouse, companyPartyId, loading } = useFirmEdition();
  useClientChrome(companyPartyId);
  if (loading) return <Spinner className="m-6" />;
  if (!inHouse) return <Navigate to="/clients" replace />;
  if (!companyPartyId) {
    return <p className="px-6 text-muted">No company is on file for this legal department yet — contact support.</p>;
  }
  return <ClientPage />;
}

const ClientPage = () => (
  <div className="mx-auto max-w-page px-6 pt-1 pb-12">
    <NotHereYet title="This page" icon="clients" will="details, people, matters and files." />
  </div>
);

function useFirmEdition() {
  const { activeOrg } = useUser();
  return useEdition(activeOrg && !activeOrg.isPersonal ? activeOrg._id : undefined);
}

function useClientChrome(partyId: PartyId | undefined): void {
  useChrome(partyId ? <ClientHeader partyId={partyId} /> : null, [partyId]);
}
