/** Today's card of what happened last on the matters; each entry opens its details. */
import { useState } from "react";
import { BandCard, GroupLabel, Rows } from "../../kit";
import { ActivityDetailModal, ActivityRow, type HomeEntry } from "../../platform/activity/home-entry";
import { usePlatform } from "../../platform/platform";
import { CardLink, CardNote } from "./card-parts";

/**
 * Missing `entries` means they are still loading: the card has no caption and says so. An empty
 * list is an answer, captioned "0 recent" and followed by the note on what will show up. The links
 * from the details are built from the ids the modal hands back, not from `opened`.
 */
export function Activity({ entries }: { entries?: readonly HomeEntry[] }) {
  const { navigate } = usePlatform();
  // Holds the entry itself rather than its id, so the details stay open with the same content when
  // a newer list no longer contains it.
  const [opened, setOpened] = useState<HomeEntry>();
  return (
    <BandCard
      title="Recent activity"
      caption={entries && `${entries.length} recent`}
      foot={<CardLink to="/activity">All activity</CardLink>}
    >
      <GroupLabel label="Latest" />
      {!entries && <CardNote>Loading…</CardNote>}
      {entries?.length === 0 && <CardNote>Activity across your matters shows up here.</CardNote>}
      <Rows label="Recent activity">
        {entries?.map((entry) => (
          <ActivityRow key={entry.id} entry={entry} onOpen={setOpened} />
        ))}
      </Rows>
      {opened && (
        <ActivityDetailModal
          entry={opened}
          onClose={() => setOpened(undefined)}
          onOpenMatter={({ id, matterId }) => navigate(`/matters/${matterId}?section=activity&entry=${id}`)}
          onOpenDocument={({ matterId, documentId }) =>
            navigate(`/matters/${matterId}?section=documents&doc=${documentId}`)
          }
          onOpenChat={({ matterId, chatId }) => navigate(`/matters/${matterId}?chat=${chatId}`)}
        />
      )}
    </BandCard>
  );
}
