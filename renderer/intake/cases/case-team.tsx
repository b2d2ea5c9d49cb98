/** Who works on the matters that an import opens. */
import { X } from "lucide-react";
import { plainLetters } from "../../../shared/text/plain-letters";
import { GroupHead } from "../../kit";
import { TEAM_ROLE_LABEL, type TeamRole, teamRolesFor } from "../../people/team-roles";
import { useSay } from "../../platform/firm";
import { TypeAhead } from "./type-ahead";
import type { ImportWizard } from "./use-import-wizard";

const MAX_LISTED = 8;

export function CaseTeam({ wizard }: { wizard: ImportWizard }) {
  const say = useSay();
  const { members, team, includesSelf, userId, removeMember, setRole } = wizard;
  const free = members.filter((member) => (member.userId === userId ? !includesSelf : !team.has(member.userId)));
  return (
    <section className="grid gap-2">
      <GroupHead label="People on these cases" />
      <div className="flex flex-wrap items-center gap-2">
        {includesSelf && userId && (
          <PersonChip name={`${wizard.selfName} · you`} onRemove={() => removeMember(userId)} />
        )}
        {members.map(({ userId: id, name, email }) => {
          const role = team.get(id);
          if (!role) return null;
          return (
            <PersonChip
              key={id}
              name={name || email}
              role={role}
              roles={["lead_attorney", ...teamRolesFor(wizard.inHouse)]}
              onRole={(next) => setRole(id, next)}
              onRemove={() => removeMember(id)}
            />
          );
        })}
        <TypeAhead
          label={say("Add a firm member to all cases")}
          placeholder="Add person…"
          className="w-44"
          entriesFor={(typed) => {
            const wanted = plainLetters(typed);
            return free
              .filter(({ name, email }) => plainLetters(`${name}\n${email}`).includes(wanted))
              .slice(0, MAX_LISTED)
              .map((member) => ({
                key: member.userId,
                label: `${member.name || member.email}${member.userId === userId ? " (you)" : ""}`,
                facts: member.name && member.email,
                onPick: () => wizard.addMember(member.userId),
              }));
          }}
        />
      </div>
    </section>
  );
}

function PersonChip(props: {
  name: string;
  role?: TeamRole;
  roles?: readonly TeamRole[];
  onRole?: (role: TeamRole) => void;
  onRemove: () => void;
}) {
  return (
    <span className="inline-flex h-8 max-w-full items-center gap-2 rounded-control border border-line-strong bg-surface pl-2.5 text-ui">
      <span className="truncate font-medium">{props.name}</span>
      {props.role ? (
        <select
          aria-label={`Role for ${props.name}`}
          value={props.role}
          onChange={(event) => props.onRole?.(event.target.value as TeamRole)}
          className="field-sizing-content cursor-pointer border-b border-dotted border-line-strong bg-transparent text-muted hover:text-ink"
        >
          {props.roles?.map((id) => (
            <option key={id} value={id}>
              {TEAM_ROLE_LABEL[id]}
            </option>
          ))}
        </select>
      ) : (
        <span className="text-muted">Lead</span>
      )}
      <button
        type="button"
        aria-label={`Remove ${props.name}`}
        data-tip="Remove"
        onClick={props.onRemove}
        className="grid size-7 flex-none place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink"
      >
        <X aria-hidden="true" className="icon icon-sm" />
      </button>
    </span>
  );
}
