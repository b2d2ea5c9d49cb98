/** The message box under a matter's chat. */
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import { focusAtEnd, ModalError, PrimaryButton, SendGlyph, useLatest } from "../../kit";
import { consumePendingAsk, PENDING_ASK_EVENT } from "../../platform/matter/pending-ask";
import type { ChatId } from "../turn/turn-writers";
import type { MatterId } from "../turn/use-matter-send";
import { useTurns } from "../turn/use-turns";
import { AttachButton } from "./attach-menu";
import { ComposeBanners } from "./compose-banners";
import { AskLabel, ClearButton, EnhanceButtons, StopButton } from "./composer-buttons";
import { useArrivedQuestion } from "./use-arrived-question";
import { useRelay } from "./use-colleagues-notes";
import { useImportBanner } from "./use-import-banner";
import { useLiveChat } from "./use-live-chat";
import { usePromptEnhance } from "./use-prompt-enhance";
import { useSendJob } from "./use-send-message";
import { useSpeechDraft } from "./use-spoken-text";
import { type Draft, useDraft } from "./use-unsent-text";
import { usePinDictationTail, VoiceListeningRow } from "./voice-field";
import { useTypingBeat } from "./who-is-typing";

export type ComposeHandle = {
  /** Sends a text as if the user had written it, without touching the draft; false when it is empty. */
  sendText: (text: string) => boolean;
} & ReturnType<typeof useSpeechDraft>["handle"];

/** Puts the cursor where the next question goes, if a composer is on screen. */
export const focusComposer = (): void =>
  focusAtEnd(document.querySelector<HTMLTextAreaElement>("[data-voice-chat] textarea"));

export type MatterComposeProps = {
  matterId: MatterId;
  activeChatId?: ChatId;
  onActiveChat: (chatId: ChatId) => void;
  /** Without it there is nothing to attach from. */
  onAddDocuments?: () => void;
  /** Where the chat's voice control stands. */
  voiceSlot?: ReactNode;
  sendRef?: Ref<ComposeHandle>;
};

/**
 * Joins hooks that work on one draft. Typed and spoken questions go through sendDraft, which notes
 * them as under way before the job runs; sendText and handed-over questions go to the job directly
 * and leave the draft alone. The isDraft flag carries that difference into the callbacks below.
 */
