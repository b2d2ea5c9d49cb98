import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { matterTypeLabel, showsForum } from "../../../shared/editions";
import { courtNameFor, stateNameFor } from "../../../shared/legal/courts/forums";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import { counted } from "../../../shared/text/counted";
import { Bones, Door, EditButton, Fact, Facts, formatCalendarDay, GroupHead, ListRow, Paper, Rows } from "../../kit";
import { PeoplePage } from "../../people/page/people-page";
import { leadName } from "../../people/page/team-rules";
import { ActivityLedger } from "../../platform/activity/activity-ledger";
import { useOwnEdition } from "../../platform/firm";
import { type CalendarEvent, isMissed } from "../../platform/matter/calendar-events";
import { isGuest } from "../../platform/matter/matter-rights";
import { goSection, type SectionPageProps } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { MatterPage } from "../matter-page";
import { ToSection } from "../overview/overview-cards";
import { feeOption } from "../setup/fee-rules";
import { type Limitation, limitationOf, openDates, placeLabel } from "./record-rules";

/**
 * Cuts the list only when it is drawn, after openDates has gone through all events.
 */
const SHOWN_EVENTS = 4;
/**
 * Sent to the backend as the limit of the query, so the list is not cut again here.
 */
const SHOWN_ENTRIES = 6;
/**
 * Looks by the limitation's state; one without a state is drawn plainly.
 */
const LIMITATION_LOOK = { near: "font-semibold text-warning", passed: "font-semibold text-danger" };
/**
 * The undefined locale means the default of the user's environment, which also sets the order of
 * day and month. It is built once, as making a formatter costs far more than using it.
 */
const OPENED = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric", year: "numeric" });

/** The matter's standing record, to read: who, where, when, and who is on it. */
export function MatterDetailsPage(props: SectionPageProps) {
  const { matterId } = props;
  const events = useQuery(backend.matterCalendarEvents.list, { matterId });
  return (
    <MatterPage eyebrow="Standing record" title="Matter Details">
      <div className="grid grid-cols-[minmax(0,1fr)] gap-6">
        <Record matterId={matterId} limitation={events && limitationOf(events)} />
        <PeoplePage {...props} embedded />
        <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-x-7 gap-y-6 @3xl:grid-cols-2">
          <Schedule matterId={matterId} events={events} />
          <LatestActivity {...props} />
        </div>
      </div>
    </MatterPage>
  );
}

/**
 * The limitation comes from the page and is undefined while the events load; the fact then shows a
 * dash.
 */
