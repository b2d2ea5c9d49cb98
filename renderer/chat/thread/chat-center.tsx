/** The conversation of a matter: what is read and drafted in it, its messages, and the box to write in. */
import { useQuery } from "convex/react";
import { type ComponentType, type RefObject, useCallback, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Stamp, tellFailure, useLatest } from "../../kit";
import { useSay } from "../../platform/firm";
import { mayAsk } from "../../platform/matter/matter-rights";
import type { OpenDocument } from "../../platform/matter/open-document";
import { ComposerDock } from "../compose/dock";
import { type ComposeHandle, focusComposer, MatterCompose } from "../compose/matter-compose";
import { TypingLine } from "../compose/who-is-typing";
import { useDocumentMap } from "../files/document-map";
import type { DocumentMap } from "../reply/citations";
import { RelatedCiteMatterContext } from "../reply/related-cites";
import { EFFORT_PICKER_ENABLED, readEffortPref } from "../turn/effort";
import type { ChatId } from "../turn/turn-writers";
import { type MatterId, useMatterSend } from "../turn/use-matter-send";
import { ChatBody, ChatBodySkeleton } from "./chat-body";
import { DeletedChat, useDeletedHere } from "./deleted-chat";
import { ChatEmptyState } from "./empty-state";
import { InThisChatStrip } from "./in-this-chat-strip";
import { ChatTitle } from "./rename-chat";
import { usePendingQuestion } from "./use-pending-question";

type ChatCenterProps = {
  matter: { containsPhi?: boolean };
  matterId: MatterId;
  activeChatId?: ChatId;
  /**
   * Is also called without a click: ChatCenter reports the first listed chat when the host has
   * named none.
   */
  onActiveChat: (chatId: ChatId) => void;
  onOpenDocument: OpenDocument;
  /** Leads to where documents are added, once there is such a page. */
  onAddDocuments?: () => void;
  /**
   * Puts the strip in place of the title. While there is no chat yet, only the PHI mark can show.
   */
  hideChatTitle?: boolean;
  /** Gives the chat a voice; it stands unseen in the composer. */
  Voice?: ComponentType<ChatVoiceProps>;
};

/** What the voice of a chat reads, and where spoken words go. */
export type ChatVoiceProps = {
  matterId: MatterId;
  chatId: ChatId | undefined;
  compose: RefObject<ComposeHandle | null>;
  /** Where there is no composer. */
  send: (text: string) => void;
  /**
   * A function, so that the voice gets the text as it stands when it asks, not as it stood when
   * the screen was last drawn.
   */
  latestReply: () => string;
  /** A reply that has just been completed, as far as it was not read while it grew. */
  settled: SpokenPiece | undefined;
  progress: SpokenPiece | undefined;
};
export type SpokenPiece = { id: string; text: string };

/**
 * Three states follow from chatId and chats: a chat is shown as soon as an id is known, an empty
 * list gives the start screen, and a list that is still loading gives the skeleton. The right to
 * ask decides whether the composer or the note for guests stands below, and whether ChatBody can
 * send again.
 */
