/*
 * A button opens a popover with the versions of a document, each of which can be downloaded or,
 * unless it is the current one, restored. The list is mounted only while it is open, so the query
 * runs only then, and closing it drops open questions and error texts. Each row has its own
 * restore and download state. VersionRow passes the state from useRestore on to RestoreControls,
 * which asks for a confirmation before the mutation runs.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api } from "../../backend/_generated/api";
import {
  ClockGlyph,
  describeMutationError,
  formatSize,
  PlainButton,
  Popover,
  PrimaryButton,
  SecondaryButton,
  Stamp,
  SteadyLabel,
} from "../kit";
import type { DocumentId, DocumentVersion } from "./document-record";
import { useDocumentDownload } from "./use-document-download";
import { attribution, versionFilename } from "./version-texts";

type VersionHistoryProps = { documentId: DocumentId; filename: string };

/** Every version of a draft that the firm has kept, to be had or taken up again. */
export function VersionHistoryButton(props: VersionHistoryProps) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <span className="relative flex-none">
      <SecondaryButton
        size="sm"
        aria-label="Version history"
        aria-expanded={isOpen}
        data-tip="Version history"
        onClick={() => setIsOpen(!isOpen)}
      >
        <ClockGlyph />
        <span className="@max-xl/viewer:hidden">History</span>
      </SecondaryButton>
      {isOpen && <VersionList {...props} onClose={() => setIsOpen(false)} />}
    </span>
  );
}

function VersionList({ documentId, filename, onClose }: VersionHistoryProps & { onClose: () => void }) {
  // Undefined while loading, which is kept apart from an empty list: the one shows "Loading…", the
  // other that there is no history.
  const versions = useQuery(api.documents.listVersions, { documentId });
  return (
    <Popover label="Version history" onClose={onClose} align="right" className="max-h-[420px]! w-[400px] p-0">
      {!versions && <p className="p-4 text-muted">Loading…</p>}
      {versions?.length === 0 && <p className="p-4 text-muted">No version history for this document.</p>}
      <ul>
        {versions?.map((version) => (
          <VersionRow key={version._id} version={version} filename={filename} />
        ))}
      </ul>
    </Popover>
  );
}

function VersionRow({ version, filename }: { version: DocumentVersion; filename: string }) {
  const { _id: versionId, versionNumber, isCurrent, note, createdAt, sizeBytes } = version;
  const restore = useRestore(versionId);
  // The lock in this hook belongs to the row, so downloads of two versions can run side by side.
  // The name is the area under which failures are reported.
  const { busy: isDownloading, error, downloadVersion } = useDocumentDownload("version-download");
  // There is one place for both messages; a restore error hides a download error until the next
  // restore attempt clears it.
  const problem = restore.error ?? error;
  // Without a size the second entry is false and is filtered out, so no separator is left
  // dangling. The test is for undefined, so that a size of 0 is still formatted.
  const facts = [VERSION_TIME.format(createdAt), sizeBytes !== undefined && formatSize(sizeBytes)].filter(Boolean);
  return (
    <li className="flex gap-4 border-t border-line px-4 py-3 first:border-t-0">
      <span className={`w-7 flex-none font-mono text-head ${isCurrent ? "text-ink" : "text-muted"}`}>
        v{versionNumber}
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <span className="min-w-0 truncate font-medium">{attribution(version)}</span>
          {isCurrent && <Stamp tone="green">current</Stamp>}
        </div>
        <div className="flex min-h-7 items-center gap-1">
          <span className="flex-1 text-small whitespace-nowrap text-muted">{facts.join(" · ")}</span>
          {!isCurrent && <RestoreControls {...restore} versionNumber={versionNumber} />}
          <PlainButton
            size="sm"
            className="-mr-2.5"
            data-tip={`Download v${versionNumber}`}
            disabled={restore.isBusy || isDownloading}
            onClick={() => void downloadVersion(versionId, versionFilename(filename, versionNumber))}
          >
            Download
          </PlainButton>
        </div>
        {note && <p className="text-small text-muted italic wrap-anywhere">{note}</p>}
        {problem && (
          <p role="alert" className="text-small text-danger">
            {problem}
          </p>
        )}
      </div>
    </li>
  );
}

/**
 * Taken from the hook, so the props that VersionRow spreads into the controls keep in step with
 * what it returns.
 */
type Restore = ReturnType<typeof useRestore>;

/**
 * Holds the two steps of a restore: isAsking shows the confirmation, and confirm runs the
 * mutation. The list isn't touched here; it follows from the query in VersionList.
 */
function useRestore(versionId: DocumentVersion["_id"]) {
  const restoreVersion = useMutation(api.documents.restoreVersion);
  const [isAsking, setIsAsking] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const confirm = async () => {
    // Backs up the disabled button, so a call during a running restore doesn't start another.
    if (isBusy) return;
    setIsBusy(true);
    setError(undefined);
    try {
      await restoreVersion({ versionId });
      // Reached only on success. After a failure the confirmation stays open beside the error, and
      // the user can try again with one press.
      setIsAsking(false);
    } catch (failure) {
      setError(describeMutationError("version-restore", failure, { versionId }, "Restore failed — try again."));
    } finally {
      // Runs after success and failure alike; otherwise a failed restore would leave the buttons
      // of the row disabled.
      setIsBusy(false);
    }
  };
  return { isAsking, setIsAsking, isBusy, error, confirm };
}

function RestoreControls({
  isAsking,
  setIsAsking,
  isBusy,
  confirm,
  versionNumber,
}: Restore & { versionNumber: number }) {
  // The first press only opens the question and changes nothing on the server.
  if (!isAsking) {
    return (
      <PlainButton
        size="sm"
        data-tip={`Make v${versionNumber} the current version (saved as a new version — nothing is lost)`}
        onClick={() => setIsAsking(true)}
      >
        Restore
      </PlainButton>
    );
  }
  // Both buttons are locked while the mutation runs, as closing the question then wouldn't stop
  // it.
  return (
    <>
      <PrimaryButton size="sm" disabled={isBusy} onClick={() => void confirm()}>
        <SteadyLabel show={isBusy ? "Restoring…" : "Confirm"} labels={["Confirm", "Restoring…"]} />
      </PrimaryButton>
      <PlainButton size="sm" aria-label="Don't restore" disabled={isBusy} onClick={() => setIsAsking(false)}>
        ✕
      </PlainButton>
    </>
  );
}

/**
 * Built once for all rows, since making a formatter costs far more than using it. An undefined
 * locale takes the default of the user's system. Standing below its use is fine, because rows
 * render only after the module has been evaluated.
 */
const VERSION_TIME = new Intl.DateTimeFormat(undefined, {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});
