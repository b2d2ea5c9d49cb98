/** Who reads what stands on a matter: its team, and people from outside the firm who were let in. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";

export function useSharedWith(matterId: Id<"projects">): string {
  const guests = useQuery(backend.projectMembers.listByMatter, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  return readersOf(guests, access);
}

export function readersOf(guests?: readonly unknown[], access?: { sharedBy?: string } | null): string {
  // Not known yet: whoever reads "your team" would write what no outsider may see.
  if (!guests || !access) return "shared with everybody on the matter";
  // To a guest the team is strangers, and may be the other side's.
  if (access.sharedBy) return `shared with ${access.sharedBy} and the matter's guests`;
  return guests.length > 0 ? "shared with the matter's team and guests" : "shared with your team";
}
