/** The gallery's buttons and form fields. */
import { Bold, List, Mic } from "lucide-react";
import { type ReactNode, useState } from "react";
import {
  CheckBox,
  ClearIcon,
  DateField,
  EditButton,
  Field,
  Group,
  HeaderIconBtn,
  LinkButton,
  ModalCancelButton,
  ModalSubmitButton,
  PlainButton,
  PrimaryButton,
  QuietButton,
  SearchSelect,
  SecondaryButton,
  SelectField,
  SendGlyph,
  SpinnerIcon,
  SteadyLabel,
  TextAreaField,
  TextField,
  ToolbarIconButton,
  UndoIcon,
  WandIcon,
} from "../kit";
import { Specimen, Wide } from "./specimen";

/**
 * Satisfies the handlers of specimens whose press has no effect to show.
 */
const nothing = () => {};

/**
 * Shows variants side by side, with a disabled one where that look matters. The single piece of
 * state belongs to the `SteadyLabel` specimen; the rest are fixed, so "Bold" stays active however
 * often it is pressed.
 */
export function Buttons() {
  // Drives three things in one specimen: the spinner, the label and `disabled`. Since the button
  // is disabled while busy, a second press can't start another timer that overlaps the first.
  const [isBusy, setIsBusy] = useState(false);
  // Imitates a save without doing one: the button is busy for 1500 ms, then returns to "Save".
  // Both labels are passed to `SteadyLabel` the whole time, so it can reserve room for the longer
  // one before it is shown.
  const saveForASecond = () => {
    setIsBusy(true);
    setTimeout(() => setIsBusy(false), 1500);
  };
  return (
    <>
      <Specimen name="PrimaryButton" use="The one next step of a view or dialog.">
        <PrimaryButton>Save name</PrimaryButton>
        <PrimaryButton plus>New matter</PrimaryButton>
        <PrimaryButton size="ask">
          <SendGlyph />
          Ask Tolvo
        </PrimaryButton>
        <PrimaryButton size="sm">Accept</PrimaryButton>
        <PrimaryButton size="xs">Add</PrimaryButton>
        <PrimaryButton tone="danger">Delete chat</PrimaryButton>
        <PrimaryButton disabled>Save name</PrimaryButton>
      </Specimen>
      <Specimen name="SecondaryButton" use="Other steps.">
        <SecondaryButton>Request files</SecondaryButton>
        <SecondaryButton size="sm">Reopen</SecondaryButton>
        <SecondaryButton size="xs">Open</SecondaryButton>
        <SecondaryButton disabled>Request files</SecondaryButton>
      </Specimen>
      <Specimen name="PlainButton" use="Steps back; with look “soft” it leads to the whole list.">
        <PlainButton>Cancel</PlainButton>
        <PlainButton disabled>Cancel</PlainButton>
        <PlainButton look="soft">All chats →</PlainButton>
        <PlainButton look="soft" size="xs">
          All chats →
        </PlainButton>
        <PlainButton size="xs">+ New chat</PlainButton>
        <EditButton onClick={nothing} />
      </Specimen>
      <Specimen name="QuietButton" use="Takes up something that waits.">
        <QuietButton>Review note</QuietButton>
        <QuietButton disabled>Review note</QuietButton>
      </Specimen>
      <Specimen name="SteadyLabel" use="Keeps a button’s width while its label changes.">
        <PrimaryButton onClick={saveForASecond} disabled={isBusy}>
          {isBusy && <SpinnerIcon />}
          <SteadyLabel show={isBusy ? "Saving…" : "Save"} labels={["Save", "Saving…"]} />
        </PrimaryButton>
      </Specimen>
      <Specimen name="ModalCancelButton, ModalSubmitButton" use="The footer of a dialog.">
        <ModalCancelButton onClick={nothing} />
        <ModalSubmitButton onClick={nothing}>Send request</ModalSubmitButton>
      </Specimen>
      <Specimen name="LinkButton" use="Words that act, in text or at the end of a notice.">
        <p>
          Tolvo read 3 of 4 documents. <LinkButton onClick={nothing}>Try again</LinkButton>
        </p>
      </Specimen>
      <Specimen name="ToolbarIconButton" use="A glyph whose name is its tooltip.">
        <ToolbarIconButton label="List" onClick={nothing}>
          <List aria-hidden="true" className="icon" />
        </ToolbarIconButton>
        <ToolbarIconButton label="Bold" active onClick={nothing}>
          <Bold aria-hidden="true" className="icon" />
        </ToolbarIconButton>
        <ToolbarIconButton label="Dictate" active tone="live" onClick={nothing}>
          <Mic aria-hidden="true" className="icon" />
        </ToolbarIconButton>
        <ToolbarIconButton label="List, not now" disabled onClick={nothing}>
          <List aria-hidden="true" className="icon" />
        </ToolbarIconButton>
      </Specimen>
      <Specimen name="ToolbarIconButton “action”" use="The composer’s row.">
        <ToolbarIconButton prominence="action" label="Enhance prompt" onClick={nothing}>
          <WandIcon />
        </ToolbarIconButton>
        <ToolbarIconButton prominence="action" label="Undo" onClick={nothing}>
          <UndoIcon />
        </ToolbarIconButton>
        <ToolbarIconButton prominence="action" label="Listening" active tone="live" onClick={nothing}>
          <Mic aria-hidden="true" />
        </ToolbarIconButton>
        <ToolbarIconButton prominence="action" label="Clear draft" disabled onClick={nothing}>
          <ClearIcon />
        </ToolbarIconButton>
      </Specimen>
      <Specimen name="HeaderIconBtn" use="In the header of a drawer or viewer.">
        <HeaderIconBtn label="Close" title="Close · Esc" onClick={nothing}>
          <path d="M18 6 6 18M6 6l12 12" />
        </HeaderIconBtn>
        <HeaderIconBtn label="Next" disabled onClick={nothing}>
          <path d="m6 9 6 6 6-6" />
        </HeaderIconBtn>
      </Specimen>
    </>
  );
}

