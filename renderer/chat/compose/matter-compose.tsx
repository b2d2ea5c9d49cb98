/** The message box under a matter's chat. */
import { useMutation } from "convex/react";
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { usePlatform } from "../../frame/platform";
import { ClearIcon, ModalError, PrimaryButton, reportOnly, SendGlyph, ToolbarIconButton, useLatest } from "../../kit";
import { consumePendingAsk, PENDING_ASK_EVENT } from "../turn/pending-ask";
import { cancelLocalTurn } from "../turn/running-turns";
import type { ChatId } from "../turn/turn-driver";
import type { MatterId } from "../turn/use-matter-send";
import { noteBanner } from "./note-banner";
import { type Draft, useDraft } from "./use-draft";
import { isAnswered, useLiveChat } from "./use-live-chat";
import { useRelay } from "./use-relay";
import { useSendJob } from "./use-send-job";

const TYPING_BEAT_MS = 2000;

export type ComposeHandle = {
  /** Sends a text as if the user had written it, without touching the draft; false when it is empty. */
  sendText: (text: string) => boolean;
};

/** Puts the cursor where the next question goes, if a composer is on screen. */
export const focusComposer = (): void =>
  document.querySelector<HTMLTextAreaElement>("[data-voice-chat] textarea")?.focus();

export type MatterComposeProps = {
  matterId: MatterId;
  activeChatId?: ChatId;
  onActiveChat: (chatId: ChatId) => void;
  /** Where the chat's voice control stands. */
  voiceSlot?: ReactNode;
  sendRef?: Ref<ComposeHandle>;
};

export function MatterCompose({ matterId, activeChatId, onActiveChat, voiceSlot, sendRef }: MatterComposeProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  const chat = useLiveChat(activeChatId);
  const draft = useDraft(matterId, activeChatId, chat.isBlank);
  const job = useSendJob({
    matterId,
    chat,
    onActiveChat: (started, question) => {
      draft.moveTo(started, question.isDraft ? question.text : "");
      onActiveChat(started);
    },
    onSent: ({ chatId, text, isDraft }) => {
      if (isDraft) draft.removeSent(chatId, text);
    },
  });
  useRelay(chat, job.relayed);
  const stop = useStop(activeChatId);
  const noteTyping = useTypingBeat(matterId, activeChatId);
  const canSend = draft.text.trim() !== "" && !job.isSending;
  const send = () => {
    if (canSend) job.run(draft.text.trim(), true);
  };
  useHandedOverAsk(matterId, draft, field, send);
  const isNewChat = activeChatId !== undefined && chat.tail?.length === 0;
  useEffect(() => {
    if (isNewChat && !document.querySelector("[role=dialog]")) field.current?.focus();
  }, [isNewChat]);
  useImperativeHandle(sendRef, () => ({
    sendText(text) {
      if (text.trim()) job.run(text.trim(), false);
      return text.trim() !== "";
    },
  }));

  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key === "Escape" && draft.undoClear()) press.preventDefault();
    // The Return that takes a suggestion of an input method is not meant for the message.
    if (press.key !== "Enter" || press.shiftKey || press.nativeEvent.isComposing) return;
    press.preventDefault();
    send();
  };
  const isOwnTurn = chat.streaming !== undefined && !chat.heldBy;
  const note = job.noteHere && chat.tail && !isAnswered(chat.tail, job.noteHere) ? job.noteHere : undefined;
  return (
    <form
      data-voice-chat=""
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
      className="rounded-sheet border border-line-field bg-surface transition-colors duration-(--fast) focus-within:border-focus focus-within:ring-1 focus-within:ring-focus"
    >
      {job.waitingHere ? (
        <Banner>
          {chat.heldBy ?? "A teammate"} is getting an answer — yours goes to Tolvo as soon as it can take it.
        </Banner>
      ) : (
        note && chat.streaming && <Banner>{noteBanner(chat.streaming)}</Banner>
      )}
      <textarea
        ref={field}
        data-draft-field=""
        aria-label="Ask Tolvo"
        rows={3}
        placeholder="Ask Tolvo about this matter…"
        value={draft.text}
        onChange={(event) => {
          draft.change(event.target.value);
          noteTyping();
        }}
        onKeyDown={onKeyDown}
        className="field-sizing-content block max-h-[204px] min-h-[84px] w-full resize-none bg-transparent px-4 pt-3 text-read outline-none placeholder:text-muted"
      />
      {job.error && (
        <div className="px-3 pt-2">
          <ModalError>{job.error}</ModalError>
        </div>
      )}
      <div className="flex items-center gap-3 py-2 pr-2 pl-3.5">
        {voiceSlot}
        <ToolbarIconButton
          prominence="action"
          label="Clear draft"
          disabled={!draft.text.trim()}
          onClick={() => {
            draft.clear();
            field.current?.focus();
          }}
        >
          <ClearIcon />
        </ToolbarIconButton>
        <span className="flex-1" />
        {isOwnTurn && (
          <ToolbarIconButton label="Stop" onClick={stop}>
            <span className="size-2.5 rounded-[2px] bg-danger" />
          </ToolbarIconButton>
        )}
        {(!chat.streaming || canSend) && (
          <PrimaryButton type="submit" size="ask" disabled={!canSend} data-tip={sendTip(chat)}>
            <SendGlyph />
            Ask Tolvo
          </PrimaryButton>
        )}
      </div>
    </form>
  );
}

