/*
 * Joins the member list, the viewer's own role and the invites into one object for the team page.
 * `people` stays undefined until the list arrives, while hasStaff is already false by then.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { useUser } from "../../platform/session/user";

/** The firm's roster as the viewer may see it. Tolvo's own staff are never on it. */
export function useTeam(organizationId: Id<"organizations">, canManage: boolean) {
  const members = useQuery(backend.organizationMembers.list, { organizationId });
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  // Without canManage the invites are not asked for and stay undefined.
  const invites = useQuery(backend.teamInvites.listByOrg, canManage ? { organizationId } : "skip");
  const active = members?.filter(({ status }) => status === "active");
  return {
    people: active?.filter((member) => !member.isTolvoStaff),
    hasStaff: active?.some((member) => member.isTolvoStaff) ?? false,
    viewer: { userId: useUser().user?._id, canManage, isOwner: role === "owner" },
    invites,
  };
}
