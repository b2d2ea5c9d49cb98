/** Edits the whole record of a party, as it holds on all its matters. */
import { useMutation, useQuery } from "convex/react";
import { ChevronRight } from "lucide-react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  DateField,
  guardAction,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  PlainButton,
  PrimaryButton,
  reveal,
  SecondaryButton,
  SelectField,
  SteadyLabel,
  TextAreaField,
  TextField,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { NewerText, type NewerWords, newerWordsIn, putBelow } from "../../platform/newer-text";
import { useSaveParty } from "../conflicts/save-party";
import { CONTACT_METHODS, ENTITY_TYPES } from "../party-roles";
import { Addresses, type PartProps, Phones } from "./contact-rows";
import { type EditForm, formFromParty, formKey, hasDetails, saveRequest } from "./party-form";
import { PartyMatters } from "./party-matters";

/**
 * Only the label of "corporation" is replaced here; the value stays the one the record stores, so
 * that what the select hands back can be looked up in this same list.
 */
const KINDS = ENTITY_TYPES.map(({ value, label }) => ({
  value,
  label: value === "corporation" ? "Corporation" : label,
}));
/**
 * Stands in until the record arrives. Both `form` and `taken` start from it, so their keys are
 * equal at first, and its blank name keeps Save disabled. Its fields stand in the order in which
 * `formFromParty` gives them, because `formKey` compares values by place.
 */
const EMPTY: EditForm = {
  name: "",
  aliases: "",
  entityType: "individual",
  email: "",
  phones: [],
  addresses: [],
  dateOfBirth: "",
  employer: "",
  preferredContactMethod: "",
  notes: "",
};

/** Takes the record as it changes, until somebody has begun to edit it. */
function useEditForm(partyId: Id<"parties">) {
  // Undefined while it loads. Afterwards the query is live: a colleague's save renders this hook
  // again with a new record.
  const party = useQuery(backend.parties.get, { partyId });
  // What the fields show. It parts from `taken` as soon as the user types, and that difference is
  // what counts as having begun to edit.
  const [form, setForm] = useState(EMPTY);
  const [showsDetails, setShowsDetails] = useState(false);
  /** The record as the form took it over. */
  const [taken, setTaken] = useState(EMPTY);
  // Which party, and which content of its record, was last dealt with. It is kept apart from
  // `taken`, since a newer record may be noted here without being put into the form.
  const [seed, setSeed] = useState<{ partyId: string; key: string }>();
  // Worked out anew on each render from the live record; it goes out as `stored`, the newest state
  // that a save can be compared with.
  const now = party ? formFromParty(party) : undefined;
  const key = now && formKey(now);
  // State is set during render, so that the new values show without a first paint of the old ones.
  // React then renders again at once, and this condition has to be false by that time.
  if (now && key && (seed?.partyId !== partyId || seed.key !== key)) {
    // A different party takes over the form whatever was typed. For the same party, say a
    // colleague adds a phone: with the form untouched it is replaced, but with the name already
    // edited both `form` and `taken` stay, and only `stored` moves on.
    const isFirst = seed?.partyId !== partyId;
    // Decided once for each party, so that a later change of the record doesn't open or shut the
    // details under the user's hands.
    if (isFirst) setShowsDetails(hasDetails(now));
    if (isFirst || formKey(form) === formKey(taken)) {
      // Both are set together. Were `taken` left behind, the untouched form would look edited, and
      // a save would send a colleague's values as the user's own.
      setForm(now);
      setTaken(now);
    }
    // Noted even when the form was left alone; otherwise the condition above would hold on each
    // render and React would stop with too many renders.
    setSeed({ partyId, key });
  }
  // Merges into the latest form and not the one of this render, so that two changes in one event
  // don't undo each other. Spreading keeps the order of the fields, on which `formKey` relies.
  const change = (changed: Partial<EditForm>) => setForm((before) => ({ ...before, ...changed }));
  return { party, form, taken, stored: now, change, showsDetails, setShowsDetails };
}

