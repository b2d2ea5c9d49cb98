/** The card in a reply for a document that Tolvo wrote. It opens as soon as the matter holds the uploaded file. */
import { type ReactNode, useContext, useSyncExternalStore } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import type { ContentBlock } from "../../../shared/chat";
import { shownFilename } from "../../../shared/file-names";
import { FileTypeIcon } from "../../kit/file-type-icon";
import { useCorpusLite } from "../../platform/matter/lite-docs";
import type { OpenDocument } from "../../platform/matter/open-document";
import { usePlatform } from "../../platform/platform";
import { DocActionsButton, LocalDocActionsButton } from "../../viewer/doc-actions";
import { CitationSummaryChip } from "../../viewer/reports/citation-summary-chip";
import { DocQualityChip } from "../../viewer/reports/doc-quality-chip";
import { findPaper } from "../files/document-map";
import { type LocalDocState, type LocalDocs, localDocState, useLocalDocs } from "../files/local-docs";
import type { DocumentMap } from "../reply/citations";
import { RelatedCiteMatterContext } from "../reply/related-cites";
import { whyNotSaved } from "./why-not-saved";

type DocumentCardProps = {
  block: Extract<ContentBlock, { type: "document" }>;
  /** When its reply began. */
  writtenAt: number;
  filenameToDocId: DocumentMap;
  onOpenDocument: OpenDocument;
};

/** No reply and no upload takes longer; a paper that isn't there by then was never made, or has gone since. */
const LONGEST_SAVING_MS = 60 * 60_000;

/**
 * Where a LocalDocs context is given, the local card takes over; otherwise the block is looked up
 * among the matter's documents. AbsentCard and NotSaved are components of their own because they
 * call hooks, which mustn't run after an early return here.
 */
export function DocumentCard({ block, writtenAt, filenameToDocId, onOpenDocument }: DocumentCardProps) {
  const localDocs = useLocalDocs();
  if (localDocs) return <LocalDocumentCard block={block} localDocs={localDocs} />;
  const { filename } = block;
  const documentId = findPaper(block, filenameToDocId);
  // Built before the branch, as a refusal can concern a paper that the matter lacks or the last
  // changes to one it holds; isNew picks the wording.
  const refusal = <NotSaved path={block.path} isNew={!documentId} />;
  if (!documentId) {
    return (
      <div className="space-y-1.5">
        <AbsentCard {...block} writtenAt={writtenAt} />
        {refusal}
      </div>
    );
  }
  const open = () => onOpenDocument(documentId);
  return (
    <div className="space-y-1.5">
      <CardFrame filename={filename} onOpen={open}>
        <DocActionsButton documentId={documentId} filename={filename} size="sm" />
      </CardFrame>
      {refusal}
      <div className="flex flex-wrap gap-x-5 pl-3.5">
        <CitationSummaryChip documentId={documentId as Id<"documents">} onOpen={open} />
        <DocQualityChip documentId={documentId as Id<"documents">} onOpen={open} />
      </div>
    </div>
  );
}

function AbsentCard({ filename, path, writtenAt }: { filename: string; path: string; writtenAt: number }) {
  // Until the whole list has come, nobody knows that the paper is missing.
  const { complete } = useCorpusLite(useContext(RelatedCiteMatterContext));
  // An hour is 3,600,000 ms: with the list complete, a paper written 40 minutes ago (2,400,000) is
  // "saving…", and one from exactly an hour ago isn't. The clock is read when the card is drawn;
  // no timer here redraws it.
  const isSaving = !complete || Date.now() - writtenAt < LONGEST_SAVING_MS;
  // A known refusal beats the guess from the clock, so the card doesn't promise a save that has
  // failed.
  const state = useRefusal(path) ? "not saved" : isSaving ? "saving…" : "not in this matter";
  return <CardFrame filename={filename} state={state} />;
}

