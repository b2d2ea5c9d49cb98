/*
 * Folds one party record into another that the user picks. The picked id in state decides whether
 * the dialog shows the picker or a preview of the merge. Both records come from the firm's
 * directory and their matters from two queries, the second of which waits for a pick. Roles are
 * turned into sides to warn when the merge would bring a client and an opponent together; the
 * warning does not block the merge. Submitting sends both ids to one mutation, reports the kept
 * one and then closes the dialog.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, type ReactNode, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { sideOf } from "../../../shared/matters/party-sides";
import { counted } from "../../../shared/text/counted";
import { plainLetters } from "../../../shared/text/plain-letters";
import {
  BaseModal,
  describeMutationError,
  Group,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  Notice,
  PersonPicker,
  type PickerGroup,
  PlainButton,
  Stamp,
  useModalExit,
} from "../../kit";
import { isClient, isNamed, type PartyRecord, useDirectory } from "../directory";
import { PartyFace } from "../party-face";
import { isOrganization, partyRoleLabel } from "../party-roles";

/**
 * Cuts the list after filtering, so it limits what is shown and not what is searched: of 20
 * matches the first 8 in directory order appear, and more typing brings up the others.
 */
const LISTED_AT_ONCE = 8;

/** Folds one record into another when both stand for the same person or organisation. */
export function MergeClientModal(props: {
  organizationId: Id<"organizations">;
  /** The record that closes. */
  selfId: Id<"parties">;
  /**
   * Handed in by the caller, so the texts can name the record before the directory has loaded.
   */
  selfName: string;
  onClose: () => void;
  /**
   * Called once the merge has gone through and before the dialog begins to close; a failed merge
   * does not call it.
   */
  onMerged?: (keptId: Id<"parties">) => void;
}) {
  const { selfId, selfName } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const { directory } = useDirectory(props.organizationId);
  // Only the id is kept. The record is looked up on each render, so its name and type follow the
  // directory if they change while the dialog is open.
  const [keptId, setKeptId] = useState<Id<"parties">>();
  const moving = useQuery(backend.parties.listMatters, { partyId: selfId });
  // With "skip" the query does not run, and the result is undefined until somebody is picked. It
  // is undefined again while the matters of a newly picked record load, which holds the merge
  // back.
  const ofKept = useQuery(backend.parties.listMatters, keptId ? { partyId: keptId } : "skip");
  const merge = useMutation(backend.parties.merge);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const self = directory?.find(({ _id }) => _id === selfId);
  const kept = directory?.find(({ _id }) => _id === keptId);
  // Until both are known, nobody could be warned that the firm is for one and against the other.
  const canMerge = kept !== undefined && moving !== undefined && ofKept !== undefined && !isBusy;
  // Stays undefined until the directory has loaded, and then maps the typed text to a single
  // group. The memo keeps the same function until the directory or the closing record changes.
  const candidates = useMemo(
    () => directory && ((typed: string) => [findTargets(directory, selfId, typed)]),
    [directory, selfId],
  );

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // canMerge covers loading and a merge under way; the test of keptId also tells TypeScript that
    // the id is set below.
    if (!keptId || !canMerge) return;
    setIsBusy(true);
    setError(undefined);
    try {
      // The direction matters: keepId is the picked record that stays, mergeId the one this dialog
      // was opened for, which closes.
      await merge({ keepId: keptId, mergeId: selfId });
      props.onMerged?.(keptId);
      beginExit();
    } catch (failure) {
      setError(describeMutationError("party-merge", failure, { selfId }, "Couldn't merge — please try again."));
    }
    // After a failure the pick is still there, so the merge can be tried again at once.
    setIsBusy(false);
  };
  return (
    <BaseModal
      eyebrow="People"
      title="Merge into another client"
      description={`Pick the record ${selfName} should fold into. ${selfName}’s matters and roles move there; this record closes, and its name stays searchable as another name for the one you pick.`}
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!canMerge} isBusy={isBusy} busyLabel="Merging…">
            Merge
          </ModalSubmitButton>
        </>
      }
    >
      <Group>This record</Group>
      <PartyLine name={selfName} entityType={self?.entityType} matters={moving?.length} stamp="Closes" />
      <Group>Merge into</Group>
      {kept ? (
        <>
          <PartyLine name={kept.name} entityType={kept.entityType} matters={ofKept?.length} stamp="Keeps">
            <PlainButton size="sm" onClick={() => setKeptId(undefined)} disabled={isBusy}>
              Change
            </PlainButton>
          </PartyLine>
          {self && areOnBothSides([sidesOf(self, moving), sidesOf(kept, ofKept)]) && (
            <Notice tone="warn" title="The firm is for one of these two and against the other">
              <span className="block">
                If they are the same, that is a conflict of interest. Have it cleared before anybody works on.
              </span>
            </Notice>
          )}
          <Group>What moves</Group>
          <ul className="rounded-card border border-line">
            {moving ? (
              moving.map(({ matterPartyId, matterName, role }) => (
                <MovingLine key={matterPartyId} name={matterName} stamp={partyRoleLabel(role)} />
              ))
            ) : (
              <MovingLine name="Loading…" />
            )}
            {selfName.toLowerCase() !== kept.name.toLowerCase() && (
              <MovingLine name={`“${selfName}” becomes another name for ${kept.name}`} stamp="Alias" />
            )}
          </ul>
        </>
      ) : (
        <PersonPicker
          label="Search the firm's people"
          placeholder="Search the firm's people…"
          groups={candidates}
          verb="Pick"
          empty="No other people match."
          onPick={({ id }) => setKeptId(directory?.find((party) => party._id === id)?._id)}
        />
      )}
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/**
 * Taken from what sideOf returns, so the side names compared below are checked against it.
 */
