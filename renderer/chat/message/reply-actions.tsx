/** What can be done with a finished reply: take it along, keep it, say how it was. */
import { useAction } from "convex/react";
import { Check, Copy, FileText, type LucideIcon, Split, ThumbsDown, ThumbsUp } from "lucide-react";
import { type MouseEvent, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { withoutOwnFolders } from "../../../shared/documents/document-citations";
import { withWrittenSources } from "../../../shared/looked-up-sources";
import { errName, isUserFacingBackendError, reportCaught, usePassing } from "../../kit";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { FeedbackModal, useReplyFeedbackHost } from "../feedback/feedback-modal";
import { copyRichText, turnHtmlFromDom } from "../reply/copy-rich";
import type { ChatMessage } from "./message-text";

/**
 * How long a successful copy shows the check mark and the word "Copied".
 */
const COPIED_MS = 1500;
/**
 * Longer than the copy mark, because the tip then holds a reason that has to be read before the
 * button falls back to "Save answer".
 */
const FAILED_MS = 5000;

type ActionMessage = Pick<ChatMessage, "_id" | "chatId" | "matterId">;

/**
 * All hooks run before mayWrite is looked at, since React needs them in the same order on each
 * render. Without the right to write, only the save button is left out; its state lives on here.
 */
export function AssistantActions({ text, message }: { text: string; message: ActionMessage }) {
  const [isCopied, copy] = useReplyCopy(text);
  const save = useAnswerSave(text, message);
  const { mayWrite } = useMayWrite(message.matterId);
  return (
    <div className="-ml-[7px] flex gap-0.5">
      <ActionButton
        label={isCopied ? "Copied" : "Copy"}
        disabled={!text}
        onClick={copy}
        Glyph={isCopied ? Check : Copy}
      />
      {mayWrite && <ActionButton {...save} />}
      <ReplyRatings message={message} />
      <ActionButton label="New chat from here" tip="New chat from this response — coming soon" Glyph={Split} />
    </div>
  );
}

type ActionButtonProps = {
  label: string;
  tip?: string;
  /**
   * Gets the press itself, because useReplyCopy finds its message from the pressed button.
   */
  onClick?: (press: MouseEvent<HTMLButtonElement>) => void;
  disabled?: boolean;
  active?: boolean;
  Glyph: LucideIcon;
};

/**
 * The tip falls back to the label when it is left out or undefined, so "Copied" serves as both.
 */
export function ActionButton({ label, tip = label, onClick, disabled, active, Glyph }: ActionButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      data-tip={tip}
      disabled={disabled}
      onClick={onClick}
      className={`grid size-7 place-items-center rounded-control transition-colors duration-(--fast) not-disabled:hover:bg-sunken disabled:opacity-40 ${
        active ? "text-accent" : "text-muted not-disabled:hover:text-ink"
      }`}
    >
      <Glyph aria-hidden="true" size={16} strokeWidth={1.75} />
    </button>
  );
}

/**
 * Climbs from the pressed button to its message and gathers the prose drawn there as the rich
 * version, while the plain version is built from the text. A button outside such a message still
 * copies the plain text.
 */
function useReplyCopy(text: string): [isCopied: boolean, copy: (press: MouseEvent) => void] {
  const [isCopied = false, setIsCopied] = usePassing<boolean>(COPIED_MS);
  const copy = async ({ currentTarget }: MouseEvent) => {
    const areas = [
      ...(currentTarget.closest("[data-assistant-message]")?.querySelectorAll("[data-reply-prose]") ?? []),
    ];
    // Sources are written out first, so withoutOwnFolders also sees the words that this step
    // added.
    const plain = withoutOwnFolders(withWrittenSources(text));
    // An empty list is passed on as undefined, so no rich version is built from nothing. "Copied"
    // appears only when the copying reports success.
    if (await copyRichText(plain, areas.length > 0 ? turnHtmlFromDom(areas) : undefined)) setIsCopied(true);
  };
  return [isCopied, copy];
}

