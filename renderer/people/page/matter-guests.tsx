/*
 * Shows the outside people on one matter, guests first and open invitations after them, and lets
 * those with the right invite, revoke or remove. Both lists come from live queries, so no mutation
 * here edits a list by hand. The three mutations pass through one `run`, which counts what is
 * under way and fills the one error line under the block. The chosen role lives in the outer
 * component and the typed address in the form, so closing the form drops the address and keeps the
 * role.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  ConfirmModal,
  FieldNote,
  guardAction,
  INPUT,
  ListRow,
  ofFirstPress,
  PlainButton,
  PrimaryButton,
  RowActions,
  RowName,
  Rows,
  Select,
  Stamp,
  SteadyLabel,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { PersonRow } from "../../platform/person-row";

/**
 * Keyed by plain strings because the role comes from stored data: one without an entry is shown as
 * it is. "admin" has a label here although the form does not offer it.
 */
export const GUEST_ROLE_LABEL: Readonly<Record<string, string>> = {
  viewer: "View only",
  member: "Contribute — can add documents",
  admin: "Admin",
};
/**
 * The form's choices and the type `GuestRole` both come from this list, so a role added here needs
 * a label above, or its bare id is shown.
 */
const OFFERED = ["viewer", "member"] as const;
type GuestRole = (typeof OFFERED)[number];
/**
 * The name is kept beside the id so the confirmation can show what the row showed, including an
 * email used in place of a missing name.
 */
type Guest = { userId: Id<"users">; name: string };

/** People from outside the firm who share this one matter, and who has been asked to. */
export function MatterGuests(props: { matterId: Id<"projects">; readOnly: boolean; mayInvite: boolean }) {
  const say = useSay();
  const { matterId, readOnly, mayInvite } = props;
  // The query gives undefined while loading, which counts as an empty list here and below.
  const guests = useQuery(backend.projectMembers.listByMatter, { matterId }) ?? [];
  const invites = useQuery(backend.projectInvites.listByMatter, { matterId }) ?? [];
  const create = useMutation(backend.projectInvites.create);
  const revoke = useMutation(backend.projectInvites.revoke);
  const removeGuest = useMutation(backend.projectMembers.remove);
  const [isInviting, setIsInviting] = useState(false);
  /** Whoever invites several people mostly lets them do the same. */
  const [role, setRole] = useState<GuestRole>("viewer");
  // Whom the confirmation is about; the dialog is open exactly while this is set.
  const [leaving, setLeaving] = useState<Guest>();
  // A number and not a flag, because actions can overlap: with two revokes under way it goes 2, 1,
  // 0, where a flag would clear as soon as the first one ended.
  const [running, setRunning] = useState(0);
  const [error, setError] = useState<string>();

  // Clears the last error on start, lets `guardAction` hand a new one to `setError`, and returns
  // whether the work succeeded. The count goes down after `guardAction` has settled, so this
  // relies on it resolving for failed work too; a rejection would leave the form busy.
  const run = async (area: string, fallback: string, ids: Record<string, string>, work: () => Promise<unknown>) => {
    setRunning((count) => count + 1);
    const onStart = () => setError(undefined);
    const isDone = await guardAction(work, { area, ids, fallback, onStart, onError: setError });
    setRunning((count) => count - 1);
    return isDone;
  };
  // The result matters to the form, which closes on true and keeps the typed address on false.
  const invite = (email: string) =>
    run("invites", "Could not send the invitation — try again.", { matterId }, () => create({ matterId, email, role }));
  const takeBack = (inviteId: Id<"projectInvites">) =>
    run("invite-revoke", "Could not revoke that invitation — try again.", { inviteId }, () => revoke({ inviteId }));
  // The backend calls the person `targetUserId`; the rows know them as `userId`.
  const remove = ({ userId }: Guest) =>
    run("guest-remove", "Could not remove that person — try again.", { matterId }, () =>
      removeGuest({ matterId, targetUserId: userId }),
    );

  const isEmpty = guests.length + invites.length === 0;
  // With nobody to show, the block appears just for those who may invite. `mayInvite` governs the
  // invite button and `readOnly` the buttons in the rows, so the two can differ.
  if (isEmpty && !mayInvite) return null;
  return (
    <section aria-label="Outside counsel" className="mt-auto">
      <div className="flex min-h-9 items-center justify-between border-t border-line bg-canvas px-4 text-ui font-semibold">
        <h3>Outside counsel</h3>
        {mayInvite && !isInviting && (
          <PlainButton size="sm" onClick={() => setIsInviting(true)}>
            + Invite
          </PlainButton>
        )}
      </div>
      {isEmpty && !isInviting && (
        <p className="border-t border-line px-4 py-3 text-ui text-muted">
          {say(
            "Share this matter with outside counsel, experts, or co-counsel at another firm. They see this matter only — never your other work.",
          )}
        </p>
      )}
      {!isEmpty && (
        <div className="border-t border-line">
          <Rows label="Outside counsel">
            {[
              ...guests.map((guest) => {
                // `||` and not `??`, so an empty name also gives way to the email.
                const name = guest.name || guest.email;
                return (
                  <PersonRow key={guest._id} name={name}>
                    {!readOnly && (
                      <RowActions isTight>
                        <PlainButton
                          size="sm"
                          aria-label={`Remove ${name}`}
                          onClick={() => setLeaving({ userId: guest.userId, name })}
                        >
                          Remove
                        </PlainButton>
                      </RowActions>
                    )}
                    <Stamp>{GUEST_ROLE_LABEL[guest.role] ?? guest.role}</Stamp>
                  </PersonRow>
                );
              }),
              ...invites.map(({ _id, email, role }) => (
                <ListRow key={_id} lines={2}>
                  <span
                    aria-hidden="true"
                    className="grid size-7 flex-none place-items-center rounded-control border border-dashed border-accent-line text-ui font-semibold text-accent-ink"
                  >
                    @
                  </span>
                  <RowName
                    name={email}
                    facts={<span className="text-accent-ink">Pending · {GUEST_ROLE_LABEL[role] ?? role}</span>}
                  />
                  {!readOnly && (
                    <PlainButton
                      size="sm"
                      aria-label={`Revoke ${email}`}
                      onClick={ofFirstPress(() => void takeBack(_id))}
                    >
                      Revoke
                    </PlainButton>
                  )}
                </ListRow>
              )),
            ]}
          </Rows>
        </div>
      )}
      {isInviting && (
        <InviteForm
          role={role}
          onRole={setRole}
          onInvite={invite}
          isBusy={running > 0}
          onSent={() => setIsInviting(false)}
        />
      )}
      {error && <FieldNote error={error} className="border-t border-line px-4 py-2.5" />}
      <ConfirmModal
        open={leaving !== undefined}
        tone="danger"
        title="Remove outside counsel?"
        body={say`${leaving?.name} immediately loses all access to this matter — documents, chats, and anything they uploaded stays with the firm. You can re-invite them later.`}
        confirmLabel="Remove access"
        // The answer shows in the block: the question is settled.
        onConfirm={() => void (leaving && remove(leaving))}
        onClose={() => setLeaving(undefined)}
      />
    </section>
  );
}

