/** What was read of a client and their matter, as a form to correct, and what the confirmed form asks the backend for. */
import type { FunctionArgs } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { MATTER_TYPES } from "../../../shared/editions";
import { DAY_FORM } from "../../../shared/is-day";
import type { MatterTypeId } from "../new-client/client-form";
import { type ConflictNotePage, conflictAnswer } from "./intake-rules";
import { type DetailsProposal, type NamedPerson, readRole } from "./read-roles";

/**
 * Taken from the backend's own function, so a change to its arguments shows up here as a type
 * error.
 */
type Confirm = FunctionArgs<typeof backend.intake.confirm.confirm>;
type CourtSystem = NonNullable<Confirm["matter"]["courtSystem"]>;

/**
 * The record type requires a label for each court system the backend takes, and its keys double as
 * the list that `isCourtSystem` checks against.
 */
export const COURT_SYSTEM: Record<CourtSystem, string> = {
  none: "Not in court",
  state: "State court",
  federal: "Federal court",
  arbitration: "Arbitration",
};
/**
 * `Object.hasOwn` looks at own keys only; with `in`, a word such as "toString" would pass as a
 * court system.
 */
export const isCourtSystem = (value: string): value is CourtSystem => Object.hasOwn(COURT_SYSTEM, value);

/**
 * Text that is unknown is "" and not undefined, so each input has a value to show and
 * `countBlanks` can count what is missing.
 */
export type IntakeForm = {
  clientName: string;
  isOrg: boolean;
  email: string;
  phone: string;
  address: string;
  dateOfBirth: string;
  employer: string;
  matterName: string;
  matterType: MatterTypeId;
  state: string;
  /**
   * A plain string and not a `CourtSystem`, because it may be "" or a suggestion that the
   * backend's list lacks. `toConfirmArgs` narrows it on the way out.
   */
  courtSystem: string;
  court: string;
  caseNumber: string;
  incidentDate: string;
  description: string;
  medicalRecords: boolean;
  claimNumber: string;
  policyNumber: string;
  policyLimits: string;
  leadId: Id<"users"> | "";
  others: NamedPerson[];
};

/**
 * Fills the form from what was read, with the name the user settled on rather than the one in the
 * files. What wasn't found stays blank, and `leadId` starts blank because the reading doesn't
 * supply it.
 */
export function buildForm({ fields, suggested, parties, client }: DetailsProposal, chosenName: string): IntakeForm {
  // The first field with the key wins, and a key that wasn't read gives "".
  const field = (key: string) => fields.find((each) => each.key === key)?.value ?? "";
  // A date in another form is left blank rather than converted, so somebody has to enter it:
  // "2026-01-12" is kept, "2/14/79" is not.
  const day = (key: string) => (DAY_FORM.test(field(key)) ? field(key) : "");
  // The chosen name may differ from the one in the papers, and the parties are listed under the
  // latter. Looking up the chosen name alone could miss the client and take a company for a
  // person.
  const nameInFiles = client?.name ?? chosenName;
  return {
    clientName: chosenName,
    isOrg: parties.find(({ name }) => name === nameInFiles)?.entityType === "organization",
    email: field("client.email"),
    phone: field("client.phone"),
    address: field("client.address"),
    dateOfBirth: day("client.dateOfBirth"),
    employer: field("client.employer"),
    matterName: suggested.matterName ?? "",
    matterType: (MATTER_TYPES.find(({ id }) => id === suggested.matterType)?.id ?? "other") as MatterTypeId,
    state: field("matter.state"),
    courtSystem: suggested.courtSystem ?? "",
    court: field("matter.court"),
    caseNumber: field("matter.caseNumber"),
    incidentDate: day("matter.incidentDate"),
    description: suggested.description ?? "",
    medicalRecords: suggested.medicalRecords === true,
    claimNumber: field("otherSide.claimNumber"),
    policyNumber: field("otherSide.policyNumber"),
    policyLimits: field("otherSide.policyLimits"),
    leadId: "",
    others: parties
      .filter(({ name, role }) => role !== "client" && name !== chosenName)
      .map(({ name, role, source }) => {
        // The role read from the papers is finer than the one kept on the matter. An adjuster
        // becomes role "other" with designation "Adjuster", which lets `partOf` find the right
        // entry again.
        const facts = readRole(role);
        return { name, role: facts.role, designation: facts.designation ?? "", source };
      }),
  };
}

