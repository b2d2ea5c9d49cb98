/*
 * Shows one of three cards, chosen by the speakers record and the right to write: an offer to
 * identify speakers, the confirmed names, or a form to check and correct them. Button presses go
 * through one runner that holds the busy action and the message, and reports whether the work
 * succeeded. The cards don't store the backend's answer themselves; what they show next follows
 * from the record passed in.
 */
import { useAction, useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import {
  errKind,
  INPUT,
  PlainButton,
  PrimaryButton,
  reportCaught,
  SecondaryButton,
  Spinner,
  SteadyLabel,
} from "../../kit";
import type { DocumentId } from "../document-record";
import { errorMessage } from "../loading-or-failed";

export type SpeakersRecord = NonNullable<FunctionReturnType<typeof api.avSpeakers.forDocument>>;
type Speaker = SpeakersRecord["speakers"][number];
/**
 * Names the action that is running, so that its own button can show the spinner while the others
 * are just disabled.
 */
type Action = "propose" | "confirm" | "dismiss";

/** Who speaks in a recording, as far as the words tell. Nothing changes until the user confirms it. */
export function SpeakersCard({
  documentId,
  record,
  mayWrite,
}: {
  documentId: DocumentId;
  record: SpeakersRecord | null | undefined;
  mayWrite: boolean;
}) {
  // Held up here and not in the form, so that the message and busy state outlast a change of card.
  const { busy, message, run, actions } = useSpeakerActions(documentId);
  const [isEditing, setIsEditing] = useState(false);
  // Undefined means that the record is still loading; null, handled below, means that there is
  // none.
  if (record === undefined) return null;
  const problem = message && (
    <p role="alert" className="text-small text-danger">
      {message}
    </p>
  );
  // Whoever may only read waits for what the others confirm.
  if (record === null || (!mayWrite && record.status !== "confirmed")) {
    // A reader lands here for a proposal too, but without the button. A failed attempt to propose
    // shows its message in this card.
    return (
      <div className={ROW}>
        <div className="min-w-0 flex-1">
          Speakers are not separated in this transcript.
          {problem}
        </div>
        {mayWrite && (
          <PrimaryButton
            size="sm"
            data-tip="Propose who is speaking from the conversation — you confirm before anything changes"
            disabled={busy !== undefined}
            onClick={() => void run("propose", actions.propose)}
          >
            {busy === "propose" && <Spinner size="xs" tone="onDark" />}
            <SteadyLabel
              show={busy === "propose" ? "Reading the conversation…" : "Identify Speakers"}
              labels={["Identify Speakers", "Reading the conversation…"]}
            />
          </PrimaryButton>
        )}
      </div>
    );
  }
  // Confirmed names stay a plain line until somebody asks to edit them; a proposal skips this and
  // opens the form directly.
  if (record.status === "confirmed" && !isEditing) {
    return (
      <div className={ROW}>
        <div className="min-w-0 flex-1">
          <strong className="font-semibold">Speakers:</strong> {record.speakers.map(speakerLabel).join(", ")}
          <p className="text-small text-muted">Assigned from the conversation, confirmed</p>
        </div>
        {mayWrite && (
          <PrimaryButton size="sm" onClick={() => setIsEditing(true)}>
            Edit Speakers
          </PrimaryButton>
        )}
      </div>
    );
  }
  // Decides what Cancel means: over confirmed names it merely closes the form, over a proposal it
  // dismisses the proposal. Removing names is offered for confirmed ones alone.
  const isConfirmed = record.status === "confirmed";
  // Called after a confirmation or removal only when run gives true, so a failed attempt leaves
  // the form open with what was typed.
  const stopEditing = () => setIsEditing(false);
  // The key joins both times, so a new proposal or confirmation mounts a fresh form. The form
  // copies the speakers into its state at mount and would otherwise keep the old names.
  return (
    <NamingForm
      key={`${record.proposedAt} ${record.confirmedAt}`}
      speakers={record.speakers}
      busy={busy}
      problem={problem}
      onConfirm={async (names) => (await run("confirm", () => actions.confirm(names))) && stopEditing()}
      onCancel={isConfirmed ? stopEditing : () => void run("dismiss", actions.dismiss)}
      onRemove={isConfirmed ? async () => (await run("dismiss", actions.dismiss)) && stopEditing() : undefined}
    />
  );
}

const ROW = "flex items-center gap-4 border-b border-line pb-4 text-ui";

/** "Curtis Dale (driver)", or "Speaker 1" without a name. */
function speakerLabel({ key, name = "", role = "" }: Pick<Speaker, "key" | "name" | "role">): string {
  // A name of mere spaces counts as none, and then the role is left out too: key "spk_1" with role
  // "driver" gives "Speaker 1".
  if (!name.trim()) return `Speaker ${speakerNumber(key)}`;
  return role.trim() ? `${name.trim()} (${role.trim()})` : name.trim();
}

/**
 * "spk_0" becomes "0"; a key without that prefix stays as it is.
 */
const speakerNumber = (key: string) => key.replace(/^spk_/, "");

type Named = { key: string; name: string; role: string };

function NamingForm(props: {
  speakers: readonly Speaker[];
  busy: Action | undefined;
  problem: React.ReactNode;
  onConfirm: (names: Named[]) => void;
  onCancel: () => void;
  onRemove: (() => void) | undefined;
}) {
  const { speakers, busy } = props;
  // Missing names and roles become empty strings, so the inputs are controlled from the start.
  const [names, setNames] = useState<Named[]>(() =>
    speakers.map(({ key, name = "", role = "" }) => ({ key, name, role })),
  );
  // Replaces the entry with this key and keeps the order, on which the lookup of evidence below
  // relies.
  const enter = (key: string, part: Partial<Named>) =>
    setNames(names.map((entry) => (entry.key === key ? { ...entry, ...part } : entry)));
  const isBusy = busy !== undefined;
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        props.onConfirm(names);
      }}
      className="space-y-4 border-b border-line pb-4 text-ui"
    >
      <p className="text-soft">
        <strong className="font-semibold text-ink">Who is speaking?</strong> The audio could not tell the voices apart,
        so Tolvo assigned speakers from the conversation itself — questions, answers and introductions. Names appear
        only where the recording states them. Check them before confirming; nothing in the transcript changes until you
        do.
      </p>
      {names.map(({ key, name, role }, index) => {
        const label = `Speaker ${speakerNumber(key)}`;
        // Found by position: the names were made from the speakers in the same order, and typing
        // neither adds nor moves an entry.
        const evidence = speakers[index]?.evidence;
        return (
          <div key={key} className="grid grid-cols-[5rem_minmax(0,3fr)_minmax(0,2fr)] items-center gap-x-2 gap-y-1">
            <span className="font-mono text-small">{label}</span>
            <input
              className={`${INPUT} h-8`}
              value={name}
              aria-label={`${label} name`}
              placeholder="Name (leave blank if unknown)"
              onChange={(event) => enter(key, { name: event.target.value })}
            />
            <input
              className={`${INPUT} h-8`}
              value={role}
              aria-label={`${label} role`}
              placeholder="Role (optional)"
              onChange={(event) => enter(key, { role: event.target.value })}
            />
            {evidence && (
              <p className="col-span-2 col-start-2 text-small text-muted wrap-anywhere">
                From the recording: <q className="font-serif text-soft italic [quotes:'“'_'”']">{evidence}</q>
              </p>
            )}
          </div>
        );
      })}
      {props.problem}
      <div className="flex items-center gap-2">
        {props.onRemove && (
          <SecondaryButton size="sm" disabled={isBusy} onClick={props.onRemove}>
            Remove speaker names
          </SecondaryButton>
        )}
        <span className="flex-1" />
        <PlainButton size="sm" disabled={isBusy} onClick={props.onCancel}>
          Cancel
        </PlainButton>
        <PrimaryButton size="sm" type="submit" disabled={isBusy}>
          {busy === "confirm" && <Spinner size="xs" tone="onDark" />}
          Confirm speakers
        </PrimaryButton>
      </div>
    </form>
  );
}

