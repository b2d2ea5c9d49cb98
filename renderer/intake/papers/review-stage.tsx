/** Everything that was read, to be put right before the matter is opened. */
import type { ReactNode } from "react";
import { MATTER_TYPES } from "../../../shared/editions";
import { counted } from "../../../shared/text/counted";
import {
  CheckBox,
  DateField,
  INPUT,
  Notice,
  PlainButton,
  Select,
  SelectField,
  Stamp,
  TextAreaField,
  TextField,
} from "../../kit";
import { LimitationNote } from "../../platform/matter/limitation-note";
import { leadOptions } from "../new-client/client-form";
import { type FileNames, SectionHead, SourceChip } from "./intake-parts";
import { type NamedPerson, PARTS, partOf, type ReadSource } from "./read-roles";
import { COURT_SYSTEM, COURT_SYSTEMS, countBlanks, type IntakeForm, isCourtSystem } from "./review-form";
import { FlowError } from "./stages";
import type { Intake } from "./use-intake";

/**
 * Draws the review page from one form object held by the intake flow and sends every edit back
 * through flow.change, so nothing here keeps state of its own. Many fields sit inside Read, which
 * puts under the field either where its value was read or what is missing. The small builders in
 * ReviewStage pair a form key with the path of the read detail: the value shown comes from the
 * form, the source from the details. Others edits the list of named persons by place and hands
 * back a whole new list.
 */
const WILL_ASK = "Not found in the files. Add it here or later.";

/**
 * The form is passed beside the flow because flow.form may still be undefined, whereas these
 * components need one that exists.
 */
type FormProps = { flow: Intake; form: IntakeForm };

/**
 * Shows the matter name as an editable heading, with a line of facts below it. The client's name
 * in that line comes from the form, so it follows what is typed further down, and a name of spaces
 * only falls back to "your client".
 */
export function ReviewHeader({ flow, form }: FormProps) {
  const blanks = countBlanks(form, flow.isExisting);
  // Zero both while the query is loading and when no file is ready; in either case the fact about
  // read files is left out below.
  const ready = flow.read?.filesReady ?? 0;
  // An entry can turn out undefined, an empty string or false, and filter(Boolean) drops those, so
  // the joined line gets no stray dots. With a blank state and no file ready, only the matter type
  // and the court system can remain. The isCourtSystem check comes first because form.courtSystem
  // may be a string that is no key of COURT_SYSTEM.
  const facts = [
    MATTER_TYPES.find(({ id }) => id === form.matterType)?.label,
    form.state.trim(),
    isCourtSystem(form.courtSystem) && COURT_SYSTEM[form.courtSystem],
    ready > 0 && `${counted(ready, "file")} read`,
  ].filter(Boolean);
  return (
    <div className="-mx-(--page-edge) grid gap-1 border-b border-line px-(--page-edge) pb-4">
      <p className="text-small text-muted">
        <label htmlFor="intake-matter-name" className="font-semibold text-ink">
          Matter name
        </label>{" "}
        · Tolvo’s wording. Change it to how your firm names matters.
      </p>
      <textarea
        id="intake-matter-name"
        rows={1}
        placeholder="Name this matter"
        value={form.matterName}
        onChange={(event) => flow.change({ matterName: event.target.value.replace(/\s*[\r\n]+\s*/g, " ") })}
        onKeyDown={(press) => {
          // The name has to stay on one line of text, though a textarea lets a long one wrap on
          // screen. This stops the typed line break; a pasted one gets past the key handler and is
          // turned into a space by onChange, so "Main\n  matter" becomes "Main matter".
          if (press.key === "Enter") press.preventDefault();
        }}
        className="-mx-1.5 field-sizing-content max-h-40 resize-none rounded-control border border-transparent px-1.5 py-0.5 text-title font-semibold hover:border-line-field focus:outline-2 focus:outline-focus"
      />
      <p className="text-ui wrap-anywhere text-soft">
        For <strong className="font-semibold">{form.clientName.trim() || "your client"}</strong>,{" "}
        {[flow.isExisting ? "a client you already have" : "a new client", ...facts].join(" · ")}
        {blanks > 0 && (
          <strong className="ml-3 font-semibold text-accent-ink">
            {counted(blanks, "blank")}. Fill {blanks === 1 ? "it" : "them"} in here or later.
          </strong>
        )}
      </p>
    </div>
  );
}

