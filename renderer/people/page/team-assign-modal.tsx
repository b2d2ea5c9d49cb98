/*
 * Draws the dialog that edits one place on a matter's team and writes it through two Convex
 * mutations. With `existing` the person is fixed and only the role can change, or the place can be
 * removed; without it a person is picked from the firm members who aren't on the team. The matter
 * is read first, because its organization id is needed for the member list; the team then narrows
 * the choice and names the lead who would be replaced. Saving and removing both go through `run`,
 * which holds the busy state and closes the dialog on success.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { runsMatter } from "../../../shared/matters/roles";
import {
  BaseModal,
  Bones,
  ChoiceCards,
  Field,
  guardAction,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  SecondaryButton,
  SelectField,
  useModalExit,
} from "../../kit";
import { useEdition } from "../../platform/firm";
import { isMatterAdmin } from "../../platform/matter/matter-rights";
import { ROLES, type TeamRole } from "../team-roles";
import { candidatesFor, leadName } from "./team-rules";

/**
 * `name` is only for the title: the mutations take `userId`, and `role` is the first choice shown.
 */
export type TeamMember = { userId: Id<"users">; role: TeamRole; name: string };

/** Puts a member of the firm on the matter's team, changes what they do there, or takes them off. */
export function MatterTeamAssignModal(props: { matterId: Id<"projects">; existing?: TeamMember; onClose: () => void }) {
  const { matterId, existing } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // Undefined until the matter has loaded; the member query below is skipped until then, because
  // it can't be asked without an id.
  const organizationId = useQuery(backend.projects.get, { matterId })?.organizationId;
  const members = useQuery(backend.organizationMembers.list, organizationId ? { organizationId } : "skip");
  const team = useQuery(backend.matterTeam.list, { matterId });
  const { profile, say } = useEdition(organizationId);
  const assign = useMutation(backend.matterTeam.assign);
  const unassign = useMutation(backend.matterTeam.unassign);

  // Undefined for a new assignment until a person is picked, which keeps the submit button
  // disabled.
  const [chosen, setChosen] = useState(existing?.userId);
  const access = useQuery(backend.projects.myAccess, { matterId });
  // Roles that run the matter are offered only to matter admins, and the billing partner only
  // where the edition has that surface. While `access` is still undefined the rights test lets
  // every role through, so the list can shrink when the answer comes.
  const roles = ROLES.filter(
    ({ id }) =>
      (id !== "billing_partner" || profile.surfaces.billingPartner) &&
      (!access || isMatterAdmin(access) || !runsMatter(id)),
  );
  // Stays undefined until a role is picked, so that the default below can follow the team's lead
  // instead of keeping its first guess.
  const [chosenRole, setRole] = useState(existing?.role);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();

  // Undefined means that a list is still loading and draws the bones; an empty array means that
  // nobody is left to add and draws the text.
  const candidates = members && team && candidatesFor(members, team);
  // Before the team arrives this finds no lead, and the default role could be the lead's. The
  // person field waits for the team as well, so a new assignment can't be saved in that state.
  const formerLead = leadName(team ?? [], chosen);
  // Whoever only chooses a person and presses Enter replaces no lead.
  const role = chosenRole ?? (formerLead || roles[0]?.id !== "lead_attorney" ? "paralegal" : "lead_attorney");
  // Only a truthy result of `guardAction` starts the exit. Otherwise the dialog stays open with
  // the message, and the busy state ends either way so that the buttons work again.
  const run = async (area: string, fallback: string, work: () => Promise<unknown>) => {
    setIsBusy(true);
    const onStart = () => setError(undefined);
    if (await guardAction(work, { area, ids: { matterId }, fallback, onStart, onError: setError })) beginExit();
    setIsBusy(false);
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    // Drops a second submit while the first is under way, and narrows `chosen` to an id for the
    // closure below.
    if (!chosen || isBusy) return;
    void run("matter-team-assign", "Could not save assignment.", () => assign({ matterId, userId: chosen, role }));
  };
  // Sends no role: one picked in the dialog but not saved is dropped with the place.
  const remove = ({ userId }: TeamMember) =>
    void run("matter-team-unassign", "Could not unassign.", () => unassign({ matterId, userId }));
  const label = existing ? "Save" : "Assign";
  return (
    <BaseModal
      eyebrow="Team"
      title={existing ? `Update ${existing.name}` : "Assign team member"}
      description={say(
        "Firm members on this matter. Set who's responsible for what — Tolvo frames analysis differently for the lead attorney vs. a paralegal.",
      )}
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={save}
      footer={
        <>
          {existing && (
            <SecondaryButton tone="danger" className="mr-auto" disabled={isBusy} onClick={() => remove(existing)}>
              Remove from team
            </SecondaryButton>
          )}
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!chosen || isBusy} isBusy={isBusy} busyLabel="Saving…">
            {label}
          </ModalSubmitButton>
        </>
      }
    >
      {!existing &&
        (!candidates ? (
          <Bones widths={[60]} />
        ) : candidates.length === 0 ? (
          <p className="text-muted">
            {say(
              "Every active firm member is already on this team. Invite more firm members on the Team page, or update an existing assignment by clicking their role badge.",
            )}
          </p>
        ) : (
          <SelectField
            label="Person"
            data-first-focus=""
            // The names may come after the dialog has opened: until then the first role has the focus.
            autoFocus
            value={chosen ?? ""}
            onChange={(value) => setChosen(candidates.find(({ userId }) => userId === value)?.userId)}
            options={[
              { value: "", label: "— select a person —" },
              ...candidates.map((member) => ({
                value: member.userId,
                label: `${member.name || member.email} (${member.role})`,
              })),
            ]}
          />
        ))}
      <Field label="Role">
        {(aria) => (
          <ChoiceCards
            {...aria}
            value={role}
            onChange={setRole}
            options={roles.map((option) => ({
              value: option.id,
              label: option.label,
              about:
                option.id === "lead_attorney" && formerLead
                  ? `Replaces ${formerLead} as lead; they stay on the team as second chair.`
                  : option.hint,
            }))}
          />
        )}
      </Field>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}
