/** The firm's letterhead: a Word document whose headers and footers frame every outgoing letter. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { TriangleAlert } from "lucide-react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { DOCX_MIME } from "../../../shared/content-types";
import { runsFirm } from "../../../shared/matters/roles";
import {
  BaseModal,
  CheckBox,
  ConfirmModal,
  FileTypeIcon,
  notify,
  PlainButton,
  PrimaryButton,
  SecondaryButton,
  Section,
  SteadyLabel,
  Subject,
  useFileDrop,
} from "../../kit";
import { useOwnEdition, useSay } from "../../platform/firm";
import { PdfCanvasRender } from "../../viewer/pdf/pdf-canvas-render";
import { OldAddress } from "./old-address";
import { formatBytes, TOKEN_VOCABULARY, tokenHint } from "./tokens";
import { useLetterhead } from "./use-letterhead";

/**
 * Derived from the query's result, with the null of a firm that has no letterhead taken off, so a
 * changed backend field shows up here as a type error.
 */
type FirmLetterhead = NonNullable<FunctionReturnType<typeof backend.letterhead.getForFirm>>;

/**
 * Joins two live queries, for the letterhead and the viewer's role, with the actions of
 * useLetterhead. No action hands the new letterhead back to this component: after an upload, a
 * switch or a removal the query delivers the changed record, and the section draws itself from
 * that.
 */
