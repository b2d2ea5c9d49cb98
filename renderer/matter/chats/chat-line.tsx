/** One chat of a list: where the assistant works, what came out, who began it. */
import { Ellipsis, Pencil, Star } from "lucide-react";
import { type MouseEvent, type ReactNode, useState } from "react";
import { FileTypeIcon, ListRow, menuPoint, RenameField, RowActions, relativeTime } from "../../kit";
import { chatName } from "../../platform/matter/chat-name";
import { type ChatRow, type ChatSummary, outcome, type Work, workLine } from "./chat-rules";

type ChatLineProps = {
  chat: ChatRow;
  /**
   * Undefined when nothing is known of any work; the line then falls back on the summary.
   */
  work?: Work;
  /**
   * May be missing too, in which case nothing stands below the name.
   */
  summary?: ChatSummary;
  /** Who is writing in it now. */
  typist?: string;
  /**
   * Owned by the list, since one menu serves all rows; here it only sets the state of the menu
   * button.
   */
  isMenuOpen: boolean;
  /** For those who may only read along. */
  isFixed: boolean;
  onOpen: () => void;
  onStar: () => void;
  /**
   * Receives the new title from the rename field; the caller adds the chat's id.
   */
  onRename: (title: string) => void;
  /**
   * Gets the point at which the menu should open, worked out from the press.
   */
  onMenu: (place: { x: number; y: number }) => void;
};

/**
 * Three places of the row change with the state. The star gives way to a pulsing dot while work
 * goes on, the name and its actions give way to a field during a rename, and the time gives way to
 * whoever is typing. With isFixed set, the rename and menu buttons are gone, but the star stays.
 */
export function ChatLine({ chat, work, summary, typist, ...props }: ChatLineProps) {
  // Local to the row, so several rows can be in renaming at once; the field itself ends it through
  // onEnd.
  const [isRenaming, setIsRenaming] = useState(false);
  // For display and labels only. The rename field starts from the stored title, or from nothing,
  // so a name that merely stands in for a missing title is not offered for editing.
  const name = chatName(chat);
  return (
    <ListRow lines={2} className="flex min-h-13!" transitionName={`thread-${chat._id}`}>
      <span className="-ml-1 grid size-6 flex-none place-items-center">
        {work?.state === "working" ? (
          <span role="img" aria-label="Tolvo is working" className="size-2 animate-wait rounded-full bg-accent" />
        ) : (
          <button
            type="button"
            aria-label={chat.favorite ? "Unfavorite chat" : "Favorite chat"}
            onClick={props.onStar}
            className="relative z-1 grid size-6 place-items-center rounded-control text-faint hover:text-accent"
          >
            <Star aria-hidden="true" size={16} className={chat.favorite ? "fill-accent text-accent" : ""} />
          </button>
        )}
      </span>
      {isRenaming ? (
        <RenameField
          label="Name of the chat"
          placeholder="Chat name…"
          title={chat.title ?? ""}
          onName={props.onRename}
          onEnd={() => setIsRenaming(false)}
        />
      ) : (
        <>
          <div className="min-w-0 flex-1">
            <div className="flex min-w-0 items-baseline gap-2">
              <button
                type="button"
                dir="auto"
                title={name}
                onClick={props.onOpen}
                className="opens min-w-0 truncate text-left font-semibold"
              >
                {name}
              </button>
              <span dir="auto" className="max-w-2/5 flex-none truncate text-small text-muted">
                {chat.createdByName}
              </span>
            </div>
            <Below work={work} summary={summary} />
          </div>
          {!props.isFixed && (
            <RowActions>
              <RowGlyph label="Rename chat" onClick={() => setIsRenaming(true)}>
                <Pencil aria-hidden="true" size={14} />
              </RowGlyph>
              <RowGlyph
                label={`Actions for ${name}`}
                tip="Chat actions"
                isOpen={props.isMenuOpen}
                onClick={(press) => props.onMenu(menuPoint(press))}
              >
                <Ellipsis aria-hidden="true" className="icon icon-sm" />
              </RowGlyph>
            </RowActions>
          )}
        </>
      )}
      {typist ? (
        <span className="max-w-40 flex-none truncate text-small text-accent-ink">{typist} is typing…</span>
      ) : (
        <time dateTime={new Date(chat.updatedAt).toISOString()} className="flex-none text-small text-muted">
          {relativeTime(chat.updatedAt)}
        </time>
      )}
    </ListRow>
  );
}

/**
 * Picks one of three: a status while work runs or has stopped, else the results, else nothing.
 */
function Below({ work, summary }: Pick<ChatLineProps, "work" | "summary">) {
  // An idle state gives no text, just like missing work, so both go on to the results below.
  const status = workLine(work);
  if (status)
    return <p className={`text-small ${work?.state === "working" ? "text-accent-ink" : "text-muted"}`}>{status}</p>;
  // Three drafts and one file read give two names with icons, then "+1 more" and "1 file read".
  const { drafts, facts } = outcome(summary);
  // Avoids an empty paragraph, which would still take part in the row's layout.
  if (drafts.length + facts.length === 0) return null;
  return (
    <p className="flex min-w-0 items-center gap-3 text-small whitespace-nowrap text-muted">
      {drafts.map(({ filename, name }) => (
        <span key={filename} title={filename} className="inline-flex min-w-0 items-center gap-1">
          <FileTypeIcon filename={filename} size={20} />
          <span className="truncate">{name}</span>
        </span>
      ))}
      {facts.map((fact) => (
        <span key={fact}>{fact}</span>
      ))}
    </p>
  );
}

/**
 * An icon button whose label is its accessible name and, unless a tip is given, its tooltip as
 * well.
 */
const RowGlyph = (props: {
  label: string;
  tip?: string;
  /**
   * Undefined means a plain button. Either boolean marks it as one that opens a menu, and only
   * true adds aria-expanded.
   */
  isOpen?: boolean;
  /**
   * Passes the press itself on, because the menu button needs it to find its place.
   */
  onClick: (press: MouseEvent) => void;
  children: ReactNode;
}) => (
  <button
    type="button"
    aria-label={props.label}
    aria-haspopup={props.isOpen === undefined ? undefined : "menu"}
    aria-expanded={props.isOpen || undefined}
    data-tip={props.tip ?? props.label}
    onClick={props.onClick}
    className="grid size-7 place-items-center rounded-control text-soft hover:bg-sunken hover:text-ink"
  >
    {props.children}
  </button>
);
