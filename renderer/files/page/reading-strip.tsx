import { useMemo, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { EmptyState } from "../../kit";
import { IngestProgressStrip } from "../ingest/ingest-progress-strip";
import type { IngestProgressMap } from "../ingest/reading-progress";
import { isActive, type UploadRow } from "../uploads";
import { useUploads } from "../uploads/use-uploads";
import { InFlightDrawer } from "./in-flight-drawer";
import type { CaseFileView } from "./use-case-file";

const isSkipped = (row: UploadRow) => Boolean(row.notice && row.info);

/**
 * How far the case file has been read, and behind it every file that is still in work. It alone follows each piece of
 * an upload, so that the page does not have to.
 */
export function ReadingStrip(props: {
  matterId: Id<"projects">;
  file: CaseFileView;
  /** Files of an earlier upload never arrived. */
  isCutOff: boolean;
  progress: IngestProgressMap;
  canWrite: boolean;
}) {
  const { file, progress } = props;
  const rows = useUploads(props.matterId);
  const pending = useMemo(() => rows.filter((row) => row.status !== "done" || row.info), [rows]);
  const [isOpen, setIsOpen] = useState(false);
  if (!pending.some(isActive) && file.whole?.length === 0) return null;
  const skipped = pending.filter(isSkipped);
  return (
    <>
      <IngestProgressStrip
        // "All are ready" can be said only of all, and not while some never arrived.
        permanent={file.hasAllRows && !props.isCutOff}
        documents={file.whole}
        progress={progress}
        // What failed or was refused is told in its own lines, and is not on its way.
        uploading={pending.filter(isActive).length}
        skipped={skipped.length}
        onShow={() => setIsOpen(true)}
        canRetry={props.canWrite}
      />
      <InFlightDrawer
        open={isOpen}
        onClose={() => setIsOpen(false)}
        uploads={pending.filter((row) => !isSkipped(row))}
        skipped={skipped}
        ingesting={file.ingesting}
        progress={progress}
      />
    </>
  );
}

/** Stands in the place of the list until the first file is on its way. */
export function NothingYet({ matterId, canAdd }: { matterId: Id<"projects">; canAdd: boolean }) {
  if (useUploads(matterId).some(isActive)) return null;
  return <EmptyState sub={canAdd ? "Drop or pick files above to start building the corpus." : "No files yet."} />;
}
