/*
 * Shows the first page of a matter: a box for a question above the list of what was asked before,
 * or a guest's note in place of the box. The text being typed lives in a draft kept for the
 * matter, not in the component. Sending passes the trimmed text to the page's ask function, moves
 * the draft to the chat that answers, and then clears what was sent.
 */
import { useState } from "react";
import { useDraft } from "../chat/compose/use-draft";
import { GuestWatchNote } from "../chat/thread/chat-center";
import type { ChatId } from "../chat/turn/turn-writers";
import { PrimaryButton, SendGlyph } from "../kit";
import type { MatterRecord } from "../platform/matter-record";
import { AsksList } from "./asks-list";
import type { AskFromPage } from "./use-handed-questions";

type MatterOverviewProps = {
  matter: MatterRecord;
  mayAsk: boolean;
  onActiveChat: (chatId: ChatId) => void;
  onCreatedThread: (chatId: ChatId) => void;
  onAllChats: () => void;
  onAskTolvo: AskFromPage;
};

/** The first look at a matter: ask, or go on with what was begun. */
export function MatterOverview({ matter, mayAsk, onAskTolvo, ...chats }: MatterOverviewProps) {
  // What is left of the props goes to the list as it is; only the ask function stays with the box.
  return (
    <div className="mx-auto grid w-[min(var(--thread),100%-48px)] gap-6 pt-8 pb-16">
      {mayAsk ? <AskBox matterId={matter._id} onAsk={onAskTolvo} /> : <GuestWatchNote />}
      <AsksList embedded matterId={matter._id} {...chats} />
    </div>
  );
}

function AskBox({ matterId, onAsk }: { matterId: string; onAsk: AskFromPage }) {
  // No chat is named here, because a question from this page has none until it is sent.
  const draft = useDraft(matterId, undefined, true);
  const [isAsking, setIsAsking] = useState(false);
  const question = draft.text.trim();
  const canAsk = question !== "" && !isAsking;
  const ask = async () => {
    // Enter calls this without passing the button, so a disabled button alone would not stop an
    // empty or a second question.
    if (!canAsk) return;
    setIsAsking(true);
    await onAsk(question, (chatId) => draft.moveTo(chatId, question));
    draft.removeSent(undefined, question);
    setIsAsking(false);
  };
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void ask();
      }}
      className="rounded-sheet border border-line-field bg-surface focus-within:border-focus focus-within:ring-1 focus-within:ring-focus"
    >
      <textarea
        data-draft-field=""
        aria-label="Ask Tolvo"
        placeholder="Ask Tolvo about this matter…"
        rows={2}
        value={draft.text}
        onChange={(event) => draft.change(event.target.value)}
        onKeyDown={(press) => {
          // Shift+Enter makes a new line, and an Enter that only confirms characters in an input
          // method must not send a half-written question.
          if (press.key !== "Enter" || press.shiftKey || press.nativeEvent.isComposing) return;
          press.preventDefault();
          void ask();
        }}
        className="field-sizing-content block max-h-[204px] min-h-[60px] w-full resize-none bg-transparent px-4 pt-3 text-read outline-none placeholder:text-muted"
      />
      <div className="flex justify-end p-2">
        <PrimaryButton type="submit" size="ask" disabled={!canAsk}>
          <SendGlyph />
          Ask Tolvo
        </PrimaryButton>
      </div>
    </form>
  );
}
