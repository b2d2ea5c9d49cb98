/** How many turns each member took with the assistant in a billing period, and their share of the firm's AI work. */
import { useAction } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { ChevronRight } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Period } from "../../../shared/billing-period";
import { CAPS, PlainButton, Subject } from "../../kit";
import { useSay } from "../../platform/firm";
import { PeriodToggle, utcDate } from "./period";
import { Headline, ShareCell, useOpenRow, WaitingRows } from "./usage-report-parts";
import { formatCategory, formatShare, memberLabel, UNIT_VISIBLE_CATEGORIES } from "./usage-words";
import { useFetched } from "./use-fetched";

/**
 * Both types are derived from what the backend function returns, so a change to its result shows
 * up here as a type error.
 */
type FirmUsageReport = FunctionReturnType<typeof backend.usageBilling.firmUsageReport>;
type MemberUsage = FirmUsageReport["byUser"][number];
/**
 * Exactly the arguments of the firm-wide report; the breakdown of one member adds userId to them.
 */
type Span = { organizationId: Id<"organizations">; sinceMs: number; untilMs: number };

/**
 * Shared by the header and the rows to keep the columns aligned. The last, 1rem wide, holds the
 * chevron and stays empty in the header and in the row without a user.
 */
const MEMBER_COLUMNS =
  "grid grid-cols-[minmax(0,1fr)_3.5rem_7.5rem_1rem] items-center gap-x-3 px-4 @[52rem]:grid-cols-[minmax(0,1fr)_4rem_13.5rem_1rem]";

/**
 * Turns a span into text because useFetched compares keys by value: a new object with the same
 * firm and bounds gives the same key and asks nothing again, while a change of any of the three
 * fetches anew.
 */
const keyOf = ({ organizationId, sinceMs, untilMs }: Span) => `${organizationId} ${sinceMs} ${untilMs}`;

/**
 * Fetches the firm-wide report for the span and draws one row per member, each measured against
 * the report's total cost. The period belongs to the parent: the toggle reports a choice upwards,
 * a new span comes back down, and its new key clears the old figures until the next report
 * arrives. A report with no members or with a total of 0 or less gets a sentence instead of the
 * list, since shares of nothing can't be shown.
 */
export function UsageByMember(props: { span: Span; period: Period; onPeriod: (period: Period) => void }) {
  const say = useSay();
  const { span } = props;
  const firmUsageReport = useAction(backend.usageBilling.firmUsageReport);
  const { organizationId } = span;
  const { answer: report, hasFailed } = useFetched(keyOf(span), () => firmUsageReport(span), {
    area: "firm-usage",
    ids: { organizationId },
  });
  // The open row is kept here, not in the rows, so that opening one member closes another. The row
  // without a user has a null userId, which never equals the undefined that means nothing is open.
  const { openId, toggle, close } = useOpenRow();
  // The open row is closed before the period changes. Its id would otherwise outlast the reload,
  // and the same member would open again under the new figures and fetch a breakdown that nobody
  // asked for.
  const choose = (period: Period) => {
    close();
    props.onPeriod(period);
  };
  return (
    <Subject
      title="Usage by team member"
      about={report ? `Since ${utcDate(report.sinceMs)}` : !hasFailed && "Loading period…"}
      actions={<PeriodToggle value={props.period} onChange={choose} />}
    >
      {hasFailed ? (
        <p role="alert" className="text-danger">
          Couldn't load usage — try switching the period or reloading.
        </p>
      ) : (
        <>
          <Headline figure={report?.turns.toLocaleString()}>
            {report?.turns === 1 ? "turn" : "turns"}
            {say(" this period · firm-wide")}
          </Headline>
          <div className="@container overflow-clip rounded-card border border-line bg-surface">
            {!report && <WaitingRows count={3} />}
            {report && (report.byUser.length === 0 || report.totalCostCents <= 0) && (
              <p className="px-4 py-3 text-muted">No usage yet this period.</p>
            )}
            {report && report.totalCostCents > 0 && report.byUser.length > 0 && (
              <>
                <div aria-hidden="true" className={`bg-canvas py-2 ${CAPS} ${MEMBER_COLUMNS}`}>
                  <span>Member</span>
                  <span className="text-right">Turns</span>
                  <span>Share</span>
                </div>
                <ul>
                  {report.byUser.map((member) => (
                    <MemberRow
                      key={member.userId ?? "firm"}
                      member={member}
                      report={report}
                      span={span}
                      isOpen={openId === member.userId}
                      onToggle={toggle}
                      onClose={close}
                    />
                  ))}
                </ul>
              </>
            )}
          </div>
        </>
      )}
    </Subject>
  );
}

/**
 * One member's line, with the breakdown beneath it while open. Work that belongs to no user has no
 * id to ask a breakdown for, so that row gets plain text in place of the button, no chevron and no
 * hover.
 */