export function PartyEditModal({ partyId, onClose }: { partyId: Id<"parties">; onClose: () => void }) {
  // Leaving goes through `beginExit`, from Cancel, a finished save or a followed matter alike;
  // `onClose` is handed to the hook and not called here.
  const { isExiting, beginExit } = useModalExit(onClose);
  const { party, form, taken, stored, change, showsDetails, setShowsDetails } = useEditForm(partyId);
  // `question` is rendered beside the modal and not within it, at the end of this component.
  const { save: saveParty, question } = useSaveParty(partyId);
  const archive = useMutation(backend.parties.archive);
  const [isBusy, setIsBusy] = useState(false);
  const [isClosing, setIsClosing] = useState(false);
  const [error, setError] = useState<string>();
  /** The notes that a colleague has saved since this was opened, as the user has been shown them. */
  const [seenNotes, setSeenNotes] = useState<string>();
  // The notice on newer notes, there while this is set. `seenNotes` outlives it: putting the text
  // below clears the notice, but what was seen still has to go with the next save.
  const [newerNotes, setNewerNotes] = useState<NewerWords>();
  // The record must have loaded and the name must hold more than spaces. The submit handler tests
  // this as well, since a form can be submitted without its button.
  const canSave = Boolean(party) && form.name.trim() !== "" && !isBusy;

  // The way both saving and closing a party go: busy, act, leave if it went through, no longer
  // busy. Work that resolves to `false` has been given up without an error, and the modal then
  // stays open with the form as it was.
  const run = async (area: string, fallback: string, work: () => Promise<unknown>) => {
    setIsBusy(true);
    const onStart = () => setError(undefined);
    let isGivenUp = false;
    const act = async () => {
      // Compared with `false` itself, because a mutation may well resolve to null or undefined
      // when it succeeds.
      isGivenUp = (await work()) === false;
    };
    const isDone = await guardAction(act, { area, ids: { partyId }, fallback, onStart, onError: setError });
    if (isDone && !isGivenUp) beginExit();
    setIsBusy(false);
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!canSave) return;
    const fallback = "Could not save this person — try again.";
    // Holds only the fields that differ from `taken`; `stored` serves to keep what has been added
    // to the lists since.
    const request = saveRequest(form, taken, stored);
    // `saveRequest` names the notes the form started from as those seen. Once newer ones have been
    // shown, these take their place, or the next save would be turned back for the same words.
    // Notes that weren't changed carry no `seenTexts`, and none is added.
    if (request.seenTexts && seenNotes !== undefined) request.seenTexts = { notes: seenNotes };
    void run("party-edit-save", fallback, () =>
      saveParty(request).catch((failure) => {
        // A refusal that carries newer notes becomes a notice with those words. Any other failure
        // is thrown on, for `guardAction` to turn into the error text.
        const words = newerWordsIn(failure);
        if (!words) throw failure;
        setSeenNotes(words.newer);
        setNewerNotes(words);
        // Tells `run` that nothing was saved, so that the modal and what was typed stay.
        return false;
      }),
    );
  };
  // Sends none of the edits in the form: closing archives the record as it is stored.
  const closeParty = () =>
    void run("party-archive", "Could not close this person — try again.", () => archive({ partyId }));

  return (
    <>
      <BaseModal
        eyebrow="Person"
        title={party?.name || "Edit party"}
        zIndex={130}
        maxWidth="max-w-2xl"
        isExiting={isExiting}
        onRequestClose={beginExit}
        onSubmit={save}
        footer={
          <>
            <div className="mr-auto flex flex-wrap items-center gap-2">
              {isClosing ? (
                <>
                  <span className="text-ui">Close this party? Matters and history are kept.</span>
                  <PrimaryButton tone="danger" size="sm" onClick={closeParty} disabled={isBusy}>
                    Yes, close
                  </PrimaryButton>
                  <PlainButton size="sm" onClick={() => setIsClosing(false)} disabled={isBusy}>
                    Cancel
                  </PlainButton>
                </>
              ) : (
                <SecondaryButton tone="danger" onClick={() => setIsClosing(true)} disabled={isBusy || !party}>
                  Close party
                </SecondaryButton>
              )}
            </div>
            <ModalCancelButton onClick={beginExit} disabled={isBusy} />
            <ModalSubmitButton disabled={!canSave} isBusy={isBusy} busyLabel="Saving…">
              Save
            </ModalSubmitButton>
          </>
        }
      >
        <div className="grid grid-cols-[minmax(0,1fr)_10rem] gap-4">
          <TextField label="Name" data-first-focus="" value={form.name} onChange={(name) => change({ name })} />
          <SelectField
            label="Type"
            value={form.entityType}
            onChange={(kind) => change({ entityType: KINDS.find(({ value }) => value === kind)?.value ?? "other" })}
            options={KINDS}
          />
        </div>
        <TextField
          label="Email"
          type="email"
          placeholder="name@company.example"
          value={form.email}
          onChange={(email) => change({ email })}
        />
        <Phones form={form} change={change} />
        <Addresses form={form} change={change} />
        <button
          type="button"
          aria-expanded={showsDetails}
          onClick={() => setShowsDetails(!showsDetails)}
          className="inline-flex items-center gap-1.5 justify-self-start text-ui font-semibold text-soft hover:text-ink"
        >
          <ChevronRight
            aria-hidden="true"
            className={`icon icon-sm transition-transform duration-(--fast) ${showsDetails ? "rotate-90" : ""}`}
          />
          <SteadyLabel
            show={showsDetails ? "Hide details" : "More details"}
            labels={["More details", "Hide details"]}
            align="start"
          />
        </button>
        {showsDetails && <Details form={form} change={change} />}
        <PartyMatters partyId={partyId} onFollow={beginExit} />
        {newerNotes && (
          <div ref={reveal}>
            <NewerText
              text={newerNotes.newer}
              writer={newerNotes.writer}
              what="the notes"
              onPutBelow={() => {
                // Three texts go in: the colleague's notes, what the field holds now, and what the
                // field started from. The result lands in the form only, and is stored with the
                // next save.
                change({ notes: putBelow(newerNotes.newer, { text: form.notes, from: taken.notes }) });
                setNewerNotes(undefined);
              }}
            />
          </div>
        )}
        {error && <ModalError>{error}</ModalError>}
      </BaseModal>
      {question}
    </>
  );
}

