/** The gallery's switches, choices and chips, and the small marks that state a fact. */
import { Check, Volume2, X } from "lucide-react";
import { useState } from "react";
import {
  AddChip,
  ChoiceCards,
  Choices,
  CopyButton,
  Fact,
  Facts,
  Field,
  FilterChip,
  FormLine,
  INPUT,
  JoinedActions,
  KeyCaps,
  ON_OFF,
  PrimaryButton,
  ProgressBar,
  SecondaryButton,
  Select,
  Share,
  SourceMark,
  SquareButton,
  StatusDot,
  StatusLine,
  Switch,
  Waits,
  WRITING,
  WritingFrame,
} from "../kit";
import { Specimen, Wide } from "./specimen";

/**
 * For pieces whose handler has no state to change here: the disabled switch, the two AddChips and
 * the Accept and Reject glyphs. They can be seen and, where enabled, pressed without effect.
 */
const nothing = () => {};

/**
 * Each label is its own value, so "Witness" becomes { value: "Witness", label: "Witness" }, and
 * rewording a role also changes what the state has to hold. Seven entries against columns={4} show
 * a grid whose last row is not full.
 */
const ROLES = ["Client", "Opposing party", "Opposing counsel", "Co-counsel", "Witness", "Expert", "Other"].map(
  (label) => ({ value: label, label }),
);
/**
 * Unlike the roles, these keep value and label apart: the state holds "client" while the card
 * reads "Hartwell Bakehouse LLC". A label or its about line can be reworded freely; a changed
 * value has to be changed in the starting state too.
 */
const SITES = [
  { value: "client", label: "Hartwell Bakehouse LLC", about: "Client" },
  { value: "landlord", label: "Lamont Street Holdings LLC", about: "Landlord" },
  { value: "new", label: "Someone new", about: "Not on this matter yet" },
];
/**
 * Built like ROLES, with the label as the value. All three Selects below take this list, as what
 * they show is the look of the control and not its content.
 */
const SEATS = ["Member", "Admin"].map((label) => ({ value: label, label }));

/**
 * Each choice is controlled from here, and specimens that share a state change together. Field and
 * FormLine take a function as their child and call it with props for the control; the spread has
 * to land on the control itself, or those props are lost. It comes first, so that a prop written
 * after it wins. Controls outside such a wrapper bring their own label, aria-label or labelledBy.
 */
