/** A paper in the list of work product, with a mark when its text has changed since the user last opened it. */
import { Ellipsis } from "lucide-react";
import { useRef, useState } from "react";
import { printedPages } from "../../../shared/documents/printed-pages";
import { reviewItemText, reviewPlaceLabel } from "../../../shared/documents/review-items";
import { ContextMenu, FileTypeIcon, formatDate, formatSize, ListRow, RowMenuItem } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { DocumentRecord } from "../../viewer/document-record";
import { DeleteDocModal } from "./delete-doc-modal";
import { COLUMNS, CREATED, FIGURE } from "./draft-columns";
import { lastChanged } from "./sort-drafts";
import { type PaperActions, usePaperActions } from "./use-paper-actions";
import type { SendTarget } from "./use-send-target";

/**
 * Caps only the lines of the review tip. The number in the mark comes from `count`, so a paper
 * with 11 flags lists eight of them and still reads "11 need attorney review".
 */
const ITEMS_IN_TIP = 8;

type PaperRowProps = {
  doc: DocumentRecord;
  onOpen: OpenDocument;
  versionMeta?: DocumentRecord["versionMeta"];
  /** When the user last opened it. */
  openedAt?: number;
  /**
   * Left undefined, the menu has no item for sending at all.
   */
  sendTarget?: SendTarget;
  /**
   * These three reach the menu together as `may`. `mayAdd` shows the update from a file,
   * `mayErase` shows the deletion, and `mayWrite` shows the move to Files, though only for a paper
   * that also counts as the firm's own.
   */
  mayWrite: boolean;
  mayAdd: boolean;
  mayErase: boolean;
};

/** A paper that the assistant or the firm has written. */
export function PaperRow({ doc, onOpen, versionMeta, openedAt, sendTarget, ...may }: PaperRowProps) {
  // With 0 as the fallback, a paper without a later version never gets the dot. The comparison is
  // strict: opened at 500 and changed at 700 shows it, opened and changed at 700 doesn't. A paper
  // that was never opened has no `openedAt` and stays without a dot too.
  const { filename, fileType, contentUpdatedAt = 0 } = doc;
  // One instance for each row, shared by the format mark, the error, the note and the menu, so a
  // failed action shows beside the paper it concerns and nowhere else.
  const actions = usePaperActions(doc, sendTarget);
  // The menu only raises this flag. The deletion itself runs from the dialog, once it is
  // confirmed.
  const [isDeleting, setIsDeleting] = useState(false);
  return (
    <>
      <ListRow className={COLUMNS}>
        <FileTypeIcon fileType={fileType} filename={filename} size={22} />
        <span className="relative flex min-w-0 flex-wrap items-center gap-x-2.5">
          {openedAt !== undefined && contentUpdatedAt > openedAt && (
            <span
              role="img"
              aria-label="Updated since you last opened it"
              data-tip="Updated since you last opened it"
              className="absolute top-2 -left-3 z-1 size-1.5 rounded-full bg-accent"
            />
          )}
          <button
            type="button"
            dir="auto"
            title={filename}
            onClick={() => onOpen(doc._id)}
            className="opens max-w-full truncate text-left"
          >
            {filename}
          </button>
          <Marks doc={doc} versionMeta={versionMeta} onFixFormat={actions.fixCourtFormat} />
          {actions.error && (
            <span role="alert" className="relative z-1 text-small text-danger">
              {actions.error}
            </span>
          )}
        </span>
        <span className={FIGURE}>{printedPages(doc) ?? "—"}</span>
        <span className={FIGURE}>{formatSize(doc.sizeBytes)}</span>
        <span className={CREATED}>{formatDate(doc.createdAt)}</span>
        <span className={FIGURE}>{formatDate(lastChanged(doc))}</span>
        <span className="flex items-center justify-end gap-2">
          <span aria-live="polite" className="text-small text-success">
            {actions.sending === "sent" && "Sent ✓"}
          </span>
          <PaperMenu
            filename={filename}
            actions={actions}
            sendTarget={sendTarget}
            {...may}
            isFirmsOwn={doc.source !== "generated" && doc.provenance === "firm_work_product"}
            onDelete={() => setIsDeleting(true)}
          />
        </span>
      </ListRow>
      {actions.note && (
        <p role="status" className="pr-4 pb-2.5 pl-16 text-small text-soft">
          {actions.note}
        </p>
      )}
      {isDeleting && (
        <DeleteDocModal filename={filename} onConfirm={actions.remove} onClose={() => setIsDeleting(false)} />
      )}
    </>
  );
}

/**
 * Each mark is decided by itself, so a paper can carry all four at once: guest, version, review
 * and court rules. The version shows from 2 upwards, as a first version has nothing to set it
 * apart. Without `onFixFormat` the court mark is plain text instead of a button.
 */