export function MatterCompose(props: MatterComposeProps) {
  const { matterId, activeChatId, onActiveChat, onAddDocuments } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  const chat = useLiveChat(activeChatId);
  const draft = useDraft(matterId, activeChatId, chat.isBlank);
  const enhancer = usePromptEnhance(draft.text, draft.change, field, { matterId, chatId: activeChatId });
  const job = useSendJob({
    matterId,
    chat,
    // The draft moves before the parent learns of the new chat, so that its text is in place when
    // activeChatId changes. A question that didn't come from the draft passes an empty text, as
    // nothing has to be taken out.
    onActiveChat: (started, question) => {
      draft.moveTo(started, question.isDraft ? question.text : "");
      onActiveChat(started);
    },
    // These callbacks use arrival, which is declared further down because it needs job.isSending.
    // They must not be called while this render is still above that line.
    onSent: ({ chatId, text, isDraft }) => {
      if (!isDraft) return;
      arrival.end(chatId, true);
      draft.removeSent(chatId, text);
      enhancer.disarm();
    },
    // What was written elsewhere, such as a changed question, has no other place left.
    onFailed: ({ chatId, text, isDraft }) => (isDraft ? arrival.end(chatId, false) : draft.putBack(chatId, text)),
  });
  const arrival = useArrivedQuestion(chat, draft, job.isSending);
  // The order matters: begin stores the question first, so that a composer opened after a reload
  // can still recognise it in the chat.
  const sendDraft = (text: string) => {
    arrival.begin(text);
    job.run(text, true);
  };
  useRelay(chat);
  const turns = useTurns();
  const stop = () => {
    if (activeChatId) void turns.stop(activeChatId, job.showError);
    field.current?.focus(); // The button goes, and would take the focus with it.
  };
  const noteTyping = useTypingBeat(matterId, activeChatId);
  const imports = useImportBanner(matterId, chat);
  // The job knows only its own sending. The second part also covers a question sent by a composer
  // that has since been left.
  const isSending = job.isSending || arrival.isUnderWay();
  const canSend = draft.text.trim() !== "" && !isSending;
  const send = () => {
    // canSend dates from the last render, while isUnderWay reads the shared set now. In an
    // existing chat, a second Return pressed before the next render is stopped here.
    if (canSend && !arrival.isUnderWay()) sendDraft(draft.text.trim());
  };
  // A matter without an open chat has no messages to wait for and is ready at once.
  useHandedOverAsk(matterId, draft, field, {
    isReady: !activeChatId || chat.isLoaded,
    // Marked as not from the draft, so success removes nothing from the box; a failure puts the
    // question there, since it has no other place.
    send: (question) => job.run(question, false),
  });
  // Unlike the button, speech may send while the draft is empty, because the spoken words are the
  // text.
  const speech = useSpeechDraft({
    chatId: activeChatId,
    text: draft.text,
    change: draft.change,
    field,
    canSend: !isSending,
    send: sendDraft,
  });
  const { voice } = speech;
  const isHearing = voice.state === "hearing";
  usePinDictationTail(field, isHearing, draft.text);
  // A tail that is still undefined doesn't count as empty, so a chat that is loading isn't taken
  // for a new one.
  const isNewChat = activeChatId !== undefined && chat.tail?.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what led to the chat is gone, and the focus with it
  useLayoutEffect(() => {
    // In an existing chat the cursor moves here only if nothing else has the focus, in which case
    // the body is the active element. An open dialog keeps it in either case.
    const isFree = isNewChat || document.activeElement === document.body;
    if (isFree && !document.querySelector("[role=dialog]")) focusAtEnd(field.current);
  }, [isNewChat, activeChatId]);
  // Without a list of dependencies the handle is renewed after each render, so callers reach the
  // current job and speech.
  useImperativeHandle(props.sendRef, () => ({
    ...speech.handle,
    sendText(text) {
      if (text.trim()) job.run(text.trim(), false);
      return text.trim() !== "";
    },
  }));

  const onKeyDown = (press: KeyboardEvent) => {
    // One Escape undoes one thing: the enhancement first, and a cleared draft only if there was no
    // enhancement to undo.
    if (press.key === "Escape" && (enhancer.undo() || draft.undoClear())) press.preventDefault();
    // The Return that takes a suggestion of an input method is not meant for the message.
    if (press.key !== "Enter" || press.shiftKey || press.nativeEvent.isComposing) return;
    press.preventDefault();
    send();
  };
  const clear = () => {
    draft.clear(field.current);
    enhancer.disarm();
  };
  // While the user's own answer streams and there is nothing to send, Stop stands alone. Once
  // something is typed, the send button joins it, so that the answer can be interrupted.
  const isOwnTurn = chat.streaming !== undefined && !chat.heldBy;
  const placeholder = (voice.state !== "off" && voice.hint) || "Ask Tolvo about this matter…";
  return (
    <>
      <form
        data-voice-chat=""
        onSubmit={(event) => {
          event.preventDefault();
          send();
        }}
        className={`rounded-sheet border bg-surface transition-colors duration-(--fast) ${
          isHearing
            ? "border-accent ring-1 ring-accent"
            : "border-line-field focus-within:border-focus focus-within:ring-1 focus-within:ring-focus"
        }`}
      >
        <ComposeBanners chat={chat} job={job} imports={imports} />
        {voice.state !== "off" && (
          <VoiceListeningRow
            hearing={isHearing}
            label={voice.label ?? (isHearing ? "Listening" : voice.hint)}
            className="px-4 pt-2"
          />
        )}
        <textarea
          ref={field}
          data-draft-field=""
          aria-label="Ask Tolvo"
          rows={3}
          dir="auto"
          placeholder={placeholder}
          value={draft.text}
          onChange={(event) => {
            draft.change(event.target.value);
            // Told from here and not from draft.change, so that dictated, enhanced or restored
            // text doesn't count as typing.
            noteTyping();
          }}
          onKeyDown={onKeyDown}
          className="field-sizing-content block max-h-[204px] min-h-[84px] [@media(max-height:540px)]:min-h-9 w-full resize-none bg-transparent px-4 pt-3 text-read outline-none"
        />
        {job.error && (
          <div className="px-3 pt-2">
            <ModalError>{job.error}</ModalError>
          </div>
        )}
        <div className="flex flex-wrap items-center gap-3 py-2 pr-2 pl-3.5">
          {onAddDocuments && <AttachButton matterId={matterId} onUploadDocs={onAddDocuments} />}
          <EnhanceButtons enhancer={enhancer} />
          {props.voiceSlot}
          <ClearButton disabled={!draft.text.trim()} onClick={clear} />
          <span className="flex-1" />
          {isOwnTurn && <StopButton onClick={stop} />}
          {(!isOwnTurn || canSend) && (
            <PrimaryButton type="submit" size="ask" disabled={!canSend} data-tip={sendTip(chat)}>
              <SendGlyph />
              <AskLabel isSending={isSending} />
            </PrimaryButton>
          )}
        </div>
      </form>
      {enhancer.dialog}
    </>
  );
}

function sendTip({ heldBy, streaming }: ReturnType<typeof useLiveChat>): string {
  // Checked before streaming, since an answer that a colleague holds may be streaming too, and a
  // question then waits instead of interrupting.
  if (heldBy) return "Queued — sends when the current answer lands";
  return streaming ? "Interrupt and send" : "Send";
}

/** Takes up a question that another screen has left for this matter, without touching what is being written here. */
function useHandedOverAsk(
  matterId: string,
  draft: Draft,
  field: React.RefObject<HTMLTextAreaElement | null>,
  { isReady, send }: { isReady: boolean; send: (question: string) => void },
): void {
  // Lets the effect read the current draft without depending on it; otherwise the listener would
  // be replaced with each letter typed.
  const latest = useLatest({ draft, send });
  useEffect(() => {
    // Until then the question is left where it is, and the effect runs again once isReady changes.
    if (!isReady) return;
    const take = () => {
      const ask = consumePendingAsk(matterId);
      if (!ask) return;
      const { draft, send } = latest.current;
      if (ask.autoSend) return send(ask.text.trim());
      // The question goes on top: "Who pays?" over a draft "And the roof" gives both, with a blank
      // line between. An empty draft is simply replaced.
      draft.change(draft.text.trim() ? `${ask.text}\n\n${draft.text}` : ask.text);
      field.current?.focus();
    };
    const onEvent = (event: Event) => {
      if ((event as CustomEvent<unknown>).detail === matterId) take();
    };
    // Finds a question left before this composer was on screen. The event brings those left while
    // it is open, and the matter's id in it keeps out those meant for others.
    take();
    window.addEventListener(PENDING_ASK_EVENT, onEvent);
    return () => window.removeEventListener(PENDING_ASK_EVENT, onEvent);
  }, [matterId, isReady, latest, field]);
}
