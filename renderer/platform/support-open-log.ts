/** A firm that lets support staff in reads in its own log when they looked. */
import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { reportOnly, useLatest } from "../kit";
import { useUser } from "./session/user";

const WINDOW_MS = 30 * 60_000;

/** When each firm, or matter of a firm, was last written down by this window. */
const reported = new Map<string, number>();

/** Writes down that somebody opened the firm, or one of its matters, through support access; twice an hour at most. */
export function useSupportOpenLog(on: boolean, organizationId?: Id<"organizations">, matterId?: Id<"projects">): void {
  const recordOpen = useLatest(useMutation(backend.supportAccess.recordOpen));
  useEffect(() => {
    if (!on || !organizationId) return;
    const key = `${organizationId}:${matterId ?? ""}`;
    const now = Date.now();
    if ((reported.get(key) ?? 0) > now - WINDOW_MS) return;
    reported.set(key, now);
    recordOpen.current({ organizationId, ...(matterId && { matterId }) }).catch((error) => {
      reported.delete(key);
      reportOnly("support-open-log", { matter: matterId ? "yes" : "no" })(error);
    });
  }, [on, organizationId, matterId, recordOpen]);
}

export function SupportOpenLog(): null {
  const { user, orgs } = useUser();
  const active = orgs?.find(({ _id }) => _id === user?.activeOrganizationId);
  useSupportOpenLog(active?.supportAccess === true, active?._id);
  return null;
}
