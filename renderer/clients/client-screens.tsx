/** The page of one client, or of the company that an in-house legal department works for. */
import { useState } from "react";
import { Navigate, useParams } from "react-router";
import type { Id } from "../../backend/_generated/dataModel";
import { Spinner } from "../kit";
import { CompanyWebsitesPage } from "../knowledge/websites/company-websites-page";
import { useOwnEdition } from "../platform/firm";
import { useChrome } from "../platform/top-bar-slots";
import { ClientHeader } from "./client-header";
import { ClientPage } from "./page/client-page";

/**
 * Finds out which party a route is about, from the address or from the user's own edition, and
 * shows that party's page under a matching header. The client and the company routes meet in
 * `ClientWithHeader`, where the page reports whether its name is in view and the header shows the
 * opposite.
 */
type PartyId = Id<"parties">;

export function ClientDetailScreen() {
  const partyId = useParams().partyId as PartyId | undefined;
  return partyId ? <ClientWithHeader partyId={partyId} /> : null;
}

export function CompanyScreen() {
  const { inHouse, companyPartyId, loading } = useOwnEdition();
  // Stands before the other checks: an edition that is still loading must not send the user off to
  // the client list.
  if (loading) return <Spinner className="m-6" />;
  if (!inHouse) return <Navigate to="/clients" replace />;
  if (!companyPartyId) {
    return (
      <p className="px-(--page-edge) text-muted">
        No company is on file for this legal department yet — contact support.
      </p>
    );
  }
  return <ClientWithHeader partyId={companyPartyId} />;
}

function ClientWithHeader({ partyId }: { partyId: PartyId }) {
  // Starts as true, so the header does not repeat the name before the page has reported.
  const [isNameInView, setIsNameInView] = useState(true);
  useChrome(<ClientHeader partyId={partyId} showsName={!isNameInView} />, [partyId, isNameInView]);
  return <ClientPage partyId={partyId} onNameInView={setIsNameInView} />;
}

/** What was read on one of the client's web sites. */
export function ClientWebsitesScreen() {
  const { partyId } = useParams();
  const { companyPartyId } = useOwnEdition();
  // The address goes first, the company second. Only a client from the address gets a `backTo`
  // below.
  const id = (partyId ?? companyPartyId) as PartyId | undefined;
  // Called before the early return, because hooks must run in the same order at every render;
  // without a party it gets null.
  useChrome(id ? <ClientHeader partyId={id} showsName /> : null, [id]);
  if (!id) return null;
  return <CompanyWebsitesPage partyId={id} backTo={partyId ? `/clients/${partyId}?tab=knowledge` : undefined} />;
}