export function ChatCenter(props: ChatCenterProps) {
  const { matterId, activeChatId, onActiveChat, onOpenDocument } = props;
  const chats = useQuery(backend.chats.listChats, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  // The host's choice comes first, else the first chat of the list. Until the host takes that one
  // over, the header and the messages already use chatId, while the composer and the voice still
  // get the host's activeChatId.
  const chatId = activeChatId ?? chats?.[0]?._id;
  // Read through a ref, so that a new callback from the host doesn't run the effect again. The
  // check for activeChatId keeps the effect from replacing a chat that the host has chosen.
  const openChat = useLatest(onActiveChat);
  useEffect(() => {
    if (!activeChatId && chatId) openChat.current(chatId);
  }, [activeChatId, chatId, openChat]);

  // "skip" holds the query back until there is an id; its result is undefined meanwhile, as it is
  // while loading.
  const chat = useQuery(backend.chats.getChat, chatId ? { chatId } : "skip");
  // Only changes the intro, which ChatBody shows where a chat has no messages, so the note about
  // deletion never covers messages that are still there.
  const isDeleted = useDeletedHere(chatId, chat);
  const filenameToDocId = useDocumentMap(matterId);
  const { question, respond } = usePendingQuestion(matterId, chatId);
  const composer = useRef<ComposeHandle>(null);
  const sendPrompt = useSendPrompt(props, composer);
  // A ref, because the voice reads it on request and a change needs no redraw. The two pieces
  // below are state, because the voice must be drawn again to receive them as props. Each holds
  // only the newest piece, and a new object arrives with each report, even if the text is the
  // same.
  const latestReply = useRef("");
  const [settled, setSettled] = useState<SpokenPiece>();
  const [progress, setProgress] = useState<SpokenPiece>();
  const { Voice } = props;
  return (
    <RelatedCiteMatterContext value={matterId}>
      <main className="flex min-h-0 flex-1 flex-col">
        <ChatHeader {...props} chatId={chatId} filenameToDocId={filenameToDocId} />
        <div className="page-scroll min-h-0 flex-1">
          {chatId ? (
            <ChatBody
              chatId={chatId}
              intro={isDeleted ? <DeletedChat mayAsk={mayAsk(access)} /> : undefined}
              filenameToDocId={filenameToDocId}
              onOpenDocument={onOpenDocument}
              pendingQuestion={question}
              onRespondQuestion={respond}
              onResend={mayAsk(access) ? sendPrompt : undefined}
              showAuthors={(chat ?? chats?.[0])?.sharedMatter === true}
              latestReplyRef={latestReply}
              onAssistantSettled={(id, text) => setSettled({ id, text })}
              onAssistantProgress={(id, text) => setProgress({ id, text })}
            />
          ) : chats ? (
            <ChatEmptyState onSendPrompt={sendPrompt} />
          ) : (
            <ChatBodySkeleton />
          )}
        </div>
        <ComposerDock>
          <TypingLine matterId={matterId} chatId={chatId} />
          {mayAsk(access) ? (
            <MatterCompose
              matterId={matterId}
              activeChatId={activeChatId}
              onActiveChat={onActiveChat}
              onAddDocuments={props.onAddDocuments}
              sendRef={composer}
              voiceSlot={
                Voice && (
                  <Voice
                    matterId={matterId}
                    chatId={activeChatId}
                    compose={composer}
                    send={sendPrompt}
                    latestReply={() => latestReply.current}
                    settled={settled}
                    progress={progress}
                  />
                )
              }
            />
          ) : (
            <GuestWatchNote />
          )}
        </ComposerDock>
      </main>
    </RelatedCiteMatterContext>
  );
}

/** Sends a text on the user's behalf: through the composer, which knows what runs, or straight where there is none. */
function useSendPrompt(
  { matterId, activeChatId, onActiveChat }: ChatCenterProps,
  composer: RefObject<ComposeHandle | null>,
) {
  const { send } = useMatterSend(matterId);
  // Holds the chat and the callback of the newest render, so that a text goes to the chat that is
  // open when it is sent, without a new function for each change of chat. ChatBody hands that
  // function on as a context value and builds its retry from it, so a changed one would redraw
  // more than needed.
  const latest = useLatest({ activeChatId, onActiveChat });
  return useCallback(
    (text: string) => {
      // Checked at the moment of sending, since the composer may come or go between renders. The
      // return keeps the text from being sent a second time below.
      if (composer.current) {
        composer.current.sendText(text);
        focusComposer(); // The button that was pressed is gone by now, or has done its work.
        return;
      }
      // While the picker is switched off, a preference saved earlier isn't read, so it can't have
      // an effect that the user has no means to see or change.
      const effort = EFFORT_PICKER_ENABLED ? readEffortPref(matterId) : "normal";
      // Nobody awaits this promise, so a failure has to be reported here.
      send({ content: text, effort, ...latest.current }).catch(tellFailure("chat-send", { matterId }));
    },
    [matterId, send, composer, latest],
  );
}

export const GuestWatchNote = () => {
  const say = useSay();
  return (
    <p className="rounded-card border border-line bg-surface px-4 py-3 text-muted">
      {say("Asking Tolvo stays with the firm — you’re watching live.")}
    </p>
  );
};

function ChatHeader(props: ChatCenterProps & { chatId?: ChatId; filenameToDocId: DocumentMap }) {
  const { chatId, hideChatTitle } = props;
  const mark = props.matter.containsPhi && <Stamp tone="clay">PHI</Stamp>;
  // The strip carries the mark itself, so this must come before the plain bar. With a hidden title
  // but no chat, the code goes on and title stays false.
  if (hideChatTitle && chatId) {
    return (
      <InThisChatStrip
        chatId={chatId}
        onOpenDocument={props.onOpenDocument}
        filenameToDocId={props.filenameToDocId}
        mark={mark}
      />
    );
  }
  const title = !hideChatTitle && chatId && <ChatTitle chatId={chatId} />;
  // Without this, a matter with neither mark nor title would show an empty bar with a line under
  // it.
  if (!mark && !title) return null;
  return (
    <div className="flex h-10 flex-none items-center gap-3 border-b border-line px-6">
      {mark}
      {title}
    </div>
  );
}