/**
 * Work passed to run ends in one of three ways: undefined is success, a string is a refusal to
 * show, and a thrown error is reported and shown.
 */
function useSpeakerActions(documentId: DocumentId) {
  const propose = useAction(api.avArtifactsNode.proposeSpeakers);
  const confirm = useMutation(api.avSpeakers.confirm);
  const dismiss = useMutation(api.avSpeakers.dismiss);
  const [busy, setBusy] = useState<Action>();
  const [message, setMessage] = useState<string>();
  /** Tells whether it went through. */
  const run = async (action: Action, work: () => Promise<string | undefined>): Promise<boolean> => {
    // A call during a running action gives false and leaves the message of that action alone.
    if (busy) return false;
    setBusy(action);
    setMessage(undefined);
    try {
      const refusal = await work();
      // On success this is undefined, which keeps the alert empty.
      setMessage(refusal);
      return refusal === undefined;
    } catch (error) {
      reportCaught("av-speakers", errKind(error), { documentId, action });
      setMessage(errorMessage(error));
      return false;
    } finally {
      // Runs after the early returns above as well, so the buttons come back however the work
      // ended.
      setBusy(undefined);
    }
  };
  const actions = {
    propose: async () => {
      const { proposed, reason } = await propose({ documentId });
      // A full stop at the end of the reason is dropped before one is added, so "Too short."
      // doesn't end in two.
      return proposed ? undefined : `Could not identify speakers: ${(reason ?? "unknown reason").replace(/\.$/, "")}.`;
    },
    // The void turns the mutation's answer into undefined; run would take any other value for a
    // refusal. The same holds for dismiss.
    confirm: async (names: Named[]) => void (await confirm({ documentId, names })),
    dismiss: async () => void (await dismiss({ documentId })),
  };
  return { busy, message, run, actions };
}