export function Marks(
  props: Pick<PaperRowProps, "doc" | "versionMeta"> & { onFixFormat: PaperActions["fixCourtFormat"] },
) {
  const { versionMeta, onFixFormat } = props;
  // The two are read separately: `count` decides whether the review mark shows and what number it
  // names, while `items` fills its tip and yields the court mark. A paper without flags falls back
  // to 0 and an empty list, so neither shows.
  const { count = 0, items = [] } = props.doc.reviewFlags ?? {};
  // Picks the court items out without removing them from `items`, so they can be listed in the
  // review tip as well.
  const unfit = items.filter(({ pattern }) => pattern === "court_format").map(({ match }) => match);
  const court = "relative z-1 text-small font-medium text-danger";
  return (
    <>
      {props.doc.byGuest && <span className="relative z-1 text-small font-medium text-accent-ink">From a guest</span>}
      {versionMeta && versionMeta.versionNumber > 1 && (
        <span data-tip={versionTip(versionMeta)} className="relative z-1 text-small text-muted">
          v{versionMeta.versionNumber}
        </span>
      )}
      {count > 0 && (
        <span
          data-tip={items
            .slice(0, ITEMS_IN_TIP)
            .map((item) =>
              [reviewPlaceLabel(item), reviewItemText(item.pattern, item.match)].filter(Boolean).join(" · "),
            )
            .join("\n")}
          className="relative z-1 text-small font-medium text-accent-ink"
        >
          ⚠ {count === 1 ? "1 needs attorney review" : `${count} need attorney review`}
        </span>
      )}
      {unfit.length > 0 &&
        (onFixFormat ? (
          <button
            type="button"
            data-tip={unfit.join("\n")}
            onClick={() => void onFixFormat()}
            className={`${court} underline decoration-danger-line underline-offset-3 hover:decoration-current`}
          >
            Not to court rules
          </button>
        ) : (
          <span data-tip={unfit.join("\n")} className={court}>
            Not to court rules
          </span>
        ))}
    </>
  );
}

/**
 * The note, where there is one, goes on a second line; an empty one adds no blank line.
 */
function versionTip({ versionNumber, revisedBy, revisedAt, note }: NonNullable<DocumentRecord["versionMeta"]>): string {
  const line = `v${versionNumber} · Revised by ${revisedBy} · ${formatDate(revisedAt)}`;
  return note ? `${line}\n${note}` : line;
}

/**
 * The menu is mounted only while `place` is set, but the file input stands outside it. Picking an
 * item closes the menu first, so an input inside it would be gone before the chosen file came
 * back.
 */
function PaperMenu(props: {
  filename: string;
  actions: PaperActions;
  sendTarget?: SendTarget;
  mayWrite: boolean;
  mayAdd: boolean;
  mayErase: boolean;
  isFirmsOwn: boolean;
  onDelete: () => void;
}) {
  const { actions, sendTarget } = props;
  // Where the menu opens, in viewport coordinates. Undefined means closed, so no separate flag can
  // disagree with it.
  const [place, setPlace] = useState<{ x: number; y: number }>();
  const picker = useRef<HTMLInputElement>(null);
  // Builds an item that closes the menu and then runs its action. The action's promise is dropped
  // here, so whatever is passed as `run` has to catch and show its own failures, as those of
  // `usePaperActions` do.
  const item = (label: string, run: () => unknown, disabled = false) => (
    <RowMenuItem
      label={label}
      disabled={disabled}
      onClick={() => {
        setPlace(undefined);
        void run();
      }}
    />
  );
  return (
    <>
      <button
        type="button"
        aria-label={`More actions for ${props.filename}`}
        aria-haspopup="menu"
        aria-expanded={place ? true : undefined}
        data-tip="More actions"
        onClick={({ currentTarget }) => {
          const { right, bottom } = currentTarget.getBoundingClientRect();
          // Just below the button's lower right corner: with its right edge at 900 and its bottom
          // at 200, the menu is placed at 900, 204.
          setPlace({ x: right, y: bottom + 4 });
        }}
        className="relative z-1 grid size-7 flex-none place-items-center rounded-control text-soft hover:bg-sunken hover:text-ink"
      >
        <Ellipsis aria-hidden="true" className="icon" />
      </button>
      <input
        ref={picker}
        type="file"
        hidden
        onChange={({ currentTarget }) => {
          // Taken out before the input is cleared below, since clearing empties its list of files.
          // The `File` held here stays usable, and without one nothing is saved.
          const file = currentTarget.files?.[0];
          if (file) void actions.update(file);
          currentTarget.value = ""; // So that the same file can be picked again.
        }}
      />
      {place && (
        <ContextMenu {...place} align="right" minWidth={150} onClose={() => setPlace(undefined)}>
          {item("Download", actions.download, actions.isDownloading)}
          {props.mayAdd && item("Update from a file…", () => picker.current?.click(), actions.isUpdating)}
          {props.mayWrite && props.isFirmsOwn && item("Move to Files", actions.moveToFiles, actions.isMoving)}
          {sendTarget &&
            item(
              `${actions.sending === "error" ? "Retry send to" : "Send to"} ${sendTarget.name}`,
              actions.send,
              actions.sending === "busy" || actions.sending === "sent",
            )}
          {props.mayErase && (
            <RowMenuItem
              label="Delete"
              tone="danger"
              onClick={() => {
                // Closes the menu before the row opens its dialog, so that the two don't stand
                // open together. `item` isn't used here because it sets no tone.
                setPlace(undefined);
                props.onDelete();
              }}
            />
          )}
        </ContextMenu>
      )}
    </>
  );
}