/**
 * Keeps no state of its own: hiding the details unmounts these fields, but their values stay in
 * the form of the modal and are saved all the same.
 */
const Details = ({ form, change }: PartProps) => {
  const say = useSay();
  return (
    <>
      <TextAreaField
        label="Aliases"
        rows={2}
        placeholder="Maiden names, DBAs, nicknames — one on each line"
        value={form.aliases}
        onChange={(aliases) => change({ aliases })}
      />
      <div className="grid grid-cols-[repeat(2,minmax(0,1fr))] gap-4">
        <TextField
          label="Employer"
          placeholder="Optional"
          value={form.employer}
          onChange={(employer) => change({ employer })}
        />
        <DateField
          label="Date of birth"
          lies="birth"
          isWide
          value={form.dateOfBirth}
          onChange={(dateOfBirth) => change({ dateOfBirth })}
        />
      </div>
      <SelectField
        label="Preferred contact"
        value={form.preferredContactMethod}
        onChange={(method) =>
          change({ preferredContactMethod: CONTACT_METHODS.find(({ value }) => value === method)?.value ?? "" })
        }
        options={CONTACT_METHODS}
      />
      <TextAreaField
        label="Notes"
        rows={2}
        placeholder="e.g. “Don’t call at work — text only after 5pm”"
        hint={say("When this party is a matter’s client, these notes are shared with Tolvo as context.")}
        value={form.notes}
        onChange={(notes) => change({ notes })}
      />
    </>
  );
};
