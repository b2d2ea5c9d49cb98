/** One chat as a column of messages, the newest at the end. Scrolls in whatever box its host gives it. */
import { memo, type ReactNode, useMemo, useState } from "react";
import { SecondaryButton } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import { clearAskReturn, peekAskReturn } from "../../platform/matter/pending-ask";
import { usePlatform } from "../../platform/platform";
import { MessageBubble, type MessageBubbleProps, staysAsDrawn } from "../message/message-bubble";
import { type ChatMessage, hasOpenQuestion } from "../message/message-text";
import type { PendingQuestion, QuestionAnswers } from "../questions/question-rules";
import { AuthorityDrawer } from "../reply/authority-drawer";
import type { DocumentMap } from "../reply/citations";
import { AuthorityOpenContext, NextStepsAskContext, type ReplyAuthority } from "../reply/contexts";
import { copyMarked } from "../reply/copy-rich";
import type { ChatId } from "../turn/turn-writers";
import { JumpControl } from "./jump-control";
import { likelyHeight, ThreadRow } from "./message-row";
import { PulseCard } from "./pulse-card";
import { runningReply } from "./running-reply";
import { hasSeveralAuthors, ownFrom, textToRetry } from "./shown-messages";
import { useChatMessages } from "./use-chat-messages";
import { type Narration, useNarration } from "./use-narration";
import { usePulse } from "./use-pulse";
import { useScrollFollow } from "./use-scroll-follow";
import { useTurnAnnouncement } from "./use-turn-announcement";
import { useTurnCare } from "./use-turn-care";

/** Messages at the end that are drawn at once; the others when they come near. */
const DRAWN_AT_FIRST = 6;

export type ChatBodyProps = Narration & {
  chatId: ChatId;
  filenameToDocId: DocumentMap;
  onOpenDocument: OpenDocument;
  onOpenAttachment?: (name: string) => void;
  pendingQuestion?: PendingQuestion;
  onRespondQuestion: (requestId: string, answers: QuestionAnswers) => void;
  /** Sends a text as the user's next message in this chat. Whoever may only read along has none. */
  onResend?: (text: string) => void;
  /** Shows in a chat without messages; by default what can be asked in a matter. */
  intro?: ReactNode;
  /** Whether questions name who asked; by default when more than one person did. */
  showAuthors?: boolean;
};

export function ChatBody(props: ChatBodyProps) {
  const { chatId } = props;
  const chat = useChatMessages(chatId, props.onResend);
  useTurnCare(chatId, runningReply(chat.messages));
  useNarration(chat.messages, props);
  const announcement = useTurnAnnouncement(chat.messages);
  const { pulse, close } = usePulse(chatId, chat.messages, chat.viewerId);
  const [authority, setAuthority] = useState<ReplyAuthority>();
  return (
    <AuthorityOpenContext value={setAuthority}>
      <p aria-live="polite" className="sr-only">
        {announcement}
      </p>
      {!chat.messages ? (
        <ChatBodySkeleton />
      ) : chat.messages.length === 0 ? (
        (props.intro ?? <StartIntro />)
      ) : (
        <MessageThread
          {...props}
          {...chat}
          messages={chat.messages}
          after={pulse && <PulseCard chatId={chatId} {...pulse} onDone={close} />}
        />
      )}
      <AuthorityDrawer authority={authority} onClose={() => setAuthority(undefined)} />
    </AuthorityOpenContext>
  );
}

type MessageThreadProps = ChatBodyProps & {
  messages: ChatMessage[];
  viewerId?: string;
  earlier: "none" | "more" | "loading";
  loadEarlier: () => void;
  restartFrom?: MessageBubbleProps["onRestart"];
  /** Whether the viewer may delete the chat, and with it what colleagues said. */
  mayDelete?: boolean;
  /** Stands below the newest message. */
  after?: ReactNode;
};

