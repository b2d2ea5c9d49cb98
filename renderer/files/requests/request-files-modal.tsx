/*
 * Collects a name, an email, a note and an expiry, has the backend create an upload request, and
 * then shows the resulting link in place of the form. Whether a link has been sent decides which
 * of the two views, and which footer, the dialog has. Below either view stands the matter's list
 * of requests, fed by a live query, so a new request appears there without being added by hand.
 * Revoking from that list opens a second dialog on top of this one.
 */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  Choices,
  extractError,
  Field,
  formatDate,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  PlainButton,
  PrimaryButton,
  SecondaryButton,
  Stamp,
  SteadyLabel,
  TextAreaField,
  TextField,
  tellFailure,
  useCopied,
  useModalExit,
} from "../../kit";
import { RevokeModal } from "./revoke-modal";

/**
 * The same element type as in the query's answer, so the list and the revoke dialog can pass a
 * request on unchanged.
 */
type FileRequest = FunctionReturnType<typeof backend.fileRequests.listByMatter>["requests"][number];

/**
 * The const assertion keeps 7, 14 and 30 as literal types; without it the values would widen to
 * number and Days would accept any count of days.
 */
const EXPIRY_CHOICES = ([7, 14, 30] as const).map((days) => ({ value: days, label: `${days} days` }));
type Days = (typeof EXPIRY_CHOICES)[number]["value"];
/**
 * The starting form, also put back for a further request. Its days must be one of the choices,
 * which the annotation enforces. It can be shared because each edit spreads the form into a new
 * object and never changes this one.
 */
const EMPTY: { name: string; email: string; note: string; days: Days } = { name: "", email: "", note: "", days: 14 };

/** Asks somebody outside the firm for files, by a link that needs no account. */
export function RequestFilesModal({ matterId, onClose }: { matterId: Id<"projects">; onClose: () => void }) {
  const create = useMutation(backend.fileRequests.create);
  // Empty while the query loads, which hides the list for that time. Nothing is filtered out here:
  // expired and revoked requests are listed too, with a stamp that says so.
  const requests = useQuery(backend.fileRequests.listByMatter, { matterId })?.requests ?? [];
  // Cancel, Done and the dialog's own close request all go through beginExit; calling onClose
  // directly would skip the exit state that BaseModal is given.
  const { isExiting, beginExit } = useModalExit(onClose);
  const [form, setForm] = useState(EMPTY);
  const [isSending, setIsSending] = useState(false);
  const [error, setError] = useState<string>();
  // Set only after the backend has created the request; from then on it switches the body and the
  // footer to the sent view.
  const [sent, setSent] = useState<{ email: string; link: string }>();
  // The request whose revoking is being confirmed, not one already revoked. Undefined means that
  // no confirmation is open.
  const [revoked, setRevoked] = useState<FileRequest>();
  // The trimmed values are used for checking and sending, while the fields keep what was typed, so
  // a space at the end of a word is not swallowed during typing. A name of blanks alone counts as
  // missing.
  const name = form.name.trim();
  const email = form.email.trim();
  const note = form.note.trim();
  const canSend = name !== "" && email !== "" && !isSending;
  // The form stays filled when sending fails, so it can be sent again without retyping.
  const submit = async (press: FormEvent) => {
    press.preventDefault();
    // The disabled button alone is not relied on: a submit that arrives while a field is blank or
    // a request is under way stops here, so that no second request is created.
    if (!canSend) return;
    setIsSending(true);
    setError(undefined);
    try {
      // A blank note is left out of the arguments altogether instead of being sent as empty text.
      const { dropUrl } = await create({
        matterId,
        recipientName: name,
        recipientEmail: email,
        expiryDays: form.days,
        ...(note && { note }),
      });
      // Lower case is for the confirmation only; the backend was given the address as typed,
      // without the blanks around it.
      setSent({ email: email.toLowerCase(), link: dropUrl });
    } catch (failure) {
      setError(extractError(failure) ?? "Something went wrong");
    } finally {
      setIsSending(false);
    }
  };
  // Clearing the sent link brings the form back, and resetting the form keeps the last recipient
  // out of it. The error needs no reset: a successful submit has cleared it already.
  const again = () => {
    setSent(undefined);
    setForm(EMPTY);
  };
  // No submit handler is passed once a link was sent, so the sent view cannot create another
  // request.
  return (
    <BaseModal
      eyebrow="Files"
      title="Request files"
      description="Email a secure upload link — what they send waits for your review before it joins the case file."
      maxWidth="max-w-xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={sent ? undefined : submit}
      footer={
        sent ? (
          <>
            <SecondaryButton onClick={again}>New request</SecondaryButton>
            <PrimaryButton data-first-focus="" onClick={beginExit}>
              Done
            </PrimaryButton>
          </>
        ) : (
          <>
            <ModalCancelButton onClick={beginExit} disabled={isSending} />
            <ModalSubmitButton disabled={!canSend} isBusy={isSending} busyLabel="Sending…">
              Send request
            </ModalSubmitButton>
          </>
        )
      }
    >
      <div className="grid grid-cols-[minmax(0,1fr)] gap-4">
        {sent ? (
          <SentLink {...sent} />
        ) : (
          <>
            <div className="grid gap-4 sm:grid-cols-2">
              <TextField
                label="Name"
                data-first-focus=""
                placeholder="Who are you asking?"
                value={form.name}
                onChange={(text) => setForm({ ...form, name: text })}
              />
              <TextField
                label="Email"
                type="email"
                placeholder="name@example.com"
                value={form.email}
                onChange={(text) => setForm({ ...form, email: text })}
              />
            </div>
            <TextAreaField
              label="Note"
              optional
              maxLength={2000}
              placeholder="What should they send? They'll see this."
              value={form.note}
              onChange={(text) => setForm({ ...form, note: text })}
            />
            <Field label="Link expires in">
              {(aria) => (
                <Choices
                  {...aria}
                  value={form.days}
                  options={EXPIRY_CHOICES}
                  onChange={(days) => setForm({ ...form, days })}
                />
              )}
            </Field>
            {error && <ModalError>{error}</ModalError>}
          </>
        )}
        {requests.length > 0 && <RequestList requests={requests} onRevoke={setRevoked} />}
      </div>
      {revoked && (
        <RevokeModal
          requestId={revoked._id}
          title="Revoke this link?"
          body={
            <>
              The upload link sent to <strong>{revoked.recipientEmail}</strong> will stop working immediately. Files
              they already sent stay in your review queue.
            </>
          }
          onClose={() => setRevoked(undefined)}
        />
      )}
    </BaseModal>
  );
}

