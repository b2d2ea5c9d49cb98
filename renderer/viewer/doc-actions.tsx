/** One compact control for a document: the action that the user prefers, and the others in a menu. */
import { ChevronDown, Download, ExternalLink, type LucideIcon, Printer } from "lucide-react";
import { useEffect, useState } from "react";
import { type MissingInFile, type UnsavedEdits, useUnsavedEdits } from "../editor";
import {
  errName,
  MenuSurface,
  Popover,
  PrimaryButton,
  type ReportIds,
  RowMenuItem,
  reportCaught,
  SecondaryButton,
  SteadyLabel,
} from "../kit";
import { useWordRequiredNotice } from "./court/use-word-only-notice";
import type { WordOnlyNotice } from "./court/word-only";
import type { DocumentId } from "./document-record";
import { fileExt, isPrintable, kindLabel } from "./file-kinds";
import { SaveBlockedError } from "./save-document";
import { UnsavedWarning } from "./unsaved-warning";
import { type DocHandlers, PrintPendingError, useDocHandlers } from "./use-doc-handlers";
import { useLocalDocHandlers } from "./use-local-doc-handlers";

type DocAction = keyof DocHandlers;
/**
 * A note with stays is exempt from the timer and remains until the next action starts.
 */
type Note = { text: string; tone: "info" | "error"; stays?: true };

const PREFERENCE_KEY = "tolvo-law.viewer.docAction";
const NOTE_MS = 8000;

export function DocActionsButton(props: { documentId: string; filename: string; size?: "sm" | "md" }) {
  const { filename, size } = props;
  // A plain string is asserted to be an id here; nothing checks it at run time.
  const documentId = props.documentId as DocumentId;
  const handlers = useDocHandlers(documentId, filename);
  const wordOnly = useWordRequiredNotice(documentId, filename);
  const unsavedEdits = useUnsavedEdits(documentId);
  return (
    <DocActionsSplit
      filename={filename}
      size={size}
      handlers={handlers}
      reportIds={{ documentId }}
      wordOnlyNotice={wordOnly}
      unsavedEdits={unsavedEdits}
    />
  );
}

/** For a paper of research without a matter, which lies on this computer. */
export function LocalDocActionsButton(props: {
  organizationId: string;
  path: string;
  filename: string;
  size?: "sm" | "md";
}) {
  const { organizationId, path, filename, size } = props;
  const handlers = useLocalDocHandlers(organizationId, path, filename);
  // The window's own printing writes a plain PDF.
  const paper = { filename, handlers, pdfLabel: "Download as PDF" };
  // No court notice and no unsaved edits are passed, so neither dialog can come up and each action
  // runs straight away.
  return <DocActionsSplit {...paper} size={size} reportIds={{ surface: "desk" }} />;
}

