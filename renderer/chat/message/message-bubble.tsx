/** One message of a chat: what a person asked, or what the assistant said and did. */
import { Fragment, memo } from "react";
import type { OpenDocument } from "../../platform/matter/open-document";
import { GuidedQuestionCard } from "../questions/question-card";
import type { PendingQuestion, QuestionAnswers } from "../questions/question-rules";
import { AuthoritiesList } from "../reply/authority-drawer";
import type { DocumentMap } from "../reply/citations";
import type { CiteNumbers } from "../reply/contexts";
import { SourcesList } from "../reply/reply-links";
import { type CiteFootnotes, useCiteFootnotes } from "../reply/source-numbers";
import { StreamingText } from "../reply/streaming-text";
import { useStaleStream } from "../thread/interrupted-reply";
import { DocumentCard } from "./document-card";
import { ErrorTurnCard } from "./error-card";
import { FirmMemoryProposalCard } from "./firm-memory-proposal";
import { type BlockGroup, groupBlocks, progressFingerprint } from "./message-groups";
import { MessageHeading } from "./message-heading";
import { type ChatMessage, normalizeBlocks, replyText } from "./message-text";
import { AssistantActions } from "./reply-actions";
import { friendlyError, stopNote } from "./stop-reasons";
import { ToolRunGroup } from "./tool-steps";
import { StallHint, StreamCaret } from "./turn-progress";
import { UserBubble } from "./user-bubble";

export type MessageBubbleProps = {
  message: ChatMessage;
  /** Whether more of the chat stands below. */
  isFollowed?: boolean;
  filenameToDocId: DocumentMap;
  onOpenDocument: OpenDocument;
  onOpenAttachment?: (name: string) => void;
  pendingQuestion?: PendingQuestion;
  onRespondQuestion: (requestId: string, answers: QuestionAnswers) => void;
  onRetry?: () => void;
  /** False when the chat could not be taken back to here. */
  onRestart?: (message: ChatMessage, text: string) => Promise<boolean>;
  authorName?: string;
};

/**
 * memo asks staysAsDrawn whether to skip a draw, true meaning skip. It judges props alone: a
 * changed context or a hook's own state inside still redraws the bubble.
 */
export const MessageBubble = memo(MessageBubbleInner, staysAsDrawn);

/** A finished message stays as drawn; a running one is drawn with every word it gains. */
export function staysAsDrawn(before: MessageBubbleProps, after: MessageBubbleProps): boolean {
  // Testing the new props is enough: a message that has just finished fails the comparison of
  // status below and so gets its last draw.
  if (after.message.status === "streaming") return false;
  // The content isn't compared, so a finished message whose blocks change shows it when updatedAt
  // or another of these fields changes with them.
  const isSameMessage = (["_id", "status", "updatedAt", "_creationTime"] as const).every(
    (field) => before.message[field] === after.message[field],
  );
  // Compared by identity, so a new onRetry function or a rebuilt map redraws finished messages
  // too. The handlers for opening and answering aren't listed: a bubble may keep older ones, which
  // must go on working.
  const isSameRest = (["isFollowed", "authorName", "onRetry", "pendingQuestion", "filenameToDocId"] as const).every(
    (field) => before[field] === after[field],
  );
  // Just the presence of onRestart counts; a bubble may call an older function, so that function
  // mustn't depend on values from the latest draw.
  return isSameMessage && isSameRest && !before.onRestart === !after.onRestart;
}

export function MessageBubbleInner(props: MessageBubbleProps) {
  const { message, onRestart } = props;
  if (message.role === "user") {
    const { content } = message;
    // Of several blocks the first text block is the question; without one the bubble gets an empty
    // text.
    const text = typeof content === "string" ? content : (content.find((block) => block.type === "text")?.text ?? "");
    return (
      <UserBubble
        messageId={message._id}
        text={text}
        sentAt={message._creationTime}
        authorName={props.authorName}
        onOpenAttachment={props.onOpenAttachment}
        onRestart={onRestart && ((edited) => onRestart(message, edited))}
      />
    );
  }
  if (message.status !== "error") return <AssistantMessage {...props} />;
  // Whoever reads the chat later still learns why a question has no answer.
  if (props.isFollowed && message.content.length === 0) {
    return <Note>{`Not answered. ${friendlyError(message.errorMessage).title}.`}</Note>;
  }
  // What was written before the failure stays, with the card below it; with no content the card
  // stands alone.
  const card = <ErrorTurnCard message={message} onRetry={props.onRetry} />;
  if (message.content.length === 0) return card;
  return (
    <div className="flex flex-col gap-4">
      <AssistantMessage {...props} />
      {card}
    </div>
  );
}

