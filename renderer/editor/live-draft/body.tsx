/** A draft open for editing: what has to be said about it, and the paper. */
import type { Editor } from "@tiptap/core";
import { type CSSProperties, useMemo, useState } from "react";
import type { HousePageSetup } from "../../../shared/editor/court-page";
import { fallbackFont } from "../../../shared/editor/word-look";
import { useSteady } from "../../kit";
import { useUser } from "../../platform/session/user";
import { useQuietMoment } from "../../platform/typing-pause";
import { DocumentEditor, type QuoteHighlight } from "../shell/document-editor";
import { useDraftSync } from "../sync/use-draft-sync";
import { CourtCautionModal, courtCautionAcknowledged, fingerprint } from "./court-caution";
import { useDirtyTest } from "./has-unsaved-edits";
import { ExternalVersionNotice } from "./newer-version";
import { SaveIssuesNotice } from "./save";
import type { OpenDraftState, SaveIssues } from "./state";
import { RefusedWords, UnsentWords } from "./words-not-sent";

type LiveDraftBodyProps = {
  documentId: string;
  state: OpenDraftState;
  saveIssues: SaveIssues | null;
  /** Whether anybody has edits that are not saved as a version. */
  onDirtyChange: (isDirty: boolean) => void;
  highlight?: QuoteHighlight | null;
};

/**
 * Kept outside the component so that each render passes the editor the same object.
 */
const LABELS = { loading: "Opening the draft…", noDocument: "This draft isn't available to edit." };

/**
 * Joins the shared draft, the notices and the paper. useDraftSync supplies the sync that the
 * editor runs on and the trouble that the notices report. The editor hands itself back through
 * onEditorReady, and only then can the test for unsaved edits begin.
 */
export function LiveDraftBody({ documentId, state, saveIssues, onDirtyChange, highlight }: LiveDraftBodyProps) {
  const { syncId, savedSyncVersion, unsavedEdits, canEdit, courtCaution, externalVersion } = state;
  const { user } = useUser();
  // The sync request needs a string even while no user is known.
  const userId = user?._id ?? "nobody";
  const request = { documentId, syncId, userId, canEdit, savedSyncVersion };
  const { sync, trouble, startAfresh, stranded, dropStranded } = useDraftSync(request);
  // A new object with the same page must not make a new editor.
  const court = useSteady(state.court, (before, after) => JSON.stringify(before) === JSON.stringify(after));
  // Undefined until the paper reports that it is ready; useDirtyTest does nothing before that.
  const [editor, setEditor] = useState<Editor>();
  useDirtyTest({ documentId, editor, savedSyncVersion, unsavedEdits, onDirtyChange });
  // Holds the fingerprint of the list that was closed, not a flag, so a changed list brings the
  // caution back. It also keeps the modal shut for this session of the component when the
  // acknowledgement couldn't be written to local storage.
  const [dismissed, setDismissed] = useState<string>();
  // Holds the setAt of the highlight whose words weren't found. If the one set at 5 is missing,
  // the note shows only while the highlight's setAt is still 5; a newer highlight hides it until
  // its own search has answered.
  const [missingAt, setMissingAt] = useState<number>();
  // Due only for somebody who can edit, with a caution for the court whose present list was
  // neither closed here nor acknowledged in local storage. Storage is no dependency and is read
  // again only when one of the listed values changes, which closing the modal does through
  // dismissed.
  const isCautionDue = useMemo(
    () =>
      canEdit &&
      courtCaution !== undefined &&
      fingerprint(courtCaution.items) !== dismissed &&
      !courtCautionAcknowledged(courtCaution.court, courtCaution.items),
    [canEdit, courtCaution, dismissed],
  );
  // The modal follows this answer and not the bare flag, so that it doesn't open in the middle of
  // typing.
  const mayCaution = useQuietMoment(isCautionDue);
  return (
    <div className="flex min-h-0 flex-1 flex-col" style={houseVariables(state.page)}>
      {mayCaution && courtCaution && (
        <CourtCautionModal
          {...courtCaution}
          documentId={documentId}
          onClose={() => setDismissed(fingerprint(courtCaution.items))}
        />
      )}
      {saveIssues && <SaveIssuesNotice issues={saveIssues} />}
      {externalVersion && (
        <ExternalVersionNotice
          documentId={documentId}
          versionNumber={externalVersion.versionNumber}
          held={externalVersion.reason ?? externalVersion.held}
          canEdit={canEdit}
        />
      )}
      <UnsentWords trouble={trouble} />
      {highlight && missingAt === highlight.setAt && (
        <p role="status" className="flex-none border-b border-accent-line bg-accent-soft px-5 py-1.5 text-ui">
          <strong className="font-semibold">The quoted words are not in this document.</strong>{" "}
          <q className="font-serif">{highlight.quote}</q>
        </p>
      )}
      <RefusedWords trouble={trouble} startAfresh={startAfresh} stranded={stranded} dropStranded={dropStranded} />
      <DocumentEditor
        docId={syncId}
        sync={sync}
        editable={canEdit}
        page={court}
        houseWidthIn={state.page.paper.widthIn}
        headerText={state.headerText}
        footerText={state.footerText}
        onEditorReady={setEditor}
        assistantHighlight={highlight ?? undefined}
        onQuoteSought={(isFound) => setMissingAt(isFound ? undefined : highlight?.setAt)}
        className="tl-live-draft"
        labels={LABELS}
      />
    </div>
  );
}

/** Word's single line is about 1.15 em high for the faces of the house style. */
const SINGLE_LINE_EM = 1.15;

/**
 * Hands the page setup to the stylesheets as CSS variables, with units attached. Quotes are taken
 * out of the font name because it is put between quotes here, and a stray one would end the CSS
 * string early. The line height is the multiple times 1.15, rounded to three decimals: double
 * spacing gives 2.3 and 1.5 gives 1.725. The cast is needed because CSSProperties doesn't know
 * custom properties.
 */
function houseVariables(page: HousePageSetup): CSSProperties {
  const { font, sizePt, titleSizePt, headingSizePt, lineMultiple, marginsIn, paper } = page;
  return {
    "--tl-font": `"${font.replaceAll('"', "")}"`,
    "--tl-fallback": fallbackFont(font),
    "--tl-size": `${sizePt}pt`,
    "--tl-title-size": `${titleSizePt}pt`,
    "--tl-heading-size": `${headingSizePt}pt`,
    "--tl-line": String(Math.round(lineMultiple * SINGLE_LINE_EM * 1000) / 1000),
    "--tl-m-top": `${marginsIn.top}in`,
    "--tl-m-right": `${marginsIn.right}in`,
    "--tl-m-bottom": `${marginsIn.bottom}in`,
    "--tl-m-left": `${marginsIn.left}in`,
    "--tl-paper-w": `${paper.widthIn}in`,
    "--tl-paper-h": `${paper.heightIn}in`,
  } as CSSProperties;
}
