/** A firm's clients, or the one company of an in-house legal department. */
import { useState } from "react";
import { Navigate, useParams } from "react-router";
import type { Id } from "../../backend/_generated/dataModel";
import { Spinner } from "../kit";
import { useEdition } from "../platform/firm";
import { NotHereYet } from "../platform/not-here-yet";
import { useUser } from "../platform/session/user";
import { useChrome, useCrumbs } from "../platform/top-bar-slots";
import { ClientHeader } from "./client-header";
import { ClientsDirectory } from "./directory/clients-directory";
import { ClientPage } from "./page/client-page";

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
  return partyId ? <ClientWithHeader partyId={partyId} /> : null;
}

export function CompanyScreen() {
  const { inHouse, companyPartyId, loading } = useFirmEdition();
  if (loading) return <Spinner className="m-6" />;
  if (!inHouse) return <Navigate to="/clients" replace />;
  if (!companyPartyId) {
    return <p className="px-6 text-muted">No company is on file for this legal department yet — contact support.</p>;
  }
  return <ClientWithHeader partyId={companyPartyId} />;
}

function ClientWithHeader({ partyId }: { partyId: PartyId }) {
  const [isNameInView, setIsNameInView] = useState(true);
  useChrome(<ClientHeader partyId={partyId} showsName={!isNameInView} />, [partyId, isNameInView]);
  return <ClientPage partyId={partyId} onNameInView={setIsNameInView} />;
}

/** What was read on one of the client's web sites. */
export function ClientWebsitesScreen() {
  const { partyId } = useParams();
  const { companyPartyId } = useFirmEdition();
  const id = (partyId ?? companyPartyId) as PartyId | undefined;
  useChrome(id ? <ClientHeader partyId={id} showsName /> : null, [id]);
  return (
    <div className="mx-auto max-w-page px-6 pt-1 pb-12">
      <NotHereYet title="This page" icon="clients" will="what Tolvo read on the website." />
    </div>
  );
}

function useFirmEdition() {
  const { activeOrg } = useUser();
  return useEdition(activeOrg && !activeOrg.isPersonal ? activeOrg._id : undefined);
}
