/** A question in the chat: to copy, or to edit and ask again, which removes everything that came after it. */
import { Check, Copy, File, Pencil, RotateCcw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { shownFilename } from "../../../shared/file-names";
import { ConfirmModal, PlainButton, PrimaryButton, relativeTime, useCopied } from "../../kit";
import { editDraftKey, readDraft, storeDraft } from "../../platform/unsent-text";
import { focusComposer } from "../compose/matter-compose";
import { splitAttachedTail } from "./attached-files";
import { MessageHeading } from "./message-heading";

type UserBubbleProps = {
  messageId: string;
  /**
   * The whole message, with the tail that names its attached files.
   */
  text: string;
  /**
   * Milliseconds since 1970, as Date reads them. A value that is no valid time would make
   * toISOString throw while the bubble is drawn.
   */
  sentAt: number;
  authorName?: string;
  /** Asks again from here; everything after this message goes. False when that was refused. */
  onRestart?: (text: string) => Promise<boolean>;
  onOpenAttachment?: (name: string) => void;
};

/**
 * Shows the message either as it was said or in an editor. The state `edited` decides: undefined
 * means not editing, while any string, even an empty one, keeps the editor open.
 */
export function UserBubble(props: UserBubbleProps) {
  const key = editDraftKey(props.messageId);
  // A stored draft reopens the editor when the bubble is mounted again. An empty draft counts as
  // none, hence `||` and not `??`.
  const [edited, setEdited] = useState(() => readDraft(key) || undefined);
  // Keeps the stored draft and the state in step on every keystroke. Called without a text, it
  // empties the draft and closes the editor.
  const edit = (text?: string) => {
    storeDraft(key, text ?? "");
    setEdited(text);
  };
  // Editing starts from the full original text, which is stored as a draft at once, before
  // anything has been changed.
  if (edited === undefined) return <SaidBubble {...props} onEdit={() => edit(props.text)} />;
  return (
    <EditedBubble
      text={edited}
      onChange={edit}
      onCancel={() => {
        edit();
        focusComposer();
      }}
      onSave={async () => {
        // Closes the editor before the wait, and through setEdited alone, so the stored draft
        // stays as it is until the outcome is known. Calling `edit()` here would empty it too
        // early.
        setEdited(undefined);
        // The `edited` of this render still holds the text after the await, though the state is
        // undefined by then. That is how a refused text can be put back into the editor.
        const isRefused = (await props.onRestart?.(edited)) === false;
        edit(isRefused ? edited : undefined); // Nothing that was written is lost.
      }}
    />
  );
}

/**
 * The message as sent, with its actions beside it. Redo and edit are drawn only when onRestart is
 * given; copying is offered either way.
 */
function SaidBubble(props: UserBubbleProps & { onEdit: () => void }) {
  const { text, onRestart } = props;
  // The split serves the display only. Copying and asking again both use the whole `text`, so the
  // attached files aren't dropped from the message.
  const { body, files } = splitAttachedTail(text);
  const { isCopied, copy } = useCopied();
  // Where the page may not write just now, the text is still there to select.
  const copyText = () => copy(text).catch(() => {});
  // Redo has to be confirmed first, since it removes later messages. Edit needs no such question,
  // because opening the editor changes nothing in the chat yet.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <div className="group relative mt-4 flex max-w-[min(80%,100%-8.5rem)] flex-col items-end self-end">
      <MessageHeading>Question</MessageHeading>
      {props.authorName && (
        <span className="mb-1 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">
          {props.authorName}
        </span>
      )}
      <div className="relative max-w-full rounded-[14px] rounded-br-none border border-action-line bg-action-soft px-3.5 py-2.5 text-read">
        {body && (
          <p dir="auto" className="break-words whitespace-pre-wrap">
            {body}
          </p>
        )}
        {files.length > 0 && (
          <div className={`flex flex-wrap gap-1.5 ${body ? "mt-2" : ""}`}>
            {files.map((name) => (
              <AttachedFile key={name} name={name} onOpen={props.onOpenAttachment} />
            ))}
          </div>
        )}
        <BubbleTail />
      </div>
      <div className="absolute right-full bottom-1 flex h-6 items-center gap-0.5 pr-2 text-small whitespace-nowrap text-muted opacity-0 select-none transition-opacity duration-(--fast) group-focus-within:opacity-100 group-hover:opacity-100">
        <time className="mr-1.5" dateTime={new Date(props.sentAt).toISOString()}>
          {relativeTime(props.sentAt)}
        </time>
        {onRestart && (
          <>
            <BubbleAction
              tip="Redo from here"
              name="Redo from here — re-runs this message and drops everything after it"
              onClick={() => setIsAsking(true)}
            >
              <RotateCcw aria-hidden="true" size={14} />
            </BubbleAction>
            <BubbleAction
              tip="Edit and restart"
              name="Edit and restart from here — drops everything after it"
              onClick={props.onEdit}
            >
              <Pencil aria-hidden="true" size={14} />
            </BubbleAction>
          </>
        )}
        <BubbleAction tip={isCopied ? "Copied" : "Copy message"} name="Copy message" onClick={copyText}>
          {isCopied ? <Check aria-hidden="true" size={14} /> : <Copy aria-hidden="true" size={14} />}
        </BubbleAction>
      </div>
      <ConfirmModal
        open={isAsking}
        title="Ask this again?"
        body="Tolvo answers this message anew. Everything after it leaves the chat. Saved drafts stay."
        confirmLabel="Ask again"
        onConfirm={() => onRestart?.(text)}
        onClose={() => setIsAsking(false)}
      />
    </div>
  );
}

