/** The firm's offices with address and phone; members without an office of their own sign from the primary one. */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type FormEvent, type RefObject, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { addressText } from "../../../shared/text/address-text";
import {
  Bones,
  describeMutationError,
  formatPhone,
  guardAction,
  INPUT,
  notify,
  PlainButton,
  PrimaryButton,
  restoreFocus,
  Section,
  Stamp,
  Subject,
  useLatest,
} from "../../kit";
import { LeaveGuard } from "../../platform/leave-guard";
import { OldAddress } from "../letterhead/old-address";

/**
 * Shows the offices of one organization from a live query and lets the user add, edit, promote and
 * remove them. The section owns adding, with its own busy flag and error, while a row keeps that
 * state for its own office, so a failed change is reported where it was made. Both use the same
 * editor, which hands the touched fields to a callback and leaves the saving to its parent.
 * Mutation results are not copied into local state: the list redraws when the query delivers new
 * data. A ref to the Add button is passed to the rows, so that focus has a place to go when a row
 * disappears.
 */
type FirmLocation = FunctionReturnType<typeof backend.firmLocations.list>[number];

/**
 * Empty strings, not missing keys, keep the inputs controlled from the first render. The object
 * also gives the form its type and fills the untouched fields when an office is created.
 */
const EMPTY = { label: "", line1: "", line2: "", city: "", state: "", postalCode: "", phone: "" };
type OfficeForm = typeof EMPTY;

/**
 * Optional fields that are absent become "", because React treats an input whose value is
 * undefined as uncontrolled. Key by key it matches the empty form, so the editor can treat a new
 * and a stored office alike.
 */
const formOf = ({ label, line1, line2, city, state, postalCode, phone }: FirmLocation): OfficeForm => ({
  label,
  line1: line1 ?? "",
  line2: line2 ?? "",
  city: city ?? "",
  state: state ?? "",
  postalCode: postalCode ?? "",
  phone: phone ?? "",
});

type OfficesProps = { organizationId: Id<"organizations">; onReplaceLetterhead: () => void };

