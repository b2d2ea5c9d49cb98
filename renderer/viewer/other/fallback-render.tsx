/** What stands in place of a document that can't be shown: the reason, and a button to download the original. */
import { Printer } from "lucide-react";
import type { ReactNode } from "react";
import { PrimaryButton, SteadyLabel } from "../../kit";
import type { DocumentRecord } from "../document-record";
import { WhitePage } from "../loading-or-failed";
import { useDocumentDownload } from "../use-document-download";

/**
 * A given `message` replaces the whole standard sentence, as when a PDF copy is still being
 * prepared. Otherwise the file type is named in capitals, so "xlsx" reads "XLSX files", while
 * "other" says nothing to a reader and becomes "this file".
 */
export const FallbackRender = ({ doc, message }: { doc: DocumentRecord; message?: string }) => (
  <NoPreview title="Preview not available" doc={doc}>
    {message ??
      `Preview isn't supported for ${doc.fileType === "other" ? "this file" : `${doc.fileType.toUpperCase()} files`} yet. You can still download the original.`}
  </NoPreview>
);

/**
 * The caller supplies the title and the reason; the record is passed on just for the download
 * button.
 */
export function NoPreview({ title, doc, children }: { title: string; doc: DocumentRecord; children: ReactNode }) {
  return (
    <WhitePage className="grid place-items-center p-8">
      <div className="grid max-w-80 justify-items-center gap-3 text-center text-muted">
        <Printer aria-hidden="true" size={40} strokeWidth={1.2} className="text-faint" />
        <h3 className="text-head font-semibold text-ink">{title}</h3>
        <div className="text-body">{children}</div>
        <DownloadOriginalButton doc={doc} />
      </div>
    </WhitePage>
  );
}

/**
 * Asks for no more than the id and the filename, so it can also be used where the full record is
 * not at hand.
 */
export function DownloadOriginalButton({ doc }: { doc: Pick<DocumentRecord, "_id" | "filename"> }) {
  // While `busy` is set the button is disabled, so a second click can't start the same download
  // again. The click handler drops the promise, and `error` is what puts a failure in front of the
  // user.
  const { busy, error, downloadDocument } = useDocumentDownload("viewer-fallback-download");
  return (
    <div className="grid justify-items-center gap-2">
      <PrimaryButton disabled={busy} onClick={() => void downloadDocument(doc._id, doc.filename)}>
        <SteadyLabel
          show={busy ? "Downloading…" : "Download original"}
          labels={["Download original", "Downloading…"]}
        />
      </PrimaryButton>
      {error && (
        <p role="alert" className="max-w-56 text-center text-small text-danger">
          {error}
        </p>
      )}
    </div>
  );
}