/**
 * A title exists only once saved and a reason only after a failure, so the state has to be checked
 * before either is read.
 */
type AnswerSaveState =
  { state: "idle" | "saving" } | { state: "saved"; title: string } | { state: "failed"; reason: string };

/** Keeps the question and its answer as a document among the matter's drafts. */
function useAnswerSave(text: string, { _id, chatId, matterId }: ActionMessage): ActionButtonProps {
  const saveTranscript = useAction(backend.chatExport.saveTranscript);
  const [saved, setSaved] = useState<AnswerSaveState>({ state: "idle" });
  const [savedText, setSavedText] = useState(text);
  // A changed text makes the earlier save stale. Resetting during render, not in an effect, keeps
  // "Saved" from being painted beside the new text; storing the text first ends the loop, as the
  // next pass finds both equal.
  if (savedText !== text) {
    setSavedText(text);
    setSaved({ state: "idle" });
  }
  // Each failure is a new object, so a second one starts its own five seconds. The cleanup stops
  // the timer when a retry begins or the button goes away.
  useEffect(() => {
    if (saved.state !== "failed") return;
    const timer = setTimeout(() => setSaved({ state: "idle" }), FAILED_MS);
    return () => clearTimeout(timer);
  }, [saved]);

  const save = async () => {
    // A saved answer stays pressable but is not saved twice; only a changed text opens it again.
    // After a failure a retry is possible at once.
    if (saved.state === "saving" || saved.state === "saved") return;
    setSaved({ state: "saving" });
    try {
      const { title } = await saveTranscript({ chatId, messageId: _id });
      setSaved({ state: "saved", title });
    } catch (error) {
      // Errors with words meant for the user are shown as they are and not reported. The rest are
      // reported, and the user reads a general sentence.
      if (isUserFacingBackendError(error)) return setSaved({ state: "failed", reason: error.data.message });
      reportCaught("chat-answer-save", errName(error), { chatId });
      setSaved({ state: "failed", reason: "Couldn't save this answer. Please try again." });
    }
  };
  // All four entries are built on each render, whatever the state, which is why title and reason
  // are read behind a check.
  const look = {
    idle: { label: "Save answer", tip: "Save this question and answer as a document in Drafts" },
    saving: { label: "Saving…", tip: "Save this question and answer as a document in Drafts" },
    saved: { label: "Saved", tip: saved.state === "saved" ? `Saved to Drafts: ${saved.title}` : undefined },
    failed: { label: "Couldn't save", tip: saved.state === "failed" ? saved.reason : undefined },
  }[saved.state];
  return {
    ...look,
    onClick: save,
    disabled: !text || !matterId || saved.state === "saving",
    active: saved.state === "saved",
    Glyph: saved.state === "saved" ? Check : FileText,
  };
}

const RATINGS = [
  { rating: "up", label: "Good response", Glyph: ThumbsUp },
  { rating: "down", label: "Bad response", Glyph: ThumbsDown },
] as const;

/**
 * Pressing a thumb only opens the dialog; the colour and the thanks wait for onSubmitted. One
 * rating is remembered at a time: if "down" is sent after "up", the upper thumb loses its colour.
 */
function ReplyRatings({ message }: { message: ActionMessage }) {
  const host = useReplyFeedbackHost();
  const [open, setOpen] = useState<"up" | "down">();
  const [sent, setSent] = useState<"up" | "down">();
  return (
    <>
      {RATINGS.map(({ rating, label, Glyph }) => (
        <ActionButton
          key={rating}
          label={label}
          tip={sent === rating ? "Thanks for the feedback" : label}
          active={sent === rating}
          onClick={() => setOpen(rating)}
          Glyph={Glyph}
        />
      ))}
      {open && (
        <FeedbackModal
          variant={open}
          host={host}
          matterId={message.matterId}
          chatId={message.chatId}
          messageId={message._id}
          onSubmitted={() => setSent(open)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
