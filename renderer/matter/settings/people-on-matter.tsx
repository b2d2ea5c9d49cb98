/*
 * Shows one read-only list made of two live queries: the matter's team, and those of its parties
 * that are co-counsel or opposing counsel. Both are brought to the same shape of id, role and
 * name, and nothing is listed until both have answered. Changes are made elsewhere, in the
 * "people" section that the button opens.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, PlainButton } from "../../kit";
import { TEAM_ROLE_LABEL, TEAM_ROLES } from "../../people/team-roles";
import { useSay } from "../../platform/firm";
import { goSection } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";

/**
 * The place in this list is the sort key, with the lead attorney at 0. A role missing here gets -1
 * from `indexOf` and would stand before the lead.
 */
const TEAM_ORDER = ["lead_attorney", ...TEAM_ROLES];
/**
 * Picks which party roles are shown, and in which order: a client among the parties is left out.
 */
const COUNSEL = ["co_counsel", "opposing_counsel"];
/**
 * A role without a label here is shown with its underscores turned into spaces, as "some_role"
 * becomes "some role".
 */
const ROLE_LABEL: Readonly<Record<string, string>> = {
  ...TEAM_ROLE_LABEL,
  co_counsel: "Co-counsel",
  opposing_counsel: "Opposing counsel",
};

/** Who works on the matter, and the counsel beside and against them; to read only. */
export function PeopleOnMatter({ matterId }: { matterId: Id<"projects"> }) {
  const say = useSay();
  const platform = usePlatform();
  const team = useQuery(backend.matterTeam.list, { matterId });
  const parties = useQuery(backend.matterParties.list, { matterId });
  // Stays undefined while either query is loading, which is not the same as an empty list.
  // `filter` makes a new array, so `sort` doesn't reorder the query's own result. A member without
  // a user is dropped; one without first and last name goes by the email, or else by a dash.
  const rows = team &&
    parties && [
      ...team
        .filter(({ user }) => user)
        .sort((a, b) => TEAM_ORDER.indexOf(a.role) - TEAM_ORDER.indexOf(b.role))
        .map(({ _id, role, user }) => ({
          id: _id as string,
          role: role as string,
          name: [user?.firstName, user?.lastName].filter(Boolean).join(" ") || user?.email || "—",
        })),
      ...COUNSEL.flatMap((wanted) =>
        parties.flatMap(({ _id, role, party }) =>
          role === wanted && party ? [{ id: _id as string, role: wanted, name: party.name }] : [],
        ),
      ),
    ];
  // A count of 0 is passed as undefined.
  return (
    <section className="grid gap-3">
      <GroupHead label="People — who is on it" count={rows?.length || undefined}>
        <PlainButton size="sm" look="soft" onClick={() => goSection(platform, "people")}>
          Manage people →
        </PlainButton>
      </GroupHead>
      <section
        aria-label="People on the matter"
        className="max-h-37 overflow-y-auto rounded-control border border-line"
      >
        {!rows && <p className="px-3 py-2 text-muted">…</p>}
        {rows?.length === 0 && (
          <p className="px-3 py-2 text-muted">No one assigned yet — add them with “Manage people”.</p>
        )}
        {rows && rows.length > 0 && (
          <ul className="divide-y divide-line">
            {rows.map(({ id, role, name }) => (
              <li key={id} className="flex h-9 items-center gap-4 px-3">
                <span className="w-36 flex-none text-ui text-muted">
                  {say(ROLE_LABEL[role] ?? role.replaceAll("_", " "))}
                </span>
                <span className="min-w-0 truncate" title={name}>
                  {name}
                </span>
              </li>
            ))}
          </ul>
        )}
      </section>
      <p className="text-small text-muted">
        Read-only here. Roles, guests and the other side are managed on Details → People.
      </p>
    </section>
  );
}