export function SmallControls() {
  // Shared by the first Switch, the Web Search choice and the locked one. Turning the switch off
  // sets false, and both choices then show it, the locked one included: it is disabled but still
  // follows its value. The second Switch is fixed at on and does not follow.
  const [isOn, setIsOn] = useState(true);
  // Has to match a value in ROLES letter for letter, capital included, for a role to be marked at
  // the start. "Witness" is the fifth, so the mark begins outside the first four.
  const [role, setRole] = useState("Witness");
  // Holds the value of a card, not its label, and serves ChoiceCards alone.
  const [site, setSite] = useState("client");
  // One value for all three Selects: choosing Admin in the first also changes the disabled one and
  // the wide one.
  const [seat, setSeat] = useState("Member");
  // The label of the one active chip; setting a new one clears the last. The first two chips only
  // switch themselves on, so pressing one twice leaves it active. "Evidence" also switches itself
  // off: from "All" a press gives "Evidence", and the next press gives "All" again. One chip is
  // therefore active at any time. The count in "Deposition exhibits (12)" is part of the label and
  // so of the state.
  const [chip, setChip] = useState("All");
  // Read by the speaker glyph alone, which flips it on each press and is drawn active while it is
  // true.
  const [isSpeaking, setIsSpeaking] = useState(true);
  // The text fields are left to the browser: the inputs start from defaultValue and the textarea
  // has no value, so typing does not render this component again. The character note and the error
  // under Website are fixed texts that show a look and do not follow what is typed.
  return (
    <>
      <Specimen name="Switch" use="A setting that holds at once. Its heading names it.">
        <span id="kit-switch">Read replies aloud</span>
        <Switch on={isOn} onChange={setIsOn} labelledBy="kit-switch" />
        <Switch on disabled onChange={nothing} labelledBy="kit-switch" />
      </Specimen>
      <Specimen name="Choices" use="One of a few, in a form. In a list’s toolbar take ToolSegment.">
        <Wide>
          <Field label="Web Search" hint="Searches use the firm’s monthly usage allowance.">
            {(aria) => <Choices {...aria} value={isOn} onChange={setIsOn} options={ON_OFF} />}
          </Field>
          <div className="max-w-lg">
            <Choices label="Role" columns={4} value={role} onChange={setRole} options={ROLES} />
          </div>
          <Choices label="Locked" disabled value={isOn} onChange={setIsOn} options={ON_OFF} />
        </Wide>
      </Specimen>
      <Specimen name="ChoiceCards" use="One of a few that need explaining.">
        <Wide>
          <Field label="Whose website">
            {(aria) => <ChoiceCards {...aria} value={site} onChange={setSite} options={SITES} />}
          </Field>
        </Wide>
      </Specimen>
      <Specimen name="Select" use="A drop-down without a label: in a row, or inside a Field.">
        <Select look="row" aria-label="Role of Priya Raman" value={seat} onChange={setSeat} options={SEATS} />
        <Select look="row" aria-label="Role of the owner" disabled value={seat} onChange={setSeat} options={SEATS} />
        <Select className="w-56" aria-label="Microphone" value={seat} onChange={setSeat} options={SEATS} />
      </Specimen>
      <Specimen name="FormLine" use="A line of a long form on paper.">
        <div className="w-full rounded-card border border-line bg-surface">
          <FormLine label="Firm name">
            {(aria) => <input {...aria} defaultValue="Whitcombe Hale LLP" className={`h-9 max-w-96 ${INPUT}`} />}
          </FormLine>
          <FormLine label="Handle" hint="A stable internal identifier for your firm.">
            {(aria) => <input {...aria} disabled defaultValue="whitcombe-hale" className={`h-9 max-w-96 ${INPUT}`} />}
          </FormLine>
          <FormLine label="Website" error="This address has no ending such as .com.">
            {(aria) => <input {...aria} defaultValue="https://whitcombe" className={`h-9 max-w-96 ${INPUT}`} />}
          </FormLine>
        </div>
      </Specimen>
      <Specimen name="WritingFrame" use="A text and its controls in one frame.">
        <Wide>
          <WritingFrame
            note="0 / 60,000 characters"
            actions={<PrimaryButton size="ask">Check citations</PrimaryButton>}
          >
            <textarea aria-label="Text to check" rows={3} placeholder="Paste text" className={WRITING} />
          </WritingFrame>
        </Wide>
      </Specimen>
      <Specimen name="FilterChip, AddChip" use="Narrows a list; opens a value that is still empty.">
        {["All", "Deposition exhibits (12)"].map((label) => (
          <FilterChip key={label} label={label} active={chip === label} onClick={() => setChip(label)} />
        ))}
        <FilterChip
          label="Evidence"
          tone="emerald"
          active={chip === "Evidence"}
          onClick={() => setChip(chip === "Evidence" ? "All" : "Evidence")}
        />
        <AddChip label="Also known as" onClick={nothing} />
        <AddChip label="Legal name" onClick={nothing} />
      </Specimen>
      <Specimen name="SquareButton, JoinedActions, CopyButton" use="Glyphs whose names are their tooltips.">
        <SquareButton label="Read replies aloud" active={isSpeaking} onClick={() => setIsSpeaking(!isSpeaking)}>
          <Volume2 aria-hidden="true" className="icon" />
        </SquareButton>
        <JoinedActions
          actions={[
            { label: "Accept", tone: "good", glyph: <Check aria-hidden="true" />, onClick: nothing },
            { label: "Reject", tone: "bad", glyph: <X aria-hidden="true" />, onClick: nothing },
          ]}
        />
        <span className="inline-flex items-center gap-1">
          Hartwell Bakehouse LLC <CopyButton label="Copy the name" text="Hartwell Bakehouse LLC" />
        </span>
      </Specimen>
      <Specimen name="SecondaryButton “danger”" use="Leads to the dialog that asks; solid red stays in there.">
        <SecondaryButton tone="danger">Delete matter</SecondaryButton>
        <SecondaryButton tone="danger" size="sm" disabled>
          Revoke
        </SecondaryButton>
      </Specimen>
      <Specimen name="KeyCaps" use="A shortcut.">
        <KeyCaps keys={["Ctrl", "Shift", "V"]} />
      </Specimen>
    </>
  );
}