/**
 * Values are strings, as the state of the select is: "7" becomes the value "7" with the label "7
 * days".
 */
const DAYS = ["7", "14", "30"].map((value) => ({ value, label: `${value} days` }));
/**
 * The ids are what the fields hold: "kings" is the starting choice and "queens" the fixed one in
 * the disabled field, so renaming either means changing it there too. One label is the beginning
 * of another, "Kings County" and "Kings County Civil", which gives a search two near matches to
 * tell apart.
 */
const COURTS = [
  { id: "kings", label: "Kings County", tag: "Default" },
  { id: "kings-civil", label: "Kings County Civil" },
  { id: "new-york", label: "New York County" },
  { id: "queens", label: "Queens County" },
];

/**
 * Each editable field is controlled by state of its own. The errors and hints are fixed texts: no
 * validation runs in this component, so an error that is passed in stays whatever is typed.
 */
export function Fields() {
  // Starts empty, because a placeholder shows only while a field has no text.
  const [title, setTitle] = useState("");
  // Lacks the @ sign, so the sample agrees with the error shown beneath it.
  const [email, setEmail] = useState("dana at mercer");
  // Year, month, day: the form in which the field hands over a date it has understood.
  const [day, setDay] = useState("2027-01-15");
  // No year has this day, so the words themselves are the value. It shows that the state may hold
  // text that is no date, and code that reads such a field has to allow for that.
  const [wrongDay, setWrongDay] = useState("February 30");
  const [note, setNote] = useState("The courier receipt from March 16, and any photos of the envelope.");
  // Has to be one of the values in `DAYS`; "14" selects "14 days".
  const [expiry, setExpiry] = useState("14");
  // Typed as any string, not as one of the ids in `COURTS`, because `allowCustom` lets typed words
  // count as a choice. Undefined means that nothing is chosen, as in the County field.
  const [court, setCourt] = useState<string | undefined>("kings");
  // Two boxes share this value, the second showing its opposite. At the start the first is ticked
  // and the second is not; ticking the second passes true, stores false and so clears the first.
  const [isChecked, setIsChecked] = useState(true);
  return (
    <>
      <Specimen name="TextField" use="A placeholder is an example, never the label.">
        <Columns>
          <TextField
            label="Short title"
            placeholder="e.g. Lease renewal"
            hint="Shown in lists and on the calendar."
            value={title}
            onChange={setTitle}
          />
          <TextField label="Email" error="That is not an email address." value={email} onChange={setEmail} />
          <TextField label="Matter number" hint="Set by your firm." disabled value="HB-204" onChange={nothing} />
        </Columns>
      </Specimen>
      <Specimen
        name="DateField"
        use="Takes a date as people write it. Its forms hold “2027-01-15”, or the words that are no date."
      >
        <Columns>
          <DateField label="Hearing" lies="ahead" value={day} onChange={setDay} />
          <DateField label="Filing date" lies="ahead" value={wrongDay} onChange={setWrongDay} />
        </Columns>
      </Specimen>
      <Specimen name="TextAreaField, SelectField">
        <Columns>
          <TextAreaField label="Note" optional value={note} onChange={setNote} />
          <SelectField label="Link expires in" value={expiry} onChange={setExpiry} options={DAYS} />
        </Columns>
      </Specimen>
      <Specimen name="Field, SearchSelect" use="A label around any control; here one choice out of a long list.">
        <Columns>
          <Field label="Court" hint="What you type counts too.">
            {(aria) => (
              <SearchSelect
                {...aria}
                placeholder="Type a court"
                allowCustom
                value={court}
                onChange={setCourt}
                options={COURTS}
              />
            )}
          </Field>
          <Field label="County" error="A filing needs a county.">
            {(aria) => <SearchSelect {...aria} value={undefined} onChange={nothing} options={COURTS} />}
          </Field>
          <Field label="Court of the matter" hint="Set by your firm.">
            {(aria) => <SearchSelect {...aria} disabled value="queens" onChange={nothing} options={COURTS} />}
          </Field>
        </Columns>
      </Specimen>
      <Specimen name="CheckBox">
        <CheckBox checked={isChecked} onChange={setIsChecked}>
          Research whether courts excuse a late notice
        </CheckBox>
        <CheckBox checked={!isChecked} onChange={(checked) => setIsChecked(!checked)} label="With a name only" />
        <CheckBox checked disabled onChange={nothing}>
          Can’t be changed
        </CheckBox>
      </Specimen>
      <Specimen name="Group" use="A heading inside a form.">
        <Wide>
          <Group>Court</Group>
        </Wide>
      </Specimen>
    </>
  );
}

/**
 * Fits as many columns of at least 220 px as the width allows and shares the rest equally. With
 * Tailwind's default gap of 20 px, a width of 700 holds three, since 3 × 220 + 2 × 20 = 700, and
 * 699 holds two. `auto-fit` collapses empty columns, so two fields fill a wide row. `items-start`
 * keeps a short field from stretching to the height of a neighbour with a hint or an error.
 */
const Columns = ({ children }: { children: ReactNode }) => (
  <div className="grid w-full grid-cols-[repeat(auto-fit,minmax(220px,1fr))] items-start gap-5">{children}</div>
);
