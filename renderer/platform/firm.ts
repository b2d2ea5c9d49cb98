import { useQuery } from "convex/react";
import { createContext, useContext } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { SAY, type Say } from "../../shared/edition-words";
import { editionOf, editionProfile } from "../../shared/editions";
import { runsFirm } from "../../shared/matters/roles";
import { useUser } from "./session/user";

/** The firm the user works in; undefined while loading, null for somebody without a firm. */
export function useActiveFirm() {
  const { user, orgs } = useUser();
  if (!user || !orgs) return { firm: undefined, canManage: false };
  const firms = orgs.filter((organization) => !organization.isPersonal);
  const firm = firms.find(({ _id }) => _id === user.activeOrganizationId) ?? firms[0] ?? null;
  return { firm, canManage: runsFirm(firm?.role) };
}

/** Law firm or in-house legal department, with the words and surfaces of each. */
export function useEdition(organizationId: Id<"organizations"> | undefined) {
  const seat = useQuery(backend.organizationMembers.mySeat, organizationId ? { organizationId } : "skip");
  // The list of the user's places is there before any screen; only guests have to wait for their seat.
  const place = useUser().orgs?.find(({ _id }) => _id === organizationId);
  const edition = editionOf((seat === undefined ? place : seat)?.edition);
  return {
    edition,
    profile: editionProfile(edition),
    /** For texts that stand there for both editions. */
    say: SAY[edition],
    inHouse: edition === "in_house",
    companyPartyId: seat?.companyPartyId,
    companyName: seat?.companyName,
    loading: organizationId !== undefined && seat === undefined,
  };
}

/** Whose matter is on the screen: its guests have another firm, or none. */
export const FirmOfMatter = createContext<Id<"organizations"> | undefined>(undefined);

/** Of the place the user works in; on a matter, of the firm or company that it belongs to. */
export function useOwnEdition() {
  const { activeOrg } = useUser();
  const own = activeOrg && !activeOrg.isPersonal ? activeOrg._id : undefined;
  return useEdition(useContext(FirmOfMatter) ?? own);
}

export const useSay = (): Say => useOwnEdition().say;
