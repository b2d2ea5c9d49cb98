/*
 * Draws the lead picker and, below it, a row for each other person on the roster with a tick box
 * and a role. It keeps no state: choices go to setLead and setRole of the team, and the rows are
 * worked out again from the roster, lead and others that come back. An empty role means not on the
 * team, so the tick, the highlight and the role list all follow from that one value.
 */
import { CheckBox, Select, SelectField } from "../../kit";
import { personName, TEAM_ROLE_LABEL, teamRolesFor } from "../team-roles";
import { roleOnTeam, usualRole } from "./new-matter-rules";
import type { NewMatter } from "./use-new-matter";
import type { NewTeam } from "./use-new-team";

/** Who leads the matter, and who else works on it. */
export function TeamStep({ flow, team }: { flow: NewMatter; team: NewTeam }) {
  const { roster, lead, others } = team;
  const roles = teamRolesFor(flow.inHouse);
  // The lead gets no row. A role still recorded for that person does no harm when changes are
  // worked out, since teamChanges skips the lead.
  const rest = roster.filter(({ userId }) => userId !== lead);
  return (
    <>
      <SelectField
        label="Lead attorney"
        data-first-focus=""
        value={lead ?? ""}
        onChange={(chosen) => team.setLead(roster.find(({ userId }) => userId === chosen)?.userId)}
        options={roster.map((member) => ({ value: member.userId, label: personName(member) }))}
      />
      {rest.length > 0 && (
        <fieldset className="grid grid-cols-[minmax(0,1fr)] gap-1.5">
          <legend className="mb-1.5 text-ui font-semibold">
            Team <span className="font-normal text-muted">(optional)</span>
          </legend>
          <ul className="overflow-clip rounded-card border border-line">
            {rest.map((member) => {
              // The person opening the matter cannot untick themselves, but can still pick another
              // role.
              const isSelf = member.userId === flow.userId;
              // With no recorded role, one's own row falls back to "second_chair" and anybody
              // else's to empty, so handing over the lead shows oneself ticked.
              const role = roleOnTeam(others.get(member.userId), isSelf);
              // Ticking a box gives this role at first: "paralegal" for a paralegal seat,
              // otherwise "second_chair". It is also the fallback if a chosen value matches no
              // offered role.
              const usual = usualRole(member);
              return (
                <li
                  key={member.userId}
                  className={`flex min-h-11 items-center gap-3 border-t border-line px-3.5 py-1 first:border-t-0 ${
                    role ? "bg-action-soft" : ""
                  }`}
                >
                  <span className="min-w-0 flex-1">
                    <CheckBox
                      checked={role !== ""}
                      disabled={isSelf}
                      onChange={(isTicked) => team.setRole(member.userId, isTicked ? usual : "")}
                    >
                      <span className="min-w-0 wrap-anywhere">{personName(member)}</span>
                    </CheckBox>
                  </span>
                  {role && (
                    <Select
                      look="row"
                      aria-label={`Role of ${personName(member)}`}
                      className="w-36"
                      value={role}
                      onChange={(chosen) => team.setRole(member.userId, roles.find((id) => id === chosen) ?? usual)}
                      options={roles.map((id) => ({ value: id, label: TEAM_ROLE_LABEL[id] }))}
                    />
                  )}
                </li>
              );
            })}
          </ul>
        </fieldset>
      )}
    </>
  );
}
