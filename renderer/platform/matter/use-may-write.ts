import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { mayAdd, mayErase, mayWork } from "./matter-rights";

/** What to offer on a matter's pages and papers; the backend checks each change itself. While it is out, everything is offered. */
export function useMayWrite(matterId: Id<"projects"> | undefined): Record<"mayWrite" | "mayAdd" | "mayErase", boolean> {
  const access = useQuery(backend.projects.myAccess, matterId ? { matterId } : "skip");
  return {
    mayWrite: !access || mayWork(access),
    mayAdd: !access || mayAdd(access),
    mayErase: !access || mayErase(access),
  };
}