export function LetterheadSection({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  // Undefined while the answer is under way and null when the firm has no letterhead. The code
  // below keeps the two apart.
  const letterhead = useQuery(backend.letterhead.getForFirm, { organizationId });
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  // Decides whether the upload button, the removal and the switch are shown, and whether a drop is
  // taken. The preview does not depend on it, so members who cannot manage the firm may still open
  // it.
  const canManage = runsFirm(role);
  // The hash lets the hook notice that the file on record has changed, and drop an error message
  // that spoke of the former one.
  const actions = useLetterhead(organizationId, letterhead?.contentHash);
  const { isBusy, error } = actions;
  // The file input is hidden, so the upload button opens the system's file dialog by clicking it
  // through this ref.
  const picker = useRef<HTMLInputElement>(null);
  // This hook comes from the kit and takes other arguments than the one of the same name in
  // use-file-drop.ts. Only the first file of a drop is used, and a drop without a file does
  // nothing. The second argument is true for viewers who cannot manage the letterhead and while an
  // upload runs, so that two uploads do not overlap.
  const { isOver, handlers } = useFileDrop(
    ({ files: [file] }) => file && actions.takeDrop(file),
    !canManage || isBusy,
    // Whatever is dropped elsewhere among the firm's settings must not become its letterhead.
    () => notify("Only a letterhead can be dropped here, on the section of that name.", { tone: "hint" }),
  );
  // Only says whether the confirmation is open; the removal itself starts from the dialog's
  // onConfirm. As a hook it has to stand above the early return below, because React needs the
  // same hooks in the same order at each render.
  const [isRemoving, setIsRemoving] = useState(false);
  // Compares with undefined and not for falsiness: a null must go on to the upload hints, or a
  // firm without a letterhead would see the loading block for good.
  if (letterhead === undefined) {
    return <div role="status" aria-label="Loading" className="h-56 animate-wait rounded-card bg-sunken" />;
  }

  // The button's text while nothing is uploading. It is handed to SteadyLabel together with
  // “Uploading…”, so that the label knows both texts it may have to show.
  const resting = letterhead ? "Replace letterhead" : "Upload letterhead";
  // Uploading is the main step only while there is no letterhead; afterwards the button steps back
  // to the secondary style. The name is capitalised because JSX would take a lower-case one for an
  // HTML tag.
  const Upload = letterhead ? SecondaryButton : PrimaryButton;
  return (
    <div {...handlers} className="relative">
      <Subject
        title={<Section>Letterhead</Section>}
        about={say(
          "Outgoing letters — demand letters, engagement letters, general correspondence — are generated on your firm’s letterhead. Court filings and internal work product are never letterheaded.",
        )}
        actions={
          canManage && (
            <Upload size="sm" disabled={isBusy} onClick={() => picker.current?.click()}>
              <SteadyLabel show={isBusy ? "Uploading…" : resting} labels={[resting, "Uploading…"]} />
            </Upload>
          )
        }
      >
        {error && (
          <p
            role="alert"
            className="rounded-card border border-danger-line bg-danger-soft px-4 py-2.5 text-ui text-danger"
          >
            {error}
          </p>
        )}
        <OldAddress organizationId={organizationId} />
        {letterhead ? (
          <LetterheadOnFile
            letterhead={letterhead}
            canManage={canManage}
            isBusy={isBusy}
            onPreview={actions.openPreview}
            onRemove={() => setIsRemoving(true)}
            onSwitch={actions.setEnabled}
          />
        ) : (
          <NoLetterhead />
        )}
      </Subject>
      {isOver && (
        <div className="absolute -inset-2 grid animate-fade-in place-items-center rounded-card border-2 border-dashed border-action bg-action-soft/95 font-semibold text-action">
          Drop your letterhead (.docx) here
        </div>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        accept={`.docx,${DOCX_MIME}`}
        onChange={(event) => {
          // The file has to be taken out before the input is cleared, since clearing empties its
          // list. A null or empty list leaves `file` undefined, and nothing is uploaded.
          const [file] = event.target.files ?? [];
          // So that the same file can be chosen again.
          event.target.value = "";
          // A picked file goes straight to the upload, whereas a dropped one first passes the test
          // of its name in takeDrop, because the input's `accept` has no say over drops.
          if (file) actions.upload(file);
        }}
      />
      {actions.previewUrl && (
        <BaseModal title="Letterhead preview" maxWidth="max-w-3xl" onRequestClose={actions.closePreview}>
          <div className="h-[70vh] overflow-auto rounded-control border border-line bg-sunken">
            <PdfCanvasRender src={actions.previewUrl} filename={letterhead?.fileName ?? "letterhead.pdf"} />
          </div>
        </BaseModal>
      )}
      <ConfirmModal
        open={isRemoving}
        title="Remove letterhead?"
        body="Outgoing letters go back to the standard document style. The uploaded file is deleted."
        confirmLabel="Remove"
        tone="danger"
        onConfirm={actions.remove}
        onClose={() => setIsRemoving(false)}
      />
    </div>
  );
}

/**
 * Draws the stored record and keeps no state of its own. The check box therefore shows what the
 * query last delivered, and each click is passed up through the callbacks. Placeholders and notes
 * get a block only when their lists are not empty.
 */
function LetterheadOnFile(props: {
  letterhead: FirmLetterhead;
  canManage: boolean;
  /**
   * Blocks only the switch during an upload; preview and removal stay clickable.
   */
  isBusy: boolean;
  onPreview: () => void;
  /**
   * Asks for confirmation first: the parent opens its dialog here and deletes nothing yet.
   */
  onRemove: () => void;
  onSwitch: (enabled: boolean) => void;
}) {
  const { fileName, sizeBytes, updatedAt, enabled, detectedTokens, validationWarnings } = props.letterhead;
  // Serves as the check box's label for those who manage the firm and as a plain sentence for the
  // others. The full stop is added only there, so these texts must end without one.
  const state = enabled ? "Applied to outgoing letters" : "Paused — letters use the standard style";
  return (
    <div className="overflow-clip rounded-card border border-line bg-surface">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-3">
        <FileTypeIcon filename={fileName} />
        <div className="min-w-0 flex-[1_1_14rem] wrap-anywhere">
          <h3 className="font-medium">{fileName}</h3>
          <p className="text-small text-muted">
            {formatBytes(sizeBytes)} · updated {new Date(updatedAt).toLocaleDateString()}
          </p>
        </div>
        {props.canManage && (
          <PlainButton size="sm" onClick={props.onRemove}>
            Remove
          </PlainButton>
        )}
        <SecondaryButton size="sm" onClick={props.onPreview}>
          Preview PDF
        </SecondaryButton>
      </div>
      <div className="border-t border-line px-4 py-3">
        {props.canManage ? (
          <CheckBox checked={enabled} disabled={props.isBusy} onChange={props.onSwitch}>
            {state}
          </CheckBox>
        ) : (
          <p>{state}.</p>
        )}
      </div>
      {detectedTokens.length > 0 && (
        <div className="grid gap-2 border-t border-line px-4 py-3">
          <h3 className="text-ui font-semibold">Detected placeholders</h3>
          <p className="flex flex-wrap gap-1.5">
            {detectedTokens.map((token) => (
              <span
                key={token.raw}
                data-tip={tokenHint(token)}
                className={`rounded-mark px-2 py-0.5 font-mono text-small font-medium ${
                  token.key ? "bg-action-soft text-action" : "border border-dashed border-line-strong text-muted"
                }`}
              >
                {token.raw}
              </span>
            ))}
          </p>
        </div>
      )}
      {validationWarnings.length > 0 && (
        <div className="flex gap-2.5 border-t border-warning-line bg-warning-soft px-4 py-2.5 text-ui">
          <TriangleAlert aria-hidden="true" className="icon text-warning" />
          <div>
            <h3 className="font-semibold">Notes</h3>
            {validationWarnings.map((warning) => (
              <p key={warning} className="text-soft">
                {warning}
              </p>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}

const NoLetterhead = () => {
  const { profile, say } = useOwnEdition();
  // An edition without a clients surface has no client to fill in, so it lists five of the six
  // placeholders. The comparison is with the exact text in TOKEN_VOCABULARY, so a renamed token
  // must be changed here too.
  const tokens = TOKEN_VOCABULARY.filter(([token]) => profile.surfaces.clients || token !== "[Client Name]");
  return (
    <div className="grid gap-3 rounded-card border border-dashed border-line-strong p-4">
      <p className="max-w-[40rem] text-soft">
        {say(
          "Upload your letterhead as a Word document (.docx), or drop the file onto this section. Its headers, footers, and margins become the page chrome for every outgoing letter; the body of the file serves as your firm’s model letter, so Tolvo follows its date, salutation, and signature conventions.",
        )}
      </p>
      <p className="text-ui text-muted">Headers and footers may include these placeholders, filled in per letter:</p>
      <dl>
        {tokens.map(([token, fills]) => (
          <div key={token} className="grid grid-cols-[11rem_minmax(0,1fr)] gap-x-4 border-t border-line py-1.5">
            <dt className="font-mono text-small font-medium leading-5">{token}</dt>
            <dd className="text-ui text-muted">{say(fills)}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
};
