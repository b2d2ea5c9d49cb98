/** The example firm's matters: their courts, clients, teams and papers. */
import type { Row } from "./insert";
import type { PartyName } from "./parties";

/**
 * Keys for the firm's people, used here in place of user ids. They index `firm.people` when rows
 * are written, and fullName looks them up in `seededPeople`. `support` sits on no team below;
 * insertDecisions uses it for the support grant.
 */
export type PersonName = "owner" | "attorney" | "second" | "paralegal" | "guest" | "support";

/**
 * Taken from the table's row type, so a change to a status or another column in the schema shows
 * up here as a type error instead of a rejected insert.
 */
type Matter = Row<"projects">;
/**
 * Within this module the name means a row of the `documents` table and hides the DOM type of the
 * same name.
 */
type Document = Row<"documents">;

/**
 * One file on disk with what is known about it. insertPapers turns it into a document with its
 * first version, an upload entry, a manifest and, unless it is a scan, its pages. Size, hash, type
 * and page count are left out here because they are worked out from the file itself.
 */
export type SeedPaper = {
  /** Path below `files`; the file keeps its name in the matter. */
  file: string;
  /**
   * Folder shown inside the matter, not the one on disk. `Lease` gives the relative path
   * `Lease/Retail Lease Agreement.pdf`, although the file lies under `hartwell/`. Without it the
   * document gets no relative path.
   */
  folder?: string;
  /**
   * Copied to the document only when given, so a paper without it has the field unset, not a
   * default. The complaint has `court_filing`, the firm's own letters and memos
   * `firm_work_product`.
   */
  provenance?: Document["provenance"];
  /**
   * Stored twice, in the document's short manifest and in its `documentManifests` row. The type is
   * plain text, so the compiler does not catch a misspelled class.
   */
  documentClass: string;
  /** The document's own date. */
  date?: string;
  /**
   * Written by hand and stored as it stands in both manifests. Nothing derives it from the file,
   * so whoever changes an amount or a date in the file must change it here too.
   */
  summary: string;
  /**
   * When set, the document gets this flag together with the state `confirmed`; when missing, it
   * gets neither. It is independent of `provenance`: the reply to the notice of default is the
   * firm's work product but carries no flag.
   */
  privilege?: "attorney_client" | "work_product";
  /** A scan whose words nobody has read yet. */
  isScan?: true;
};

/**
 * A matter as written by hand. The picked columns go into the `projects` row unchanged; the other
 * fields hold names, day counts or lists that insertMatters, fillMatter and insertPapers turn into
 * ids, times and rows of other tables. No id appears here, because ids exist only once the rows
 * are in the backend.
 */
export type SeedMatter = Pick<
  Matter,
  "name" | "matterType" | "court" | "courtSystem" | "caseNumber" | "description"
