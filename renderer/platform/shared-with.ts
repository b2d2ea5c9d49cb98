/** Who reads what stands on a matter: its team, and people from outside the firm who were let in. */
import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";

export function useSharedWith(matterId: Id<"projects">): string {
  const guests = useQuery(backend.projectMembers.listByMatter, { matterId }) ?? [];
  return `shared with your team${guests.length > 0 ? " and the matter's guests" : ""}`;
}