/**
 * Which fields appear depends on the client. For an existing client only the name is shown in the
 * client section, because the matter is added to their record; for an organization the date of
 * birth and the employer are left out. The builders below are called as plain functions during
 * render. As components declared in here they would be new types on each render, and React would
 * remount the inputs and lose the focus while someone types.
 */
export function ReviewStage({ flow, form }: FormProps) {
  const { details, isExisting } = flow;
  // Any value other than "none" counts as being in court, which decides whether an empty court or
  // case number is pointed out as missing.
  const isInCourt = form.courtSystem !== "none";
  const documents = flow.read?.documents;
  // Looks up a read detail by its dotted key, such as "client.phone". The result is undefined when
  // there are no details yet or the files gave no such field, and Read then turns to its message
  // for blanks.
  const sourceOf = (key: string) => details?.fields.find((field) => field.key === key)?.source;
  // Builds a text field for one form key. The read key is given separately because the two differ:
  // policyLimits in the form is otherSide.policyLimits in the details. An edit sends only its own
  // key, which flow.change merges into the form, leaving the other fields alone.
  const text = (
    key: "email" | "phone" | "address" | "employer" | "claimNumber" | "policyNumber" | "policyLimits" | "state",
    label: string,
    readKey: string,
    more: { blank?: string; placeholder?: string; className?: string } = {},
  ) => (
    <Read source={sourceOf(readKey)} value={form[key]} documents={documents} blank={more.blank ?? WILL_ASK}>
      <TextField
        label={label}
        placeholder={more.placeholder ?? "Not found"}
        className={more.className}
        autoComplete="off"
        value={form[key]}
        onChange={(value) => flow.change({ [key]: value })}
      />
    </Read>
  );
  // Builds a date field. The message for a missing date goes to DateField itself and Read gets
  // none, otherwise it would stand there twice. Only the incident date has a limitation note,
  // which takes the matter type and state from the form, so changing either there also changes
  // what the note is given.
  const day = (key: "dateOfBirth" | "incidentDate", label: string, readKey: string) => (
    <Read source={sourceOf(readKey)} value={form[key]} documents={documents}>
      <DateField
        label={label}
        isWide
        blank={sourceOf(readKey) ? undefined : <Blank>{WILL_ASK}</Blank>}
        lies={key === "dateOfBirth" ? "birth" : "past"}
        tells={
          key === "incidentDate"
            ? (date) => (
                <LimitationNote
                  matter={{ matterType: form.matterType, jurisdiction: form.state }}
                  incidentDate={date}
                />
              )
            : undefined
        }
        value={form[key]}
        onChange={(value) => flow.change({ [key]: value })}
      />
    </Read>
  );
  // Builds the two fields that matter only once a case is filed. With the court system at "none"
  // no blank message is passed, so an empty field is not marked as missing.
  const forum = (key: "court" | "caseNumber", label: string) => (
    <Read
      source={sourceOf(`matter.${key}`)}
      value={form[key]}
      documents={documents}
      blank={isInCourt ? WILL_ASK : undefined}
    >
      <TextField
        label={label}
        placeholder="Not filed"
        autoComplete="off"
        value={form[key]}
        onChange={(value) => flow.change({ [key]: value })}
      />
    </Read>
  );
  // Shared by the three insurance fields in place of WILL_ASK, so these blanks do not ask to be
  // filled in.
  const claim = { blank: "Not found in the files." };
  return (
    <>
      {details?.multipleMatters && (
        <Notice tone="warn" title="These files may be more than one case">
          {details.multipleMatters} Tolvo has not split them.
        </Notice>
      )}
      <FlowError flow={flow} />

      <SectionHead note={<Stamp tone="gold">{isExisting ? "Existing · new matter" : "New client"}</Stamp>}>
        Client
      </SectionHead>
      <Columns>
        <Read source={flow.names?.client?.basis} value={form.clientName} documents={documents}>
          <TextField
            label="Name"
            aria-label="Client name"
            placeholder="Required"
            autoComplete="off"
            hint={isExisting && "Their record stays as it is; this adds the matter to it."}
            value={form.clientName}
            onChange={(clientName) => flow.change({ clientName })}
          />
        </Read>
        {!isExisting && (
          <>
            {!form.isOrg && day("dateOfBirth", "Date of birth", "client.dateOfBirth")}
            {text("phone", "Phone", "client.phone")}
            {text("email", "Email", "client.email")}
            {text("address", "Address", "client.address")}
            {!form.isOrg && text("employer", "Employer", "client.employer")}
          </>
        )}
      </Columns>

      <SectionHead tail={form.others.length > 0 && `${form.others.length} named`}>
        The other side and others named
      </SectionHead>
      <Others form={form} documents={documents} onChange={(others) => flow.change({ others })} />

      <SectionHead>Insurance claim</SectionHead>
      <Columns>
        {text("claimNumber", "Claim number", "otherSide.claimNumber", {
          ...claim,
          className: "font-mono",
        })}
        {text("policyNumber", "Policy number", "otherSide.policyNumber", {
          ...claim,
          className: "font-mono",
        })}
        {text("policyLimits", "Policy limits", "otherSide.policyLimits", claim)}
      </Columns>

      <SectionHead tail="The name is at the top">Matter</SectionHead>
      <Columns>
        <Read source="suggested" value={form.matterType}>
          <SelectField
            label="Type"
            aria-label="Matter type"
            value={form.matterType}
            onChange={(matterType) => flow.change({ matterType: matterType as IntakeForm["matterType"] })}
            options={MATTER_TYPES.map(({ id, label }) => ({ value: id, label }))}
          />
        </Read>
        {text("state", "State", "matter.state", { placeholder: "Two letters" })}
        {day("incidentDate", "Incident date", "matter.incidentDate")}
        <Read source="suggested" value={form.courtSystem}>
          <SelectField
            label="Court system"
            value={form.courtSystem}
            onChange={(courtSystem) => flow.change({ courtSystem })}
            options={COURT_SYSTEMS}
          />
        </Read>
        {forum("court", "Court")}
        {forum("caseNumber", "Case number")}
        <Read value={form.leadId} blank="Yours to choose.">
          <SelectField
            label="Lead attorney"
            value={form.leadId}
            onChange={(leadId) => flow.change({ leadId: leadId as IntakeForm["leadId"] })}
            options={leadOptions(flow.members, "Decide later")}
          />
        </Read>
      </Columns>
      <TextAreaField
        label={
          <>
            Summary<span className="font-normal text-muted"> · Tolvo’s wording, from all the files</span>
          </>
        }
        rows={4}
        value={form.description}
        onChange={(description) => flow.change({ description })}
      />
      <CheckBox
        checked={form.medicalRecords}
        onChange={(medicalRecords) => flow.change({ medicalRecords })}
        label="These files include medical records"
      >
        These files include medical records
      </CheckBox>
    </>
  );
}