/**
 * The link is written out as well as offered for copying, so it can still be taken by hand when
 * the clipboard refuses.
 */
function SentLink({ email, link }: { email: string; link: string }) {
  const { isCopied, copy } = useCopied();
  // The rejection is handled at the end of the chain, so the click handler never leaves one
  // unhandled.
  const copyLink = () =>
    copy(link).catch(
      tellFailure("request-files", { op: "copy-link" }, "The link could not be copied. Select it and copy it by hand."),
    );
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
      <div role="status">
        <p>
          Request sent to <strong className="font-semibold">{email}</strong>.
        </p>
        <p className="text-ui text-muted">They received the link by email — you can also share it directly:</p>
      </div>
      <div className="flex h-10 items-center gap-2 rounded-control border border-line bg-sunken pr-1.5 pl-3">
        <span className="min-w-0 flex-1 truncate font-mono text-small">{link}</span>
        <SecondaryButton size="sm" onClick={copyLink}>
          <SteadyLabel show={isCopied ? "Copied" : "Copy link"} labels={["Copied", "Copy link"]} />
        </SecondaryButton>
      </div>
    </div>
  );
}

/**
 * Holds no state: a press on Revoke only reports the request upward, and the dialog above asks for
 * confirmation.
 */
const RequestList = (props: { requests: readonly FileRequest[]; onRevoke: (request: FileRequest) => void }) => (
  <section aria-label="Requests on this matter" className="border-t border-line pt-3">
    <h3 className="text-ui font-semibold">Requests on this matter</h3>
    <ul className="max-h-60 divide-y divide-line overflow-y-auto">
      {props.requests.map((request) => {
        // Live is asked first, and revoked only tells the ended ones apart. A request that is
        // neither live nor revoked is stamped "Expired".
        const { _id, recipientName, recipientEmail, live, revoked, expiresAt } = request;
        // Only a live request gets the "exp." prefix, the tip and the Revoke button; an ended one
        // shows the bare date.
        return (
          <li key={_id} className="grid grid-cols-[minmax(0,1fr)_5rem_8.5rem_4.5rem] items-center gap-2 py-2 text-ui">
            <span className="min-w-0">
              <span className="block truncate font-medium" title={recipientName}>
                {recipientName}
              </span>
              <span className="block truncate text-small text-muted" title={recipientEmail}>
                {recipientEmail}
              </span>
            </span>
            <span>{live ? <Stamp tone="green">Live</Stamp> : <Stamp>{revoked ? "Revoked" : "Expired"}</Stamp>}</span>
            <span className="text-right text-muted" data-tip={live ? "When this link stops working" : undefined}>
              {live && "exp. "}
              {formatDate(expiresAt, { year: true })}
            </span>
            <span className="text-right">
              {live && (
                <PlainButton
                  size="xs"
                  className="text-danger!"
                  aria-label={`Revoke the link of ${recipientName}`}
                  onClick={() => props.onRevoke(request)}
                >
                  Revoke
                </PlainButton>
              )}
            </span>
          </li>
        );
      })}
    </ul>
  </section>
);
