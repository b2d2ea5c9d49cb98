/*
 * Gathers through live queries what a matter is connected with, and turns the lists into rows with
 * relatedRows. Queries that are still loading pass undefined along, so the rows fill up as answers
 * arrive. The raw lists are returned beside the rows, together with the user's rights.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { useEdition } from "../../platform/firm";
import { isGuest, mayWork } from "../../platform/matter/matter-rights";
import { relatedRows } from "./related-rows";

/** Which pools, links and matters of the same client a matter has, and whether the user may connect it with more. */
export function useConnections(matterId: Id<"projects">) {
  const matter = useQuery(backend.projects.get, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const links = useQuery(backend.matterAssociations.listForMatter, { matterId });
  // Empty until the links have loaded; then the query below gets new arguments. A linked matter
  // that slips in before that is dropped by relatedRows as a duplicate.
  const excludeIds = (links ?? []).map(({ otherMatter }) => otherMatter._id);
  const sameClient = useQuery(backend.matterAssociations.listSameClientMatters, { matterId, excludeIds });
  const pools = useQuery(backend.matterPools.listForMatter, { matterId });
  const library = useQuery(backend.clientLibrary.forMatter, { matterId });
  const firmMatters = useQuery(backend.projects.list, matter ? { organizationId: matter.organizationId } : "skip");
  const edition = useEdition(matter?.organizationId);
  const rows = relatedRows({ pools, links, sameClient, firmMatters }, edition.say);
  // Access that is still loading counts as not of the firm.
  const isOfFirm = Boolean(access) && !isGuest(access);
  return { matter, edition, isOfFirm, mayConnect: mayWork(access), links, pools, sameClient, library, rows };
}
