/** The first screen of the day: its figures, the week, the agenda, tasks, matters and what happened last. */
import { useQueries, useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { SetupDesk } from "../../firm/setup/first-steps-card";
import { CAPS, Page, SectionErrorBoundary, useLasting } from "../../kit";
import { homeDays } from "../../platform/own-days";
import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { usePersonalSetupSlot } from "../personal-setup/when-offered";
import { Activity } from "./activity-card";
import { Agenda } from "./agenda";
import { greeting, todayLabel, weekdayOf } from "./day-words";
import { InHousePrivilegeNotice } from "./in-house-notice";
import { Matters } from "./matters-card";
import { StatBar } from "./stat-bar";
import { TaskBoard } from "./task-board";
import { useLocalDay } from "./use-local-day";
import { WeekStrip } from "./week-strip";

/**
 * The longest wait, in milliseconds, for the answers that useArranged asks for.
 */
const FIRST_CARDS_MS = 400;

/**
 * One overview query feeds the figures, the strip and the four cards below it. Until it answers
 * they get undefined rather than empty lists, so that loading can be told from a day with nothing
 * in it.
 */
export function TodayScreen() {
  useCrumbs([{ label: "Today" }]);
  const today = useLocalDay();
  const { user, activeOrg } = useUser();
  const organizationId = activeOrg?._id;
  // With "skip" nothing is asked and the result stays undefined until there is an organization.
  // The days come from today, so a new local day changes the arguments and the query is asked
  // again.
  const overview = useQuery(backend.home.overview, organizationId ? { organizationId, days: homeDays(today) } : "skip");
  const personal = usePersonalSetupSlot();
  const isArranged = useArranged(organizationId);
  // A missing or empty name gives undefined or "", and the title is then the greeting alone.
  const firstName = user?.name?.split(" ")[0];
  const { weekday, date } = todayLabel(today);
  return (
    <Page
      title={firstName ? `${greeting()}, ${firstName}` : greeting()}
      facts={<Summary figures={overview?.kpis} />}
      actions={
        <p className={`text-right leading-4 ${CAPS}`}>
          {weekday}
          <br />
          {date}
        </p>
      }
    >
      {isArranged && (
        <>
          <InHousePrivilegeNotice organizationId={activeOrg?.isPersonal ? undefined : organizationId} />
          <SectionErrorBoundary section="setup-desk">
            <SetupDesk organizationId={organizationId} firmName={activeOrg?.name} personal={personal} />
          </SectionErrorBoundary>
          <StatBar figures={overview?.kpis} seesAll={!activeOrg?.isPersonal && activeOrg?.role !== "member"} />
          <WeekStrip
            today={today}
            events={overview?.weekEvents}
            unlisted={overview?.unlisted}
            isCut={overview?.isCut}
          />
          {/* Each column is as long as its cards; a narrow page has one, in the order of the rows. */}
          <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 @3xl:grid-cols-2">
            <div className="contents gap-4 @3xl:grid @3xl:grid-cols-[minmax(0,1fr)]">
              <Agenda today={today} events={overview?.weekEvents} />
              <Matters matters={overview?.matters} />
            </div>
            <div className="contents gap-4 @3xl:grid @3xl:grid-cols-[minmax(0,1fr)]">
              <TaskBoard tasks={overview?.tasks} />
              <Activity entries={overview?.activity} />
            </div>
          </div>
        </>
      )}
    </Page>
  );
}

/**
 * Whether it is known which cards stand above the day. Whatever came later would push down what is being read, so the
 * day waits for them, though not for long.
 */
function useArranged(organizationId?: Id<"organizations">): boolean {
  // useQueries subscribes by this object, so it has to stay the same between renders; a new one
  // each time would set the subscriptions up again. Without an organization the firm's question is
  // left out.
  const asked = useMemo(
    () => ({
      personal: { query: backend.playbooks.getMine, args: {} },
      ...(organizationId && { firm: { query: backend.firmSetup.checklist, args: { organizationId } } }),
    }),
    [organizationId],
  );
  // A query still loading is undefined here, while one that failed is an Error object. A failure
  // therefore counts as an answer and doesn't hold the day back.
  const answers = Object.values(useQueries(asked));
  // The personal answer alone is not enough: before the organization is known, the firm's
  // checklist hasn't even been asked for.
  const isKnown = organizationId !== undefined && answers.every((answer) => answer !== undefined);
  const isLate = useLasting(!isKnown, FIRST_CARDS_MS);
  // Either is enough: the answers have come, or the wait has lasted too long. isKnown keeps the
  // cards on screen after late answers end the wait.
  return isKnown || isLate;
}

type Figures = { deadlinesThisWeek: number; nextDeadline?: number; overdue: number; openTasks: number };

/**
 * With 0 deadlines, a nextDeadline, 2 overdue and 1 open task it reads "0 deadlines this week, the
 * next on …  · 2 overdue · 1 open task". The next deadline is named just when this week has none,
 * and a zero overdue is left out.
 */
function Summary({ figures }: { figures?: Figures }) {
  if (!figures) return "Loading your day…";
  const { deadlinesThisWeek, nextDeadline, overdue, openTasks } = figures;
  return (
    <>
      <b>{deadlinesThisWeek}</b> {deadlinesThisWeek === 1 ? "deadline" : "deadlines"} this week
      {deadlinesThisWeek === 0 && nextDeadline !== undefined && `, the next on ${weekdayOf(nextDeadline)}`}
      {overdue > 0 && (
        <>
          {" · "}
          <b>{overdue}</b> overdue
        </>
      )}
      {" · "}
      <b>{openTasks}</b> open {openTasks === 1 ? "task" : "tasks"}
    </>
  );
}
