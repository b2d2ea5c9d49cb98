/*
 * Brings up a dialog while the backend lists terms that the user has yet to accept.
 * LegalAcceptGate reads the pending documents and the grace period from live queries and decides
 * whether to show anything; TermsModal holds the tick, the busy state and the error. Accepting
 * sends back the documents on display, and the dialog goes away when the pending list becomes
 * empty, not because the call returned.
 */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  CheckBox,
  describeMutationError,
  LinkButton,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";

/** Asks for agreement to new terms. “Not now” is there only during their period of grace. */
export function LegalAcceptGate() {
  const { host } = usePlatform();
  const pending = useQuery(backend.legal.pending);
  const grace = useQuery(backend.legal.grace);
  const accept = useMutation(backend.legal.accept);
  // Kept only in this component, so putting the terms off lasts until it is mounted anew. It
  // counts only together with a grace period: once the query answers null, the dialog returns even
  // after “Not now”.
  const [isLater, setIsLater] = useState(false);
  // Without the answer about a period of grace nobody is locked out on a guess.
  if (!pending || pending.length === 0 || grace === undefined || (isLater && grace)) return null;
  // The acceptance names the versions that were listed at this render, and leaves out path and
  // title.
  const docs = pending.map(({ id, version }) => ({ id, version }));
  return (
    <TermsModal
      pending={pending}
      grace={grace}
      onAccept={() => accept({ docs, platform: host.kind, surface: "gate", userAgent: navigator.userAgent })}
      onLater={() => setIsLater(true)}
    />
  );
}

/**
 * Everything the dialog needs comes in from outside, so it can be shown without the queries or the
 * mutation.
 */
type TermsModalProps = {
  pending: FunctionReturnType<typeof backend.legal.pending>;
  /** Null when the terms have to be accepted now. */
  grace: FunctionReturnType<typeof backend.legal.grace>;
  /**
   * Has to reject when the acceptance was not recorded, because a rejection is the only thing that
   * brings up the error.
   */
  onAccept: () => Promise<unknown>;
  onLater: () => void;
};

/**
 * Without a grace period there is no “Not now” button, and a request to close does nothing, so
 * accepting is the only way past the dialog.
 */
export function TermsModal({ pending, grace, onAccept, onLater }: TermsModalProps) {
  const say = useSay();
  const { openWeb } = usePlatform();
  const [isChecked, setIsChecked] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();

  // Handles the submission of the form, and so has to stop the browser's own submission first.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Repeats the condition that disables the button, so that a submission arriving by another way
    // cannot record an agreement without the tick or send it twice.
    if (!isChecked || isBusy) return;
    setIsBusy(true);
    setError(undefined);
    try {
      await onAccept();
    } catch (failure) {
      // The dialog stays open with its tick in place, so the person can send it again at once.
      setError(describeMutationError("legal-accept", failure, undefined, "Couldn't record that — try again."));
    } finally {
      // Released after success too, since it is the pending list that closes the dialog.
      setIsBusy(false);
    }
  };
  return (
    <BaseModal
      zIndex={130}
      maxWidth="max-w-lg"
      eyebrow="Terms"
      title="Please review Tolvo's Terms"
      onRequestClose={() => grace && onLater()}
      onSubmit={submit}
      footer={
        <>
          {grace && (
            <div className="mr-auto">
              <ModalCancelButton onClick={onLater} disabled={isBusy}>
                Not now
              </ModalCancelButton>
            </div>
          )}
          <ModalSubmitButton disabled={!isChecked || isBusy} isBusy={isBusy} busyLabel="Saving…">
            Accept and continue
          </ModalSubmitButton>
        </>
      }
    >
      <p>
        {grace
          ? "Please read and accept the documents below. "
          : "To keep using Tolvo, please read and accept the documents below. "}
        {say(
          "They govern your firm’s use of Tolvo, including your responsibility to review everything Tolvo produces before you rely on it.",
        )}
      </p>
      {grace && <p className="text-ui text-soft">{say(graceSentence(grace.until))}</p>}
      <ul className="divide-y divide-line rounded-control border border-line">
        {pending.map(({ id, version, path, title }) => (
          <li key={id} className="flex items-center justify-between gap-3 px-3 py-2.5">
            <LinkButton onClick={() => openWeb(path)}>{title}</LinkButton>
            <span className="text-small text-muted">Version {version}</span>
          </li>
        ))}
      </ul>
      <CheckBox checked={isChecked} onChange={setIsChecked}>
        {say(
          "I have read and agree to the documents listed above, for myself and on behalf of my firm, and I am authorized to accept them for it.",
        )}
      </CheckBox>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/**
 * Says why the terms are asked for and, if an end is known, the day it falls on. Expects a plain
 * calendar day such as YYYY-MM-DD: the time of day is appended here, so a value with its own time
 * would read “Invalid Date”. A missing or empty day gives the sentence without a deadline.
 */
function graceSentence(until?: string): string {
  const reason = "They replace the data commitments your firm acknowledged when it joined.";
  if (!until) return `${reason} Your firm can keep working while you review them.`;
  // Noon in UTC, read in UTC: no time zone can move the day.
  const day = new Date(`${until}T12:00:00Z`).toLocaleDateString("en-US", { dateStyle: "long", timeZone: "UTC" });
  return `${reason} Your firm can keep working until ${day}; please accept by then.`;
}
