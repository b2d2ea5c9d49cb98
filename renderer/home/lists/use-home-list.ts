import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";

/** The place of a list that belongs to Today, and what its questions to the backend take; "skip" without an organisation. */
export function useHomeList(title: string): { organizationId: string } | "skip" {
  useCrumbs([{ label: "Today", to: "/today" }, { label: title }]);
  const { activeOrg } = useUser();
  return activeOrg ? { organizationId: activeOrg._id } : "skip";
}
