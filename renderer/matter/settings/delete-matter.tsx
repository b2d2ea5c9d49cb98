/*
 * Offers two ways to end a matter: a recoverable delete for owners and admins, and a purge that an
 * owner must first reveal. Both dialogs hand their texts and their mutation to EndOfMatter, which
 * holds the shared flow: type the matter's name, mark the matter in deletedHere, await the
 * mutation, then go to the list. A failure takes the mark back and keeps the dialog open with an
 * error. The purge dialog also offers the client file through useClientFile and holds the confirm
 * button while that runs.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  errName,
  extractError,
  Fact,
  Facts,
  isNameTyped,
  LinkButton,
  ModalCancelButton,
  ModalError,
  Notice,
  PrimaryButton,
  reportCaught,
  SecondaryButton,
  SteadyLabel,
  TypeToConfirm,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { usePlatform } from "../../platform/platform";
import { deletedHere } from "../gone-matter";
import { useClientFile } from "./download-client-file";
import { ActionButton, SettingsAction } from "./settings-action";

const FROM_DELETED = <strong className="font-medium text-ink">Matters → Deleted</strong>;

/** Owners and admins of the firm can delete a matter; only owners can erase one at once. */
export function DangerZone({ matter }: { matter: MatterRecord }) {
  const role = useQuery(backend.organizationMembers.myRole, { organizationId: matter.organizationId });
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<"delete" | "purge">();
  // Set by a link that only owners see, and not set back while this component stays mounted.
  const [showsPurge, setShowsPurge] = useState(false);
  // The role is undefined while the query loads, so the section stays hidden until the answer is
  // in.
  if (role !== "owner" && role !== "admin") return null;
  const close = () => setDialog(undefined);
  return (
    <>
      <SettingsAction
        title="Delete matter"
        about={
          <>
            <p>Recoverable from {FROM_DELETED} for 30 days, then erased.</p>
            {role === "owner" && !showsPurge && (
              <LinkButton onClick={() => setShowsPurge(true)}>
                I need to erase this matter permanently instead
              </LinkButton>
            )}
          </>
        }
        action={
          <ActionButton tone="danger" onClick={() => setDialog("delete")}>
            Delete matter
          </ActionButton>
        }
      />
      {showsPurge && (
        <SettingsAction
          about={
            <p>
              <strong className="font-semibold text-ink">Purge now</strong> — immediate and irreversible. No 30-day
              recovery, no undo.
            </p>
          }
          action={
            <ActionButton tone="danger" onClick={() => setDialog("purge")}>
              Purge now
            </ActionButton>
          }
        />
      )}
      {dialog === "delete" && <DeleteMatterModal matter={matter} onClose={close} />}
      {dialog === "purge" && <PurgeNowModal matter={matter} onClose={close} />}
    </>
  );
}

type DialogProps = { matter: MatterRecord; onClose: () => void };

/**
 * Hands on the promise of softDelete without catching: EndOfMatter needs the rejection to show its
 * error.
 */
function DeleteMatterModal({ matter, onClose }: DialogProps) {
  const softDelete = useMutation(backend.projects.softDelete);
  return (
    <EndOfMatter
      matter={matter}
      onClose={onClose}
      title={`Delete “${matter.name}”?`}
      description="The matter and everything in it become inaccessible immediately."
      facts={[
        ["Restore window", <>30 days, from {FROM_DELETED}</>],
        ["After that", "Erased for good — documents, chats, drafts and files"],
      ]}
      labels={["Delete matter", "Deleting…"]}
      area="matter-delete"
      fallback="Could not delete the matter"
      onConfirm={() => softDelete({ matterId: matter._id })}
    />
  );
}

/**
 * The download is an offer and no condition: confirming needs the typed name and no running
 * download, but not a saved copy.
 */
