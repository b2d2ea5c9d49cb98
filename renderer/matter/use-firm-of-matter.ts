import { useQuery } from "convex/react";
import { useEffect } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { reportError } from "../kit/report";
import { useEnterFirm, useUser } from "../platform/session/user";

/**
 * Opening a matter of another firm switches the user to that firm: after a change of firm, Back leads to matters of the
 * one before. Tells which firm it is.
 */
export function useFirmOfMatter(matterId: Id<"projects"> | undefined): Id<"organizations"> | undefined {
  const firmId = useQuery(backend.projects.get, matterId ? { matterId } : "skip")?.organizationId;
  const { orgs, activeOrg } = useUser();
  const enterFirm = useEnterFirm();
  const isOutside = firmId !== activeOrg?._id && orgs?.some(({ _id }) => _id === firmId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: on arrival only, since a change of firm begins on the old one's matter
  useEffect(() => {
    if (!firmId || !isOutside) return;
    enterFirm({ organizationId: firmId }).catch((error) =>
      reportError("firm-switcher", error, { organizationId: firmId }),
    );
  }, [firmId]);
  return firmId;
}
