/*
 * Lets a person edit the contact card that closes their introductions, and preview it as an email
 * would show it. The form starts from the stored card or the defaults, is tidied when a field
 * loses focus and again on saving, and goes to the backend through cardOf. Comparing the form with
 * the card prop decides two things: whether leaving the page raises a warning, and whether the
 * preview offers the vCard for download.
 */
import { useMutation } from "convex/react";
import { type FormEvent, type InputHTMLAttributes, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  describeMutationError,
  ModalCancelButton,
  Paper,
  PrimaryButton,
  SecondaryButton,
  Section,
  SteadyLabel,
  Subject,
  TextField,
  useModalExit,
} from "../../kit";
import { useOwnEdition } from "../../platform/firm";
import { LeaveGuard } from "../../platform/leave-guard";
import { openWeb } from "../../platform/web";
import { type CardForm, cardEmailHtml, cardOf, formOf, isSaved, tidied } from "./contact-card";
import type { MyReferrals } from "./referral-stages";

/**
 * How long the button says "Saved ✓" before its resting label returns.
 */
const SAVED_MS = 2000;

/**
 * The order here is the order on screen, and each name is the key under which the field reads and
 * writes the form. The two entries without optional, name and mobile, are the ones that "View
 * vCard" waits for.
 */
const FIELDS: {
  name: keyof CardForm;
  label: string;
  optional?: boolean;
  input?: InputHTMLAttributes<HTMLInputElement>;
}[] = [
  { name: "name", label: "Name", input: { autoComplete: "name" } },
  { name: "title", label: "Title", optional: true, input: { autoComplete: "organization-title" } },
  { name: "company", label: "Firm", optional: true, input: { autoComplete: "organization" } },
  { name: "mobile", label: "Mobile", input: { type: "tel", autoComplete: "tel" } },
  { name: "office", label: "Office", optional: true, input: { type: "tel" } },
  { name: "web", label: "Website", optional: true, input: { autoComplete: "url" } },
];

/** The card that goes out with every introduction. */
export function MyCardSection({ card, cardDefaults, vcardUrl, email }: MyReferrals) {
  const { edition } = useOwnEdition();
  const store = useMutation(backend.referrals.saveMyCard);
  // Computed on the first render only, so a card that arrives later through the props does not
  // overwrite what is being typed.
  const [form, setForm] = useState(() => formOf(card, cardDefaults));
  // The form as it was at the start. It has no setter, so it stays fixed as the point of
  // comparison.
  const [first] = useState(form);
  // Both tests are needed. A new card filled from defaults is not saved, but nothing was typed, so
  // the second keeps the warning away. After a save the form differs from the first one, and the
  // first test ends the warning once the card prop holds what was sent.
  const isChanged = !isSaved(form, card) && JSON.stringify(form) !== JSON.stringify(first);
  const [state, setState] = useState<"rest" | "saving" | "saved">("rest");
  const [error, setError] = useState<string>();
  const [isShown, setIsShown] = useState(false);
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (state === "saving") return;
    setState("saving");
    setError(undefined);
    // The same tidied copy is sent and put back into the fields, so the person sees what was
    // stored and the comparison with the card can match.
    const sent = tidied(form);
    setForm(sent);
    try {
      await store(cardOf(sent));
      setState("saved");
      // The timer looks at the state of that moment: if another save has begun within the two
      // seconds, it finds "saving" and leaves it alone.
      setTimeout(() => setState((now) => (now === "saved" ? "rest" : now)), SAVED_MS);
    } catch (failure) {
      // After a failure the fields keep their contents and the button returns to rest, so the same
      // card can be sent again.
      const fallback = "Couldn't save your card. Try again.";
      setError(describeMutationError("referral-card-save", failure, undefined, fallback));
      setState("rest");
    }
  };
  // Keyed by state. Inside the loop over FIELDS the same name stands for the label of a single
  // field.
  const label = { rest: card ? "Save card" : "Create my card", saving: "Saving…", saved: "Saved ✓" };
  return (
    <Subject
      title={<Section>Your contact card</Section>}
      about={`On every introduction you send, with an “Add to contacts” button. The email on it is ${email}.`}
    >
      <Paper>
        <form onSubmit={save}>
          <div className="grid gap-x-4 gap-y-4 p-4 @xl:grid-cols-2">
            {FIELDS.map(({ name, label, optional, input }) => (
              <TextField
                key={name}
                // The card names the whole company, not its legal department.
                label={name === "company" && edition === "in_house" ? "Company" : label}
                optional={optional}
                {...input}
                value={form[name]}
                onChange={(text) => setForm((now) => ({ ...now, [name]: text }))}
                onBlur={() => setForm(tidied)}
              />
            ))}
          </div>
          <div className="flex flex-wrap items-center justify-end gap-2 border-t border-line px-4 py-3">
            {error && (
              <p role="alert" className="mr-auto text-ui text-danger">
                {error}
              </p>
            )}
            <SecondaryButton disabled={!form.name.trim() || !form.mobile.trim()} onClick={() => setIsShown(true)}>
              View vCard
            </SecondaryButton>
            <PrimaryButton type="submit" disabled={state === "saving"}>
              <SteadyLabel show={label[state]} labels={Object.values(label)} />
            </PrimaryButton>
          </div>
        </form>
      </Paper>
      <LeaveGuard on={isChanged}>What you changed on your contact card is not saved and would be lost.</LeaveGuard>
      {isShown && (
        <CardPreviewModal
          form={form}
          email={email}
          vcardUrl={isSaved(form, card) ? vcardUrl : undefined}
          onClose={() => setIsShown(false)}
        />
      )}
    </Subject>
  );
}

/**
 * Shows what is in the form, saved or not. The caller passes vcardUrl only while the form equals
 * the stored card, so the file on offer does not differ from the preview; otherwise a disabled
 * button asks to save first.
 */
function CardPreviewModal(props: { form: CardForm; email: string; vcardUrl?: string; onClose: () => void }) {
  const { vcardUrl, email } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // This markup goes as it is into the document of the iframe, so typed text has to be escaped
  // inside cardEmailHtml. The base target there makes links open a new window, which the sandbox
  // has to allow by name.
  const card = cardEmailHtml(cardOf(props.form), { email, vcardUrl: vcardUrl ?? "" }, "Introduced by");
  return (
    <BaseModal
      eyebrow="Referrals"
      title="Your card on an introduction"
      description="This is how it appears at the end of every introduction you send."
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit}>Close</ModalCancelButton>
          {vcardUrl ? (
            <PrimaryButton onClick={() => openWeb(vcardUrl)}>Download vCard</PrimaryButton>
          ) : (
            <PrimaryButton disabled title="Save your card to download it">
              Save to download
            </PrimaryButton>
          )}
        </>
      }
    >
      {/* Without scripts and with an origin of its own: what was typed on the card can do nothing here. */}
      <iframe
        title="Your contact card as it appears in an email"
        sandbox="allow-popups allow-popups-to-escape-sandbox"
        srcDoc={`<!doctype html><html><head><meta charset="utf-8"><base target="_blank"></head><body style="margin:20px 16px;background:#ffffff">${card}</body></html>`}
        className="h-100 w-full rounded-card border border-line bg-surface"
      />
    </BaseModal>
  );
}