function sendTip({ heldBy, streaming }: ReturnType<typeof useLiveChat>): string {
  if (heldBy) return "Queued — sends when the current answer lands";
  return streaming ? "Interrupt and send" : "Send";
}

const Banner = ({ children }: { children: ReactNode }) => (
  <p role="status" className="border-b border-line px-4 py-2 text-ui text-muted">
    {children}
  </p>
);

/** Ends the running turn: through its driver, or where this window drives none, at both of its ends. */
function useStop(chatId: ChatId | undefined): () => void {
  const { agent } = usePlatform();
  const cancelStreaming = useMutation(api.chats.cancelStreamingTurn);
  return () => {
    if (!chatId || cancelLocalTurn(chatId)) return;
    const report = reportOnly("turn-cancel", { chatId });
    agent.cancel(chatId).catch(report);
    cancelStreaming({ chatId }).catch(report);
  };
}

function useTypingBeat(matterId: MatterId, chatId: ChatId | undefined): () => void {
  const beat = useMutation(api.matterPresence.heartbeat);
  const lastAt = useRef(0);
  return () => {
    if (!chatId || Date.now() - lastAt.current < TYPING_BEAT_MS) return;
    lastAt.current = Date.now();
    beat({ matterId, chatId, typingInChatId: chatId }).catch(() => {}); // Others just don't see the typing.
  };
}

/** Takes up a question that another screen has left for this matter. */
function useHandedOverAsk(
  matterId: string,
  draft: Draft,
  field: React.RefObject<HTMLTextAreaElement | null>,
  send: () => void,
): void {
  const change = useLatest(draft.change);
  const latestSend = useLatest(send);
  const [isArmed, setIsArmed] = useState(false);
  useEffect(() => {
    const take = () => {
      const ask = consumePendingAsk(matterId);
      if (!ask) return;
      change.current(ask.text);
      if (ask.autoSend) setIsArmed(true);
      else field.current?.focus();
    };
    const onEvent = (event: Event) => {
      if ((event as CustomEvent<unknown>).detail === matterId) take();
    };
    take();
    window.addEventListener(PENDING_ASK_EVENT, onEvent);
    return () => window.removeEventListener(PENDING_ASK_EVENT, onEvent);
  }, [matterId, change, field]);
  const hasText = draft.text.trim() !== "";
  useEffect(() => {
    if (!isArmed || !hasText) return;
    setIsArmed(false);
    latestSend.current();
  }, [isArmed, hasText, latestSend]);
}