export function MessageThread(props: MessageThreadProps) {
  const { messages, chatId, onResend } = props;
  const scroll = useScrollFollow(chatId, messages, props.viewerId);
  const newest = messages.at(-1);
  const running = runningReply(messages);
  // A question outlives neither its turn nor its chat, nor a note that the user sent instead of an answer.
  const question = running && hasOpenQuestion(running) ? props.pendingQuestion : undefined;
  const showAuthors = props.showAuthors ?? hasSeveralAuthors(messages);
  const restartableFrom = props.mayDelete ? 0 : ownFrom(messages, props.viewerId);
  const retryText = textToRetry(messages, props.viewerId);
  const retry = useMemo(() => (retryText && onResend ? () => onResend(retryText) : undefined), [retryText, onResend]);
  return (
    <NextStepsAskContext value={onResend}>
      <div ref={scroll.column} onCopy={copyMarked} className="mx-auto flex thread-width flex-col gap-4 pt-6 pb-8">
        {props.earlier !== "none" && (
          <div className="flex h-7 justify-center text-small text-muted">
            {props.earlier === "loading" ? (
              "Loading"
            ) : (
              <SecondaryButton
                size="sm"
                onClick={() => {
                  scroll.holdPlace();
                  props.loadEarlier();
                }}
              >
                Earlier messages
              </SecondaryButton>
            )}
          </div>
        )}
        {messages.map((message, place) => (
          <MessageRow
            key={message._id}
            isKept={message === newest || place >= messages.length - DRAWN_AT_FIRST}
            isFollowed={message !== newest}
            message={message}
            filenameToDocId={props.filenameToDocId}
            onOpenDocument={props.onOpenDocument}
            onOpenAttachment={props.onOpenAttachment}
            pendingQuestion={message === running ? question : undefined}
            onRespondQuestion={props.onRespondQuestion}
            onRetry={message === newest ? retry : undefined}
            onRestart={onResend && place >= restartableFrom ? props.restartFrom : undefined}
            authorName={showAuthors ? message.authorName : undefined}
          />
        ))}
        {newest?.role === "assistant" && newest.status === "complete" && <ReturnButton key={chatId} chatId={chatId} />}
        {props.after}
      </div>
      <JumpControl
        isShown={scroll.showsJump}
        isAsking={question !== undefined}
        isWriting={running !== undefined}
        onJump={scroll.glideToBottom}
      />
    </NextStepsAskContext>
  );
}

/** Of a long chat only the rows with something new in them are looked at. */
const MessageRow = memo(
  function MessageRow({ isKept, ...bubble }: MessageBubbleProps & { isKept: boolean }) {
    return (
      <ThreadRow estimatedHeight={likelyHeight(bubble.message)} isKept={isKept}>
        <MessageBubble {...bubble} />
      </ThreadRow>
    );
  },
  (before, after) => before.isKept === after.isKept && staysAsDrawn(before, after),
);

/** Leads back to the screen that handed the question over. */
function ReturnButton({ chatId }: { chatId: string }) {
  const { navigate } = usePlatform();
  const [marker, setMarker] = useState(() => peekAskReturn(chatId));
  if (!marker) return null;
  return (
    <SecondaryButton
      size="sm"
      className="self-start"
      onClick={() => {
        clearAskReturn();
        setMarker(undefined);
        navigate(marker.to);
      }}
    >
      {marker.label} →
    </SecondaryButton>
  );
}

export const ChatBodySkeleton = () => (
  <div aria-hidden="true" className="mx-auto grid thread-width animate-wait gap-6 pt-6">
    <span className="h-12 w-2/3 rounded-card bg-line" />
    <span className="h-20 w-3/4 justify-self-end rounded-card bg-line" />
    <span className="h-12 w-1/2 rounded-card bg-line" />
  </div>
);

/** Stands where a chat has no messages. */
export const ChatIntro = ({ lead, children }: { lead: string; children: ReactNode }) => (
  <p className="mx-auto thread-width pt-6 text-read text-soft">
    <strong className="font-semibold text-ink">{lead}</strong> {children}
  </p>
);

const StartIntro = () => (
  <ChatIntro lead="Start a chat.">
    Ask anything about this matter — Tolvo reads the documents and answers with citations you can open in the viewer.
  </ChatIntro>
);
