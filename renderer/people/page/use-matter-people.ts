import { useMutation, useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { runsMatter } from "../../../shared/matters/roles";
import { useEdition } from "../../platform/firm";
import { isGuest, isMatterAdmin } from "../../platform/matter/matter-rights";
import type { TeamRole } from "../team-roles";
import { groupParties, type PartyOnMatter } from "./people-by-side";
import { removalText } from "./removal-text";

/**
 * Who is on the matter, which client is a co-client, and what changes it. Until the answer is here the controls show:
 * the backend refuses.
 */
export function useMatterPeople(matterId: Id<"projects">) {
  const matter = useQuery(backend.projects.get, { matterId });
  const parties = useQuery(backend.matterParties.list, { matterId });
  const team = useQuery(backend.matterTeam.list, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const removeParty = useMutation(backend.matterParties.remove);
  const unassign = useMutation(backend.matterTeam.unassign);
  const { inHouse, companyPartyId, profile, say } = useEdition(matter?.organizationId);
  const groups = useMemo(() => parties && groupParties(parties), [parties]);
  return {
    organizationId: matter?.organizationId,
    mayEdit: !isGuest(access),
    /** Support staff let nobody else in. */
    mayInvite: !access || access.source === "team",
    /** Whose place on the team the user may change: their own, and those of matter admins only as one. */
    mayChangePlace: (role: TeamRole) => !isGuest(access) && (!access || isMatterAdmin(access) || !runsMatter(role)),
    /** Every matter of a legal department is its company's. */
    mayRemove: ({ partyId }: PartyOnMatter) => !inHouse || partyId !== companyPartyId,
    removalText: (place: PartyOnMatter) =>
      removalText(place, {
        say,
        hasChecks: profile.surfaces.conflicts,
        isObserver: matter?.firmRole === "observer",
      }),
    team,
    groups,
    /** A second client stands beside the one whom the matter names. */
    isCoClient: ({ partyId }: PartyOnMatter) => matter?.clientPartyId !== undefined && matter.clientPartyId !== partyId,
    removeParty: (id: Id<"matterParties">) => removeParty({ id }),
    removeMember: (userId: Id<"users">) => unassign({ matterId, userId }),
  };
}