function Record({ matterId, limitation }: Pick<SectionPageProps, "matterId"> & { limitation?: Limitation }) {
  const { edition, say, profile } = useOwnEdition();
  const platform = usePlatform();
  const matter = useQuery(backend.projects.get, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const parties = useQuery(backend.matterParties.list, { matterId });
  const team = useQuery(backend.matterTeam.list, { matterId });
  const fee = useQuery(backend.feeArrangements.current, { matterId })?.arrangementType;
  // Takes the first party in the role, so with two opposing parties only one is named. Loading and
  // not found both give undefined.
  const nameOf = (role: string) => parties?.find((party) => party.role === role)?.party?.name;
  // The empty object stands in while the matter loads, so every field is undefined and the rows
  // show their dashes.
  const { caseNumber, court, jurisdiction, matterType, createdAt } = matter ?? {};
  const courtName = court && courtNameFor(court);
  // A jurisdiction without a known name is shown as it is stored. With the state "Ohio", a court
  // named "Supreme Court of Ohio" stands alone below, while "Municipal Court" becomes "Municipal
  // Court · Ohio".
  const state = jurisdiction && (stateNameFor(jurisdiction) ?? jurisdiction);
  // Many a court has its state in its name.
  const place = [courtName, state && courtName?.includes(state) ? undefined : state];
  // Rows without a value stay in the list, so the record keeps its layout while data comes in.
  // Only the fee row can be absent, where the profile has no engagement surface; a fee type
  // without a label is shown as stored. Labels also serve as keys and must differ.
  const facts: [label: string, value: string | undefined][] = [
    [say("Client"), nameOf("client")],
    ["Other side", nameOf("opposing_party")],
    ["Their counsel", nameOf("opposing_counsel")],
    ["Case number", caseNumber],
    [placeLabel(showsForum(edition, matterType), court, state), place.filter(Boolean).join(" · ")],
    [say("Practice area"), matterType && matterTypeLabel(edition, matterType)],
    ["Opened", createdAt === undefined ? undefined : OPENED.format(createdAt)],
    ["Lead", team && leadName(team)],
    ...(profile.surfaces.engagement
      ? [["Fee", fee && (feeOption(fee)?.label ?? fee)] as [string, string | undefined]]
      : []),
  ];
  // Guests do not get the edit button, which leads to the settings section; the facts themselves
  // are drawn for them as well.
  return (
    <Door label="Record" actions={!isGuest(access) && <EditButton onClick={() => goSection(platform, "settings")} />}>
      <Facts className="grid-cols-1! gap-x-7! px-4 py-3.5 @3xl:grid-cols-2!">
        {facts.map(([label, value]) => (
          <Fact key={label} label={label} empty="—">
            {value}
          </Fact>
        ))}
        <Fact label="Limitations" empty="—">
          {limitation && (
            <span className={limitation.state && LIMITATION_LOOK[limitation.state]}>{limitation.text}</span>
          )}
        </Fact>
      </Facts>
    </Door>
  );
}

/**
 * The ledger takes the place of the Paper once there are entries. Until then the Paper holds
 * either bones, while loading, or the note that there is no activity.
 */
function LatestActivity({ matterId, onOpenDocument }: Pick<SectionPageProps, "matterId" | "onOpenDocument">) {
  const entries = useQuery(backend.audit.listForMatter, { matterId, limit: SHOWN_ENTRIES });
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label="Activity">
        <ToSection section="activity">All activity</ToSection>
      </GroupHead>
      {entries && entries.length > 0 ? (
        <ActivityLedger entries={entries} onOpenDocument={onOpenDocument} />
      ) : (
        <Paper>
          {entries ? (
            <p className="px-4 py-3 text-muted">No activity yet.</p>
          ) : (
            <Bones widths={[40]} className="px-4 py-4" />
          )}
        </Paper>
      )}
    </section>
  );
}

/**
 * Dates and tasks load apart, so the task count can appear before the dates or after them. If
 * there are no open dates, the text tells a calendar with events but none open from one that is
 * empty.
 */
function Schedule(props: Pick<SectionPageProps, "matterId"> & { events?: readonly CalendarEvent[] }) {
  const { events } = props;
  // A click on a date sets section and entry in one call, so the calendar opens with that event
  // already named.
  const platform = usePlatform();
  // Stays undefined while the events load, which keeps the bones apart from an empty list. The
  // rows are the first four in the order openDates returns.
  const dates = events && openDates(events);
  // Used only for the count in the heading; the tasks themselves are reached through the link
  // beside it.
  const tasks = useQuery(backend.tasks.listByMatter, { matterId: props.matterId });
  return (
    <Door
      label="Schedule"
      count={tasks && counted(tasks.length, "open task")}
      actions={
        <>
          <ToSection section="calendar">Calendar</ToSection>
          <ToSection section="tasks">Tasks</ToSection>
        </>
      }
    >
      {!dates ? (
        <Bones widths={[40]} className="px-4 py-4" />
      ) : dates.length === 0 ? (
        <p className="px-4 py-3 text-muted">
          {events?.length ? "Nothing open on the calendar." : "Nothing on the calendar yet."}
        </p>
      ) : (
        <Rows label="Upcoming dates">
          {dates.slice(0, SHOWN_EVENTS).map((event) => (
            <ListRow key={event._id}>
              <span className={`w-24 flex-none text-ui ${isMissed(event) ? "font-medium text-danger" : "text-muted"}`}>
                {formatCalendarDay(event.startAt)}
              </span>
              <button
                type="button"
                dir="auto"
                title={event.title}
                onClick={() => platform.setSearchParamsBatch({ section: "calendar", entry: event._id })}
                className="opens min-w-0 truncate text-left"
              >
                {event.title}
              </button>
              {isUnconfirmed(event) && (
                <span className="flex-none text-small font-medium text-accent-ink">unconfirmed</span>
              )}
            </ListRow>
          ))}
        </Rows>
      )}
    </Door>
  );
}