function MemberRow(props: {
  member: MemberUsage;
  report: FirmUsageReport;
  span: Span;
  isOpen: boolean;
  onToggle: (userId: string) => void;
  onClose: () => void;
}) {
  const say = useSay();
  const { member, report, isOpen } = props;
  // Taken into a constant so that the check for null still holds inside the click handler, where a
  // property of props would count as nullable again.
  const { userId } = member;
  // Only the fixed wording of the row without a user goes through say; a member's label is shown
  // just as memberLabel returns it.
  const label = member.userId === null ? say(memberLabel(member)) : memberLabel(member);
  return (
    <li className="border-t border-line">
      <div className={`relative min-h-[52px] py-2 ${MEMBER_COLUMNS} ${userId ? "hover:bg-hover" : ""}`}>
        <div className="min-w-0">
          {userId ? (
            <button
              type="button"
              aria-expanded={isOpen}
              onClick={() => props.onToggle(userId)}
              className="opens block max-w-full truncate text-left font-medium"
              title={label}
            >
              {label}
            </button>
          ) : (
            <p className="truncate font-medium">{label}</p>
          )}
          {member.name && member.email && <p className="truncate text-small text-muted">{member.email}</p>}
        </div>
        <span className="text-right">
          {member.turns.toLocaleString()}
          <span className="sr-only"> turns</span>
        </span>
        <ShareCell part={member.costCents} whole={report.totalCostCents} />
        {userId && (
          <ChevronRight
            aria-hidden="true"
            className={`icon icon-sm text-muted transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
          />
        )}
      </div>
      {isOpen && userId && (
        <MemberDetail label={label} userId={userId} report={report} span={props.span} onClose={props.onClose} />
      )}
    </li>
  );
}

/**
 * Mounted only while its row is open, so the breakdown is fetched on opening, and closing discards
 * it. Opening the row again therefore asks anew, which is also how a reader retries after a
 * failure.
 */
function MemberDetail(props: {
  label: string;
  userId: Id<"users">;
  report: FirmUsageReport;
  span: Span;
  onClose: () => void;
}) {
  const say = useSay();
  const { span, userId } = props;
  const firmUsageReport = useAction(backend.usageBilling.firmUsageReport);
  // The same backend function as the firm-wide report, narrowed to one user. The key carries the
  // userId as well as the span, so an answer for one member can't be shown for another.
  const { answer: own, hasFailed } = useFetched(
    `${keyOf(span)} ${userId}`,
    () => firmUsageReport({ ...span, userId }),
    {
      area: "firm-usage",
      ids: { organizationId: span.organizationId, userId },
    },
  );
  // Dearest category first; before the answer arrives the list is empty. The two kinds of share on
  // this panel have different wholes. If a member cost 200 cents of the firm's 1000, the figure at
  // the side reads 20%, while a category of 150 cents reads 75%, being measured against the
  // member's own 200.
  const categories = Object.entries(own?.byCategory ?? {}).sort(([, a], [, b]) => b.costCents - a.costCents);
  return (
    <section className="grid gap-2 border-t border-line bg-canvas px-4 py-3">
      <div className="flex items-center justify-between gap-4">
        <h3 className="font-semibold">{props.label} — breakdown</h3>
        <PlainButton size="sm" onClick={props.onClose}>
          Close
        </PlainButton>
      </div>
      <div className="grid gap-x-8 gap-y-4 @[36rem]:grid-cols-[8rem_minmax(0,1fr)]">
        <dl className="flex flex-wrap content-start gap-x-8 gap-y-3">
          <Stat label={say("Share of firm usage")}>
            {own && formatShare(own.totalCostCents, props.report.totalCostCents)}
          </Stat>
          <Stat label="Turns">{own?.turns.toLocaleString()}</Stat>
        </dl>
        <div>
          <h4 className="text-small text-muted">By category</h4>
          {hasFailed && (
            <p role="alert" className="py-2 text-danger">
              Couldn't load this breakdown — close it and open it again.
            </p>
          )}
          {!own && !hasFailed && <WaitingRows count={2} />}
          {own && categories.length === 0 && <p className="py-2 text-muted">No activity.</p>}
          <ul>
            {categories.map(([category, { costCents, units }]) => (
              <li key={category} className="flex justify-between gap-4 border-t border-line py-1.5 first:border-t-0">
                <span>
                  {formatCategory(category)}
                  {UNIT_VISIBLE_CATEGORIES.has(category) && (
                    <span className="text-muted">
                      {" "}
                      · {units.toLocaleString(undefined, { maximumFractionDigits: 3 })}
                    </span>
                  )}
                </span>
                <span className="font-medium">{formatShare(costCents, own?.totalCostCents ?? 0)}</span>
              </li>
            ))}
          </ul>
        </div>
      </div>
    </section>
  );
}

/**
 * A dash stands for a figure that hasn't arrived or couldn't be loaded. A share of zero looks the
 * same, since formatShare itself returns a dash for it.
 */
const Stat = ({ label, children }: { label: string; children: string | undefined }) => (
  <div>
    <dt className="text-small text-muted">{label}</dt>
    <dd className="text-title font-semibold">{children ?? "—"}</dd>
  </div>
);
