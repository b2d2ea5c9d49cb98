/*
 * Lists uploads first and documents being read after them in one long list, with the skipped files
 * in a section below. What is still active decides the title and the sentence at the top; the rows
 * themselves come from the props, and no state is kept here. Both kinds of row end in the same
 * two-line layout, which shows a spinner while work goes on. Only the skipped section can be
 * cleared from here, by dismissing each of its uploads.
 */
import type { ReactNode } from "react";
import { Drawer, GroupHead, LongList, PlainButton, Spinner } from "../../kit";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { detailFor, type IngestProgressMap } from "../ingest/reading-progress";
import { dismissUpload, isActive, type UploadRow } from "../uploads";
import { folderOf } from "./document-rules";

/**
 * Given to both lists as the height of a row. `Line` fills that height, so its two lines of text
 * have to fit into it.
 */
const ROW_PX = 52;

/** Every file that is still uploading or being read; without any, it tells what wasn't added. */
export function InFlightDrawer(props: {
  open: boolean;
  onClose: () => void;
  uploads: readonly UploadRow[];
  ingesting: readonly LiteDoc[];
  skipped: readonly UploadRow[];
  progress: IngestProgressMap;
}) {
  const { uploads, ingesting, skipped } = props;
  const count = uploads.length + ingesting.length;
  // Failed uploads stay in the list without making the drawer busy, so a list of nothing but
  // failures is titled "Not added".
  const isBusy = uploads.some(isActive) || ingesting.length > 0;
  // Skipped files count too: with only those the title is "Not added", and "Nothing in flight." is
  // not shown.
  const isEmpty = count + skipped.length === 0;
  // One index runs over both lists. With 2 uploads and 3 documents being read, index 1 is the
  // second upload and index 3 is `ingesting[1]`. `keyOf` below has to split the index in the same
  // way, or keys and rows would part.
  const row = (index: number) => {
    const upload = uploads[index];
    if (upload) return <UploadLine row={upload} />;
    const doc = ingesting[index - uploads.length];
    if (!doc) return null;
    const stage = detailFor(props.progress, doc) ?? "PROCESSING…";
    return <Line name={doc.title ?? doc.filename} below={folderOf(doc) || "—"} right={stage.toUpperCase()} />;
  };
  return (
    <Drawer
      open={props.open}
      onClose={props.onClose}
      title={isBusy || isEmpty ? "Still processing" : "Not added"}
      widthPx={520}
    >
      <div className="grid grid-cols-[minmax(0,1fr)] gap-4 px-6 py-4">
        {(isBusy || isEmpty) && (
          <p className="text-ui text-soft">
            {isBusy ? "Uploading or reading text · each file moves into its folder when ready." : "Nothing in flight."}
          </p>
        )}
        <LongList
          count={count}
          rowHeight={ROW_PX}
          keyOf={(index) => uploads[index]?.id ?? ingesting[index - uploads.length]?._id ?? ""}
        >
          {row}
        </LongList>
        {skipped.length > 0 && (
          <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
            <GroupHead label="Skipped" count={skipped.length}>
              <PlainButton size="sm" onClick={() => skipped.forEach(({ id }) => void dismissUpload(id))}>
                Clear
              </PlainButton>
            </GroupHead>
            <LongList count={skipped.length} rowHeight={ROW_PX} keyOf={(index) => skipped[index]?.id ?? ""}>
              {(index) => <Line name={skipped[index]?.filename ?? ""} below={skipped[index]?.info} />}
            </LongList>
          </section>
        )}
      </div>
    </Drawer>
  );
}

function UploadLine({ row }: { row: UploadRow }) {
  const isFailed = row.status === "error";
  // An error wins over a note, and both win over the wording for the status.
  const below = row.error ?? row.note ?? (row.status === "queued" ? "Waiting to upload" : "Uploading");
  // `progress` is a fraction: 0.426 is shown as "43%". A failed upload shows no percentage.
  const right = isFailed ? <span className="text-danger">FAILED</span> : `${Math.round(row.progress * 100)}%`;
  return <Line name={row.filename} below={below} right={right} isStill={isFailed} />;
}

/**
 * The spinner needs something on the right and a row that isn't still. Skipped files pass nothing
 * on the right and so have none, while failed uploads switch it off through `isStill`. `bdi` keeps
 * a name written from right to left from reordering the text around it.
 */
const Line = (props: { name: string; below?: ReactNode; right?: ReactNode; isStill?: boolean }) => (
  <div className="flex h-full items-center gap-3 border-t border-line">
    {props.right && !props.isStill && <Spinner size="xs" />}
    <span className="min-w-0 flex-1">
      <bdi title={props.name} className="block truncate">
        {props.name}
      </bdi>
      <span className="block truncate text-small text-muted">{props.below}</span>
    </span>
    <span className="max-w-40 flex-none truncate font-mono text-stamp text-muted">{props.right}</span>
  </div>
);
