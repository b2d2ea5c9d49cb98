/** The form that refers a firm to Tolvo. It can be sent only once somebody there has agreed to be contacted. */
import { useMutation } from "convex/react";
import { type FormEvent, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  CheckBox,
  describeMutationError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  Notice,
  SelectField,
  SteadyLabel,
  TextAreaField,
  TextField,
  useLasting,
  useModalExit,
} from "../../kit";
import {
  CONSENT_NUDGE_MS,
  EMPTY,
  FIRM_SIZES,
  firstNameOf,
  isNamed,
  MAX_INTRO_CHARS,
  type ReferralDraft,
  referralArgs,
} from "./referral-draft";

/** How long "Sent" is shown before the dialog goes. */
const SENT_MS = 900;
/**
 * The keys are also the states of the dialog, whose type is derived from them, so a new state
 * needs its label here.
 */
const LABELS = { rest: "Send to Tolvo", sending: "Sending…", sent: "Sent ✓" } as const;

/**
 * Owns the draft and the state of sending, while ReferralFields only displays the draft and
 * reports changes. A referral that is received closes the dialog after a moment; any other result
 * leaves it open with the draft intact.
 */
export function ReferColleagueModal({ onClose }: { onClose: () => void }) {
  const refer = useMutation(backend.referrals.refer);
  const { isExiting, beginExit } = useModalExit(onClose);
  const [draft, setDraft] = useState<ReferralDraft>(EMPTY);
  const [state, setState] = useState<keyof typeof LABELS>("rest");
  const [isKnown, setIsKnown] = useState(false);
  const [error, setError] = useState<string>();
  // The countdown starts only with "sent". If the dialog is closed by hand before it ends, the
  // cleanup stops the timer, so it does not fire after the dialog is gone.
  useEffect(() => {
    if (state !== "sent") return;
    const timer = setTimeout(beginExit, SENT_MS);
    return () => clearTimeout(timer);
  }, [state, beginExit]);

  // Needs a firm, a contact and an email with a dot after the @, so "h@cole" is not enough. Asking
  // for "rest" as well blocks a second sending both while the first is under way and during the
  // moment in which "Sent ✓" is shown.
  const canSend = isNamed(draft) && draft.consent && state === "rest";
  const send = async (event: FormEvent) => {
    event.preventDefault();
    // Checked again because the submit event belongs to the form and not to the button, so the
    // rule holds whatever raised it.
    if (!canSend) return;
    setState("sending");
    setError(undefined);
    try {
      // Optional texts are trimmed and dropped when empty: a location of " " is left out, and "
      // Law school " goes as "Law school". The line for the introduction goes only if an
      // introduction is wanted, even if one was typed before.
      const { status } = await refer(referralArgs(draft));
      // A firm that is already known comes back as a normal answer, not as an error, and gets a
      // notice of its own.
      setIsKnown(status === "known");
      // Only "received" leads to "sent" and so to closing. With "known" the dialog has to stay, or
      // the notice would vanish before it is read.
      setState(status === "received" ? "sent" : "rest");
    } catch (failure) {
      // The draft is not touched, so the person can try again without typing anything twice.
      const fallback = "Couldn't send this referral. Try again.";
      setError(describeMutationError("referral-send", failure, undefined, fallback));
      setState("rest");
    }
  };
  // Serves both the cancel button and the dialog's own request to close. It does nothing while
  // sending, since the answer, a failure or a known firm, would otherwise have nowhere to appear.
  const close = () => state !== "sending" && beginExit();
  return (
    <BaseModal
      eyebrow="Referral"
      title="Refer a colleague"
      maxWidth="max-w-xl"
      isExiting={isExiting}
      onRequestClose={close}
      onSubmit={send}
      // Above the form, which is longer than a small window.
      top={
        error ? (
          <ModalError>{error}</ModalError>
        ) : (
          isKnown && (
            <Notice>
              Tolvo is already talking with this firm, so it can't be credited as a new referral. It's on your list as
              Already known.
            </Notice>
          )
        )
      }
      footer={
        <>
          <ModalCancelButton onClick={close} disabled={state === "sending"} />
          <ModalSubmitButton disabled={!canSend}>
            <SteadyLabel show={LABELS[state]} labels={Object.values(LABELS)} />
          </ModalSubmitButton>
        </>
      }
    >
      <ReferralFields draft={draft} onChange={(change) => setDraft((now) => ({ ...now, ...change }))} />
    </BaseModal>
  );
}