export function DocActionsSplit(props: {
  filename: string;
  size?: "sm" | "md";
  handlers: DocHandlers;
  pdfLabel?: string;
  reportIds: ReportIds;
  wordOnlyNotice?: WordOnlyNotice | undefined;
  unsavedEdits?: UnsavedEdits;
}) {
  const { filename, handlers, pdfLabel = "Download as PDF/A", size = "md", wordOnlyNotice, unsavedEdits } = props;
  // All props go in, because the hook needs the handlers, the report ids, the court notice and the
  // unsaved edits together.
  const { isBusy, note, asked, leave, run } = useRunning(props);
  const [isWarning, setIsWarning] = useState(false);
  // Read once, on mount. Another control already on screen keeps its own choice until it is
  // mounted again.
  const [preferred, setPreferred] = useState(readPreference);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const canPrint = isPrintable(filename);
  // A file that can't be printed shows the download whatever the preference says, and the
  // preference itself is left as it is.
  const shown = canPrint ? preferred : "download";
  // Whichever of the two isn't preferred goes first in the menu. With print preferred, the main
  // button prints and the menu offers the download.
  const other = preferred === "download" ? "print" : "download";
  // The extension names the format, as in "Download as MP4"; a filename without one falls back on
  // the label of its kind.
  const labels = {
    download: `Download as ${fileExt(filename).toUpperCase() || kindLabel(filename)}`,
    print: `Print ${kindLabel(filename)}`,
  };
  // Handles choices from the menu. Only the download and print pair can change the preference; the
  // PDF and the system viewer run once and leave the main button alone.
  const choose = (action: DocAction) => {
    setIsMenuOpen(false);
    if (action === other) {
      setPreferred(other);
      writePreference(other);
    }
    // With a court notice the PDF isn't started yet: the warning opens and its buttons go on
    // through decide.
    if (action === "downloadPdf" && wordOnlyNotice) setIsWarning(true);
    else void run(action);
  };
  // Calls run directly. Going through choose would open the warning again for "Download PDF/A
  // anyway", and picking the Word file there could change the stored preference.
  const decide = (action: DocAction) => {
    setIsWarning(false);
    void run(action);
  };
  const height = size === "sm" ? "h-7 text-[0.75rem]" : "h-8 text-ui";
  const half =
    "inline-flex items-center gap-1.5 font-semibold not-disabled:hover:bg-sunken disabled:opacity-50 transition-colors duration-(--fast)";
  // While busy the icon stays that of the shown action; only the label changes.
  const Glyph = GLYPHS[shown];
  const label = isBusy ? "Preparing…" : labels[shown];
  return (
    <span className="relative flex-none">
      <span className={`flex overflow-clip rounded-control border border-line-strong bg-surface ${height}`}>
        <button
          type="button"
          aria-label={label}
          data-tip={label}
          disabled={isBusy}
          onClick={() => void run(shown)}
          className={`${half} px-2.5 focus-visible:-outline-offset-2`}
        >
          <Glyph aria-hidden="true" size={15} />
          <span className="hidden @md:inline">
            <SteadyLabel show={label} labels={[labels.download, labels.print, "Preparing…"]} />
          </span>
        </button>
        {canPrint && (
          <button
            type="button"
            aria-label="More actions"
            aria-expanded={isMenuOpen}
            data-tip="More actions"
            disabled={isBusy}
            onClick={() => setIsMenuOpen(!isMenuOpen)}
            className={`${half} border-l border-line px-1.5 focus-visible:-outline-offset-2`}
          >
            <ChevronDown aria-hidden="true" size={13} />
          </button>
        )}
      </span>
      {isMenuOpen && (
        <MenuSurface
          aria-label="Document actions"
          onClose={() => setIsMenuOpen(false)}
          align="right"
          className="min-w-52 whitespace-nowrap"
        >
          <ActionItem action={other} label={labels[other]} onChoose={choose} />
          {handlers.downloadPdf && <ActionItem action="downloadPdf" label={pdfLabel} onChoose={choose} />}
          <ActionItem action="system" label="Open in system viewer" onChoose={choose} />
        </MenuSurface>
      )}
      {isWarning && wordOnlyNotice && (
        <CourtFormatWarning
          notice={wordOnlyNotice}
          downloadLabel={labels.download}
          onChoose={decide}
          onClose={() => setIsWarning(false)}
        />
      )}
      {asked && unsavedEdits && (
        <UnsavedWarning
          verb={VERBS[asked.action]}
          missing={asked.missing}
          onSave={unsavedEdits.save}
          onGoOn={() => void run(asked.action, true)}
          onClose={leave}
        />
      )}
      {note && !isWarning && (
        <span
          role={note.tone === "error" ? "alert" : "status"}
          className={`absolute top-full right-0 z-(--z-sticky) mt-1 w-64 rounded-control border bg-surface px-2.5 py-1.5 text-small shadow-menu ${
            note.tone === "error" ? "border-danger-line text-danger" : "border-line-strong text-soft"
          }`}
        >
          {note.text}
        </span>
      )}
    </span>
  );
}

/** Stands in the way of a PDF that the court would turn away. */
function CourtFormatWarning(props: {
  notice: WordOnlyNotice;
  downloadLabel: string;
  onChoose: (action: DocAction) => void;
  onClose: () => void;
}) {
  // The main button gives the Word file and the second one the PDF, so the warning advises but
  // doesn't forbid.
  const { headline, detail, source } = props.notice;
  return (
    <Popover
      label="Court filing format"
      onClose={props.onClose}
      align="right"
      className="w-[22.5rem] space-y-2 p-4 whitespace-normal"
    >
      <p className="text-small text-muted">§ Court filing format</p>
      <p className="text-body font-semibold text-ink">{headline}</p>
      <p className="text-soft">{detail}</p>
      <div className="flex flex-wrap gap-2 py-1">
        <PrimaryButton size="sm" onClick={() => props.onChoose("download")}>
          {props.downloadLabel}
        </PrimaryButton>
        <SecondaryButton size="sm" onClick={() => props.onChoose("downloadPdf")}>
          Download PDF/A anyway
        </SecondaryButton>
      </div>
      <p className="text-small text-muted">{source}</p>
    </Popover>
  );
}

