/** The desk: its chats, an open one, or the place where a new one begins, with one box to write in below them all. */
import { useQuery } from "convex/react";
import { type DragEvent, useCallback, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { SLOW_SEND_MS } from "../../chat/compose/composer-buttons";
import { ComposerDock } from "../../chat/compose/dock";
import { LocalDocsContext, useDeskLocalDocs } from "../../chat/files/local-docs";
import { ChatBody } from "../../chat/thread/chat-body";
import { InThisChatStrip } from "../../chat/thread/in-this-chat-strip";
import { usePendingQuestion } from "../../chat/thread/use-pending-question";
import type { ChatId } from "../../chat/turn/turn-writers";
import {
  captureDrop,
  focusAtEnd,
  NOTHING_DROPPED,
  Notice,
  notify,
  PlainButton,
  PrimaryButton,
  useFileDrop,
  useLasting,
  useLatest,
  WithViewer,
} from "../../kit";
import { chatName } from "../../platform/matter/chat-name";
import { consumePendingDeskAsk, PENDING_ASK_EVENT, personalRoutingKey } from "../../platform/matter/pending-ask";
import { blankDraftKey } from "../../platform/unsent-text";
import { useKeptText } from "../../platform/use-kept-text";
import { DeskCompose } from "./desk-compose";
import { DeskHeader } from "./desk-header";
import { DeskLanding } from "./desk-landing";
import { LocalFileViewer } from "./local-file-viewer";
import { questionWithFiles } from "./question-with-files";
import { type DeskChat, ResearchHome } from "./research-home";
import { SHORTCUT_TILES } from "./shortcut-tiles";
import { ghostLabelFor, useAttachments } from "./use-attachments";
import { useDeskChat } from "./use-desk-chat";
import { useUnsentQuestion } from "./use-unsent-question";

type DeskCenterProps = {
  organizationId: Id<"organizations">;
  activeChatId: ChatId | undefined;
  /**
   * Without an id it closes the open chat.
   */
  onActiveChat: (chatId?: ChatId) => void;
  /** The landing stands open for a new chat. */
  isComposing: boolean;
  onCompose: () => void;
  onMove: (chat: DeskChat) => void;
};

/**
 * Kept outside the component, so that ChatBody is given the same Map at each render.
 */
const NO_DOCUMENTS = new Map();

/**
 * Holds what the views have in common: the draft, the attachments, the error and the file in the
 * viewer. A question reaches send by submit, from the box, or by ask, for resent and handed-over
 * ones; both go through keepUntilSent, whose callback can put words and files back into the box.
 */
export function DeskCenter(props: DeskCenterProps) {
  const { organizationId, activeChatId: chatId, onActiveChat, isComposing, onMove } = props;
  const chats = useQuery(backend.chats.listDeskChats, { organizationId });
  const archived = useQuery(backend.chats.listDeskChats, { organizationId, archived: true });
  // A list that is still loading counts as empty here, so a chat not found may merely be on its
  // way.
  const chat = [...(chats ?? []), ...(archived ?? [])].find(({ _id }) => _id === chatId);
  const field = useRef<HTMLTextAreaElement>(null);
  // The key depends on the organization and not on the chat, so one draft serves the box in all
  // views of the desk.
  const [draft, setDraft] = useKeptText(blankDraftKey(personalRoutingKey(organizationId)));
  const [error, setError] = useState<string>();
  // The relative path of the file in the viewer; undefined closes it.
  const [viewed, setViewed] = useState<string>();
  const attachments = useAttachments(organizationId, setError);
  const { send, stop, isStreaming, isSending, underWay, progress } = useDeskChat({
    organizationId,
    chatId,
    onActiveChat,
    onFailed: setError,
  });
  const { question, respond } = usePendingQuestion(personalRoutingKey(organizationId), chatId);
  const localDocs = useDeskLocalDocs({
    organizationId,
    refreshKey: progress,
    settling: isStreaming,
    onOpen: ({ relativePath }) => setViewed(relativePath),
  });
  const { ghosts, handlers } = useDraggedFiles(attachments.attach);

  // useQuery gives undefined while it loads. Both lists must have arrived before a chat counts as
  // gone, or an open chat would be closed before its list is there.
  const isGone = chatId !== undefined && chats !== undefined && archived !== undefined && !chat;
  const keepUntilSent = useUnsentQuestion(organizationId, ({ words, files }) => {
    // What was typed in the meantime is kept below the returned words: "A" coming back while the
    // box holds "B" gives "A", a blank line and "B".
    setDraft((typed) => (typed.trim() ? `${words}\n\n${typed}` : words));
    attachments.putBack(files);
    focusAtEnd(field.current);
  });
  // Read through a ref, so the effect and ask below need not depend on callbacks that may differ
  // from render to render.
  const latest = useLatest({ onActiveChat, send });
  useEffect(() => {
    if (isGone) latest.current.onActiveChat();
  }, [isGone, latest]);
  // A file opened in one chat does not stay open in the next. The field gets the focus in a chat
  // or on the landing, but not in the list.
  useEffect(() => {
    setViewed(undefined);
    if (chatId || isComposing) focusAtEnd(field.current);
  }, [chatId, isComposing]);

  // Sends without touching the draft. It has to keep its identity between renders, because
  // useHandedOverAsk depends on it and would otherwise take and subscribe again each time it
  // changed.
  const ask = useCallback(
    (text: string, forceNew = false) =>
      keepUntilSent({ words: text, files: [] }, () => latest.current.send(text, { forceNew })),
    [keepUntilSent, latest],
  );
  useHandedOverAsk(organizationId, ask);
  const resend = useCallback((text: string) => void ask(text), [ask]);

  // Words and files are held in constants before the box is emptied, so the user can type on while
  // they are being sent, and keepUntilSent still has them.
  const submit = async () => {
    const words = draft.trim();
    const { files } = attachments;
    // Files alone are enough for a question. While an answer streams, a question is being sent or
    // attachments are being saved, nothing happens and the draft stays.
    if ((!words && files.length === 0) || isStreaming || isSending || attachments.isSaving) return;
    setDraft("");
    attachments.clear();
    // If there are no words, the name of the first file serves as source for the title.
    await keepUntilSent({ words, files }, () =>
      send(questionWithFiles(words, files), { titleSource: words || files[0]?.name }),
    );
  };
  const pickTile = (text: string) => {
    // The unaltered text of a tile does not count as the user's own, so going from tile to tile
    // brings no notice. Undo puts back the draft of this render, which is the one from before the
    // tile.
    const isOwnText = draft.trim() !== "" && !SHORTCUT_TILES.some((tile) => tile.text === draft);
    if (isOwnText) notify("What you had typed was replaced.", { undo: () => setDraft(draft) });
    setDraft(text);
    setTimeout(() => focusAtEnd(field.current)); // Once the field holds the text.
  };
  // An open chat takes precedence over composing; with neither, the list is shown and the header
  // has no way back.
  const isList = !chatId && !isComposing;
  const isSlow = useLasting(isSending, SLOW_SEND_MS);
  return (
    <LocalDocsContext value={localDocs}>
      <WithViewer
        viewer={
          viewed && (
            <LocalFileViewer
              key={viewed}
              organizationId={organizationId}
              relPath={viewed}
              onClose={() => setViewed(undefined)}
            />
          )
        }
      >
        <div {...handlers} className="flex min-h-0 flex-1 flex-col">
          <DeskHeader
            onBack={isList ? undefined : () => onActiveChat()}
            title={
              chat && (
                <h1 dir="auto" title={chat.title} className="truncate text-left font-semibold">
                  {chatName(chat)}
                </h1>
              )
            }
          />
          <main className="flex min-h-0 flex-1 flex-col">
            {chatId && (
              <InThisChatStrip
                chatId={chatId}
                actions={
                  chat && (
                    <PrimaryButton size="sm" disabled={isStreaming} onClick={() => onMove(chat)}>
                      Move to matter
                    </PrimaryButton>
                  )
                }
              />
            )}
            <div key={chatId ?? String(isComposing)} className="page-scroll min-h-0 flex-1">
              {chatId ? (
                <ChatBody
                  chatId={chatId}
                  filenameToDocId={NO_DOCUMENTS}
                  onOpenDocument={ignore}
                  onOpenAttachment={(name) => setViewed(`sources/${name}`)}
                  pendingQuestion={question}
                  onRespondQuestion={respond}
                  onResend={resend}
                  intro={isSending ? "" : <DeskLanding onPickTile={pickTile} />}
                />
              ) : isComposing ? (
                <DeskLanding onPickTile={pickTile} />
              ) : (
                <ResearchHome
                  chats={chats}
                  archived={archived}
                  onOpenChat={onActiveChat}
                  onNewChat={props.onCompose}
                  onMove={onMove}
                />
              )}
            </div>
            <ComposerDock>
              {error && (
                <Notice
                  tone="bad"
                  className="mb-2 whitespace-pre-line"
                  action={
                    <PlainButton size="sm" onClick={() => setError(undefined)}>
                      Dismiss
                    </PlainButton>
                  }
                >
                  {error}
                </Notice>
              )}
              {isSlow && (
                <p role="status" dir="auto" className="mb-2 line-clamp-3 px-4 text-ui text-muted">
                  Sending “{underWay}”
                </p>
              )}
              <DeskCompose
                draft={draft}
                onDraft={setDraft}
                onSubmit={() => void submit()}
                onStop={stop}
                isStreaming={isStreaming}
                isSending={isSending}
                field={field}
                attachments={attachments}
                ghosts={ghosts}
              />
            </ComposerDock>
          </main>
        </div>
      </WithViewer>
    </LocalDocsContext>
  );
}

/** Research without a matter has no documents but its own files. */
const ignore = () => {};

/**
 * Brings in a question that was left for the desk elsewhere, and sends it with forceNew set.
 */
function useHandedOverAsk(organizationId: string, ask: (question: string, forceNew: true) => void): void {
  useEffect(() => {
    const take = () => {
      const pending = consumePendingDeskAsk(organizationId);
      if (pending) ask(pending.text, true);
    };
    const onEvent = (event: Event) => {
      // The event's detail names the desk it is meant for; one for another organization is ignored
      // here.
      if ((event as CustomEvent<unknown>).detail === personalRoutingKey(organizationId)) take();
    };
    // Looks once at the start, because a question may have been left before the listener below was
    // there to hear of it.
    take();
    window.addEventListener(PENDING_ASK_EVENT, onEvent);
    // Without this, a change of organization would leave the old listener running beside the new
    // one.
    return () => window.removeEventListener(PENDING_ASK_EVENT, onEvent);
  }, [organizationId, ask]);
}

/** Files dropped anywhere on the desk, and before that what is known of them. */
function useDraggedFiles(onFiles: (files: File[], unreadable?: string[]) => Promise<void>) {
  const [labels, setLabels] = useState<(string | undefined)[]>([]);
  // captureDrop has to be called before the first await, since the browser empties the dragged
  // data once the drop event is over. What could not be read is passed on with the files, so that
  // it is not lost silently.
  const { isOver, handlers } = useFileDrop(async (data) => {
    const dropped = await captureDrop(data).read();
    if (dropped) {
      const files = dropped.items.map(({ file }) => file);
      await onFiles(files, dropped.meta.unreadable);
    } else notify(NOTHING_DROPPED, { tone: "bad" });
  });
  // During a drag the browser tells the kind and type of the items but not the file names, so the
  // labels come from the type.
  const onDragEnter = (event: DragEvent) => {
    const held = [...event.dataTransfer.items].filter(({ kind }) => kind === "file");
    // If no item shows itself as a file, a single entry without a label still stands for the drag.
    setLabels(held.length > 0 ? held.map(({ type }) => ghostLabelFor(type)) : [undefined]);
    // The hook's own handler is replaced by this one and has to be called from here to learn of
    // the drag.
    handlers.onDragEnter(event);
  };
  // The labels stay in state after the drag, and isOver hides them. onDragEnter comes after the
  // spread so that it takes the place of the hook's.
  return { ghosts: isOver ? labels : [], handlers: { ...handlers, onDragEnter } };
}
