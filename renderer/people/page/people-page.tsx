/** Everybody on the matter: our side left, the other side right. */
import { type ReactNode, useCallback, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  Bones,
  ConfirmModal,
  EmptyState,
  GroupHead,
  LinkButton,
  Page,
  Paper,
  PlainButton,
  RowActions,
  Rows,
  Stamp,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import { PersonRow } from "../../platform/person-row";
import { AddPartyToMatterModal } from "../add-party/add-party-modal";
import { PartySheet } from "../party/party-sheet";
import { isOrganization, type PartyRole, partyRoleLabel, ROLE_TONE } from "../party-roles";
import { TEAM_ROLE_LABEL, TEAM_ROLE_TONE, type TeamAssignment, teamName } from "../team-roles";
import { MatterGuests } from "./matter-guests";
import type { PartyOnMatter } from "./people-by-side";
import { MatterTeamAssignModal, type TeamMember } from "./team-assign-modal";
import { useMatterPeople } from "./use-matter-people";

/**
 * `matterId` goes on to the queries and dialogs; `onOpenDocument` is handed through to the party
 * sheet.
 */
type PeoplePageProps = {
  matterId: Id<"projects">;
  onOpenDocument: OpenDocument;
  /** Inside another page, without a frame of its own. */
  embedded?: boolean;
};

/**
 * One value for four dialogs, so two of them can't be open at once, and each kind carries what its
 * dialog needs. `assign` without a member adds somebody, with one it changes that person's role.
 * `opensAllMatters` is taken along from the row because the warning text depends on it.
 */
type Dialog =
  | { kind: "add"; role: PartyRole }
  | { kind: "assign"; member?: TeamMember }
  | { kind: "remove-member"; userId: Id<"users">; name: string; opensAllMatters: boolean }
  | { kind: "remove-party"; party: PartyOnMatter };

/**
 * Data and rights come from `useMatterPeople`; this component keeps which dialog or sheet is open.
 * Rows get a callback where the right exists and undefined where it doesn't, so the rows
 * themselves check no rights. Every change passes through a dialog or the sheet, not straight from
 * a press in a row.
 */
export function PeoplePage({ matterId, onOpenDocument, embedded }: PeoplePageProps) {
  const say = useSay();
  const people = useMatterPeople(matterId);
  const [dialog, setDialog] = useState<Dialog>();
  // Kept apart from `dialog`, so closing a dialog through `close` leaves the party sheet as it is.
  const [openPlace, setOpenPlace] = useState<PartyOnMatter>();
  // State and not a ref: the element is known only after the first render, and setting it renders
  // again so that `PartySheet` receives it.
  const [area, setArea] = useState<HTMLElement | null>(null);
  // Must keep its identity between renders. React calls a changed ref function with null and then
  // with the element, so a new function each time would set the area to null and back and render
  // without end. It looks upwards for the surrounding `main`, which also works when embedded;
  // without one the area is null.
  const findArea = useCallback((element: HTMLElement | null) => setArea(element?.closest("main") ?? null), []);
  const close = () => setDialog(undefined);
  // `groups` and `team` may be missing while they load; the blocks below show `Bones` in that case
  // and not an empty matter.
  const { mayEdit, groups, team } = people;
  // Returns the click handler instead of opening the dialog, so `add("client")` can stand directly
  // in `onClick`.
  const add = (role: PartyRole) => () => setDialog({ kind: "add", role });

  // Gives false to those who may not edit, which React renders as nothing. The visible text is the
  // same for each group, so `what` tells the buttons apart for screen readers.
  const addButton = (role: PartyRole, what: string) =>
    mayEdit && (
      <PlainButton size="sm" aria-label={`Add party: ${what}`} onClick={add(role)}>
        + Add party
      </PlainButton>
    );
  // `isMain` marks the rows of the clients, and among them a co-client gets its own label. Call it
  // as `(party) => partyRow(party)`: handed straight to `map`, it would receive the index as
  // `isMain`, and the second row, index 1, would count as a main one. Opening needs the right to
  // edit; removing also needs `mayRemove` to agree for this party.
  const partyRow = (party: PartyOnMatter, isMain = false) => (
    <PartyRow
      key={party._id}
      party={party}
      isMain={isMain}
      label={isMain && people.isCoClient(party) ? say("Co-client") : say(partyRoleLabel(party.role))}
      onOpen={mayEdit ? () => setOpenPlace(party) : undefined}
      onRemove={mayEdit && people.mayRemove(party) ? () => setDialog({ kind: "remove-party", party }) : undefined}
    />
  );
  // Built once and placed either bare or inside `Page`, so both forms show the same content. The
  // outer div carries the ref that finds the area. It is also the container that the two columns
  // measure themselves against, so they follow the width of the block and not of the window.
  const blocks = (
    <div ref={findArea} className="@container">
      <div className="grid grid-cols-[minmax(0,1fr)] gap-x-7 gap-y-6 @3xl:grid-cols-[repeat(2,minmax(0,1fr))]">
        <Block
          label="Our Team"
          actions={
            mayEdit && (
              <>
                <PlainButton size="sm" onClick={() => setDialog({ kind: "assign" })}>
                  + Assign
                </PlainButton>
                {addButton("co_counsel", "our side")}
              </>
            )
          }
        >
          <Paper className="flex flex-1 flex-col">
            {groups && team ? (
              <>
                {groups.clients.length > 0 ? (
                  <Rows label={say("Clients")}>{groups.clients.map((party) => partyRow(party, true))}</Rows>
                ) : (
                  <p className="px-4 py-3 text-muted">
                    {say("No client set yet.")}
                    {mayEdit && (
                      <>
                        {" "}
                        <LinkButton onClick={add("client")}>{say("Add the client")}</LinkButton>.
                      </>
                    )}
                  </p>
                )}
                {team.length + groups.coCounsel.length > 0 && (
                  <div className="border-t border-line">
                    <Rows label="Team">
                      {[
                        ...team.map((member) => (
                          <MemberRow
                            key={member._id}
                            member={member}
                            onChangeRole={
                              people.mayChangePlace(member.role)
                                ? (chosen) => setDialog({ kind: "assign", member: chosen })
                                : undefined
                            }
                            onRemove={
                              people.mayChangePlace(member.role)
                                ? ({ userId, name }) =>
                                    setDialog({
                                      kind: "remove-member",
                                      userId,
                                      name,
                                      opensAllMatters: member.opensAllMatters,
                                    })
                                : undefined
                            }
                          />
                        )),
                        ...groups.coCounsel.map((party) => partyRow(party)),
                      ]}
                    </Rows>
                  </div>
                )}
                {team.length > 0 && !team.some(({ role }) => role === "lead_attorney") && (
                  <p className="border-t border-line px-4 py-3 text-muted">
                    This matter has no lead attorney.
                    {people.mayChangePlace("lead_attorney") && (
                      <>
                        {" "}
                        <LinkButton onClick={() => setDialog({ kind: "assign" })}>Assign one</LinkButton>, or press a
                        colleague’s role to change it.
                      </>
                    )}
                  </p>
                )}
                {team.length === 0 && (
                  <p className="border-t border-line px-4 py-3 text-muted">
                    {say(
                      "No firm members assigned yet — add the lead attorney, paralegal, and others working this matter.",
                    )}
                  </p>
                )}
                <MatterGuests matterId={matterId} readOnly={!mayEdit} mayInvite={people.mayInvite} />
              </>
            ) : (
              <Bones widths={[50, 40, 45, 35]} className="gap-8! px-4 py-6" />
            )}
          </Paper>
        </Block>
        <div className="flex min-w-0 flex-col gap-6">
          <Block label={say("Opposing Team")} actions={addButton("opposing_party", "the other side")}>
            <Paper>
              {!groups ? (
                <Bones widths={[45, 40]} className="gap-8! px-4 py-6" />
              ) : groups.opposing.length > 0 ? (
                <Rows label={say("Opposing team")}>{groups.opposing.map((party) => partyRow(party))}</Rows>
              ) : (
                <EmptyState variant="inline">
                  {mayEdit
                    ? say("No opposing parties yet. Add the opposing party and counsel.")
                    : say("No opposing parties recorded.")}
                </EmptyState>
              )}
            </Paper>
          </Block>
          {groups && groups.others.length > 0 && (
            <Block label="Witnesses & others" actions={addButton("witness", "witnesses and others")}>
              <Paper>
                <Rows label="Witnesses and others">{groups.others.map((party) => partyRow(party))}</Rows>
              </Paper>
            </Block>
          )}
        </div>
      </div>
    </div>
  );
  // The sheet and dialogs stand beside the blocks, so they work embedded or not. The two
  // confirmations stay mounted and open by `dialog.kind`; repeating that check in body and handler
  // lets TypeScript know which fields exist, and gives no body while closed. The add dialog also
  // waits for `organizationId`: without it the choice is stored but nothing opens.
  return (
    <>
      {embedded ? (
        blocks
      ) : (
        <div className="pt-5">
          <Page eyebrow="Matter" title="People">
            {blocks}
          </Page>
        </div>
      )}
      <PartySheet
        matterId={matterId}
        place={openPlace}
        onClose={() => setOpenPlace(undefined)}
        onOpenDocument={onOpenDocument}
        within={area}
      />
      {dialog?.kind === "add" && people.organizationId && (
        <AddPartyToMatterModal
          matterId={matterId}
          organizationId={people.organizationId}
          defaultRole={dialog.role}
          onClose={close}
        />
      )}
      {dialog?.kind === "assign" && (
        <MatterTeamAssignModal matterId={matterId} existing={dialog.member} onClose={close} />
      )}
      <ConfirmModal
        open={dialog?.kind === "remove-member"}
        tone="danger"
        title="Remove from this matter?"
        body={dialog?.kind === "remove-member" && `${dialog.name} ${say(removalText(dialog.opensAllMatters))}`}
        confirmLabel="Remove from matter"
        onConfirm={() => dialog?.kind === "remove-member" && people.removeMember(dialog.userId)}
        onClose={close}
      />
      <ConfirmModal
        open={dialog?.kind === "remove-party"}
        tone="danger"
        title={`Remove ${dialog?.kind === "remove-party" ? say(partyRoleLabel(dialog.party.role)).toLowerCase() : ""}?`}
        body={dialog?.kind === "remove-party" && people.removalText(dialog.party)}
        confirmLabel="Remove from matter"
        onConfirm={() => dialog?.kind === "remove-party" && people.removeParty(dialog.party._id)}
        onClose={close}
      />
    </>
  );
}

/** What taking somebody off the team changes for them. */
const removalText = (opensAllMatters: boolean) =>
  `${
    opensAllMatters
      ? "is then off the team, but can still open this matter, as the firm’s owners and admins can open all."
      : "loses access to this matter — its documents, chats, and calendar."
  } Their work product stays with the matter. If this matter is being handed off, assign the new person first.`;

/**
 * The label is both the visible heading and the name of the section for screen readers. `actions`
 * may be false for those without rights, and then the heading stands alone.
 */
const Block = ({ label, actions, children }: { label: string; actions?: ReactNode; children: ReactNode }) => (
  <section aria-label={label} className="flex min-w-0 flex-col gap-2">
    <GroupHead label={label}>{actions}</GroupHead>
    {children}
  </section>
);

/**
 * The visible text is the same in every row, so the spoken label adds the name. Pressing it
 * removes nobody yet; the page passes callbacks that open the confirmation.
 */
const RemoveButton = ({ name, onRemove }: { name: string; onRemove: () => void }) => (
  <RowActions isTight>
    <PlainButton size="sm" aria-label={`Remove ${name}`} onClick={onRemove}>
      Remove
    </PlainButton>
  </RowActions>
);

/**
 * One row for clients, co-counsel, opponents and others. What can be done with it follows from the
 * callbacks: without `onRemove` there is no button, and `onOpen` is passed on as it comes.
 */
function PartyRow(props: {
  party: PartyOnMatter;
  /**
   * Worded by the page, which knows about co-clients. The colour follows the role instead, so a
   * co-client keeps the tone of its stored role.
   */
  label: string;
  isMain: boolean;
  onOpen?: () => void;
  onRemove?: () => void;
}) {
  // `party` is the place on this matter, with role and designation; the inner `party.party` is the
  // person or organization itself, with name and type. `PartyOnMatter` guarantees the inner one,
  // so it is read without a check.
  const { party, isMain } = props;
  const { name, entityType } = party.party;
  return (
    <PersonRow
      name={name}
      isMain={isMain}
      isOrganization={isOrganization(entityType)}
      about={isMain ? undefined : party.designation}
      onOpen={props.onOpen}
    >
      {props.onRemove && <RemoveButton name={name} onRemove={props.onRemove} />}
      <Stamp tone={ROLE_TONE[party.role] ?? "plain"}>{props.label}</Stamp>
    </PersonRow>
  );
}

/**
 * A colleague's row, where the role stamp doubles as the button that changes it. Both actions need
 * their callback and also `member.user`; if either is missing, the stamp is plain and nothing can
 * be pressed.
 */
function MemberRow(props: {
  member: TeamAssignment;
  /**
   * Gets id, role and name together, which the page passes on as `existing` to the assign dialog.
   */
  onChangeRole?: (member: TeamMember) => void;
  onRemove?: (member: TeamMember) => void;
}) {
  const { member, onChangeRole, onRemove } = props;
  const { userId, role } = member;
  // The same name goes into the row, the spoken labels and both callbacks, so a dialog speaks of
  // the person as the list does.
  const name = teamName(member);
  // Made once and used with or without the button around it. A role without an entry shows its own
  // id in the plain tone.
  const badge = <Stamp tone={TEAM_ROLE_TONE[role] ?? "plain"}>{TEAM_ROLE_LABEL[role] ?? role}</Stamp>;
  return (
    <PersonRow name={name}>
      {onRemove && member.user && <RemoveButton name={name} onRemove={() => onRemove({ userId, role, name })} />}
      {onChangeRole && member.user ? (
        <button
          type="button"
          aria-label={`${TEAM_ROLE_LABEL[role] ?? role}: change the role of ${name}`}
          data-tip="Change role"
          onClick={() => onChangeRole({ userId, role, name })}
          className="relative z-1 inline-flex flex-none rounded-mark! after:absolute after:-inset-1.5 hover:ring-1 hover:ring-line-field"
        >
          {badge}
        </button>
      ) : (
        badge
      )}
    </PersonRow>
  );
}
