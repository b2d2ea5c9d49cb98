/*
 * Draws the case file as one long list and offers the actions for its ticked documents. The rows
 * arrive already laid out in the view's `shown`; the list asks for each by index and picks the
 * component by its kind. Folding, searching and filtering change the view, which then hands down
 * new rows, so the list itself keeps no state. The action bar is built separately and passed in as
 * `bar`, and its buttons call the document actions. Only the set menu holds state of its own,
 * namely where it is open.
 */
import { ChevronDown, Plus } from "lucide-react";
import { type MouseEvent, type ReactNode, useState } from "react";
import { counted } from "../../../shared/text/counted";
import {
  ActionGroup,
  ContextMenu,
  ListHead,
  LongList,
  MenuSeparator,
  menuPoint,
  Paper,
  PlainButton,
  RowMenuItem,
  Spinner,
  SteadyLabel,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { hasTwin } from "./case-file";
import { CfFileRow, CfFolderRow, COLUMNS, FoldingRow, type RowContext } from "./case-file-rows";
import type { CaseFileView, SetId } from "./use-case-file";
import type { DocumentActions } from "./use-document-actions";

/**
 * These heights must agree with the classes of the rows: h-13 is 52 px for folders and the
 * archive, h-15 is 60 px for files. LongList is told them in advance, so a change in one place
 * needs the other too.
 */
const ROW_PX = { folder: 52, archive: 52, file: 60 };

/** The case file as a tree of folders, or what a search found in it. */
export function CaseFileList(props: {
  file: CaseFileView;
  context: RowContext;
  bar: ReactNode;
  /**
   * Left out where folders may not be deleted; the rows then get no delete button.
   */
  onDeleteFolder?: (path: string) => void;
}) {
  const { file, context } = props;
  // `shown` holds rows, folders and archive included, while `found` holds the documents of a
  // search and is undefined without one. An empty result is still an array, so the heading reads
  // "0 results" and not "Name".
  const { shown, found } = file;
  const sought = file.query.trim();
  // Tells an empty list caused by a set or designation from one that is simply empty; only the
  // first gets the hint to choose "All".
  const isFiltered = Boolean(file.activeSet) || file.designation !== "all";
  return (
    <Paper className="flex flex-col">
      <ListHead
        ticks={context.selection}
        allLabel={file.isWhole ? "Select all documents" : "Select all loaded documents"}
        actions={props.bar}
        className={COLUMNS}
      >
        <span className="text-ui text-soft">
          {found ? `${counted(found.length, "result")} for “${sought}”` : "Name"}
        </span>
        <span className="hidden text-ui text-soft @min-[900px]:block">Type</span>
        <span className="hidden text-right text-ui text-soft @min-[900px]:block">Pages</span>
      </ListHead>
      <LongList
        count={shown.length}
        rowHeight={(index) => ROW_PX[shown[index]?.kind ?? "file"]}
        keyOf={(index) => shown[index]?.rowKey ?? ""}
      >
        {(index) => {
          // The index may point past the end, for which the height, the key and the row each have
          // a fallback.
          const row = shown[index];
          // The whole list goes along with the index, because a twin is recognised by the
          // neighbouring rows.
          if (row?.kind === "file") return <CfFileRow {...row} hasTwin={hasTwin(shown, index)} context={context} />;
          if (row?.kind === "archive") {
            // The archive is a folding row without depth, path or delete button. Its count and
            // open state come from the row itself.
            const facts = "out of AI use · restore any time";
            return <FoldingRow {...row} name="Archived" facts={facts} onToggle={file.toggleArchive} />;
          }
          if (!row) return null;
          const { path } = row.folder;
          // Stays undefined when no handler was given, since CfFolderRow decides by that whether
          // to show the button. The second check is for TypeScript, which does not carry the first
          // one into the inner function.
          const onDelete = props.onDeleteFolder && (() => props.onDeleteFolder?.(path));
          return <CfFolderRow {...row} onToggle={() => file.toggleFolder(path)} onDelete={onDelete} />;
        }}
      </LongList>
      {found && shown.length === 0 && (
        <Nothing
          title={`No documents match “${sought}”${file.isWhole ? "" : " in the loaded documents"}`}
          sub={
            file.isWhole
              ? "This looks at names, titles and folders. To search the words inside the documents, ask Tolvo."
              : "The rest of the case file is searched as it comes in."
          }
        />
      )}
      {!found && isFiltered && file.isWhole && file.listed.length === 0 && (
        <Nothing title="No documents match this filter" sub="Choose “All” above to see the whole case file." />
      )}
      {!file.isWhole && (
        <p role="status" className="border-t border-line px-3.5 py-3 text-center text-ui text-muted">
          {file.listed.length.toLocaleString()} documents loaded, more are coming…
        </p>
      )}
    </Paper>
  );
}

/**
 * The title can contain whatever was typed in the search, so it may break anywhere and a long word
 * does not widen the list.
 */
const Nothing = ({ title, sub }: { title: string; sub: string }) => (
  <div className="border-t border-line px-3.5 py-8 text-center">
    <p className="font-semibold wrap-anywhere">{title}</p>
    <p className="text-ui text-muted">{sub}</p>
  </div>
);

/** What can be done with the ticked documents. */
export function SelectionActions(props: {
  /**
   * Supplies the archived documents, the sets and the documents that a download chooses from.
   */
  file: CaseFileView;
  actions: DocumentActions;
  canWrite: boolean;
  /** An outside guest moves and archives what they added. */
  mayMove: boolean;
  /** Nothing but archived documents is ticked: a folder that was deleted comes back whole. */
  isAllArchived: boolean;
  onMove: () => void;
  onNewSet: () => void;
}) {
  const say = useSay();
  const { file, actions } = props;
  // `isBusy` blocks every button that changes documents. Download has its own flag, so it stays
  // usable during a change and does not block one.
  const { ticked, isBusy, progress } = actions;
  const { activeSet } = file;
  // The result of the action is dropped with void: the button does not wait for it, and the busy
  // flag and progress come from `actions`.
  const action = (label: string, onClick: () => unknown, title?: string) => (
    <PlainButton size="sm" disabled={isBusy} title={title} onClick={() => void onClick()}>
      {label}
    </PlainButton>
  );
  // Two rights decide what appears. `mayMove` brings moving and archiving, `canWrite` brings
  // drafts, designations and sets, and Download needs neither. A guest with only `mayMove` sees
  // three buttons. Archive gives way to Restore only if all ticked documents are archived. A
  // download is given the search result if there is one, otherwise the listed documents. Calling
  // `designate` without a value clears the designation.
  return (
    <>
      <ActionGroup>
        {props.mayMove && action("Move to folder", props.onMove)}
        {props.mayMove &&
          (props.isAllArchived
            ? action("Restore from archive", ticked.restore)
            : action(
                "Archive",
                () => ticked.archive(file.archived),
                "Take out of Tolvo's working corpus — recoverable any time",
              ))}
        {props.canWrite &&
          action(
            "Move to Drafts",
            ticked.toDrafts,
            say("File these as the firm's own work product — they move to Drafts and are never cited as evidence"),
          )}
        <PlainButton
          size="sm"
          disabled={ticked.isDownloading}
          title="Save the selected documents that the list shows now"
          onClick={() => void ticked.download(file.found ?? file.listed)}
        >
          <SteadyLabel
            show={ticked.isDownloading ? "Downloading…" : "Download"}
            labels={["Download", "Downloading…"]}
          />
        </PlainButton>
      </ActionGroup>
      {props.canWrite && (
        <ActionGroup>
          {action("Evidence", () => ticked.designate("evidence"))}
          {action("Not usable", () => ticked.designate("not_usable"))}
          <SetChooser sets={file.sets} disabled={isBusy} onChoose={ticked.addToSet} onNew={props.onNewSet} />
          {activeSet &&
            action(
              "Remove from set",
              () => ticked.removeFromSet(activeSet.id),
              `Remove the selected documents from "${activeSet.name}"`,
            )}
          {action("Clear designation", () => ticked.designate())}
        </ActionGroup>
      )}
      {progress && (
        <span role="status" className="flex h-7 items-center gap-2 text-ui text-soft">
          <Spinner size="xs" />
          {progress.done.toLocaleString()} of {progress.total.toLocaleString()} done
        </span>
      )}
    </>
  );
}

/**
 * Opens a menu with the sets and, below them, the entry for a new one. With no sets there is no
 * separator and "New set…" stands alone.
 */
function SetChooser(props: {
  sets: CaseFileView["sets"];
  disabled: boolean;
  onChoose: (id: SetId) => unknown;
  onNew: () => void;
}) {
  // Both the position of the menu and whether it is open: undefined means closed, so the two
  // cannot disagree.
  const [place, setPlace] = useState<{ x: number; y: number }>();
  // Wraps an entry's action so that the menu closes first and does not wait for the action, which
  // may still be running.
  const choose = (act: () => unknown) => () => {
    setPlace(undefined);
    void act();
  };
  return (
    <>
      <PlainButton
        size="sm"
        disabled={props.disabled}
        aria-description="Add selected to set"
        aria-haspopup="menu"
        aria-expanded={place !== undefined}
        onClick={(press: MouseEvent) => setPlace(menuPoint(press))}
      >
        Add to set…
        <ChevronDown aria-hidden="true" className="icon icon-sm" />
      </PlainButton>
      {place && (
        <ContextMenu {...place} onClose={() => setPlace(undefined)}>
          {props.sets.map(({ id, name }) => (
            <RowMenuItem key={id} label={name} onClick={choose(() => props.onChoose(id))} />
          ))}
          {props.sets.length > 0 && <MenuSeparator />}
          <RowMenuItem
            icon={<Plus aria-hidden="true" className="icon icon-sm" />}
            label="New set…"
            onClick={choose(props.onNew)}
          />
        </ContextMenu>
      )}
    </>
  );
}