function PurgeNowModal({ matter, onClose }: DialogProps) {
  const say = useSay();
  const purge = useMutation(backend.projects.purgeNow);
  const file = useClientFile(matter, "Could not create the archive — nothing was erased.");
  // Picked by index below: 1 while zipping, else 2 once saved, else 0. A failed download sets
  // neither, so the first label returns for another try.
  const labels = [say("Download client file"), "Zipping", "✓ Downloaded"];
  return (
    <EndOfMatter
      matter={matter}
      onClose={onClose}
      title="Permanently erase this matter?"
      description="No 30-day recovery. Everything is destroyed now."
      facts={[
        ["Restore window", "None — this skips the 30-day recovery"],
        ["Erased now", "Documents, chats, drafts, files and the S3 objects for this matter"],
        ["Kept", "The audit record of the deletion"],
      ]}
      notice={
        <Notice
          tone="warn"
          action={
            <SecondaryButton size="sm" disabled={file.isBusy} onClick={file.download}>
              <SteadyLabel show={labels[file.isBusy ? 1 : file.saved ? 2 : 0] ?? ""} labels={labels} />
            </SecondaryButton>
          }
        >
          {say("The client file belongs to the client — download a copy before it’s erased.")}
        </Notice>
      }
      noticeError={file.error}
      isHeld={file.isBusy} // The archive still fetches documents that the purge would take away.
      labels={["Erase everything", "Purging…"]}
      area="matter-purge"
      fallback="Could not purge the matter"
      onConfirm={() => purge({ matterId: matter._id })}
    />
  );
}

/** Asks for the matter's name, then lets it go and leads to the list of matters. */
function EndOfMatter(
  props: DialogProps & {
    title: string;
    description: string;
    facts: readonly (readonly [label: string, value: React.ReactNode])[];
    notice?: React.ReactNode;
    noticeError?: string;
    /**
     * Disables the confirm button, but leaves the cancel button usable.
     */
    isHeld?: boolean;
    labels: readonly [idle: string, busy: string];
    area: string;
    /**
     * Shown when extractError finds no text in the failure.
     */
    fallback: string;
    onConfirm: () => Promise<unknown>;
  },
) {
  const { matter, labels } = props;
  const { navigate } = usePlatform();
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const [typed, setTyped] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Drives both the disabled button and the guard in confirm, so the two can't disagree.
  const canConfirm = isNameTyped(typed, matter.name) && !isBusy && !props.isHeld;
  const confirm = async () => {
    if (!canConfirm) return;
    setIsBusy(true);
    setError(undefined);
    // Marked before the call: Convex can update live queries before the awaited promise returns,
    // so a mark set after it could come too late.
    deletedHere.add(matter._id);
    try {
      await props.onConfirm();
      // isBusy stays true on success, so the buttons stay disabled until the dialog is gone.
      navigate("/matters");
    } catch (failure) {
      // After a failure the matter must not go on counting as deleted here.
      deletedHere.delete(matter._id);
      reportCaught(props.area, errName(failure), { matterId: matter._id });
      setError(extractError(failure) ?? props.fallback);
      // Frees the dialog for another try or for closing; the typed name is kept.
      setIsBusy(false);
    }
  };
  // An error from confirming wins over one from the download; a new attempt clears the first and
  // lets the second show again.
  const shownError = error ?? props.noticeError;
  return (
    <BaseModal
      title={props.title}
      description={props.description}
      isExiting={isExiting}
      onRequestClose={() => !isBusy && beginExit()}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <PrimaryButton tone="danger" onClick={confirm} disabled={!canConfirm}>
            <SteadyLabel show={labels[isBusy ? 1 : 0]} labels={labels} />
          </PrimaryButton>
        </>
      }
    >
      <div className="grid gap-4">
        <Facts look="box">
          {props.facts.map(([label, value]) => (
            <Fact key={label} label={label}>
              {value}
            </Fact>
          ))}
        </Facts>
        {props.notice}
        <TypeToConfirm expected={matter.name} typed={typed} onChange={setTyped} />
        {shownError && <ModalError>{shownError}</ModalError>}
      </div>
    </BaseModal>
  );
}