> & {
  /**
   * Supplies the matter's `clientPartyId`, its party row with the role `client` and the first name
   * in its conflict check. Leave the client out of `parties`, or it would get a second party row
   * and be queried twice.
   */
  client: PartyName;
  /**
   * Counts as `active` when left out. Of the matters below, only `okonjo` is closed and only
   * `harborview` is on hold.
   */
  status?: Matter["status"];
  /**
   * Counts as `DC` when left out, whatever `court` says. The Florida case therefore has to set
   * `FL` itself.
   */
  jurisdiction?: string;
  /**
   * A fixed calendar date such as `2026-03-06`. Unlike the events and tasks it does not move with
   * the day of the first start; the same holds for the dates of the papers.
   */
  incidentDate?: string;
  /**
   * Counts as `none` when left out, so a matter with health records must say `phi` itself, as
   * `reyes` and `northgate` do.
   */
  phiStatus?: Matter["phiStatus"];
  /**
   * Each pair becomes one `matterTeam` row. Every matter below has exactly one `lead_attorney`;
   * keep it so, because the person that leadOf gives for a matter is entered as its creator, as
   * the uploader of its papers and as the author of its notes.
   */
  team: Partial<Record<PersonName, Row<"matterTeam">["role"]>>;
  /**
   * Somebody who follows the matter from outside the team. Keep this person out of `team`, which
   * would add a team row with a role there. Only `lindqvist` has one.
   */
  guest?: PersonName;
  /**
   * The role comes first, then the words for the party's place in the case, as in `opposing_party`
   * and `Landlord`. The second may be missing and is then left out of the row. An empty object is
   * fine: `harborview` gets just its client's row. The names listed here also go into the conflict
   * check.
   */
  parties: Partial<Record<PartyName, [role: Row<"matterParties">["role"], designation?: string]>>;
  /**
   * `matterId` is left out because fillMatter adds it. Money is in whole cents and shares in basis
   * points: 42500 an hour is $425.00, a retainer of 750000 is $7,500.00, and a contingency of 3333
   * is 33.33 percent. `pro_bono` needs no amount.
   */
  fee: Omit<Row<"feeArrangements">, "matterId">;
  /** `at` counts days from the first start; a time of day makes it an appointment. */
  events: {
    /**
     * Added to midnight UTC of the starting day, so 3 on December 20 means December 23. Use whole
     * days: only the date part of the sum is kept, and 3.5 would fall on the same day as 3.
     */
    at: number;
    /**
     * Hours and minutes in UTC on a 24-hour clock, always with two digits each, such as `09:30`.
     * The text is put straight into an ISO timestamp, where `9:30` would break the format. Without
     * it the event starts at 00:00.
     */
    time?: string;
    title: string;
    /**
     * Stored as `eventType`. The type comes from the table's row, so only kinds that the schema
     * knows will compile.
     */
    type: Row<"matterCalendarEvents">["eventType"];
    /**
     * Text for the reader, stored as `ruleReference`. No date is computed from it: the expert
     * disclosures fall on day 11 because `at` says so.
     */
    rule?: string;
    /**
     * Marks an event as suggested and not entered by a person: its source becomes `ai_generated`
     * and it has no creator. Without it the source is `user_entered` and the lead is the creator.
     * The type allows just `true`, so leave the field out instead of writing `false`.
     */
    isProposed?: true;
  }[];
  /**
   * `for` names the assignee, while the lead is always the creator. A negative `at` makes a task
   * overdue, as -2 does for the September invoices; without `at` it has no due date. `isUrgent`
   * raises the priority from `normal` to `high`, and `isDone` turns the status from `open` to
   * `done`.
   */
  tasks: { at?: number; title: string; for: PersonName; isUrgent?: true; isDone?: true }[];
  /**
   * Each string becomes a memory of its own, filed as a fact about the matter with the lead as its
   * author. An empty list sends nothing to the backend.
   */
  notes: string[];
  /**
   * Order shows in the result: each paper is dated one minute before the one above it, so the
   * first is the newest. The ninth paper of `hartwell` is 8 minutes older than its first.
   */
  papers: SeedPaper[];
};

/**
 * Adding a name here makes the compiler ask for an entry in `matters`, and a new entry needs its
 * name here. insertDecisions refers to `hartwell`, `meridian` and `brightwater` directly, so
 * removing one of these breaks it.
 */
export type MatterName =
  "hartwell" | "reyes" | "meridian" | "brightwater" | "lindqvist" | "northgate" | "okonjo" | "harborview";

/**
 * The order of the entries counts. insertMatters makes each matter five hours older than the one
 * before, and insertDecisions dates the conflict checks by the same position, so moving an entry
 * changes both. Events and tasks are set in days from the start, but dates inside names,
 * descriptions and summaries are fixed text and must agree with the papers by hand.
 */
