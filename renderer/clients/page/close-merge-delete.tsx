/** Closing, reopening, merging, deleting and restoring a client, with what each does to its matters. */
import { useMutation } from "convex/react";
import { type ReactNode, useId, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ConfirmModal, Paper, SecondaryButton, SettingRow, tellFailure } from "../../kit";
import { usePlatform } from "../../platform/platform";
import type { Client } from "./client-facts";

/**
 * Leaving out onMerge or onDelete hides that row. The page leaves out both for a company.
 */
export type RecordActionsProps = { client: Client; onRestore: () => void; onMerge?: () => void; onDelete?: () => void };
/**
 * Offers the actions that fit the record's state. Merging, deleting and restoring are handed to
 * the caller, while closing and reopening are done here. Nothing is stored about the outcome:
 * whether Close or Reopen is shown follows from archivedAt on the client passed in.
 */
export function RecordActions({ client, onMerge, onDelete, onRestore }: RecordActionsProps) {
  const { _id: partyId, name, archivedAt, deletedAt } = client;
  const { navigate } = usePlatform();
  const archive = useMutation(backend.parties.archive);
  const unarchive = useMutation(backend.parties.unarchive);
  const [isClosing, setIsClosing] = useState(false);
  // Checked before archivedAt, so a client that was closed and then deleted can only be restored
  // here, not reopened, merged or deleted again.
  if (deletedAt) {
    return (
      <Paper>
        <RecordAction
          title="Restore client"
          about="This record is in Deleted. Restore it to bring it back to the client list."
          onClick={onRestore}
        />
      </Paper>
    );
  }
  return (
    <Paper>
      {onMerge && (
        <RecordAction
          title="Merge into another client"
          label="Merge into another"
          about="This is a duplicate of another record: its matters and roles move there, this record closes, and this name stays searchable."
          onClick={onMerge}
        />
      )}
      {archivedAt ? (
        <RecordAction
          title="Reopen client"
          about="Bring this client back to the active list."
          onClick={() => {
            // Runs without a dialog, unlike closing, as it hides nothing and can be undone by
            // closing again. The catch reports a failure, since no modal is there to receive the
            // rejected promise.
            unarchive({ partyId }).catch(tellFailure("client-details", { action: "unarchiveParty", partyId }));
          }}
        />
      ) : (
        <RecordAction
          title="Close client"
          about="Hides this client from lists; their matters and history are kept. Reopen anytime from the Closed shelf."
          onClick={() => setIsClosing(true)}
        />
      )}
      {onDelete && (
        <RecordAction
          title="Delete client"
          tone="danger"
          about={
            <>
              Recoverable from <strong>Clients → Deleted</strong> for 30 days, then erased. Their matters go with them
              and come back on restore.
            </>
          }
          onClick={onDelete}
        />
      )}
      <ConfirmModal
        open={isClosing}
        tone="danger"
        title="Close this client?"
        body={
          <>
            <strong>{name}</strong> will disappear from the client list and pickers. Matters and history are preserved.
          </>
        }
        confirmLabel="Close"
        busyLabel="Closing…"
        onConfirm={async () => {
          // The page is left only after the archive has succeeded. If it rejects, navigate is
          // skipped and the rejection passes to the modal, with the user still on the client.
          await archive({ partyId });
          navigate("/clients");
        }}
        onClose={() => setIsClosing(false)}
      />
    </Paper>
  );
}

function RecordAction(props: {
  title: string;
  /**
   * Text for the button where the title is too long for it: "Merge into another" stands beside the
   * title "Merge into another client". Without it the button repeats the title.
   */
  label?: string;
  about: ReactNode;
  tone?: "danger";
  onClick: () => void;
}) {
  // Several of these rows stand on one page, so each needs an id of its own; useId also keeps it
  // the same between renders.
  const id = useId();
  return (
    <SettingRow
      id={id}
      title={props.title}
      about={props.about}
      control={
        <SecondaryButton tone={props.tone} onClick={props.onClick} className="min-w-40">
          {props.label ?? props.title}
        </SecondaryButton>
      }
    />
  );
}