/**
 * Keeps no state of its own: each keystroke goes up through onChange and returns as `text`. Saving
 * is barred while the text is only white space, but the text is handed on untrimmed.
 */
function EditedBubble(props: {
  text: string;
  onChange: (text: string) => void;
  onCancel: () => void;
  /**
   * The result isn't awaited here. UserBubble passes an async function that takes this editor away
   * as its first step, so a second click on the button has nothing to hit.
   */
  onSave: () => void;
}) {
  // Counts line breaks, not wrapped lines. It sets the height between 2 and 8 rows: 1 line gives 2
  // rows, 5 give 5, and 30 give 8, with the rest to scroll.
  const lines = props.text.split("\n").length;
  return (
    <div className="w-full max-w-[80%] self-end rounded-card border border-line-field bg-surface p-3 focus-within:border-focus focus-within:ring-1 focus-within:ring-focus">
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here
        autoFocus
        data-draft-field=""
        dir="auto"
        aria-label="Your message"
        rows={Math.min(8, Math.max(2, lines))}
        value={props.text}
        onChange={(event) => props.onChange(event.target.value)}
        className="block w-full resize-y bg-transparent text-read outline-none"
      />
      <div className="mt-2 flex flex-wrap items-center justify-end gap-2">
        <span className="mr-auto text-small text-muted">Restarting drops everything after this message.</span>
        <PlainButton size="sm" onClick={props.onCancel}>
          Cancel
        </PlainButton>
        <PrimaryButton size="sm" disabled={!props.text.trim()} onClick={props.onSave}>
          Save & restart
        </PrimaryButton>
      </div>
    </div>
  );
}

/**
 * The icons inside are hidden from screen readers, so `name` is the button's only spoken label.
 * The tip is separate and may change, as it does after copying, while the name stays the same.
 */
const BubbleAction = (props: { tip: string; name: string; onClick: () => void; children: ReactNode }) => (
  <button
    type="button"
    aria-label={props.name}
    data-tip={props.tip}
    onClick={props.onClick}
    className="grid size-6 place-items-center rounded-control hover:bg-sunken hover:text-ink"
  >
    {props.children}
  </button>
);

/**
 * `onOpen` receives the name as it stands in the message, while the shortened or changed form from
 * shownFilename is for the eye alone. Passing on the shown form could miss the file.
 */
function AttachedFile({ name, onOpen }: { name: string; onOpen?: (name: string) => void }) {
  // Shared by both forms below, so that a file looks the same whether or not it can be opened.
  const look =
    "inline-flex h-6 max-w-full items-center gap-1.5 rounded-control border border-line bg-surface px-2 text-small text-soft";
  const content = (
    <>
      <File aria-hidden="true" size={12} className="flex-none" />
      <span className="truncate">{shownFilename(name)}</span>
    </>
  );
  // Without a handler it is plain text, so the keyboard doesn't stop at a button that does
  // nothing.
  if (!onOpen) return <span className={look}>{content}</span>;
  return (
    <button
      type="button"
      title={`Open ${shownFilename(name)}`}
      onClick={() => onOpen(name)}
      className={`${look} hover:border-line-strong hover:text-ink`}
    >
      {content}
    </button>
  );
}

/**
 * Two paths on purpose: the first fills the whole shape, the second draws only its curve and foot.
 * The side that touches the bubble gets no line, so the two look like one piece.
 */
const BubbleTail = () => (
  <svg aria-hidden="true" viewBox="0 0 10 14" className="absolute -right-[9px] -bottom-px h-3.5 w-2.5">
    <path d="M0 0h1.5c.3 6 2.8 11.2 7.5 13.5H0z" className="fill-action-soft" />
    <path d="M1.5 0c.3 6 2.8 11.2 7.5 13.5H0" className="fill-none stroke-action-line" />
  </svg>
);
