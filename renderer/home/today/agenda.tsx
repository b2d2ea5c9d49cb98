/** Today's card of the events of this day, with their times and matters. */
import { counted } from "../../../shared/text/counted";
import { BandCard, GroupLabel, ListRow, RowName, Rows } from "../../kit";
import { entriesOn } from "../../platform/own-days";
import { usePlatform } from "../../platform/platform";
import { CardLink, CardNote } from "./card-parts";
import { agendaSpan, placeInMatter } from "./day-words";
import type { HomeEvent } from "./week-strip";

/**
 * Kinds missing from this table are allowed: the agenda falls back to "Event" for them, so a new
 * kind still gets a readable label.
 */
export const EV_KIND_LABEL: Record<string, string> = {
  depo: "Depo",
  hearing: "Hearing",
  call: "Call",
  meeting: "Meeting",
  deadline: "Deadline",
  internal: "Internal",
};

/**
 * Shows the entries that `entriesOn` picks for `today`. Falsy facts are dropped before joining, so
 * an unconfirmed hearing without a matter reads "Hearing · unconfirmed". An entry without a
 * `matterId` can't be opened, since `placeInMatter` would write "undefined" into its address. The
 * fields left in `time` are what `agendaSpan` needs.
 */
export function Agenda({ today, events }: { today: number; events?: readonly HomeEvent[] }) {
  const { navigate } = usePlatform();
  // Stays undefined until the events arrive, which keeps "Loading…" apart from a day with nothing
  // in it.
  const entries = events && entriesOn(today, events);
  return (
    <BandCard
      title="Today’s agenda"
      caption={entries && counted(entries.length, "event")}
      foot={<CardLink to="/deadlines">Deadlines</CardLink>}
    >
      <GroupLabel label="Today" />
      {!entries && <CardNote>Loading…</CardNote>}
      {entries?.length === 0 && <CardNote>Nothing scheduled today. Calendar events land here.</CardNote>}
      <Rows label="Today’s agenda">
        {entries?.map(({ id, kind, title, matterId, matterName, isUnconfirmed, ...time }) => (
          <ListRow key={id} lines={2}>
            <RowName
              name={title}
              facts={[EV_KIND_LABEL[kind] ?? "Event", isUnconfirmed && "unconfirmed", matterName]
                .filter(Boolean)
                .join(" · ")}
              onOpen={matterId ? () => navigate(placeInMatter({ id, matterId, isTask: time.isTask })) : undefined}
            />
            <span className="flex-none text-small text-soft">{agendaSpan(time)}</span>
          </ListRow>
        ))}
      </Rows>
    </BandCard>
  );
}
