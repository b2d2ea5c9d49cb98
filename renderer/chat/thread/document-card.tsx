/*
 * Draws a card for a filename and ties it to a stored document once the map knows that name. The
 * lookup picks between two forms: a plain block marked as saving, or the same content inside a
 * button with an actions button beside it. Kind, extension and title come from the filename alone,
 * so they read the same before and after the document is found.
 */
import { normalizeFilename } from "../../../shared/file-names";
import { DocActionsButton } from "../../viewer/doc-actions";
import { FileTypeIcon } from "../files/file-type-icon";
import type { OpenDocument } from "../reply/assistant-markdown";
import type { DocumentMap } from "../reply/citations";

/** A document that the turn wrote. It opens as soon as the matter holds the uploaded file. */
export function DocumentCard(props: { filename: string; filenameToDocId: DocumentMap; onOpenDocument: OpenDocument }) {
  const { filename, filenameToDocId } = props;
  // The name is tried as given, then without its folders, so "out/lease.docx" can still match
  // "lease.docx".
  const documentId =
    filenameToDocId.get(normalizeFilename(filename)) ??
    filenameToDocId.get(normalizeFilename(filename.slice(filename.lastIndexOf("/") + 1)));
  const { kind, ext } = docKind(filename);
  const content = (
    <>
      <FileTypeIcon filename={filename} size={34} />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold" title={filename}>
          {titleFromFilename(filename)}
        </span>
        <span className="block text-small text-muted">
          {kind} · {ext}
          {!documentId && " · saving…"}
        </span>
      </span>
    </>
  );
  // `relative` bounds the button's `after:inset-0` layer; without it the click area would stretch
  // to some outer element.
  const look = "relative flex w-full items-center gap-3.5 rounded-card border border-line bg-surface py-3 pr-3 pl-3.5";
  if (!documentId) return <div className={look}>{content}</div>;
  return (
    <div className={`${look} transition-colors duration-(--fast) hover:border-line-strong`}>
      {/* The whole card opens the document, except where its actions are. */}
      <button
        type="button"
        onClick={() => props.onOpenDocument(documentId)}
        className="flex min-w-0 flex-1 items-center gap-3.5 text-left after:absolute after:inset-0 after:rounded-card"
      >
        {content}
      </button>
      <DocActionsButton documentId={documentId} filename={filename} size="sm" />
    </div>
  );
}

export function docKind(filename: string): { kind: "Table" | "Document"; ext: string } {
  // Upper case comes before the comparison, so "costs.xlsx" and "costs.XLSX" both give "XLSX" and
  // "Table".
  const ext = filename.slice(filename.lastIndexOf(".") + 1).toUpperCase();
  return { kind: ["CSV", "XLSX", "XLS"].includes(ext) ? "Table" : "Document", ext };
}

/**
 * Only the last extension goes: "lease_draft-v2.docx" becomes "lease draft v2".
 */
export const titleFromFilename = (filename: string): string =>
  filename
    .replace(/\.[^.]*$/, "")
    .replace(/[_-]+/g, " ")
    .trim();