/**
 * Needs no state; the values are picked for their edge cases. A Fact without children shows a name
 * whose value is missing, and ProgressBar without a value stands beside a StatusLine that has one.
 * That 0.36 fits its text: one case done and 140 of 318 files of the second is 1.44 of 4 cases.
 * Share gets 0.002, which is not nothing yet rounds to 0 percent, next to a true 0. The shares
 * serve as keys, so no number may stand there twice.
 */
export function SmallFacts() {
  return (
    <>
      <Specimen name="Facts, Fact" use="Names and values; two pairs a row where there is room.">
        <Wide>
          <Facts className="rounded-card border border-line bg-surface px-4 py-3">
            <Fact label="Client">Elena Reyes</Fact>
            <Fact label="Other side">Capital Couriers, Inc.</Fact>
            <Fact label="Court">United States District Court for the District of Columbia</Fact>
            <Fact label="Case number" />
          </Facts>
        </Wide>
      </Specimen>
      <Specimen name="Facts “above”, “apart”" use="In a narrow column.">
        <Facts look="above" className="w-64 rounded-card border border-line bg-surface px-4 py-3">
          <Fact label="Email">margaret@hartwellbakehouse.example</Fact>
          <Fact label="Address" />
        </Facts>
        <Facts look="apart" className="w-64 rounded-card border border-line bg-surface px-4 py-3">
          <Fact label="Pages">12</Fact>
          <Fact label="Lead attorney">Daniel Okafor</Fact>
        </Facts>
      </Specimen>
      <Specimen name="Facts “box”, “caps”" use="Inside a dialog; on a card.">
        <Facts look="box" className="w-96">
          <Fact label="Restore window">30 days, from Matters → Deleted</Fact>
          <Fact label="After that">Erased for good — documents, chats, drafts and files</Fact>
        </Facts>
        <Facts look="caps" className="w-80">
          <Fact label="Industry">Retail bakery and café</Fact>
          <Fact label="Also known as">Hartwell Bakery</Fact>
        </Facts>
      </Specimen>
      <Specimen name="ProgressBar, StatusLine" use="What runs, and how far it is.">
        <Wide>
          <StatusLine label="Import" value={0.36}>
            <strong>Importing case 2 of 4 — 140/318 files…</strong> You can leave this page; re-running the import later
            resumes where it left off.
          </StatusLine>
          <ProgressBar label="Reading" />
        </Wide>
      </Specimen>
      <Specimen name="Share" use="A part of the whole.">
        {[0.47, 0.09, 0.002, 0].map((value) => (
          <Share key={value} value={value} />
        ))}
      </Specimen>
      <Specimen name="StatusDot, Waits" use="Always beside words that say the same.">
        <span className="inline-flex items-center gap-2">
          <StatusDot /> All 64 documents ready
        </span>
        <span className="inline-flex items-center gap-2">
          <StatusDot tone="waits" busy /> Working
        </span>
        <span className="inline-flex items-center gap-2">
          <StatusDot tone="bad" /> Not read
        </span>
        <span className="text-muted">
          Review · <Waits>3</Waits>
        </span>
      </Specimen>
      <Specimen name="SourceMark" use="Where a value was read; pressed, it shows the words.">
        <SourceMark name="Emergency room records.pdf" page={1} quote="DOB 2/14/79 · age 47" />
        <SourceMark name="Intake notes, Herrera.docx" page={2} />
      </Specimen>
    </>
  );
}