function AssistantMessage(props: MessageBubbleProps) {
  const { message, onOpenDocument } = props;
  // Names mean what they meant when the reply was created, so a later upload of the same name
  // doesn't change its links. A map without asOf is used as it is.
  const filenameToDocId = props.filenameToDocId.asOf?.(message._creationTime) ?? props.filenameToDocId;
  const blocks = normalizeBlocks(message.content);
  const isStale = useStaleStream(message);
  // A stale stream still has the status "streaming" but is drawn as ended, with sources and
  // actions. The note about the interruption tests both, so it can't show beside the progress
  // hint.
  const isStreaming = message.status === "streaming" && !isStale;
  const last = blocks.at(-1);
  const hasTextTail = isStreaming && last?.type === "text" && last.text.length > 0;
  const isStepRunning = last?.type === "tool_call" && last.status === "running";
  // Part 1 counts as an ordinary start; from chainIndex 2 on the label names the part, as in
  // "Working — part 2 of this task…".
  const isContinued = message.chainIndex !== undefined && message.chainIndex > 1;
  const workingLabel = isContinued ? `Working — part ${message.chainIndex} of this task…` : "Working…";

  // The texts are joined, with a blank line between blocks, so that one numbering of sources spans
  // the reply; each group gets the numbers that come with the list at the end.
  const text = blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n\n");
  const footnotes = useCiteFootnotes(text, filenameToDocId);
  const note = stopNote(message);
  const groups = groupBlocks(blocks);
  const isPaused = message.stopReason === "interrupted";
  // This tests the status and not isStreaming, so a stale stream gives undefined here. "note"
  // stands for an interrupted turn, "nothing" for other ended ones.
  const after = message.status === "streaming" ? undefined : isPaused ? "note" : "nothing";
  return (
    <div className="relative flex flex-col gap-4" data-assistant-message="">
      <MessageHeading>Answer</MessageHeading>
      {groups.map((group) => (
        <MessageGroup
          key={group.key}
          {...{ ...props, filenameToDocId }}
          group={group}
          isGrowing={isStreaming && group === groups.at(-1)}
          followedBy={group === groups.at(-1) ? after : undefined}
          citeNumbers={footnotes.numbers}
        />
      ))}
      {/* Below growing text the lists would push it out of the reader's view. */}
      {!isStreaming && <ReplySources footnotes={footnotes} onOpenDocument={onOpenDocument} />}
      {isStreaming && (
        <StallHint
          fingerprint={progressFingerprint(blocks)}
          chatId={message.chatId}
          isWaitingOnUser={props.pendingQuestion !== undefined}
          showWorking={!hasTextTail && !isStepRunning}
          isStepRunning={isStepRunning}
          hasTextTail={hasTextTail}
          workingLabel={blocks.length === 0 && !isContinued ? "Thinking…" : workingLabel}
        />
      )}
      {message.status === "streaming" && isStale && (
        <Note>Interrupted — this turn stopped before finishing. Send your message again to retry.</Note>
      )}
      {note && <Note>{note}</Note>}
      {!isStreaming && blocks.length > 0 && <AssistantActions text={replyText(message.content)} message={message} />}
    </div>
  );
}

const ReplySources = (props: { footnotes: CiteFootnotes; onOpenDocument: OpenDocument }) => (
  <>
    {props.footnotes.entries.length > 0 && (
      <SourcesList entries={props.footnotes.entries} onOpenDocument={props.onOpenDocument} />
    )}
    {props.footnotes.authorities.length > 0 && <AuthoritiesList authorities={props.footnotes.authorities} />}
  </>
);

type GroupProps = MessageBubbleProps & {
  group: BlockGroup;
  isGrowing: boolean;
  /** For the last of a message: whether the user's note interrupted it there, or nothing more of the turn came. */
  followedBy?: "note" | "nothing";
  citeNumbers: CiteNumbers;
};

function MessageGroup({ group, isGrowing, ...props }: GroupProps) {
  const { filenameToDocId, citeNumbers, onOpenDocument, pendingQuestion } = props;
  switch (group.kind) {
    case "text":
      return (
        <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
          {group.texts.map(({ text, at }) => {
            // The place, not the text, tells which one is last, as two texts may read the same.
            // Earlier texts in a growing group count as finished.
            const isStreaming = isGrowing && at === group.texts.at(-1)?.at;
            // Returns before the caret too: an empty last text shows neither. hasTextTail is false
            // then, so StallHint is told to show that work goes on.
            if (!text) return null;
            return (
              <Fragment key={at}>
                <StreamingText {...{ text, isStreaming, filenameToDocId, citeNumbers, onOpenDocument }} />
                {isStreaming && <StreamCaret tick={text.length} />}
              </Fragment>
            );
          })}
        </div>
      );
    // The message's creation time starts the hour in which a missing paper counts as being saved.
    case "document":
      return (
        <DocumentCard
          block={group.block}
          writtenAt={props.message._creationTime}
          {...{ filenameToDocId, onOpenDocument }}
        />
      );
    // The pending question goes to a running block alone, so an earlier, answered one isn't handed
    // it again.
    case "question":
      return (
        <GuidedQuestionCard
          block={group.block}
          pending={group.block.status === "running" ? pendingQuestion : undefined}
          followedBy={props.followedBy}
          onRespond={props.onRespondQuestion}
        />
      );
    case "steps":
      return <ToolRunGroup blocks={group.blocks} onOpenDocument={onOpenDocument} />;
    case "memory":
      return <FirmMemoryProposalCard memoryId={group.memoryId} />;
  }
}

const Note = ({ children }: { children: string }) => <p className="text-ui text-muted italic">{children}</p>;