export const matters: Record<MatterName, SeedMatter> = {
  hartwell: {
    name: "Hartwell Bakehouse: lease at 1418 Lamont Street",
    client: "hartwell",
    matterType: "real_estate",
    courtSystem: "state",
    court: "Superior Court of the District of Columbia",
    description: "Tenant's side. The client wants to stay. Never concede that the September e-mail was notice.",
    team: { attorney: "lead_attorney", second: "second_chair", paralegal: "paralegal" },
    parties: {
      lamont: ["opposing_party", "Landlord"],
      corrigan: ["opposing_counsel", "Counsel for Landlord"],
      whitlock: ["witness", "Property manager"],
    },
    fee: { arrangementType: "hourly", hourlyRateCents: 42500 },
    events: [
      { at: 3, title: "Answer to the notice to quit", type: "filing_deadline" },
      { at: 6, time: "10:00", title: "Call with Margaret Hartwell about settlement", type: "client_meeting" },
      {
        at: 19,
        time: "09:30",
        title: "Initial hearing, Landlord and Tenant Branch",
        type: "hearing",
        isProposed: true,
      },
    ],
    tasks: [
      { at: 2, title: "Draft the answer to the notice to quit", for: "attorney", isUrgent: true },
      { at: 5, title: "Work out the rent abatement under Section 7.1", for: "paralegal" },
      { title: "Ask for the 2025 operating cost statement and its invoices", for: "paralegal", isDone: true },
    ],
    notes: ["Margaret Hartwell prefers calls after 3 p.m.", "Mr. Corrigan answers faster by telephone than by letter."],
    papers: [
      {
        file: "hartwell/Retail Lease Agreement.pdf",
        folder: "Lease",
        documentClass: "contract",
        date: "2022-06-01",
        summary:
          "Seven-year lease of the bakery's ground floor and basement: rent, operating costs, the landlord's duty to keep the roof in repair, default and cure periods, form of notices.",
      },
      {
        file: "hartwell/First Amendment to Lease.docx",
        folder: "Lease",
        documentClass: "contract",
        date: "2024-09-15",
        summary:
          "Adds the patio, shortens the renewal notice to 120 days and makes the copy to counsel a condition of notice.",
      },
      {
        file: "hartwell/2026-09-02 Notice of default.pdf",
        folder: "Correspondence",
        documentClass: "correspondence",
        date: "2026-09-02",
        summary: "E-mailed letter in which the landlord claims $11,482.60 of operating costs within five days.",
      },
      {
        file: "hartwell/2026-09-10 Reply to notice of default.docx",
        folder: "Correspondence",
        provenance: "firm_work_product",
        documentClass: "correspondence",
        date: "2026-09-10",
        summary: "The firm's reply: the e-mail was no notice under the lease, and most of the amount is disputed.",
      },
      {
        file: "hartwell/2026-11-16 Notice to quit.pdf",
        folder: "Correspondence",
        documentClass: "correspondence",
        date: "2026-11-16",
        summary: "The landlord's counsel ends the lease as of December 31, 2026 for unpaid operating costs of 2025.",
      },
      {
        file: "hartwell/Email - roof leak.eml",
        folder: "Roof",
        documentClass: "correspondence",
        date: "2025-10-13",
        summary: "The property manager admits that the roof is at the end of its life and promises a new membrane.",
      },
      {
        file: "hartwell/Roofing estimate - Anacostia Roofing.pdf",
        folder: "Roof",
        documentClass: "financial",
        date: "2026-09-18",
        summary: "Estimate of $11,055.00 for the repair of the roof over the kitchen, with the cause of the leak.",
      },
      {
        file: "hartwell/Rent ledger 2026.xlsx",
        documentClass: "financial",
        summary: "The client's record of rent, operating costs and patio charges paid in 2026.",
      },
      {
        file: "hartwell/Intake memo.docx",
        provenance: "firm_work_product",
        documentClass: "memo",
        date: "2026-09-04",
        summary: "Notes of the first meeting with Margaret Hartwell: facts, aims and first steps.",
        privilege: "attorney_client",
      },
    ],
  },
  reyes: {
    name: "Reyes v. Capital Couriers, Inc.",
    client: "reyes",
    matterType: "pi",
    courtSystem: "federal",
    court: "United States District Court for the District of Columbia",
    caseNumber: "1:26-cv-02417",
    incidentDate: "2026-03-06",
    phiStatus: "phi",
    description:
      "Pedestrian struck by a delivery van on March 6, 2026. The driver admits that he was reading a tablet.",
    team: { second: "lead_attorney", attorney: "second_chair", paralegal: "paralegal" },
    parties: {
      couriers: ["opposing_party", "Defendant"],
      dale: ["witness", "Driver"],
      pike: ["witness", "Eyewitness"],
      nwosu: ["expert", "Treating surgeon"],
    },
    fee: { arrangementType: "contingency", contingencyBps: 3333 },
    events: [
      { at: 4, time: "13:00", title: "Deposition of the dispatch supervisor", type: "deposition" },
      { at: 11, title: "Expert disclosures", type: "filing_deadline", rule: "Fed. R. Civ. P. 26(a)(2)" },
      { at: 40, time: "14:00", title: "Status conference", type: "hearing" },
    ],
    tasks: [
      { at: 1, title: "Outline the deposition of the dispatch supervisor", for: "second", isUrgent: true },
      { at: 8, title: "Ask Dr. Nwosu for her report", for: "paralegal" },
      { at: -2, title: "Send the September invoices to the insurer", for: "paralegal" },
    ],
    notes: ["Ms. Reyes works nights when she can; write, don't call, before noon."],
    papers: [
      {
        file: "reyes/Complaint.pdf",
        folder: "Pleadings",
        provenance: "court_filing",
        documentClass: "pleading",
        date: "2026-07-14",
        summary: "Complaint for negligence and negligent supervision; demands $1,250,000 and a jury.",
      },
      {
        file: "reyes/Notice of lawsuit and request for waiver.docx",
        folder: "Pleadings",
        documentClass: "filing",
        summary: "Notice of the lawsuit with a request to waive service of the summons.",
      },
      {
        file: "reyes/Police report 26-031187.pdf",
        folder: "Evidence",
        documentClass: "report",
        date: "2026-03-06",
        summary: "Crash report with the driver's admission and the account of an eyewitness.",
      },
      {
        file: "reyes/Treatment summary.pdf",
        folder: "Evidence",
        documentClass: "report",
        summary: "Treatments and charges of $103,405.00 from March to September 2026.",
      },
      {
        file: "reyes/Deposition of Curtis Dale (excerpt).pdf",
        folder: "Discovery",
        documentClass: "deposition",
        date: "2026-10-29",
        summary: "The driver describes the tablet, the ninety-second rule and his complaints to his supervisor.",
      },
      {
        file: "reyes/Demand letter.docx",
        provenance: "firm_work_product",
        documentClass: "correspondence",
        date: "2026-11-20",
        summary: "Offer to the insurer to settle for $850,000, open until January 22, 2027.",
      },
    ],
  },
  meridian: {
    name: "Calloway Farms v. Meridian Foods",
    client: "calloway",
    matterType: "contract",
    courtSystem: "federal",
    court: "United States District Court for the Southern District of Florida",
    jurisdiction: "FL",
    caseNumber: "1:26-cv-21988",
    description: "Rejected almond deliveries under a supply agreement. Document review of 41,000 pages is under way.",
    team: { attorney: "lead_attorney", second: "second_chair", owner: "billing_partner" },
    parties: { meridian: ["opposing_party", "Defendant"], petty: ["witness", "Director of procurement"] },
    fee: { arrangementType: "hourly", hourlyRateCents: 47500 },
    events: [
      { at: 13, title: "Close of fact discovery", type: "filing_deadline" },
      { at: 5, time: "11:00", title: "Meet and confer with Meridian's counsel", type: "other" },
    ],
    tasks: [{ at: 9, title: "Finish the second round of the document review", for: "second" }],
    notes: ["Laboratory reports count only when they came with the rejection: Section 1.2."],
    papers: [
      {
        file: "meridian/Supply Agreement.pdf",
        documentClass: "contract",
        date: "2024-01-01",
        summary: "Minimum quantities, price, rejection of deliveries, price review and termination.",
      },
      {
        file: "meridian/Rejection letter 2026-05-22.pdf",
        documentClass: "correspondence",
        date: "2026-05-22",
        summary: "Meridian rejects a delivery for its color and cancels two quarters.",
      },
      {
        file: "meridian/Ritzen Group v. Jackson Masonry.pdf",
        folder: "Research",
        documentClass: "order",
        date: "2020-01-14",
        summary: "Opinion of the Supreme Court on when an order in a bankruptcy case is final and must be appealed.",
      },
      {
        file: "meridian/Argument transcript (one page).pdf",
        folder: "Research",
        documentClass: "transcript",
        summary: "One page of an oral argument with numbered lines.",
      },
      {
        file: "meridian/Opinion (scanned).pdf",
        folder: "Research",
        documentClass: "order",
        summary: "Three scanned pages of an opinion.",
        isScan: true,
      },
    ],
  },
  brightwater: {
    name: "Brightwater Analytics: NDA with Norvelle",
    client: "brightwater",
    matterType: "contract",
    courtSystem: "none",
    description: "Mutual non-disclosure agreement before a possible sale of the company.",
    team: { attorney: "lead_attorney", paralegal: "paralegal" },
    parties: { norvelle: ["opposing_party", "Counterparty"] },
    fee: { arrangementType: "flat_fee", flatFeeCents: 180000 },
    events: [{ at: 2, time: "16:00", title: "Call with Tom Brandt", type: "client_meeting" }],
    tasks: [{ at: 1, title: "Mark up the additional terms", for: "attorney" }],
    notes: ["Brightwater never accepts a residuals clause for its models."],
    papers: [
      {
        file: "brightwater/Mutual NDA.pdf",
        documentClass: "agreement",
        summary: "Standard terms of a mutual non-disclosure agreement.",
      },
      {
        file: "brightwater/NDA cover page.docx",
        documentClass: "agreement",
        summary: "Cover page with the purpose, the term and the governing law, still to be filled in.",
      },
      {
        file: "brightwater/NDA additional terms.docx",
        documentClass: "agreement",
        summary: "Optional terms that the parties may add to the standard agreement.",
      },
      {
        file: "brightwater/Email - NDA before Friday.eml",
        documentClass: "correspondence",
        date: "2026-12-15",
        summary: "The client's three worries: residual knowledge, the term, and the counterparty's parent company.",
      },
    ],
  },
  lindqvist: {
    name: "Estate of Harold Lindqvist",
    client: "sofia",
    matterType: "estate",
    courtSystem: "state",
    court: "Superior Court of the District of Columbia, Probate Division",
    caseNumber: "2026 ADM 001204",
    description: "Probate for the daughter and personal representative, who follows the matter as a guest.",
    team: { owner: "lead_attorney", paralegal: "paralegal" },
    guest: "guest",
    parties: { erik: ["other", "Heir"] },
    fee: { arrangementType: "retainer", retainerCents: 750000 },
    events: [{ at: 25, title: "Inventory due", type: "filing_deadline" }],
    tasks: [{ at: 12, title: "Choose the second appraiser", for: "owner" }],
    notes: [],
    papers: [
      {
        file: "lindqvist/Last Will of Harold Lindqvist.pdf",
        documentClass: "filing",
        date: "2021-02-08",
        summary: "Leaves the house to Sofia, counted toward her share, and the rest to both children equally.",
      },
      {
        file: "lindqvist/Letter to heirs.docx",
        provenance: "firm_work_product",
        documentClass: "correspondence",
        date: "2026-12-04",
        summary: "Assets of the estate, a second appraisal of the house, and the time for creditors.",
      },
    ],
  },
  /** Closed to everybody but the two partners: the associate must not even see its name. */
  northgate: {
    name: "Northgate Clinic: internal review",
    client: "northgate",
    matterType: "employment",
    courtSystem: "none",
    phiStatus: "phi",
    description: "Confidential review of billing. Speak of it with nobody outside the team.",
    team: { owner: "lead_attorney", attorney: "second_chair" },
    parties: { calder: ["witness", "Office manager"] },
    fee: { arrangementType: "hourly", hourlyRateCents: 52500 },
    events: [{ at: 17, title: "Report to the clinic's board", type: "other" }],
    tasks: [{ at: 7, title: "Compare the claims with the physician's calendar", for: "attorney" }],
    notes: [],
    papers: [
      {
        file: "northgate/Hotline report 114.txt",
        documentClass: "report",
        date: "2026-12-09",
        summary: "Anonymous report that visits were billed under a physician who was not there.",
      },
      {
        file: "northgate/Interview - office manager.docx",
        provenance: "firm_work_product",
        documentClass: "memo",
        date: "2026-12-17",
        summary: "Interview of the office manager about the billing template.",
        privilege: "work_product",
      },
    ],
  },
  okonjo: {
    name: "Okonjo v. Delmar Staffing",
    client: "okonjo",
    status: "closed",
    matterType: "employment",
    courtSystem: "state",
    court: "Superior Court of the District of Columbia",
    caseNumber: "2024 CA 003391",
    description: "Unpaid overtime. Settled in October 2025.",
    team: { second: "lead_attorney" },
    parties: { delmar: ["opposing_party", "Defendant"] },
    fee: { arrangementType: "contingency", contingencyBps: 3000 },
    events: [],
    tasks: [],
    notes: [],
    papers: [],
  },
  harborview: {
    name: "Harborview Tenants Association: rent petition",
    client: "harborview",
    status: "on_hold",
    matterType: "real_estate",
    courtSystem: "none",
    description: "Waiting for the association's vote on the engagement.",
    team: { second: "lead_attorney", paralegal: "support_staff" },
    parties: {},
    fee: { arrangementType: "pro_bono" },
    events: [],
    tasks: [{ at: 15, title: "Ask Luis Ferrer for the result of the vote", for: "paralegal" }],
    notes: [],
    papers: [],
  },
};