type Side = ReturnType<typeof sideOf>;

/** A client is on our side without a matter, too. */
const sidesOf = (party: PartyRecord, matters: readonly { role: string }[] = []): Side[] => [
  ...(isClient(party) ? (["ours"] as const) : []),
  ...matters.map(({ role }) => sideOf(role)),
];

/** What is known of one record already is no news of the merge. */
const areOnBothSides = (records: readonly Side[][]): boolean => {
  // One record with "ours" and another with "opposing" give a warning, since only the joined list
  // has both. If the first already has both and the second has "ours", there is none: the joined
  // list has both, but so does the first alone.
  const hasBoth = (sides: readonly Side[]) => sides.includes("ours") && sides.includes("opposing");
  return hasBoth(records.flat()) && !records.some(hasBoth);
};

/**
 * The typed text is trimmed and put through plainLetters before names are compared.
 */
function findTargets(directory: readonly PartyRecord[], selfId: string, typed: string): PickerGroup {
  const text = plainLetters(typed.trim());
  // Leaves out the record itself and those already merged into another, so neither can be picked
  // as the one to keep. Archived records stay in the list and are stamped "Closed".
  const found = directory.filter((party) => party._id !== selfId && !party.mergedInto && isNamed(party, text));
  return {
    id: "people",
    rows: found.slice(0, LISTED_AT_ONCE).map((party) => ({
      id: party._id,
      name: party.name,
      face: <PartyFace name={party.name} entityType={party.entityType} />,
      facts: party.aliases.length > 0 ? `Also ${party.aliases.join(", ")}` : (party.email ?? "No contact on file"),
      mark: (
        <Stamp tone="plain">
          {party.archivedAt ? "Closed" : isOrganization(party.entityType) ? "Organization" : "Individual"}
        </Stamp>
      ),
    })),
  };
}

/** One record: who it is, on how many matters, and what becomes of it. */
function PartyLine(props: {
  name: string;
  entityType?: string;
  /**
   * Undefined while the matters load. The count is then left off, so that a record still loading
   * is not taken for one with no matters.
   */
  matters: number | undefined;
  stamp: string;
  children?: ReactNode;
}) {
  const { name, entityType, matters } = props;
  // A type that is missing or is neither of the two reads "Party", which is also what the closing
  // record shows until the directory arrives.
  const kind = isOrganization(entityType) ? "Organization" : entityType === "individual" ? "Individual" : "Party";
  return (
    <div className="flex items-center gap-3">
      <PartyFace name={name} entityType={entityType} size="md" />
      <div className="min-w-0 flex-1">
        <p dir="auto" className="truncate text-left font-medium" title={name}>
          {name}
        </p>
        <p className="text-small text-muted">
          {kind}
          {matters !== undefined && ` · ${counted(matters, "matter")}`}
        </p>
      </div>
      <Stamp>{props.stamp}</Stamp>
      {props.children}
    </div>
  );
}

/**
 * The stamp is optional because the loading row has nothing to state. The first row drops its top
 * line, as the list around it draws its own border, and a long name wraps instead of being cut.
 */
const MovingLine = ({ name, stamp }: { name: string; stamp?: string }) => (
  <li className="flex min-h-9 items-center gap-3 border-t border-line px-3.5 py-1.5 text-ui first:border-t-0">
    <span className="min-w-0 flex-1 wrap-anywhere">{name}</span>
    {stamp && <Stamp tone="plain">{stamp}</Stamp>}
  </li>
);