/**
 * The zero minimum in each minmax lets a column become narrower than its content; with a plain 1fr
 * a long unbroken value could push the grid wider than the page.
 */
const Columns = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-[minmax(0,1fr)] gap-x-6 gap-y-4 sm:grid-cols-[repeat(2,minmax(0,1fr))] lg:grid-cols-[repeat(3,minmax(0,1fr))]">
    {children}
  </div>
);

/** A field with its source under it, or what is missing. */
function Read(props: {
  /**
   * "suggested" marks a value that has no single place in a file to point to; it shows a fixed
   * line instead of a chip, even if the value is empty.
   */
  source?: ReadSource | "suggested";
  /**
   * Used only to see whether the field is empty; the input itself comes in as children.
   */
  value: string;
  documents?: FileNames;
  /**
   * Without this an empty field gets no message at all.
   */
  blank?: string;
  children: ReactNode;
}) {
  // A source takes precedence over the blank message. If a phone number was read and the user then
  // clears the field, the chip stays, because the source comes from the read details and not from
  // the form. A value of spaces only counts as empty.
  const { source, blank } = props;
  return (
    <div className="grid min-w-0 content-start gap-1.5">
      {props.children}
      {source === "suggested" ? (
        <p className="text-small text-muted">Tolvo’s wording</p>
      ) : source ? (
        <SourceChip source={source} documents={props.documents} />
      ) : (
        blank &&
        props.value.trim() === "" && (
          <p className="text-small">
            <Blank>{blank}</Blank>
          </p>
        )
      )}
    </div>
  );
}

