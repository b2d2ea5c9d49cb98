/** What the firm's AI work cost, by client and by matter, in dollars, to be passed on. */
import type { FunctionReturnType } from "convex/server";
import { ChevronRight } from "lucide-react";
import { useState } from "react";
import type { api as backend } from "../../../backend/_generated/api";
import type { Period } from "../../../shared/billing-period";
import { counted } from "../../../shared/text/counted";
import { formatUsd, Stamp, Subject } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import type { UserOrganization } from "../../platform/session/user";
import { BillingCycleSetting } from "./billing-cycle-setting";
import { PeriodToggle, periodLabel, usePeriodWindow } from "./period";
import { Headline, useOpenRow, WaitingRows } from "./usage-report-parts";
import { featureLabel } from "./usage-words";
import { useCosts } from "./use-costs";
import { useFirmBilling } from "./use-firm-billing";

/**
 * Reports AI costs for one billing period, first by client and then by matter. The firm's anchor
 * day and the chosen period give a start and an end time, and that one pair drives the cost
 * queries, the visible label and the link to a client's statement, so they describe the same span.
 * The two lists only draw the replies they are given; the period and the open matter are held
 * above them. Amounts stay in cents until they are formatted for display.
 */
type FirmClientCosts = FunctionReturnType<typeof backend.spendLimits.firmClientCosts>;
type FirmMatterCosts = FunctionReturnType<typeof backend.spendLimits.firmMatterCosts>;

const ROW = "flex min-h-11 items-center gap-x-3 border-t border-line px-4 py-2 first:border-t-0";

/**
 * Settles the missing firm here, so that the component below can use the firm in its hooks without
 * checking for null.
 */
export function ClientsTab() {
  const { firmOrg } = useFirmBilling();
  return firmOrg ? <FirmCosts firmOrg={firmOrg} /> : null;
}

/**
 * When loading fails, one alert takes the place of the client list and the matter list is left
 * out. The period toggle stays in reach, since switching it is one of the ways out that the
 * message names. Only an owner gets the setting for the day on which the period starts.
 */
function FirmCosts({ firmOrg }: { firmOrg: UserOrganization }) {
  const say = useSay();
  const [period, setPeriod] = useState<Period>("this");
  // A firm without a stored day starts its period on the 1st. The setting at the bottom receives
  // this same value, so it shows the day that is really in effect.
  const anchorDay = firmOrg.billingAnchorDay ?? 1;
  const { sinceMs, untilMs } = usePeriodWindow(anchorDay, period);
  const { clients, matters, hasFailed } = useCosts(firmOrg._id, sinceMs, untilMs);
  // Held above the matter list, so the open matter is remembered even while an error takes the
  // list off the page.
  const { openId, toggle } = useOpenRow();
  const label = periodLabel(sinceMs, untilMs);
  // Builds the query string of the statement link. URLSearchParams escapes the label, whose spaces
  // or punctuation could otherwise break the address; the template below turns the object into
  // text.
  const statement = new URLSearchParams({ since: String(sinceMs), until: String(untilMs), label });
  return (
    <>
      <Subject
        title={say("Cost by client")}
        about={say`Matter costs rolled up to the client, for your billing period (${label}). Click a client for a printable statement you can bill from.`}
        actions={<PeriodToggle value={period} onChange={setPeriod} />}
      >
        {hasFailed ? (
          <p role="alert" className="text-danger">
            Couldn't load costs — try switching the period or reloading.
          </p>
        ) : (
          <ClientCosts reply={clients} statementOf={(id) => `/client-billing/statement/${id}?${statement}`} />
        )}
      </Subject>
      {!hasFailed && (
        <Subject
          title="Cost by matter"
          about={say(
            "Billable AI cost per matter for this period — ready to pass through to clients. Click a matter for the breakdown.",
          )}
        >
          <MatterCosts reply={matters} openId={openId} onToggle={toggle} />
        </Subject>
      )}
      {firmOrg.role === "owner" && <BillingCycleSetting organizationId={firmOrg._id} anchorDay={anchorDay} />}
    </>
  );
}

/**
 * An undefined reply means the costs are still loading and draws waiting rows. An entry without a
 * party id is listed as plain text: a statement address needs that id, so the row gets no button
 * and no "Statement" hint.
 */
