import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { isGuest, mayWork } from "../platform/matter-rights";

/** What to offer on the matter's pages; the backend checks each change itself. While it is out, everything is offered. */
export function useMayWrite(matterId: Id<"projects">): { mayWrite: boolean; isOfFirm: boolean } {
  const access = useQuery(backend.projects.myAccess, { matterId });
  const mayWrite = !access || mayWork(access);
  return { mayWrite, isOfFirm: mayWrite && !isGuest(access) };
}