/** Why the firm doesn't have the paper as it lies on this computer. */
function useRefusal(path: string): string | undefined {
  const matterId = useContext(RelatedCiteMatterContext) ?? "";
  const { subscribe, getFailures } = usePlatform().workProductSync;
  // getFailures must hand back the same array until something changes: React compares the
  // snapshots by identity and would otherwise keep drawing.
  const failures = useSyncExternalStore(subscribe, () => getFailures(matterId));
  // The path must equal the block's character for character; neither slashes nor case are evened
  // out here.
  const failure = failures.find(({ relativePath }) => relativePath === path);
  return failure && whyNotSaved(failure);
}

/**
 * Draws nothing unless the path has a failure. AbsentCard reads the same store, so its state and
 * this sentence agree.
 */
function NotSaved({ path, isNew }: { path: string; isNew: boolean }) {
  const why = useRefusal(path);
  return why ? (
    <p className="pl-3.5 text-small text-warning">
      {isNew ? "Not saved to the matter: " : "The last changes aren't saved to the matter: "}
      {why}
    </p>
  ) : null;
}

/**
 * As a Record over the whole union it won't compile while a new state lacks its entry. Undefined
 * adds nothing to the card's second line.
 */
const LOCAL_STATES: Record<LocalDocState, string | undefined> = {
  saving: "saving…",
  elsewhere: "not on this computer",
  "desktop-only": "open in the desktop app",
  ready: undefined,
};

/** Research without a matter keeps its papers on this computer. */
function LocalDocumentCard({ block, localDocs }: Pick<DocumentCardProps, "block"> & { localDocs: LocalDocs }) {
  const file = localDocs.resolve(block);
  const state = localDocState({ ...localDocs, found: file !== undefined });
  // Both tests are needed: a file may be found while the window can't see the computer's files,
  // and then the state is "desktop-only". Without open the card is no button and has no actions.
  const open = file && state === "ready" ? () => localDocs.open(file) : undefined;
  return (
    <CardFrame filename={block.filename} state={LOCAL_STATES[state]} onOpen={open}>
      {file && open && (
        <LocalDocActionsButton
          organizationId={localDocs.organizationId}
          path={file.relativePath}
          filename={file.fileName}
          size="sm"
        />
      )}
    </CardFrame>
  );
}

function CardFrame(props: { filename: string; state?: string; onOpen?: () => void; children?: ReactNode }) {
  const { state, onOpen } = props;
  const filename = shownFilename(props.filename);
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
          {state && ` · ${state}`}
        </span>
      </span>
    </>
  );
  // "relative" bounds the button's "after:inset-0" layer to this card; without it the layer would
  // spread over an outer element and take its clicks.
  const look =
    "@container relative flex w-full items-center gap-3.5 rounded-card border border-line bg-surface py-3 pr-3 pl-3.5";
  // Without onOpen the children are dropped too, so a caller's actions show just on a card that
  // opens.
  if (!onOpen) return <div className={look}>{content}</div>;
  return (
    <div className={`${look} transition-colors duration-(--fast) hover:border-line-strong`}>
      {/* The whole card opens the document, except where its actions are. */}
      <button
        type="button"
        onClick={onOpen}
        className="flex min-w-0 flex-1 items-center gap-3.5 text-left after:absolute after:inset-0 after:rounded-card"
      >
        {content}
      </button>
      {props.children}
    </div>
  );
}

/**
 * The last dot counts and case doesn't: "fees.v2.xlsx" gives the ending XLSX and the kind Table,
 * "fees.pdf" gives Document.
 */
export function docKind(filename: string): { kind: "Table" | "Document"; ext: string } {
  const ext = filename.slice(filename.lastIndexOf(".") + 1).toUpperCase();
  return { kind: ["CSV", "XLSX", "XLS"].includes(ext) ? "Table" : "Document", ext };
}

/** Hyphens stand for blanks only where a name has none: "Cross-examination of A. Lee" is written as it is read. */
export function titleFromFilename(filename: string): string {
  // The trim must come before the test for blanks: "Lease-v2 .docx" becomes "Lease-v2", which has
  // none, and so reads "Lease v2".
  const name = filename.replace(/\.[^.]*$/, "").trim();
  return name.replace(/\s/.test(name) ? /_+/g : /[_-]+/g, " ").trim();
}
