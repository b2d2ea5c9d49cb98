/** Who reads what stands on a matter: its team, and people from outside the firm who were let in. */
import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";

export function useSharedWith(matterId: Id<"projects">): string {
  const guests = useQuery(backend.projectMembers.listByMatter, { matterId });
  // Not known yet: whoever reads "your team" would write what no outsider may see.
  if (!guests) return "shared with everybody on the matter";
  // Guests read this, too, and the team isn't theirs.
  return guests.length > 0 ? "shared with the matter's team and guests" : "shared with your team";
}