/**
 * Keeps no copy of the draft. Each field reports only its own key, and the parent merges that into
 * the latest draft, so one change does not undo another. Unticking the introduction hides its line
 * but leaves the text in the draft, so it is there again when the box is ticked.
 */
function ReferralFields(props: { draft: ReferralDraft; onChange: (change: Partial<ReferralDraft>) => void }) {
  const { draft, onChange } = props;
  // Consent starts unticked and has to be given by hand. Once firm, contact and email are filled
  // in and the box has stayed empty for CONSENT_NUDGE_MS, five seconds, it is highlighted. This is
  // only a hint: what holds back the sending is canSend in the parent.
  const lacksConsent = useLasting(isNamed(draft) && !draft.consent, CONSENT_NUDGE_MS);
  return (
    <div className="grid gap-4">
      <TextField
        label="Firm name"
        autoComplete="organization"
        data-first-focus=""
        value={draft.firmName}
        onChange={(firmName) => onChange({ firmName })}
      />
      <div className="grid grid-cols-2 gap-x-3 gap-y-4">
        <TextField
          label="Who to talk to"
          autoComplete="name"
          value={draft.contactName}
          onChange={(contactName) => onChange({ contactName })}
        />
        <TextField
          label="Their role"
          optional
          value={draft.contactRole}
          onChange={(contactRole) => onChange({ contactRole })}
        />
        <TextField
          label="Email"
          type="email"
          autoComplete="email"
          value={draft.contactEmail}
          onChange={(contactEmail) => onChange({ contactEmail })}
        />
        <TextField
          label="Mobile"
          optional
          type="tel"
          autoComplete="tel"
          value={draft.contactPhone}
          onChange={(contactPhone) => onChange({ contactPhone })}
        />
        <TextField
          label="City and state"
          optional
          value={draft.location}
          onChange={(location) => onChange({ location })}
        />
        <SelectField
          label="Lawyers at the firm"
          value={draft.firmSize}
          onChange={(firmSize) => onChange({ firmSize })}
          options={[{ value: "", label: "Not sure" }, ...FIRM_SIZES.map((size) => ({ value: size, label: size }))]}
        />
      </div>
      <TextAreaField
        label="How do you know them?"
        rows={2}
        className="resize-none"
        hint="Optional. Only Tolvo and whoever calls them see it."
        value={draft.howKnown}
        onChange={(howKnown) => onChange({ howKnown })}
      />
      <div className="grid gap-3">
        <div
          className={`-mx-2 rounded-control px-2 py-1 transition-colors duration-(--calm) ${
            lacksConsent ? "bg-accent-soft ring-1 ring-accent" : ""
          }`}
        >
          <CheckBox checked={draft.consent} onChange={(consent) => onChange({ consent })}>
            They know I'm introducing them, and they're fine with Tolvo getting in touch.
          </CheckBox>
        </div>
        <CheckBox checked={draft.introRequested} onChange={(introRequested) => onChange({ introRequested })}>
          <span>
            Send {firstNameOf(draft.contactName) || "them"} an introduction from me
            <span className="text-muted"> · it goes out when Tolvo picks who will call, with a copy to you</span>
          </span>
        </CheckBox>
        {draft.introRequested && (
          <div className="pl-6.5">
            <TextField
              label="A line from you in the introduction"
              optional
              value={draft.introLine}
              onChange={(introLine) => onChange({ introLine: introLine.slice(0, MAX_INTRO_CHARS) })}
            />
          </div>
        )}
      </div>
    </div>
  );
}