/**
 * Holds the address and leaves sending to its parent. It is mounted while inviting, so each
 * opening starts with an empty address but with the role passed in.
 */
function InviteForm(props: {
  role: GuestRole;
  onRole: (role: GuestRole) => void;
  onInvite: (email: string) => Promise<boolean>;
  /**
   * True while any action of the block runs, a revoke or a removal as well, so sending waits for
   * those too.
   */
  isBusy: boolean;
  onSent: () => void;
}) {
  const say = useSay();
  const [email, setEmail] = useState("");
  const address = email.trim();
  // A rough check on the trimmed text: "a@b" has three characters and is refused, "a@bc" passes.
  // Being busy also makes it false, which stops a second submit while the first is under way.
  const isReady = address.length > 3 && address.includes("@") && !props.isBusy;
  const send = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // An address that isn't ready is not sent, and a failed invitation does not reach `onSent`, so
    // in both cases the form stays open with its text.
    if (isReady && (await props.onInvite(address))) props.onSent();
  };
  return (
    <form onSubmit={send} className="flex flex-wrap items-center gap-2 border-t border-line px-4 py-3">
      <input
        type="email"
        aria-label="Invite email address"
        // biome-ignore lint/a11y/noAutofocus: the press on "Invite" asked for it
        autoFocus
        placeholder="name@otherfirm.example"
        value={email}
        onChange={(event) => setEmail(event.target.value)}
        className={`h-9 min-w-0 flex-[1_1_12rem] ${INPUT}`}
      />
      <Select
        aria-label="Invite role"
        className="min-w-0 flex-[1_1_10rem]"
        value={props.role}
        onChange={(chosen) => props.onRole(OFFERED.find((id) => id === chosen) ?? "viewer")}
        options={OFFERED.map((id) => ({ value: id, label: GUEST_ROLE_LABEL[id] ?? id }))}
      />
      <PrimaryButton type="submit" disabled={!isReady}>
        <SteadyLabel show={props.isBusy ? "…" : "Invite"} labels={["Invite", "…"]} />
      </PrimaryButton>
      <FieldNote
        hint={say(
          "They read the matter's files, notes and chats with Tolvo, also earlier and archived ones, drafts as they are written, and the client's shared documents.",
        )}
        className="basis-full"
      />
    </form>
  );
}
