/** Who may change whose role in the firm, and who can be suspended: never an owner, and never oneself. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";

export type FirmMember = FunctionReturnType<typeof backend.organizationMembers.list>[number];
export type FirmRole = FirmMember["role"];

/** Who looks at the roster. */
export type Viewer = { userId: string | undefined; canManage: boolean; isOwner: boolean };

export const displayName = ({ name, email }: { name?: string; email: string }): string => name || email;

const isManaged = (viewer: Viewer, member: Pick<FirmMember, "userId" | "role">) =>
  viewer.canManage && member.userId !== viewer.userId && (member.role !== "owner" || viewer.isOwner);

/** The roles the viewer may give the member; none when only a badge is shown. */
export function roleChoices(viewer: Viewer, member: Pick<FirmMember, "userId" | "role">): FirmRole[] {
  if (!isManaged(viewer, member)) return [];
  return viewer.isOwner ? ["member", "admin", "owner"] : ["member", "admin"];
}

/** An owner is given another role first: so the firm never loses its last one. */
export const canSuspend = (viewer: Viewer, member: Pick<FirmMember, "userId" | "role">): boolean =>
  isManaged(viewer, member) && member.role !== "owner";
