/** Leads the owners and admins of a firm to its AI usage on the web site; nobody else sees it. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { LinkButton } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { siteName } from "../../platform/web";
import { OneSetting } from "../one-setting";

export function Usage() {
  const say = useSay();
  const { activeOrg } = useUser();
  const { openWeb } = usePlatform();
  // A personal organization counts as no firm, just like having none active.
  const firm = activeOrg && !activeOrg.isPersonal ? activeOrg : undefined;
  // Hooks must run on each render, so "skip" holds the query back when there is no firm. The role
  // is then undefined, the same as while it loads, and the next line renders nothing in both
  // cases.
  const role = useQuery(backend.organizationMembers.myRole, firm ? { organizationId: firm._id } : "skip");
  if (role !== "owner" && role !== "admin") return null;
  return (
    <OneSetting
      title="Usage"
      about={firm?.name || say("Your firm")}
      action={<LinkButton onClick={() => openWeb("/usage")}>View usage →</LinkButton>}
    >
      AI usage by team member — the full breakdown lives on {siteName()}.
    </OneSetting>
  );
}
