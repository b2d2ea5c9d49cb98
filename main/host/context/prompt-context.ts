/** What is known of the firm, the user and the matter when a system prompt is written. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";
import type { CourtIndexEntry } from "../../../shared/legal/courts/court";
import { oneLine } from "../prompts/fill-text";
import { type Forum, matterCourtBarState, matterForum, trimmedOrNone } from "./forum";

export type MatterRecord = NonNullable<FunctionReturnType<typeof api.projects.get>>;
export type UserContact = NonNullable<FunctionReturnType<typeof api.users.me>>;
export type ClausePosition = FunctionReturnType<typeof api.playbookEvolution.positionsForMatter>[number];
export type ClientBrief = NonNullable<FunctionReturnType<typeof api.companySites.briefForMatter>>;
export type PartyBrief = FunctionReturnType<typeof api.companySites.partyBriefsForMatter>[number];
export type MemoryNotes = FunctionReturnType<typeof api.memories.listForLoop>;
type SignerContext = FunctionReturnType<typeof api.users.signerContext>;
export type BarAdmission = SignerContext["barAdmissions"][number];
type FilingForms = NonNullable<FunctionReturnType<typeof api.filingForms.current>>;
export type ConfirmedFilingForm = Pick<NonNullable<FilingForms["confirmed"]>, "form" | "sourceTitle">;

export type WebsiteBrief = { sites: string[]; pageCount: number; updatedAt: number; text: string };
export type OrgProfile = {
  kind: "firm" | "company";
  name: string;
  state?: string;
  aliases: string[];
  industry?: string;
  practiceAreas: string[];
  websites: string[];
  addresses: { value: string; label: string; main: boolean; notes?: string }[];
  phones: { label: string; number: string; extension?: string }[];
  email?: string;
  background?: string;
  brief?: WebsiteBrief;
};

export type SeatPromptInputs = {
  operatorRole: "attorney" | "non_lawyer";
  edition: "firm" | "in_house";
  companyName?: string;
};

export type PromptParty = { role: string; name: string; designation?: string };

type MatterRowInputs = {
  /** What the assistant should hold on every turn. Only matter admins write it. */
  standingNote?: string;
  providedAuthorities?: string;
  incidentDate?: string;
  forum?: Forum;
  /** A two-letter code in lower case. */
  courtBarState?: string;
  firmRole: "counsel" | "observer";
  setupConfirmed: boolean;
};

/** Read again before every turn: they may change while a chat is open. */
export type LivePromptInputs = SeatPromptInputs &
  MatterRowInputs & {
    /** Up to three of the firm's own matters for which this one is watched. */
    observedFor: string[];
    parties: PromptParty[];
    filingForm?: ConfirmedFilingForm;
  };

export type FirmLetterhead = {
  firmContext?: { hasOfficeAddress: boolean; userIsFirmAdmin: boolean };
  firmName?: string;
  officeAddress?: string;
  officePhone?: string;
  officeFax?: string;
  serviceEmail?: string;
  barAdmissions: readonly BarAdmission[];
};

type Playbooks = { firmPlaybook?: string; personalPlaybook?: string };
export type OrganizationInputs = FirmLetterhead & { orgProfile?: OrgProfile; userContact?: UserContact };

export type PromptContext = LivePromptInputs &
  OrganizationInputs &
  Playbooks & { clausePositions: readonly ClausePosition[] };

export const emptyPromptContext = (): PromptContext => ({
  ...seatPromptInputs(null),
  ...matterRowPromptInputs(undefined),
  observedFor: [],
  parties: [],
  barAdmissions: [],
  clausePositions: [],
});

type Seat = FunctionReturnType<typeof api.organizationMembers.mySeat>;

/** A lawyer who assists on a matter is served as its staff there, as the matter's team says. */
const NON_LAWYERS: readonly unknown[] = ["paralegal", "view_only", "support_staff"];

export function seatPromptInputs(seat: Seat): SeatPromptInputs {
  const isLawyer = !NON_LAWYERS.includes(seat?.seatType) && !NON_LAWYERS.includes(seat?.teamRole);
  const operatorRole = isLawyer ? "attorney" : "non_lawyer";
  return seat?.edition === "in_house"
    ? { operatorRole, edition: "in_house", companyName: seat.companyName }
    : { operatorRole, edition: "firm", companyName: undefined };
}

export function matterRowPromptInputs(
  matter: MatterRecord | undefined,
  courts?: readonly CourtIndexEntry[],
): MatterRowInputs {
  return {
    standingNote: trimmedOrNone(matter?.description),
    providedAuthorities: trimmedOrNone(matter?.providedAuthorities),
    incidentDate: trimmedOrNone(matter?.incidentDate),
    forum: matterForum(matter, courts),
    courtBarState: matterCourtBarState(matter, courts),
    firmRole: matter?.firmRole === "observer" ? "observer" : "counsel",
    setupConfirmed: matter?.setupConfirmedAt !== undefined,
  };
}

type PartyRow = { role?: string; designation?: string; party: { name: string } | null };

export function partiesFromRows(rows: readonly PartyRow[]): PromptParty[] {
  return rows.flatMap(({ role = "other", designation, party }) => {
    // Each party has one line of the prompt, and some names are taken from papers that others wrote.
    const name = oneLine(party?.name ?? "");
    const title = oneLine(designation ?? "");
    return name ? [{ role, name, ...(title && { designation: title }) }] : [];
  });
}

type StoredPlaybooks = FunctionReturnType<typeof api.playbooks.getForMatter> | null;

export const toPlaybooks = (stored: StoredPlaybooks): Playbooks => ({
  firmPlaybook: stored?.firmPlaybook ?? undefined,
  personalPlaybook: stored?.personalPlaybook ?? undefined,
});
