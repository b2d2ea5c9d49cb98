/** The rows of the case file: a document with its type, pages and marks, or a folder that opens and closes. */
import { ChevronRight, Ellipsis, Folder, Trash2 } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { printedPages } from "../../../shared/documents/printed-pages";
import { counted } from "../../../shared/text/counted";
import {
  CAPS,
  FileTypeIcon,
  formatDate,
  formatMoment,
  ListRow,
  ofFirstPress,
  PlainButton,
  RowActions,
  Stamp,
  TickBox,
  type Ticks,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import type { FolderNode } from "../folders/folder-tree";
import { detailFor, type IngestProgressMap } from "../ingest/reading-progress";
import { type Note, needsTitle, statusNote, typeStamp } from "./document-rules";

/** Box, name, type, pages, menu; where the list is narrow the name takes the room of type and pages. */
export const COLUMNS =
  "grid grid-cols-[24px_minmax(0,1fr)_28px] @min-[900px]:grid-cols-[24px_minmax(0,1fr)_116px_52px_28px]";
/**
 * Cells with this class vanish in a narrow list. Three children then remain for the three narrow
 * columns: box, name and menu. A cell added to the row needs a matching track in COLUMNS.
 */
const WIDE = "hidden @min-[900px]:block";
/**
 * The opposite of WIDE, at the same width, so a status shows either under the name or in the type
 * column, never in both.
 */
const NARROW = "@min-[900px]:hidden";
/**
 * Added once per level: a document at depth 2 starts 60 px further in.
 */
const INDENT_PX = 30;
const FROM_WEB = "A public web page filed from the Search tab — third-party content, captured and fingerprinted";

/**
 * What the rows of one list have in common. It is passed on whole, while the facts of a single row
 * come as its own props.
 */
export type RowContext = {
  selection: Ticks;
  /** Its details stand beside the list. */
  previewId?: Id<"documents">;
  /**
   * Looked up for each document to give its status note the current detail of the reading.
   */
  progress: IngestProgressMap;
  /**
   * The document whose menu is open; its button alone reports itself as expanded.
   */
  menuId?: Id<"documents">;
  openDoc: (id: Id<"documents">) => void;
  openMenu: (press: MouseEvent, id: Id<"documents">) => void;
};

/**
 * One document. Pressing the name opens it, the box ticks it, and the last button opens its menu.
 */
export function CfFileRow(props: {
  doc: LiteDoc;
  depth: number;
  pathLabel?: string;
  /** The row above or below has the same name. */
  hasTwin: boolean;
  context: RowContext;
}) {
  const { doc, context } = props;
  // Without a title the filename takes its place. `doc.title` itself stays empty then, which the
  // line of facts below relies on.
  const { _id, filename, title = filename, evidenceStatus } = doc;
  const say = useSay();
  // If there is a note, it stands where the type stamp would be: what is happening to a file
  // matters more than its type.
  const note = statusNote(doc, detailFor(context.progress, doc));
  const stamp = typeStamp(doc, doc.documentClass);
  // Two neighbours of one name often share the date as well, so they get the more exact moment.
  const added = props.hasTwin ? formatMoment(doc.createdAt) : formatDate(doc.createdAt);
  // Empty parts drop out before joining. "Complaint.pdf" with a title of its own shows the date
  // and then the filename; without a title it shows the date only, as the filename already stands
  // above.
  const facts = [props.pathLabel, added, doc.title && filename].filter(Boolean);
  // The name's button covers the row, so that its title is what shows wherever somebody points.
  const explained = [title, note && say(note.title), doc.source === "web_capture" && FROM_WEB].filter(Boolean);
  // A previewed row is marked as current and not as ticked, even if it is in the selection. The
  // box still gets the selection itself.
  const isPreviewed = _id === context.previewId;
  return (
    <ListRow
      className={`${COLUMNS} h-15 ${doc.archivedAt ? "opacity-55 hover:opacity-85" : ""}`}
      lines={2}
      edge={isPreviewed ? "current" : "none"}
      ticked={!isPreviewed && context.selection.has(_id)}
    >
      <TickBox ticks={context.selection} id={_id} name={title} />
      <span className="flex min-w-0 items-center gap-3" style={{ paddingLeft: props.depth * INDENT_PX }}>
        <FileTypeIcon fileType={doc.fileType} filename={filename} size={22} />
        <span className="grid min-w-0">
          <button
            type="button"
            dir="auto"
            title={explained.join("\n")}
            onClick={() => context.openDoc(_id)}
            className="opens truncate text-left"
          >
            {title}
          </button>
          <span className="flex min-w-0 items-center gap-2 overflow-hidden text-small whitespace-nowrap text-muted">
            <bdi className="min-w-0 flex-initial truncate">{facts.join("  ·  ")}</bdi>
            {note && <Status note={note} className={`${NARROW} max-w-40 flex-none`} />}
            <span className="contents @max-sm:hidden">
              {needsTitle(doc) && <Stamp tone="plain">Needs title</Stamp>}
              {doc.source === "web_capture" && <Stamp tone="navy">Web</Stamp>}
              {evidenceStatus === "evidence" && <Stamp tone="green">Evid</Stamp>}
              {evidenceStatus === "not_usable" && <Stamp tone="slate">N/U</Stamp>}
            </span>
          </span>
        </span>
      </span>
      <span className={`min-w-0 ${WIDE}`}>
        {note ? <Status note={note} className="max-w-full" /> : stamp && <Stamp tone={stamp.tone}>{stamp.label}</Stamp>}
      </span>
      <span className={`text-right text-ui text-soft ${WIDE}`}>{printedPages(doc) ?? "—"}</span>
      <RowActions>
        <button
          type="button"
          aria-label={`More actions for ${title}`}
          aria-haspopup="menu"
          aria-expanded={context.menuId === _id ? true : undefined}
          data-tip="More actions"
          onClick={(press) => context.openMenu(press, _id)}
          className="grid size-7 place-items-center rounded-control text-soft hover:bg-sunken hover:text-ink"
        >
          <Ellipsis aria-hidden="true" className="icon" />
        </button>
      </RowActions>
    </ListRow>
  );
}

/**
 * The exclamation mark makes the danger colour important, so that no colour from CAPS can override
 * it.
 */
const Status = ({ note, className }: { note: Note & { isBad?: boolean }; className: string }) => (
  <span className={`block truncate ${CAPS} ${note.isBad ? "text-danger!" : ""} ${className}`}>{note.tag}</span>
);

/**
 * A folder as a folding row. Depth, open state and toggle pass straight through; name, path and
 * count are taken from the folder.
 */
export function CfFolderRow(props: {
  folder: FolderNode<LiteDoc>;
  depth: number;
  isOpen: boolean;
  onToggle: () => void;
  /**
   * Without it the row has no delete button at all, not a disabled one.
   */
  onDelete?: () => void;
}) {
  // The row shows the short name and keeps the full path for the tooltips, where folders of the
  // same name in different places can be told apart.
  const { path, name, total } = props.folder;
  const docs = counted(total, "document");
  return (
    <FoldingRow
      {...props}
      name={name}
      title={path}
      count={total}
      action={
        props.onDelete && (
          <RowActions>
            <PlainButton
              size="sm"
              className="text-danger! @max-[30rem]:size-7 @max-[30rem]:p-0!"
              title={`Delete "${path}" and its subfolders (${docs})`}
              onClick={props.onDelete}
            >
              <Trash2 aria-hidden="true" className="icon icon-sm @min-[30rem]:hidden" />
              <span className="@max-[30rem]:sr-only">Delete folder</span>
            </PlainButton>
          </RowActions>
        )
      }
    />
  );
}

/** A row that opens and closes those below it. */
export function FoldingRow(props: {
  name: string;
  title?: string;
  count: number;
  /**
   * The archive passes none and counts as depth 0.
   */
  depth?: number;
  isOpen: boolean;
  onToggle: () => void;
  /**
   * Extra words after the count, hidden where the list is narrower than 480 px.
   */
  facts?: ReactNode;
  action?: ReactNode;
}) {
  const { name, count, isOpen } = props;
  // A flex row and not the grid of COLUMNS, as it has no type or pages. The arrow's box is 24 px
  // wide like the tick box column, so names line up with those of the documents. Indentation
  // starts after the arrow, which therefore stays at the left edge at every depth.
  return (
    <ListRow className="flex h-13">
      <span className="grid size-6 flex-none place-items-center">
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm text-muted transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
        />
      </span>
      <span
        title={props.title}
        className="flex min-w-0 flex-1 items-center gap-3"
        style={{ paddingLeft: (props.depth ?? 0) * INDENT_PX }}
      >
        <Folder aria-hidden="true" className="icon text-muted" />
        <button
          type="button"
          dir="auto"
          aria-expanded={isOpen}
          onClick={ofFirstPress(props.onToggle)}
          className="opens truncate text-left font-semibold"
        >
          {name}
        </button>
        <span className={`flex-none ${CAPS}`}>{counted(count, "doc")}</span>
        {props.facts && <span className="hidden truncate text-small text-muted @min-[480px]:block">{props.facts}</span>}
      </span>
      {props.action}
    </ListRow>
  );
}