/**
 * Only the two names are required; other blanks are counted but don't block. Names made of spaces
 * count as empty, in line with the trimming in `toConfirmArgs`.
 */
export const canConfirm = ({ clientName, matterName }: IntakeForm): boolean =>
  clientName.trim() !== "" && matterName.trim() !== "";

/**
 * How many fields still want somebody's knowledge. An existing client's own record is not asked for here, and a company
 * was neither born nor employed.
 */
export function countBlanks(form: IntakeForm, isExisting: boolean): number {
  // Court and case number are wanted unless the matter is known to be out of court, so an unset
  // court system still counts both.
  const wanted = [
    ...(isExisting ? [] : [form.phone, form.email, form.address]),
    ...(isExisting || form.isOrg ? [] : [form.dateOfBirth, form.employer]),
    form.state,
    form.incidentDate,
    form.leadId,
    ...(form.courtSystem === "none" ? [] : [form.court, form.caseNumber]),
  ];
  return wanted.filter((value) => value.trim() === "").length;
}

/**
 * Turns the form into the backend's arguments without the matter's id, which the caller has to
 * add. Texts are trimmed, and blank optional ones are left out or sent as undefined.
 */
export function toConfirmArgs(
  form: IntakeForm,
  existingPartyId: Id<"parties"> | undefined,
  pages: readonly ConflictNotePage[],
): Omit<Confirm, "matterId"> {
  // Takes the notes of all conflict pages, so what was answered before the review goes along with
  // a later recheck.
  const { resolution, acknowledged } = conflictAnswer(pages);
  const { courtSystem } = form;
  return {
    client: {
      existingPartyId,
      name: form.clientName.trim(),
      entityType: form.isOrg ? "organization" : "individual",
      // The review shows a company neither of the last two, so nobody could mend them.
      ...filled(form, ["email", "phone", "address", ...(form.isOrg ? [] : (["employer", "dateOfBirth"] as const))]),
    },
    matter: {
      name: form.matterName.trim(),
      matterType: form.matterType,
      jurisdiction: form.state.trim().toUpperCase() || undefined,
      courtSystem: isCourtSystem(courtSystem) ? courtSystem : undefined,
      ...filled(form, ["court", "caseNumber", "description", "incidentDate"]),
      containsPhi: form.medicalRecords,
    },
    others: form.others
      .filter(({ name }) => name.trim() !== "")
      .map(({ name, role, designation }) => ({ name: name.trim(), role, designation: designation || undefined })),
    leadUserId: form.leadId || undefined,
    conflictResolution: resolution,
    conflictAcknowledged: acknowledged,
    note: insuranceNote(form),
  };
}

/**
 * Copies the named fields that hold something. A blank one gets no key at all, so spreading the
 * result adds nothing for it.
 */
function filled<Key extends keyof IntakeForm>(form: IntakeForm, keys: readonly Key[]): { [K in Key]?: string } {
  const values: { [K in Key]?: string } = {};
  for (const key of keys) {
    // `String` is there for the type, since `Key` may be any field of the form. The calls above
    // pass text fields only; a boolean would come out as "true" or "false" and count as filled.
    const value = String(form[key]).trim();
    if (value) values[key] = value;
  }
  return values;
}

/** The matter's record has no place for a claim; a note keeps it for everybody who works on the matter. */
function insuranceNote({ claimNumber, policyNumber, policyLimits, others }: IntakeForm): string | undefined {
  // Empty strings fall out in the filter, so only known details are listed. With just the limits
  // read, the note ends in "limits $50,000." and has no stray separator.
  const parts = [
    claimNumber && `claim number ${claimNumber}`,
    policyNumber && `policy number ${policyNumber}`,
    policyLimits && `limits ${policyLimits}`,
  ].filter(Boolean);
  if (parts.length === 0) return undefined;
  // The first person designated "Insurer" is named in brackets; without one the brackets are left
  // out.
  const insurer = others.find(({ designation }) => designation === "Insurer")?.name;
  return `Insurance on the other side${insurer ? ` (${insurer})` : ""}: ${parts.join("; ")}.`;
}

/**
 * The choices for an input. "Not set" has the value "", which `isCourtSystem` refuses, so it is
 * sent as undefined, while "none" is a real answer and is sent as such.
 */
export const COURT_SYSTEMS = [
  { value: "", label: "Not set" },
  { value: "none", label: "Not in court" },
  { value: "state", label: "State" },
  { value: "federal", label: "Federal" },
  { value: "arbitration", label: "Arbitration" },
];
