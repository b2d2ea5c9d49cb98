/*
 * Draws the dialog that adds a web site to a party or, when `commented` is given, edits the
 * comment on a site that is already there. The state and the saving live in useWebsiteForm; the
 * dialog passes typed values in and shows what comes back. The hook gets `beginExit` as its
 * callback after a save, so saving, cancelling and a close request share one way out. A save
 * refused over a company's role leaves the dialog open and brings up a notice that collects the
 * reason for the next attempt.
 */
import { useId } from "react";
import {
  BaseModal,
  ChoiceCards,
  Choices,
  Collapse,
  Field,
  FieldNote,
  INPUT,
  ModalCancelButton,
  ModalSubmitButton,
  TextAreaField,
  useModalExit,
} from "../../kit";
import { RoleConflictNotice } from "../../people/conflicts/role-conflict";
import { bareAddress, hostOfAddress } from "./site-address";
import { PARTS, useWebsiteForm, type WebsiteModalProps } from "./use-website-form";

/**
 * Enforced only by the text area's maxLength; the form hook trims the comment but does not measure
 * it.
 */
const MAX_COMMENT = 300;

/** Adds a web site to a party, who may be new to the matter, or says why a site matters. */
export function WebsiteModal(props: WebsiteModalProps) {
  // Decides the mode for the whole dialog. With it, the address and the choice of party are
  // locked, the block for a new company is not rendered, and the first focus goes to the comment
  // instead of the address.
  const { commented } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // `submit` calls beginExit only after its calls have succeeded. It leaves isBusy set then, so
  // the fields stay locked while the dialog goes; a failure clears isBusy and keeps everything
  // that was typed.
  const form = useWebsiteForm(props, beginExit);
  // isNew follows the chosen card. With no party to offer, the choice starts on the new company,
  // so its block is open at once. A name typed there is ignored if an existing party is chosen
  // afterwards.
  const { isBusy, isNew } = form;
  // A role conflict is kept apart from `form.problem`: the footer stays empty and the notice
  // appears among the fields. For a new company the submit button is then disabled until isReason
  // accepts the reason, and a changed name or part drops both conflict and reason.
  return (
    <BaseModal
      eyebrow="Websites"
      title={commented ? "Comment on this website" : "Add a website"}
      description={
        commented
          ? "Tolvo reads your comment with the site, so it knows why it matters."
          : "Tolvo reads the site once and learns who they are and what they do. It is what they say about themselves, not the record."
      }
      maxWidth="max-w-2xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={form.submit}
      footer={
        <>
          {form.problem && (
            <span className="mr-auto min-w-0 text-left">
              <FieldNote error={form.problem} />
            </span>
          )}
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!form.isReady || isBusy}>
            {commented ? "Save comment" : "Add website"}
          </ModalSubmitButton>
        </>
      }
    >
      <fieldset disabled={isBusy} className="grid grid-cols-[minmax(0,1fr)] gap-4">
        <AddressField
          value={form.address}
          disabled={commented !== undefined}
          onChange={(typed) => form.setAddress(bareAddress(typed))}
        />
        <Field label="Whose website">
          {(aria) => (
            <ChoiceCards
              {...aria}
              value={form.whose}
              onChange={form.setWhose}
              disabled={isBusy || commented !== undefined}
              options={form.choices}
            />
          )}
        </Field>
        {!commented && (
          <Collapse open={isNew} openMs={200} closeMs={160}>
            <div className="grid grid-cols-[minmax(0,1fr)] gap-x-4 gap-y-3 rounded-control bg-canvas p-4 sm:grid-cols-2">
              <Field label="Company name" optional="·">
                {(aria) => (
                  <input
                    {...aria}
                    placeholder={hostOfAddress(form.address) || "Company name"}
                    value={form.name}
                    onChange={({ target }) => form.setName(target.value)}
                    className={`h-9 ${INPUT}`}
                  />
                )}
              </Field>
              <Field label="Part in this matter">
                {(aria) => <Choices {...aria} columns={2} value={form.part} onChange={form.setPart} options={PARTS} />}
              </Field>
              <p className="text-small text-pretty text-muted sm:col-span-2">
                The company is added to this matter's People. Without a name, it is listed by the website's address.
              </p>
            </div>
          </Collapse>
        )}
        <TextAreaField
          label="Comment"
          optional="·"
          rows={2}
          maxLength={MAX_COMMENT}
          data-first-focus={commented ? "" : undefined}
          placeholder="Why this site matters: parent company, the product line this deal is about…"
          value={form.comment}
          onChange={form.setComment}
        />
        {form.conflict && (
          <RoleConflictNotice conflict={form.conflict} reason={form.reason} onReasonChange={form.setReason} />
        )}
      </fieldset>
    </BaseModal>
  );
}

function AddressField(props: { value: string; disabled: boolean; onChange: (typed: string) => void }) {
  // Ties the label to the input, so that a click on the label focuses it, without a fixed id that
  // could occur twice on a page.
  const id = useId();
  return (
    <div className="grid gap-1.5">
      <label htmlFor={id} className="text-ui font-semibold">
        Website address
      </label>
      <span className="flex overflow-clip rounded-control border border-line-field bg-surface focus-within:border-transparent focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus">
        <span aria-hidden="true" className="flex items-center border-r border-line bg-sunken px-3 text-muted">
          https://
        </span>
        <input
          id={id}
          aria-label="Website address, after https://"
          data-first-focus={props.disabled ? undefined : ""}
          placeholder="example.com"
          spellCheck={false}
          autoCapitalize="off"
          disabled={props.disabled}
          value={props.value}
          onChange={({ target }) => props.onChange(target.value)}
          className="h-9 min-w-0 flex-1 px-3 outline-none disabled:bg-sunken disabled:text-muted"
        />
      </span>
    </div>
  );
}
