/** The list of what happened last on the firm's matters, and who did it. */
import { useConvex, useQuery } from "convex/react";
import { Clock } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import { ListPage, ListRow, LoadMore, Rows, relativeTime } from "../../kit";
import { describeAction } from "../../platform/activity/activity-words";
import { useOlderEntries } from "../../platform/activity/use-older-entries";
import { useSay } from "../../platform/firm";
import { useHomeList } from "./use-home-list";

const SHOWN_ENTRIES = 100;

/**
 * Joins two sources into one list: the newest entries come from a live query and change by
 * themselves, older ones are fetched once through the client and put with them by useOlderEntries.
 */
export function ActivityScreen() {
  const say = useSay();
  const client = useConvex();
  const place = useHomeList("Activity");
  // Without an organisation place is "skip". The query then stays undefined, and the page goes on
  // showing that it loads.
  const newest = useQuery(backend.home.activityAll, place);
  const { entries, more } = useOlderEntries({
    newest,
    most: SHOWN_ENTRIES,
    idOf: ({ id }) => id,
    // Asks the same query with olderThan added, so both parts are of the same organisation and
    // shape. The "skip" has to be caught first: spreading that string would make an object of its
    // single letters.
    load: async (olderThan) =>
      place === "skip" ? [] : client.query(backend.home.activityAll, { ...place, olderThan }),
  });
  // The heading counts the joined entries and not just the newest, so it grows as older ones are
  // loaded.
  return (
    <ListPage
      glyph={<Clock aria-hidden="true" className="icon text-soft" />}
      title="Activity"
      count={newest ? `last ${entries.length} events` : "Loading…"}
      isLoading={!newest}
      empty={{ sub: "Activity across your matters shows up here." }}
    >
      {entries.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: nothing here can be pressed, and the keyboard has to scroll it
        <section aria-label="Activity" tabIndex={0}>
          <Rows>
            {entries.map(({ id, who, action, metadata, matterName, timestamp }) => (
              <ListRow key={id} lines={2} className="flex items-start! py-3! hover:bg-surface!">
                <Clock aria-hidden="true" className="icon icon-sm mt-0.5 flex-none text-muted" />
                <div className="min-w-0 wrap-anywhere">
                  <p>
                    <b className="font-semibold">{who}</b> {describeAction(action, metadata, say)}
                    {matterName && <span className="text-muted"> · {matterName}</span>}
                  </p>
                  <p className="text-small text-muted">{relativeTime(timestamp)}</p>
                </div>
              </ListRow>
            ))}
          </Rows>
          {more && <LoadMore {...more} />}
        </section>
      )}
    </ListPage>
  );
}