/**
 * As a Record over DocAction, this and VERBS fail to compile when an action is added without an
 * entry.
 */
const GLYPHS: Record<DocAction, LucideIcon> = {
  download: Download,
  downloadPdf: Download,
  print: Printer,
  system: ExternalLink,
};

/**
 * The verb for the dialog about unsaved edits, as in "Save, then download". Both kinds of download
 * share one.
 */
const VERBS: Record<DocAction, string> = {
  download: "Download",
  downloadPdf: "Download",
  print: "Print",
  system: "Open",
};

function ActionItem(props: { action: DocAction; label: string; onChoose: (action: DocAction) => void }) {
  const Glyph = GLYPHS[props.action];
  return (
    <RowMenuItem
      label={props.label}
      icon={<Glyph aria-hidden="true" size={15} />}
      onClick={() => props.onChoose(props.action)}
    />
  );
}

/** One action at a time, and what came of the last. Before a file lacks somebody's words, it asks. */
function useRunning({ handlers, reportIds, wordOnlyNotice, unsavedEdits }: Parameters<typeof DocActionsSplit>[0]) {
  const [isBusy, setIsBusy] = useState(false);
  const [note, setNote] = useState<Note>();
  const [asked, setAsked] = useState<{ action: DocAction; missing: MissingInFile }>();
  useEffect(() => {
    // The cleanup clears the old timer whenever the note changes, so a timer left from an earlier
    // note can't remove a newer one early.
    if (!note || note.stays) return;
    const timer = setTimeout(() => setNote(undefined), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);
  // isSavedEnough skips the question about missing edits. The dialog passes true when the user
  // goes on, since asking again would only reopen it.
  const run = async (action: DocAction, isSavedEnough = false) => {
    if (isBusy) return;
    setIsBusy(true);
    // The last outcome is cleared before anything is awaited, so an old error or question doesn't
    // stand beside the new attempt.
    setNote(undefined);
    setAsked(undefined);
    try {
      // Any result from find holds the action back; undefined, which is also what a control
      // without unsavedEdits gets, lets it proceed.
      const missing = isSavedEnough ? undefined : await unsavedEdits?.find();
      // The finally block still runs after this return, so the control isn't busy while the
      // question is open. The dialog calls run again, and run would return at once if it were.
      if (missing) return setAsked({ action, missing });
      // The call is optional because downloadPdf may be missing from the handlers; the menu leaves
      // its item out in that case.
      await handlers[action]?.();
      // Reached only once the handler has resolved. It tells the user to file the Word file as it
      // is, so the PDF download and the other actions don't show it.
      if (action === "download" && wordOnlyNotice) setNote({ text: wordOnlyNotice.afterDownload, tone: "info" });
    } catch (error) {
      setNote(noteOn(action, error, reportIds));
    } finally {
      setIsBusy(false);
    }
  };
  return { isBusy, note, asked, leave: () => setAsked(undefined), run };
}

/**
 * A print still being prepared and a refused save place are told in their own words and return
 * before the report. Anything else is reported and gets a general message.
 */
function noteOn(action: DocAction, error: unknown, reportIds: ReportIds): Note {
  if (error instanceof PrintPendingError) return { text: error.message, tone: "info" };
  if (error instanceof SaveBlockedError) return { text: error.message, tone: "error", stays: true };
  reportCaught("doc-action", errName(error), { ...reportIds, action });
  // The prefix covers both download and downloadPdf. A failed print shares the wording of a failed
  // opening.
  const failed = action.startsWith("download") ? "Download failed" : "Couldn't open the document";
  return { text: `${failed} — try again, or tell us via the feedback bubble.`, tone: "error" };
}

function readPreference(): "download" | "print" {
  try {
    // Any value but "print", including null when nothing is stored, means download, so the result
    // is one of the two actions the main button can show.
    return localStorage.getItem(PREFERENCE_KEY) === "print" ? "print" : "download";
  } catch {
    // Access to localStorage can throw, for instance where storage is denied. This runs during the
    // first render, so an error let through would take the control down.
    return "download";
  }
}

function writePreference(action: "download" | "print"): void {
  try {
    localStorage.setItem(PREFERENCE_KEY, action);
  } catch (error) {
    // A failed write is reported but not shown. The choice still holds in this control's state
    // until it unmounts.
    reportCaught("storage", errName(error), { key: "doc-action" });
  }
}
