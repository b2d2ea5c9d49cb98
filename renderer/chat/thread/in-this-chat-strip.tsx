/** The line “In this chat” above a chat: which documents it has drafted and read. */
import { useQuery } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { shownFilename } from "../../../shared/file-names";
import { FileTypeIcon } from "../../kit/file-type-icon";
import { useNumberedName } from "../../platform/matter/numbered-names";
import type { OpenDocument } from "../../platform/matter/open-document";
import { findPaper } from "../files/document-map";
import { useLocalDocs } from "../files/local-docs";
import type { DocumentMap } from "../reply/citations";

/**
 * Both document props may be missing. Without `filenameToDocId`, drafts show only through local
 * documents; without `onOpenDocument`, chips that rely on it still show, but a click does nothing.
 */
type StripProps = {
  chatId: string;
  onOpenDocument?: OpenDocument;
  filenameToDocId?: DocumentMap;
  /** What has to be known of the chat, at the beginning of the line. */
  mark?: ReactNode;
  /** What can be done with the chat, at the end of the line. */
  actions?: ReactNode;
};

export function InThisChatStrip({ chatId, onOpenDocument, filenameToDocId, mark, actions }: StripProps) {
  // Undefined while the query loads, which counts as empty below.
  const context = useQuery(backend.chats.chatContext, { chatId });
  const localDocs = useLocalDocs();
  // Each draft gives a list of one chip or of none, so `flatMap` drops those for which there is
  // nothing to open.
  const drafts = (context?.drafts ?? []).flatMap((draft) => {
    const { filename } = draft;
    const file = localDocs?.resolve(draft);
    // Where local documents exist, they alone decide: a draft they cannot resolve is dropped, and
    // the map is not asked.
    if (localDocs) return file ? [{ key: file.relativePath, filename, open: () => localDocs.open(file) }] : [];
    const documentId = filenameToDocId && findPaper(draft, filenameToDocId);
    return documentId ? [{ key: documentId, filename, open: () => onOpenDocument?.(documentId) }] : [];
  });
  // Without a word in it the line still parts the chat from what is above.
  const isEmpty = !context || drafts.length + context.filesRead.length === 0;
  // With a mark or actions the full bar is drawn even when there are no files to list.
  if (isEmpty && !actions && !mark) return <hr className="relative -mt-px border-line" />;
  // The count can exceed the list that came with it: a count of 12 with 8 files listed shows "+4
  // more". The `isEmpty` test also keeps this from reading a context that has not loaded.
  const more = isEmpty ? 0 : context.filesReadCount - context.filesRead.length;
  const files = !isEmpty && (
    <div className="fades-beside flex h-full min-w-0 flex-1 items-center gap-2 overflow-x-auto text-small whitespace-nowrap text-muted [scrollbar-width:none] *:flex-none">
      In this chat
      {drafts.map(({ key, filename, open }) => (
        <StripChip key={key} name={filename} tip="Open " onClick={open}>
          <FileTypeIcon filename={filename} size={20} />
        </StripChip>
      ))}
      {context.filesRead.map(({ documentId, filename }) => (
        <ReadChip
          key={documentId}
          document={{ _id: documentId, filename }}
          onClick={() => onOpenDocument?.(documentId)}
        />
      ))}
      {more > 0 && <span>+{more} more</span>}
    </div>
  );
  // The mark's auto margin pushes it to the left, and `justify-end` keeps the actions on the right
  // even when no files fill the middle.
  return (
    <div className="flex h-10 flex-none items-center justify-end gap-3 border-b border-line pr-5 pl-6">
      {mark && <span className="mr-auto flex flex-none">{mark}</span>}
      {files}
      {actions}
    </div>
  );
}

/**
 * A component of its own because `useNumberedName` is a hook: called inside the loop above, it
 * would run a varying number of times between renders. The plain filename stands in while the hook
 * gives no name.
 */
function ReadChip({ document, onClick }: { document: { _id: string; filename: string }; onClick: () => void }) {
  const name = useNumberedName(document) ?? document.filename;
  return (
    <StripChip name={name} onClick={onClick}>
      <span className="font-mono text-stamp font-medium tracking-[0.04em] uppercase">Read</span>
    </StripChip>
  );
}

type StripChipProps = { name: string; tip?: string; onClick: () => void; children: ReactNode };

/**
 * The label may be cut off, so the tip repeats the whole shown name. A draft's tip reads "Open "
 * and the name, that of a read file the name alone.
 */
function StripChip({ name, tip = "", onClick, children }: StripChipProps) {
  const shown = shownFilename(name);
  return (
    <button
      type="button"
      data-tip={tip + shown}
      onClick={onClick}
      className="inline-flex h-6 max-w-72 items-center gap-1.5 rounded-control border border-line bg-surface px-2 text-soft hover:border-line-strong hover:text-ink"
    >
      {children}
      <span className="truncate">{shown}</span>
    </button>
  );
}