function ClientCosts(props: { reply: FirmClientCosts | undefined; statementOf: (partyId: string) => string }) {
  const { reply } = props;
  const { navigate } = usePlatform();
  // Counts only entries with a party id. Two clients plus one entry without an id make three rows,
  // yet the headline says "across 2 clients". While loading the count is 0.
  const named = reply?.clients.filter((client) => client.clientPartyId).length ?? 0;
  return (
    <>
      <Headline figure={reply && formatUsd(reply.totalSellingCents)}>across {counted(named, "client")}</Headline>
      <div className="overflow-clip rounded-card border border-line bg-surface">
        {!reply && <WaitingRows count={2} />}
        {reply && reply.clients.length === 0 && !reply.firmLevel && <NoUsage />}
        {reply && (
          <ul>
            {reply.clients.map(({ clientPartyId, name, matterCount, sellingCents }) => (
              <li key={clientPartyId ?? "none"} className={`${ROW} ${clientPartyId ? "relative hover:bg-hover" : ""}`}>
                <span className="min-w-0 flex-1">
                  {clientPartyId ? (
                    <button
                      type="button"
                      title={name}
                      onClick={() => navigate(props.statementOf(clientPartyId))}
                      className="opens block max-w-full truncate text-left font-medium"
                    >
                      {name}
                    </button>
                  ) : (
                    <span className="text-muted">{name}</span>
                  )}
                </span>
                <span className="text-small text-muted">{counted(matterCount, "matter")}</span>
                <span aria-hidden="true" className="w-22 text-right text-ui font-medium text-action">
                  {clientPartyId && "Statement →"}
                </span>
                <Amount cents={sellingCents} />
              </li>
            ))}
            <FirmLevel costs={reply.firmLevel} />
          </ul>
        )}
      </div>
    </>
  );
}

/**
 * The breakdown by feature is already in the reply, so opening a matter loads nothing further. One
 * role can occur with different efforts, which is why both make up the key of a breakdown line.
 */
function MatterCosts(props: {
  reply: FirmMatterCosts | undefined;
  openId: string | undefined;
  onToggle: (matterId: string) => void;
}) {
  const say = useSay();
  const { reply, openId } = props;
  // The "no usage" line needs both an empty matter list and no firm-wide cost. With firm-wide cost
  // alone, the list shows just that row.
  return (
    <>
      <Headline figure={reply && formatUsd(reply.totalSellingCents)}>
        across {counted(reply?.matters.length ?? 0, "matter")}
      </Headline>
      <div className="overflow-clip rounded-card border border-line bg-surface">
        {!reply && <WaitingRows count={2} />}
        {reply && reply.matters.length === 0 && !reply.firmLevel && <NoUsage />}
        {reply && (
          <ul>
            {reply.matters.map(({ matterId, name, archived, sellingCents, byFeature }) => {
              // The parent holds a single open id, so opening one matter closes the one that was
              // open before.
              const isOpen = openId === matterId;
              return (
                <li key={matterId} className="border-t border-line first:border-t-0">
                  <div className={`relative hover:bg-hover ${ROW}`}>
                    <ChevronRight
                      aria-hidden="true"
                      className={`icon icon-sm text-muted transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
                    />
                    <span className="flex min-w-0 flex-1 items-center gap-2">
                      <button
                        type="button"
                        aria-expanded={isOpen}
                        onClick={() => props.onToggle(matterId)}
                        title={name}
                        className="opens min-w-0 truncate text-left font-medium"
                      >
                        {name}
                      </button>
                      {archived && <Stamp tone="plain">closed</Stamp>}
                    </span>
                    <Amount cents={sellingCents} />
                  </div>
                  {isOpen && (
                    <ul className="grid gap-1.5 border-t border-line bg-canvas py-2.5 pr-4 pl-10.5 text-ui">
                      {byFeature.map(({ role, effort, sellingCents: cents }) => (
                        <li key={`${role} ${effort}`} className="flex items-center gap-2">
                          <span className="text-soft">{say(featureLabel(role))}</span>
                          {effort === "turbo" && <Stamp tone="gold">Deep analysis</Stamp>}
                          <Amount cents={cents} />
                        </li>
                      ))}
                    </ul>
                  )}
                </li>
              );
            })}
            <FirmLevel costs={reply.firmLevel} />
          </ul>
        )}
      </div>
    </>
  );
}

/**
 * Stands for a reply that has arrived with nothing in it, as opposed to the waiting rows, which
 * mean that there is no reply yet.
 */
const NoUsage = () => <p className="px-4 py-3 text-muted">No AI usage this period.</p>;

/**
 * The automatic left margin pushes the figure to the right edge of its row, and the minimum width
 * keeps short and long amounts in one column.
 */
const Amount = ({ cents }: { cents: number }) => (
  <span className="ml-auto min-w-24 text-right">{formatUsd(cents)}</span>
);

/**
 * Costs that belong to no matter, drawn as the last row of both lists. Null means there are none
 * and gives no row, so the callers need no check of their own.
 */
const FirmLevel = ({ costs }: { costs: { sellingCents: number } | null }) => {
  // Has to come before the null check: hooks may not be skipped when the costs change between null
  // and a value.
  const say = useSay();
  if (!costs) return null;
  return (
    <li className={ROW}>
      <span className="text-muted">{say("Firm-wide (not tied to a matter)")}</span>
      <Amount cents={costs.sellingCents} />
    </li>
  );
};
