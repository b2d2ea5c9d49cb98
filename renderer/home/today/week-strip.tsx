/** The week from Monday to Sunday: the first events of each day, and how many more there are. */
import { BandCard } from "../../kit";
import { addDays, type Entry, entriesOn, mondayOf } from "../../platform/own-days";
import { usePlatform } from "../../platform/platform";
import { CardLink } from "./card-parts";
import { fmtChipTime, placeInMatter, WEEKDAY_ABBR, weekRange } from "./day-words";

/**
 * What Entry holds places the event on its day. The matterId decides whether its chip is a button
 * or plain text.
 */
export type HomeEvent = Entry & {
  id: string;
  kind: string;
  title: string;
  endAt?: number;
  /** The assistant found it, and nobody has checked it yet. */
  isUnconfirmed?: boolean;
  matterId?: string;
  matterName?: string;
};

/** How many more events a day has than the answer lists. */
type Unlisted = Entry & { count: number };

/**
 * How many chips a day shows; what goes beyond them is told as a number.
 */
const SHOWN = 2;

/**
 * Edge and ground by the event's kind. A kind that isn't listed gets a transparent edge in Chip,
 * so a new kind still shows.
 */
const CHIP: Record<string, string> = {
  depo: "border-tone-violet bg-sunken",
  hearing: "border-tone-navy bg-sunken",
  call: "border-tone-teal bg-sunken",
  meeting: "border-tone-sage bg-sunken",
  deadline: "border-accent bg-accent-soft",
};

/**
 * While events is undefined the days stand there with their names and numbers, but with neither
 * chips nor a dash: the dash says that a day is known to be empty.
 */
export function WeekStrip(props: {
  today: number;
  events?: readonly HomeEvent[];
  unlisted?: readonly Unlisted[];
  /** There were more dates than could be read. */
  isCut?: boolean;
}) {
  const { today, events, unlisted = [], isCut } = props;
  const monday = mondayOf(today);
  // The place in WEEKDAY_ABBR is added to Monday's date, so that list has to begin with Monday.
  // Places 5 and 6 are the weekend.
  const days = WEEKDAY_ABBR.map((name, place) => {
    // This is compared with today by ===, so both have to be exact local midnights. Steps of a
    // fixed 24 hours would miss it in a week when the clocks change.
    const day = addDays(monday, place);
    const entries = events && entriesOn(day, events);
    // Listed events and the counts of unlisted ones add up: 3 listed and 4 unlisted make 7, which
    // shows as two chips and "+5 more".
    const total = entriesOn(day, unlisted).reduce((sum, { count }) => sum + count, entries?.length ?? 0);
    return { name, day, isWeekend: place > 4, entries, total };
  });
  // Titles need the room that an empty weekend doesn't: it is as wide as its name and number at least.
  const columns = days.map(({ isWeekend, entries }) =>
    isWeekend && !entries?.length ? "minmax(4.25rem,0.45fr)" : "minmax(0,1fr)",
  );
  return (
    <BandCard
      title="This week"
      caption={weekRange(monday) + (isCut ? " · not all dates fit here" : "")}
      foot={<CardLink to="/deadlines">All deadlines</CardLink>}
    >
      <ol
        className="grid min-h-44 divide-x divide-line border-t border-line"
        style={{ gridTemplateColumns: columns.join(" ") }}
      >
        {days.map(({ name, day, isWeekend, entries, total }) => (
          <li
            key={name}
            aria-current={day === today ? "date" : undefined}
            className={`grid min-w-0 content-start gap-1 px-2 pt-1.5 pb-2 ${isWeekend ? "bg-canvas" : ""}`}
          >
            <h3 className="flex h-7 items-center justify-between gap-1 px-0.5 text-small">
              <span className={day === today ? "font-semibold" : "text-soft"}>{name}</span>
              <span
                className={
                  day === today
                    ? "grid h-5 min-w-5.5 place-items-center rounded-mark bg-action px-1 font-semibold text-on-action"
                    : "font-semibold"
                }
              >
                {new Date(day).getDate()}
              </span>
            </h3>
            {entries?.slice(0, SHOWN).map((entry) => (
              <Chip key={entry.id} entry={entry} />
            ))}
            {total > SHOWN && <p className="px-0.5 text-small text-muted">+{total - SHOWN} more</p>}
            {entries?.length === 0 && <p className="px-0.5 text-small text-muted">—</p>}
          </li>
        ))}
      </ol>
    </BandCard>
  );
}

function Chip({ entry }: { entry: HomeEvent }) {
  const { navigate } = usePlatform();
  const { kind, title, matterId, matterName, isUnconfirmed } = entry;
  const look = `block w-full min-w-0 border-l-2 py-1 pr-1 pl-2 text-left text-small leading-4 ${CHIP[kind] ?? "border-transparent bg-sunken"}`;
  // The chip cuts a title after two lines, so the tip carries it whole. Filtering drops a missing
  // matter name and the false of a confirmed event, which leaves no stray dots.
  const tip = [title, matterName, isUnconfirmed && "unconfirmed"].filter(Boolean).join(" · ");
  const words = (
    <>
      <span className={`block ${kind === "deadline" ? "font-semibold text-accent-ink" : "text-muted"}`}>
        {fmtChipTime(entry)}
        {isUnconfirmed && " · unconfirmed"}
      </span>
      <span className="line-clamp-2 wrap-anywhere">{title}</span>
    </>
  );
  // An event without a matter has nowhere to lead, so it is no button and takes no keyboard focus.
  if (!matterId) {
    return (
      <div title={tip} className={look}>
        {words}
      </div>
    );
  }
  return (
    <button
      type="button"
      title={tip}
      onClick={() => navigate(placeInMatter(entry))}
      className={`${look} transition-colors duration-(--fast) hover:bg-action-soft`}
    >
      {words}
    </button>
  );
}
