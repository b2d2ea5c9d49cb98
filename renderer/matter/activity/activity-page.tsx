/*
 * Shows a matter's log from a live query for the newest entries and one-off queries for older
 * ones, which useOlderEntries brings together for the ledger. The first live entry also goes to
 * useSetupUndo, which offers to take back a confirmed setup while that is still the latest thing
 * that happened. Documents open through the page's callback, chats through the search params.
 */
import { useConvex, useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { Bones, EmptyState, Paper, SecondaryButton, SteadyLabel } from "../../kit";
import { ActivityLedger } from "../../platform/activity/activity-ledger";
import { useOlderEntries } from "../../platform/activity/use-older-entries";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { useEntryFromAddress } from "../../platform/use-entry-from-address";
import { MatterPage } from "../matter-page";
import { useSetupUndo } from "./setup-undo";

/**
 * Limits the live query and is also passed on as `most`; the two have to agree.
 */
const SHOWN_ENTRIES = 50;
const OLDER_ENTRIES = 100;
/**
 * Keyed by the states of useSetupUndo, so a new state there needs a label here.
 */
const UNDO = { idle: "Undo this setup", busy: "Undoing…", done: "Undone" } as const;

/** What has happened on the matter, the newest first. */
export function ActivityPage({ matterId, onOpenDocument }: SectionPageProps) {
  const say = useSay();
  const platform = usePlatform();
  // Older entries are fetched from a callback, where the useQuery hook can't be called.
  const client = useConvex();
  // Undefined until loaded, which is how the page tells placeholders from an empty log.
  const newest = useQuery(backend.audit.listForMatter, { matterId, limit: SHOWN_ENTRIES });
  const { entries, more } = useOlderEntries({
    newest,
    most: SHOWN_ENTRIES,
    idOf: ({ _id }) => _id,
    // Fetched once and not subscribed to, unlike the newest entries.
    load: (olderThan) => client.query(backend.audit.listForMatter, { matterId, limit: OLDER_ENTRIES, olderThan }),
  });
  // Relies on the query giving the newest entry first. Any later entry takes its place and ends
  // the offer; while loading there is none.
  const setup = useSetupUndo(matterId, newest?.[0]);
  const highlightId = useEntryFromAddress();
  // Sets the chat and clears section and entry in one step, so no address in between holds a mix
  // of them.
  const openChat = (chat: string) =>
    platform.setSearchParamsBatch({ chat, section: null, entry: null }, { replace: true });
  // The undo button works only in "idle". A failed undo returns there and can be tried again; a
  // finished one stays disabled.
  return (
    <MatterPage
      eyebrow="Log"
      title="Matter Activity"
      facts="Everything that's happened on this matter."
      actions={
        setup.isOffered && (
          <>
            {setup.error && (
              <span role="alert" className="text-small text-danger">
                {setup.error}
              </span>
            )}
            <SecondaryButton
              size="sm"
              data-tip={say(
                "Put the people, roles, client and jurisdiction back to how they were before this confirmation",
              )}
              disabled={setup.state !== "idle"}
              onClick={() => void setup.undo()}
            >
              <SteadyLabel show={UNDO[setup.state]} labels={Object.values(UNDO)} />
            </SecondaryButton>
          </>
        )
      }
    >
      {entries.length === 0 ? (
        <Paper>
          {newest ? (
            <EmptyState sub="Activity will show up here once you upload documents or make changes." />
          ) : (
            <Bones widths={[52, 38, 60, 44]} className="gap-8! px-4 py-6" />
          )}
        </Paper>
      ) : (
        <ActivityLedger
          entries={entries}
          onOpenDocument={onOpenDocument}
          onOpenChat={openChat}
          highlightId={highlightId}
          more={more}
        />
      )}
    </MatterPage>
  );
}