export function OfficesSection({ organizationId, onReplaceLetterhead }: OfficesProps) {
  // Undefined means still loading and draws the placeholder; an empty array means loaded without
  // offices and draws the "No offices yet." line. Testing only for a falsy or empty value would
  // mix the two up.
  const offices = useQuery(backend.firmLocations.list, { organizationId });
  const create = useMutation(backend.firmLocations.create);
  // Three states: undefined until the editor is first opened, true while it is open, false once it
  // has closed. The Add button takes focus only on false, so merely opening the page does not pull
  // focus to it.
  const [isAdding, setIsAdding] = useState<boolean>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const addButton = useRef<HTMLButtonElement>(null);

  // The editor closes only after the mutation succeeds. On failure it stays mounted with the typed
  // text, and the message appears above it; the busy flag is cleared either way.
  const add = async (form: Partial<OfficeForm>) => {
    setIsBusy(true);
    setError(undefined);
    try {
      // The order of the spreads matters: the touched fields override the blanks. With only {
      // label: "Main" } typed, the other six fields are still sent, as "".
      await create({ organizationId, ...EMPTY, ...form });
      setIsAdding(false);
    } catch (failure) {
      setError(describeMutationError("firm-office-save", failure, { organizationId }, "Could not add office"));
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <Subject
      title={<Section>Offices</Section>}
      about="Your firm’s locations and their phone numbers. Each member signs letters and filings from the office they’re assigned to; the primary office is the firm’s address for everyone else."
    >
      <OldAddress organizationId={organizationId} onReplace={onReplaceLetterhead} />
      {!offices && <Bones className="rounded-card border border-line bg-surface p-4" />}
      {offices?.length === 0 && !isAdding && (
        <p className="rounded-card border border-line bg-surface px-4 py-3 text-muted">No offices yet.</p>
      )}
      {offices && offices.length > 0 && (
        <ul className="rounded-card border border-line bg-surface">
          {offices.map((office) => (
            <OfficeRow key={office._id} office={office} next={addButton} />
          ))}
        </ul>
      )}
      {error && <Problem>{error}</Problem>}
      {isAdding ? (
        <div className="rounded-card border border-line-strong bg-surface">
          <OfficeEditor
            stored={EMPTY}
            busy={isBusy}
            submitLabel="Add office"
            onCancel={() => setIsAdding(false)}
            onSubmit={add}
          />
        </div>
      ) : (
        <div>
          {/* After the editor it takes the focus back. */}
          <PlainButton
            ref={addButton}
            size="sm"
            look="soft"
            autoFocus={isAdding === false}
            onClick={() => setIsAdding(true)}
          >
            + Add office
          </PlainButton>
        </div>
      )}
    </Subject>
  );
}

/**
 * The alert role lets screen readers announce the message when it appears, without moving focus.
 */
const Problem = ({ children }: { children: string }) => (
  <p role="alert" className="text-ui text-danger">
    {children}
  </p>
);

/** `next` has the focus once the office is removed: it would go with the row. */
function OfficeRow({ office, next }: { office: FirmLocation; next: RefObject<HTMLButtonElement | null> }) {
  const { _id: locationId } = office;
  const update = useMutation(backend.firmLocations.update);
  const remove = useMutation(backend.firmLocations.remove);
  // The same three states as in the section: the Edit button takes focus back on false, after the
  // editor closes, but not on the first render, when this is undefined.
  const [isEditing, setIsEditing] = useState<boolean>();
  const [isBusy, setIsBusy] = useState(false);
  // Removal takes two clicks. The first sets this and swaps Remove for a Confirm button that takes
  // the focus; only that second button calls the mutation.
  const [isArmed, setIsArmed] = useState(false);
  const [error, setError] = useState<string>();

  // The cleanup below needs the value at the moment the row goes. Were isEditing itself a
  // dependency of the effect, the cleanup would also run whenever the editor opened or closed, not
  // just on removal.
  const wasEditing = useLatest(isEditing);
  // The effect does nothing on mount; it exists for the function it returns, which runs when the
  // row is unmounted.
  useEffect(
    () => () => {
      // Gone with the whole section.
      if (!next.current) return;
      // The open editor hides this row's own Remove button, which is why a row that vanishes
      // during editing is put down to someone else.
      if (wasEditing.current) notify("A colleague has just removed the office you were editing.", { tone: "bad" });
      // Browsers fall back to the body when the focused element is removed. Only then is focus
      // moved, so a user who is already typing in another field is not interrupted.
      if (document.activeElement === document.body) restoreFocus(next.current);
    },
    [next, wasEditing],
  );

  // Shared path of the row's three mutations: the old error is cleared at the start and a new one
  // lands in this row. The action name goes along with the office id as context.
  const act = (action: string, deed: () => unknown) =>
    guardAction(deed, {
      area: "firm-offices",
      ids: { locationId, action },
      onStart: () => setError(undefined),
      onError: setError,
    });
  // A truthy result from `act` counts as success and closes the editor. Otherwise the editor stays
  // open with the edits in it and the error beneath.
  const save = async (edits: Partial<OfficeForm>) => {
    setIsBusy(true);
    // Only what was changed here: a colleague may have given the office another telephone meanwhile.
    if (await act("edit", () => update({ locationId, ...edits }))) setIsEditing(false);
    setIsBusy(false);
  };
  // The hooks above must stay ahead of this return, since React needs them in the same order
  // whether the row is shown or edited.
  if (isEditing) {
    return (
      <li className="border-t border-line bg-canvas first:rounded-t-card first:border-t-0 last:rounded-b-card">
        <OfficeEditor
          stored={formOf(office)}
          busy={isBusy}
          submitLabel="Save office"
          onCancel={() => setIsEditing(false)}
          onSubmit={save}
        />
        {error && (
          <div className="px-4 pb-3">
            <Problem>{error}</Problem>
          </div>
        )}
      </li>
    );
  }
  // Puts a multi-line address on one line: "12 Main St\nTampa" becomes "12 Main St, Tampa". An
  // empty result draws no paragraph.
  const address = addressText(office).replaceAll("\n", ", ");
  return (
    <li className="flex min-h-12 flex-wrap items-center gap-x-4 gap-y-1 border-t border-line py-2.5 pr-3 pl-4 first:border-t-0">
      <div className="min-w-0 flex-[1_1_18rem] wrap-anywhere">
        <p className="flex flex-wrap items-center gap-2 font-medium">
          {office.label}
          {office.isPrimary && <Stamp tone="gold">primary</Stamp>}
        </p>
        {address && <p className="text-ui text-muted">{address}</p>}
        {office.phone && <p className="text-ui text-muted">{formatPhone(office.phone)}</p>}
        {error && <Problem>{error}</Problem>}
      </div>
      <div className="flex flex-none gap-1">
        {!office.isPrimary && (
          <PlainButton
            size="sm"
            aria-label={`Make ${office.label} primary`}
            onClick={() => act("make-primary", () => update({ locationId, isPrimary: true }))}
          >
            Make primary
          </PlainButton>
        )}
        <PlainButton
          size="sm"
          autoFocus={isEditing === false}
          aria-label={`Edit ${office.label}`}
          onClick={() => setIsEditing(true)}
        >
          Edit
        </PlainButton>
        {isArmed ? (
          <PrimaryButton
            size="sm"
            tone="danger"
            autoFocus
            aria-label={`Confirm that ${office.label} is removed`}
            onClick={() => act("remove", () => remove({ locationId }))}
          >
            Confirm
          </PrimaryButton>
        ) : (
          <PlainButton size="sm" aria-label={`Remove ${office.label}`} onClick={() => setIsArmed(true)}>
            Remove
          </PlainButton>
        )}
      </div>
    </li>
  );
}

/**
 * Holds only what was typed, laid over the stored office at render time. If the user changes the
 * city and a new phone number arrives from the query, the form shows both, and only the city is
 * submitted.
 */
function OfficeEditor(props: {
  /** As it is stored now: fields that nobody touched here follow it. */
  stored: OfficeForm;
  busy: boolean;
  submitLabel: string;
  onCancel: () => void;
  onSubmit: (edits: Partial<OfficeForm>) => void;
}) {
  const [edits, setEdits] = useState<Partial<OfficeForm>>({});
  const form = { ...props.stored, ...edits };
  // Comparing strings works because spreading edits over the stored fields keeps the stored key
  // order. Typing "Tampa" over "Miami" and then restoring "Miami" counts as unchanged, although
  // the edit is still held, so the leave guard switches off again.
  const isChanged = JSON.stringify(form) !== JSON.stringify(props.stored);
  // Called as a plain function, not rendered as a component. A component defined in here would
  // have a new identity on each render, and its input would be remounted and lose focus at every
  // keystroke.
  const field = (name: keyof OfficeForm, placeholder: string, width: string, autoFocus = false) => (
    <input
      aria-label={placeholder}
      placeholder={placeholder}
      // biome-ignore lint/a11y/noAutofocus: the editor opens on a click
      autoFocus={autoFocus}
      value={form[name]}
      onChange={(event) => setEdits({ ...edits, [name]: event.target.value })}
      className={`h-9 ${INPUT} ${width}`}
    />
  );
  // Stops the browser from submitting the form itself, which would load a page. The check repeats
  // the button's disabled condition: nothing is sent while busy or when the label is only spaces.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!props.busy && form.label.trim()) props.onSubmit(edits);
  };
  return (
    <form onSubmit={submit} className="grid grid-cols-6 gap-2 p-4">
      {field("label", "Label (e.g. Main office)", "col-span-4", true)}
      {field("phone", "Phone", "col-span-2")}
      {field("line1", "Street address", "col-span-6")}
      {field("line2", "Suite, floor (optional)", "col-span-6")}
      {field("city", "City", "col-span-3")}
      {field("state", "State", "col-span-2")}
      {field("postalCode", "ZIP", "col-span-1")}
      <div className="col-span-6 flex justify-end gap-2 pt-1">
        <PlainButton size="sm" onClick={props.onCancel}>
          Cancel
        </PlainButton>
        <PrimaryButton type="submit" size="sm" disabled={props.busy || !form.label.trim()}>
          {props.busy ? "Saving…" : props.submitLabel}
        </PrimaryButton>
      </div>
      <LeaveGuard on={isChanged}>What you wrote about this office is not saved and would be lost.</LeaveGuard>
    </form>
  );
}
