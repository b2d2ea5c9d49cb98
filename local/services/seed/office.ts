/*
 * Writes a pending support grant, one clause position with three departures from it and the
 * proposal they lead to, then a cleared conflict check for each matter. The matters must already
 * be in the backend, because the rows cite their ids through `matterIds`. Within the function the
 * deviations go in before the proposal, which carries their ids.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import { DAY_MS } from "../../../shared/day-ms";
import { entries, type Firm, leadOf } from "./firm";
import { matters } from "./matters";
import { parties } from "./parties";

type MatterIds = Record<keyof typeof matters, Id<"projects">>;

const CLAUSE = "limitation_of_liability";

/** What waits on the desks of the firm's owners: a playbook update, a proposal of support, and the conflict checks. */
export async function insertDecisions(firm: Firm, matterIds: MatterIds): Promise<void> {
  const { insert, organizationId, people, now } = firm;
  await insert("supportGrants", [
    {
      organizationId,
      staffUserId: people.support,
      initiatedBy: "staff",
      reason: "the scanned opinions of Calloway Farms stay unread",
      status: "pending",
      matterIds: [matterIds.meridian],
    },
  ]);

  await insert("clausePositions", [
    {
      organizationId,
      clauseKey: CLAUSE,
      label: "Limitation of liability",
      standardPosition:
        "Liability is capped at the fees paid in the twelve months before the claim, except for breach of confidentiality.",
      acceptableFallbacks: [],
      neverAccept: ["unlimited liability"],
    },
  ]);
  // Spread into the three deviations and the proposal, so that all four name the same clause and
  // direction.
  const departure = { organizationId, clauseKey: CLAUSE, direction: "conceded_beyond_standard" as const };
  const deviationIds = await insert("clauseDeviations", [
    {
      ...departure,
      matterId: matterIds.meridian,
      userId: people.attorney,
      basis: "counterparty_leverage",
      detail: "Twice the yearly fees, in section 12.2 of the supply agreement.",
    },
    {
      ...departure,
      matterId: matterIds.brightwater,
      userId: people.second,
      basis: "time_pressure",
      detail: "No cap for willful misconduct; the client needed the signature before Friday.",
    },
    {
      ...departure,
      matterId: matterIds.hartwell,
      userId: people.attorney,
      basis: "counterparty_leverage",
      detail: "The landlord's cap leaves out the cost of repairs.",
    },
  ]);
  // The number of deviations also serves as the number of matters, which holds while each
  // deviation belongs to a different matter. The counts by basis are tallied by hand: 2 + 1 = 3.
  await insert("playbookProposals", [
    {
      ...departure,
      recommendation: "revise",
      count: deviationIds.length,
      windowMonths: 12,
      matterCount: deviationIds.length,
      basisCounts: [
        { basis: "counterparty_leverage", count: 2 },
        { basis: "time_pressure", count: 1 },
      ],
      deviationIds,
      state: "open",
      views: 0,
    },
  ]);

  // Checks are 40 days apart: the first matter's was resolved 300 days ago, the eighth's 300 - 280
  // = 20. A ninth would come out at -20, a date in the future.
  await insert(
    "conflictChecks",
    entries(matters).map(([name, matter], place) => ({
      organizationId,
      matterId: matterIds[name],
      queryPartyNames: [matter.client, ...entries(matter.parties).map(([party]) => party)].map(
        (party) => parties[party].name,
      ),
      hits: [],
      status: "cleared" as const,
      resolvedAt: now - (300 - 40 * place) * DAY_MS,
      byUserId: people[leadOf(matter)],
    })),
  );
}
