/*
 * Shows one document beside the list, drawing at once what the list already knows and adding the
 * full record and the set names when their queries answer. Most repairs run through one hook,
 * which keeps a single error and the name of the repair under way; buttons use that name to
 * disable themselves. Opening, downloading, closing and designating are left to the caller, while
 * notes have an editor of their own and unlocking is handed to a separate request. What may be
 * changed depends on `canWrite`, and in some places on whether the document is the user's own.
 */
import { useMutation, useQuery } from "convex/react";
import { X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { printedPages } from "../../../shared/documents/printed-pages";
import { isUndescribed, wasTriedInVain } from "../../../shared/documents/undescribed-pictures";
import {
  Bones,
  CAPS,
  Fact,
  Facts,
  formatCalendarDay,
  formatMoment,
  formatSize,
  guardAction,
  HeaderIconBtn,
  ModalError,
  PlainButton,
  PrimaryButton,
  SecondaryButton,
  Stamp,
  StatusDot,
  SteadyLabel,
  ToolSelect,
  useEscapeKey,
  useFocusBack,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { askToUnlockPdfs } from "../../platform/unlock-pdfs";
import { AgentNoteEditor } from "../ingest/agent-note-editor";
import { PRIVILEGE_OPTIONS, type PrivilegeFlag } from "../review/privilege-choices";
import { folderOf, statusNote, typeStamp } from "./document-rules";

/**
 * Stands for a missing flag. It is offered only while there is none, so a decision can be changed
 * here but not withdrawn.
 */
const UNDECIDED = { value: "", label: "Not decided" };

/**
 * Without the empty case, so that `TOGGLED` needs a style for each status and "none" is expressed
 * by undefined.
 */
type EvidenceStatus = NonNullable<Doc<"documents">["evidenceStatus"]>;

/** What is known of one document, and the small repairs that a member makes there. */
export function PreviewPane(props: {
  /** As the list knows it; the rest is read here. */
  doc: LiteDoc;
  /**
   * Fresher wording for the state of reading; when present, it is used in place of the document's
   * own `statusDetail`.
   */
  liveDetail?: string;
  onOpen: () => void;
  onDownload: () => void;
  onClose: () => void;
  /**
   * Without it, the user can still unlock a document of their own, decide on its suggested title
   * and, within limits, write its note.
   */
  canWrite: boolean;
  /** Without a status it takes the designation away. */
  designate?: (status?: EvidenceStatus) => void;
}) {
  // `designate` doubles as a permission: without it the toggles are not drawn at all.
  const { doc, canWrite, designate } = props;
  const { _id: documentId, filename } = doc;
  // Undefined while loading, so whatever reads it has to cope with that. The privilege choice is
  // left out until it has come, and the note shows placeholder bars.
  const record = useQuery(backend.documents.get, { documentId });
  // Loading and belonging to no set look the same here; in both cases no names are drawn.
  const setNames = useQuery(backend.documentSets.namesForDocument, { documentId }) ?? [];
  const repairs = useRepairs(documentId);
  // A guest doesn't take back what the firm has noted on their document.
  const mayNote = canWrite || (record?.isOwn && (!record.agentNote || record.agentNoteByGuest));
  useFocusBack();
  // Escape does the same as the close button.
  useEscapeKey(props.onClose);
  const stamp = typeStamp(doc, doc.documentClass);
  // Only the first date is used. If any step on the way is missing, the fact shows its dash.
  const documentDate = record?.manifestLite?.dates?.[0];
  const say = useSay();
  // Gives both the short tag beside the status and the longer title, which `reason` picks up
  // below.
  const note = statusNote(doc, props.liveDetail ?? doc.statusDetail);
  // What is under way says so itself.
  const reason = (doc.status === "ready" || note?.isBad) && note?.title !== doc.status && note?.title;
  // Offered only while no title was set and the suggestion wasn't dismissed. A truthy value proves
  // that `record` has loaded, which is why the block below can read `record.isOwn` without a
  // check.
  const suggested = !record?.displayTitle && !record?.suggestedTitleDismissed && record?.suggestedTitle;
  return (
    <aside
      aria-label={`Details of ${doc.title ?? filename}`}
      className="flex w-[344px] flex-none flex-col border-l border-line bg-surface max-[860px]:w-[300px] @max-[680px]/case-file:absolute @max-[680px]/case-file:inset-0 @max-[680px]/case-file:w-full"
    >
      <header className="flex flex-none items-center justify-between pt-2 pr-2 pl-4">
        <p className={CAPS}>§ Document</p>
        <HeaderIconBtn label="Close preview" onClick={props.onClose}>
          <X size={24} strokeWidth={2.2} />
        </HeaderIconBtn>
      </header>
      <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] content-start gap-4 overflow-y-auto px-4 pt-2 pb-5">
        {repairs.error && <ModalError>{repairs.error}</ModalError>}
        <div className="flex items-center gap-3.5">
          <PageSketch />
          <div className="min-w-0 wrap-anywhere">
            {stamp && <Stamp tone={stamp.tone}>{stamp.label}</Stamp>}
            <h2 dir="auto" className="text-left font-semibold">
              {doc.title ?? filename}
            </h2>
            {doc.title && <p className="text-small text-muted">{filename}</p>}
          </div>
        </div>
        {suggested && (canWrite || record.isOwn) && (
          <div className="grid gap-2 rounded-card bg-sunken px-4 py-3">
            <p className={CAPS}>Suggested title</p>
            <p className="wrap-anywhere">{suggested}</p>
            <div className="flex gap-2">
              <SecondaryButton
                size="sm"
                disabled={repairs.running === "apply-title"}
                onClick={() => repairs.applyTitle(suggested)}
              >
                Apply
              </SecondaryButton>
              <PlainButton size="sm" disabled={repairs.running === "apply-title"} onClick={repairs.dismissTitle}>
                Dismiss
              </PlainButton>
            </div>
          </div>
        )}
        <Facts look="beside">
          <Fact label="Document date" empty="—">
            {documentDate && formatCalendarDay(Date.parse(documentDate))}
          </Fact>
          <Fact label="Pages" empty="—">
            {printedPages(doc)}
          </Fact>
          <Fact label="File size">{formatSize(doc.sizeBytes)}</Fact>
          <Fact label="Added">{formatMoment(doc.createdAt)}</Fact>
          <Fact label="Location">{folderOf(doc) || "Case file root"}</Fact>
          <Fact label="Status">
            <span className="flex flex-wrap items-center gap-2">
              <PaneStatus isReady={doc.status === "ready"} note={note} />
              {canWrite && (doc.status === "error" || doc.status === "needs_ocr") && (
                <SecondaryButton size="sm" onClick={() => repairs.readAgain("retry-ocr")}>
                  Re-run OCR
                </SecondaryButton>
              )}
              {(canWrite || doc.isOwn) && doc.passwordLocked && (
                <SecondaryButton size="sm" onClick={() => askToUnlockPdfs([{ _id: documentId, filename }])}>
                  Unlock
                </SecondaryButton>
              )}
              {canWrite && doc.status === "ocr_hold" && (
                <SecondaryButton
                  size="sm"
                  title="Read this one now; the rest of the drop keeps waiting"
                  onClick={() => repairs.readAgain("read-now")}
                >
                  Read now
                </SecondaryButton>
              )}
              {reason && <span className="w-full text-small text-muted">{say(reason)}</span>}
            </span>
          </Fact>
          {canWrite && isUndescribed(doc) && (
            <Fact label="AI description">
              <SecondaryButton
                size="sm"
                disabled={repairs.running === "describe-image"}
                onClick={repairs.describeImage}
              >
                <SteadyLabel
                  show={repairs.running === "describe-image" ? "Describing…" : "Describe image"}
                  labels={["Describe image", "Describing…"]}
                />
              </SecondaryButton>
              {wasTriedInVain(doc) && (
                <span className="mt-1 block text-small text-danger">It could not be described just now.</span>
              )}
            </Fact>
          )}
        </Facts>
        {/* What is proposed is decided on the Review page, beside the question who wrote the paper. */}
        {record && record.privilegeState !== "proposed" && (canWrite || record.privilegeFlag) && (
          <section className="flex border-t border-line pt-4">
            <fieldset disabled={!canWrite || repairs.running === "privilege"} className="contents">
              <ToolSelect
                label="Privilege"
                value={record.privilegeFlag ?? ""}
                options={record.privilegeFlag ? PRIVILEGE_OPTIONS : [UNDECIDED, ...PRIVILEGE_OPTIONS]}
                onChange={(flag) => repairs.callPrivilege(flag as PrivilegeFlag)}
              />
            </fieldset>
          </section>
        )}
        {(designate || setNames.length > 0) && (
          <section className="grid gap-2 border-t border-line pt-4">
            {designate && (
              <>
                <h3 className="text-ui font-semibold">Designation</h3>
                <div className="grid grid-cols-2 gap-2">
                  <DesignationToggle status="evidence" current={doc.evidenceStatus} onChange={designate}>
                    Evidence
                  </DesignationToggle>
                  <DesignationToggle status="not_usable" current={doc.evidenceStatus} onChange={designate}>
                    Not usable
                  </DesignationToggle>
                </div>
              </>
            )}
            {setNames.length > 0 && (
              <p className="flex flex-wrap gap-1.5">
                {setNames.map((name) => (
                  <Stamp key={name} tone="navy">
                    {name}
                  </Stamp>
                ))}
              </p>
            )}
          </section>
        )}
        <section className="border-t border-line pt-4">
          {!record ? (
            <Bones widths={[40, 90]} />
          ) : mayNote ? (
            <AgentNoteEditor documentId={documentId} note={record.agentNote} />
          ) : (
            <Facts look="beside">
              <Fact label="Notes for Tolvo" empty="—">
                {record.agentNote}
              </Fact>
            </Facts>
          )}
        </section>
      </div>
      <footer className="flex flex-none gap-2 border-t border-line px-4 py-3">
        <PrimaryButton onClick={props.onOpen}>Open document →</PrimaryButton>
        <SecondaryButton onClick={props.onDownload}>Download</SecondaryButton>
      </footer>
    </aside>
  );
}

/**
 * Joins readiness and note: a ready document with a note reads "Ready · " and then the tag, one
 * that isn't ready shows the tag alone, and with neither nothing is drawn. Only a bad note is
 * coloured as danger.
 */
function PaneStatus({ isReady, note }: { isReady: boolean; note: ReturnType<typeof statusNote> }) {
  return (
    <>
      {isReady && (
        <>
          <StatusDot />
          <span className={CAPS}>Ready</span>
        </>
      )}
      {note && (
        <span className={`${CAPS} ${note.isBad ? "text-danger!" : ""}`}>
          {isReady && "· "}
          {note.tag}
        </span>
      )}
    </>
  );
}

/**
 * Looks of a toggle that is on; one that is off has the same neutral look for both statuses.
 */
const TOGGLED: Record<EvidenceStatus, string> = {
  evidence: "border-success bg-success-soft text-success",
  not_usable: "border-ink bg-sunken text-ink",
};

/**
 * One of two buttons that exclude each other, since a document holds a single status. With
 * "evidence" set, pressing "Not usable" replaces it, and pressing "Evidence" again sends
 * undefined, which takes the designation away.
 */
function DesignationToggle(props: {
  status: EvidenceStatus;
  current: EvidenceStatus | undefined;
  onChange: (status?: EvidenceStatus) => void;
  children: ReactNode;
}) {
  const { status } = props;
  // Derived from the document and not kept here, so the button changes its look only when the new
  // status comes back through the props.
  const isOn = props.current === status;
  return (
    <button
      type="button"
      aria-pressed={isOn}
      onClick={() => props.onChange(isOn ? undefined : status)}
      className={`h-7 rounded-control border text-small font-semibold ${
        isOn ? TOGGLED[status] : "border-line-strong text-soft hover:border-line-field hover:text-ink"
      }`}
    >
      {props.children}
    </button>
  );
}

/**
 * Widths in percent for the lines of the sketch. They also serve as React keys, so no number may
 * occur twice. The sixth, 82, gets extra space above it and so begins a second paragraph.
 */
const LINES = [60, 85, 78, 88, 52, 82, 74];

/** Decoration. */
const PageSketch = () => (
  <span
    aria-hidden="true"
    className="grid h-20 w-15 flex-none content-start gap-1 rounded-control border border-line-strong px-2 pt-2.5"
  >
    {LINES.map((width, place) => (
      <span
        key={width}
        className={`block h-[3px] rounded-full bg-line-strong ${place === 5 ? "mt-1.5" : ""}`}
        style={{ width: `${width}%` }}
      />
    ))}
  </span>
);

/**
 * Names the repair under way. The same name is passed to `guardAction` with the document's id, so
 * a new repair needs its own entry here.
 */
type Repair = "privilege" | "apply-title" | "dismiss-title" | "retry-ocr" | "read-now" | "describe-image";

/**
 * Bundles the mutations of the pane behind one wrapper, so that each repair reports progress and
 * failure in the same way. There is one `running` and one `error` for all of them: starting a
 * repair wipes the message left by the one before.
 */
function useRepairs(documentId: Id<"documents">) {
  const setTitle = useMutation(backend.documents.setDisplayTitle);
  const dismissTitle = useMutation(backend.documents.dismissSuggestedTitle);
  // Serves both "Re-run OCR" and "Read now".
  const readAgain = useMutation(backend.documents.retryExtraction);
  const describe = useMutation(backend.documents.describeImageOnDemand);
  const confirmPrivilege = useMutation(backend.intake.privilege.confirmPrivilege);
  // Undefined means that nothing is running. The pane compares it with a name, so a repair
  // disables only the controls that ask for it.
  const [running, setRunning] = useState<Repair>();
  const [error, setError] = useState<string>();
  // The old error goes first, so that a second try doesn't run under the message of the first. A
  // failure is meant to arrive through `onError`; the last line is reached only when `guardAction`
  // resolves, and a rejection would leave the controls disabled.
  const repair = async (action: Repair, run: () => Promise<unknown>) => {
    setError(undefined);
    setRunning(action);
    await guardAction(run, { area: "documents", ids: { action, documentId }, onError: setError });
    setRunning(undefined);
  };
  return {
    running,
    error,
    // The flag is stored as confirmed by a person, which is why the pane offers this only when no
    // proposal is open.
    callPrivilege: (flag: PrivilegeFlag) => repair("privilege", () => confirmPrivilege({ documentId, flag })),
    applyTitle: (title: string) => repair("apply-title", () => setTitle({ documentId, title })),
    dismissTitle: () => repair("dismiss-title", () => dismissTitle({ documentId })),
    // Both actions make the same call and force OCR; the name differs only for `running` and for
    // what `guardAction` is told.
    readAgain: (action: "retry-ocr" | "read-now") => repair(action, () => readAgain({ documentId, forceOcr: true })),
    describeImage: () => repair("describe-image", () => describe({ documentId })),
  };
}
