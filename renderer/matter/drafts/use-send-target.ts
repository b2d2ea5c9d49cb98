import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";

export type SendTarget = { _id: Id<"projects">; name: string };

/** Where the firm only watches a matter, its papers go to the related one in which it acts. */
export function useSendTarget(matterId: Id<"projects">): SendTarget | undefined {
  const isObserved = useQuery(backend.projects.get, { matterId })?.firmRole === "observer";
  const links = useQuery(backend.matterAssociations.listForMatter, isObserved ? { matterId } : "skip");
  return links
    ?.map(({ otherMatter }) => otherMatter)
    .find(({ firmRole, status }) => firmRole !== "observer" && status !== "archived");
}