const Blank = ({ children }: { children: ReactNode }) => (
  <span className="font-semibold text-accent-ink">{children}</span>
);

/**
 * The heading and each person's row are separate grids that share this string, so their columns
 * line up. The last column has a fixed width for the same reason: an automatic one would be sized
 * by each row on its own.
 */
const OTHERS_GRID = "md:grid md:grid-cols-[minmax(0,5fr)_minmax(0,4fr)_minmax(0,5fr)_5.5rem] md:gap-x-4";

/**
 * Lists the persons with name, part and source, and lets one be left out. Rows are keyed by place,
 * so after a removal the later persons move up into the earlier rows; that works because the
 * inputs take their values from the list and hold none themselves.
 */
function Others(props: { form: IntakeForm; documents: FileNames; onChange: (others: NamedPerson[]) => void }) {
  const { others } = props.form;
  // Replaces the person at one place in a new array and keeps the other objects as they are. The
  // place identifies the person, since a name changes with each keystroke and two persons may
  // share one.
  const change = (place: number, changed: Partial<NamedPerson>) =>
    props.onChange(others.map((person, at) => (at === place ? { ...person, ...changed } : person)));
  if (others.length === 0)
    return (
      <p className="text-muted">Nobody else was named. Tolvo checks the other side when you add them under People.</p>
    );
  return (
    <div className="grid gap-2">
      <div aria-hidden="true" className={`hidden text-small text-muted ${OTHERS_GRID}`}>
        <span>Name</span>
        <span>Their part</span>
        <span>Where Tolvo read it</span>
      </div>
      {others.map((person, place) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: the name changes while it is typed
          key={place}
          className={`flex flex-wrap items-center gap-2 ${OTHERS_GRID}`}
        >
          <input
            type="text"
            aria-label="Name"
            value={person.name}
            onChange={(event) => change(place, { name: event.target.value })}
            className={`h-9 ${INPUT}`}
          />
          <Select
            aria-label="Their part"
            value={String(partOf(person))}
            onChange={(at) => {
              // The option values are places in PARTS written as text, so "2" selects PARTS[2],
              // and a value that is no such place changes nothing. Role and designation are set
              // together, so no designation is left over from the former part.
              const part = PARTS[Number(at)];
              if (part) change(place, { role: part.role, designation: part.designation });
            }}
            options={PARTS.map(({ label }, at) => ({ value: String(at), label }))}
          />
          <div className="min-w-0 flex-1">
            <SourceChip source={person.source} documents={props.documents} />
          </div>
          <PlainButton size="sm" onClick={() => props.onChange(others.filter((_, at) => at !== place))}>
            <span>
              Leave <span className="sr-only">{person.name} </span>out
            </span>
          </PlainButton>
        </div>
      ))}
    </div>
  );
}
