/*
 * Offers the transcript as a PDF or Word file and the making of an evidence log, in one split
 * button. A probe of the first extracted page decides whether the button appears at all, and the
 * right to write decides which entries it has. A chosen action asks the backend for the paper's
 * id, then for a download address, and then saves the bytes. One action runs at a time, and its
 * error stands below the button.
 */
import { useAction, useConvex } from "convex/react";
import { useEffect, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { DownloadGlyph, errKind, RowMenuItem, reportCaught, Spinner, SplitButton, SteadyLabel } from "../../kit";
import { usePlatform } from "../../platform/platform";
import type { DocumentId, DocumentRecord } from "../document-record";
import { errorMessage } from "../loading-or-failed";
import { saveDocumentBytes } from "../save-document";

type Recording = Pick<
  DocumentRecord,
  "_id" | "filename" | "status" | "transcriptDocId" | "transcriptPdfDocId" | "evidenceLogDocId"
>;
type Action = "pdf" | "transcript" | "log";

/**
 * The area under which a failure of each action is reported.
 */
const AREAS: Record<Action, string> = { pdf: "transcript-pdf", transcript: "transcript", log: "evidence-log" };

/**
 * The transcript as a paper that can be cited, and the log that goes with the recording as evidence. Whoever may only
 * read gets what has been made.
 */
export function TranscriptActionsButton({ doc, mayWrite }: { doc: Recording; mayWrite: boolean }) {
  const hasTranscript = useHasTranscript(doc);
  const { busy, error, run } = useTranscriptPapers(doc);
  // Whoever may only read can't have a PDF made, so without an existing one there is no button.
  if (!hasTranscript || !(mayWrite || doc.transcriptPdfDocId)) return null;
  // False just for a reader of a recording without a Word file; the button then has no menu, since
  // the log needs the right to write too.
  const hasWord = mayWrite || doc.transcriptDocId !== undefined;
  // A paper that already has an id is announced as a download, a missing one as being made.
  const busyLabels: Record<Action, string> = {
    pdf: doc.transcriptPdfDocId ? "Downloading…" : "Preparing PDF…",
    transcript: doc.transcriptDocId ? "Downloading…" : "Formatting transcript…",
    log: "Writing evidence log…",
  };
  const label = busy ? busyLabels[busy] : "Transcript PDF";
  return (
    <span className="relative flex-none" data-tip="Transcript PDF: 25 numbered lines per page, citable as page:line">
      <SplitButton
        disabled={busy !== undefined}
        onClick={() => void run("pdf")}
        label={busy ? label : "Download transcript PDF"}
        menuLabel="More transcript actions"
        menu={
          hasWord
            ? (close) => {
                // Closes the menu first, because the work may take long and shows its progress on
                // the button.
                const choose = (action: Action) => () => {
                  close();
                  void run(action);
                };
                const word = "Transcript as Word (.docx)";
                return (
                  <>
                    <RowMenuItem label={word} icon={<DownloadGlyph />} onClick={choose("transcript")} />
                    {mayWrite && !doc.evidenceLogDocId && (
                      <RowMenuItem label="Create evidence log" onClick={choose("log")} />
                    )}
                  </>
                );
              }
            : undefined
        }
      >
        {busy ? <Spinner size="xs" /> : <DownloadGlyph />}
        <span className="@max-xl/viewer:sr-only">
          <SteadyLabel show={label} labels={["Transcript PDF", label]} />
        </span>
      </SplitButton>
      {error && (
        <span
          role="alert"
          className="absolute top-full right-0 z-(--z-sticky) mt-1 w-64 rounded-control border border-danger-line bg-surface px-2.5 py-1.5 text-small text-danger shadow-menu"
        >
          {error}
        </span>
      )}
    </span>
  );
}

function useTranscriptPapers(doc: Recording) {
  const { _id: documentId } = doc;
  const platform = usePlatform();
  const makePdf = useAction(api.avArtifactsNode.generateTranscriptPdf);
  const makeWord = useAction(api.avArtifactsNode.generateTranscriptDocx);
  const makeLog = useAction(api.avArtifactsNode.generateEvidenceLog);
  const requestUrl = useAction(api.storage.requestDownloadUrl);
  const [busy, setBusy] = useState<Action>();
  const [error, setError] = useState<string>();
  // Drops the last extension only: "call.part1.mp3" gives "call.part1". A name such as ".mp3"
  // would leave nothing and becomes "Recording".
  const name = doc.filename.replace(/\.[^.]+$/, "") || "Recording";
  // Takes the id of the paper, not of the recording; the address is asked for just before the
  // download.
  const save = async (paper: DocumentId, extension: string) => {
    const { downloadUrl } = await requestUrl({ documentId: paper, disposition: "attachment" });
    await saveDocumentBytes(platform, downloadUrl, `${name} — Transcript.${extension}`);
  };
  // The backend hands out the paper that is there, and makes it anew when speakers got other names since.
  const work: Record<Action, () => Promise<unknown>> = {
    pdf: async () => save(await makePdf({ documentId }), "pdf"),
    transcript: async () => save(await makeWord({ documentId }), "docx"),
    // The log is made but not downloaded, unlike the two papers above.
    log: () => makeLog({ documentId }),
  };
  const run = async (action: Action) => {
    // The button is disabled meanwhile, but an open menu could still call this.
    if (busy) return;
    setBusy(action);
    setError(undefined);
    try {
      await work[action]();
    } catch (failure) {
      reportCaught(AREAS[action], errKind(failure), { documentId });
      setError(errorMessage(failure));
    } finally {
      // Also reached after an error, so that the action can be tried again.
      setBusy(undefined);
    }
  };
  return { busy, error, run };
}

/** Whether there are words that are worth a paper. */
export function useHasTranscript({ _id: documentId, status }: Pick<DocumentRecord, "_id" | "status">): boolean {
  const convex = useConvex();
  const [found, setFound] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words may be there once the status has changed
  useEffect(() => {
    // Belongs to this run of the effect, so an answer for an earlier document or status can't
    // overwrite a later one.
    let isStale = false;
    // One page is enough to tell whether there are words. A failed query is reported and leaves
    // the last answer standing.
    convex.query(api.documents.getExtractedPages, { documentId, startPage: 1, limit: 1 }).then(
      ([first]) => {
        // No pages, a page without text and a page of mere spaces all end as an empty string,
        // which means no transcript.
        const text = first?.text?.trim() ?? "";
        if (!isStale) setFound(text !== "" && !text.startsWith("[no audio track"));
      },
      (error) => reportCaught("transcript-probe", errKind(error), { documentId }),
    );
    return () => {
      isStale = true;
    };
  }, [convex, documentId, status]);
  return found;
}
