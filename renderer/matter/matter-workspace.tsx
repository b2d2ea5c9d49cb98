/** The screen of one matter: its pages, its chats, and beside them the document that is being read. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import { focusComposer } from "../chat/compose/matter-compose";
import { ChatCenter } from "../chat/thread/chat-center";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";
import { reportOnly, useLatest, WithViewer } from "../kit";
import { CorpusLiteProvider } from "../platform/lite-docs";
import { mayAsk } from "../platform/matter-record";
import { goChat, goSection, sectionFromParams } from "../platform/matter-view";
import type { OpenDocument } from "../platform/open-document";
import { usePlatform } from "../platform/platform";
import { DocumentViewer } from "../viewer/document-viewer";
import { NameThreadModal } from "./chats/name-thread-modal";
import { MatterTabBar } from "./matter-tab-bar";
import { MatterOverview } from "./overview/matter-overview";
import { SectionView } from "./section-view";
import { hasPage } from "./sections";
import { useMaterializeMatter } from "./sync/use-materialize-matter";
import { useSyncWorkProduct } from "./sync/use-sync-work-product";
import { useHandedQuestions } from "./use-handed-questions";

const PRESENCE_BEAT_MS = 10_000;

type MatterWorkspaceProps = { matterId: MatterId; chrome: ReactNode };

/** Everything about the open matter starts afresh when the address moves to another one. */
export const MatterWorkspace = (props: MatterWorkspaceProps) => (
  <CorpusLiteProvider key={props.matterId} matterId={props.matterId}>
    <OpenMatter {...props} />
  </CorpusLiteProvider>
);

function OpenMatter({ matterId, chrome }: MatterWorkspaceProps) {
  const platform = usePlatform();
  const { searchParams } = platform;
  const section = sectionFromParams(searchParams);
  const chatId = (searchParams.get("chat") as ChatId | null) ?? undefined;

  const user = useQuery(backend.users.me, {});
  const matter = useQuery(backend.projects.get, { matterId });
  const chats = useQuery(backend.chats.listChats, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const isReady = user !== undefined && matter !== undefined && chats !== undefined;
  const isGone = matter === null || (isReady && user === null);
  const latestPlatform = useLatest(platform);
  useEffect(() => {
    if (isGone) latestPlatform.current.navigate("/matters", { replace: true });
  }, [isGone, latestPlatform]);

  const onActiveChat = useCallback((id?: ChatId) => goChat(latestPlatform.current, id), [latestPlatform]);
  const viewer = useCitedPlace();
  const askTolvo = useHandedQuestions({
    matterId,
    isReady: isReady && !isGone,
    activeChatId: chatId,
    firstChatId: chats?.[0]?._id,
    isComposerShown: !section && chatId !== undefined,
    onActiveChat,
  });
  const createChat = useMutation(backend.chats.createChat);
  const [namedChat, setNamedChat] = useState<ChatId>();
  usePresence(matterId, chatId, Boolean(matter));
  useMaterializeMatter(matterId);
  useSyncWorkProduct(matterId);
  useBlankChatDiscard(matterId, chatId);

  if (!isReady || !matter || !user) return <MatterSkeleton />;
  const onCreatedThread = (created: ChatId) => {
    onActiveChat(created);
    setNamedChat(created);
  };
  const closeNaming = () => {
    setNamedChat(undefined);
    setTimeout(focusComposer); // After the dialog has given the focus back.
  };
  const chatProps = { onActiveChat, onCreatedThread };
  return (
    <>
      <WithViewer
        viewer={viewer.place && <DocumentViewer {...viewer.place} onClose={viewer.close} onOpenCite={viewer.open} />}
      >
        {chrome}
        <MatterTabBar matterId={matterId} section={section} chatOpen={chatId !== undefined} />
        {section && hasPage(section) ? (
          <main className="min-h-0 flex-1 overflow-y-auto">
            <SectionView
              section={section}
              matterId={matterId}
              onOpenDocument={viewer.open}
              onOpenWebResult={() => {}}
              onAskTolvo={(question) => void askTolvo(question, () => {})}
              {...chatProps}
            />
          </main>
        ) : chatId ? (
          <ChatCenter
            matter={matter}
            matterId={matterId}
            activeChatId={chatId}
            onActiveChat={onActiveChat}
            onOpenDocument={viewer.open}
            onAddDocuments={hasPage("documents") ? () => goSection(platform, "documents") : undefined}
            hideChatTitle
          />
        ) : (
          <MatterOverview
            matter={matter}
            mayAsk={mayAsk(access)}
            onAskTolvo={askTolvo}
            onNewThread={() =>
              void createChat({ matterId }).then(onCreatedThread, reportOnly("chat-create", { matterId }))
            }
            onOpenDocument={viewer.open}
            onActiveChat={onActiveChat}
          />
        )}
      </WithViewer>
      {namedChat && <NameThreadModal chatId={namedChat} onClose={closeNaming} />}
    </>
  );
}

/** The document beside the chat; the address can ask for one once. */
function useCitedPlace() {
  const platform = usePlatform();
  const [place, setPlace] = useState<{ documentId: string; page?: number; quote?: string; quoteAt: number }>();
  const open = useCallback<OpenDocument>(
    (documentId, page, quote) => setPlace({ documentId, page, quote, quoteAt: Date.now() }),
    [],
  );
  const asked = platform.searchParams.get("doc");
  const setParam = useLatest(platform.setSearchParam);
  useEffect(() => {
    if (!asked) return;
    open(asked);
    setParam.current("doc", null, { replace: true });
  }, [asked, open, setParam]);
  return { place, open, close: () => setPlace(undefined) };
}

function usePresence(matterId: MatterId, chatId: ChatId | undefined, isKnown: boolean): void {
  const heartbeat = useMutation(backend.matterPresence.heartbeat);
  useEffect(() => {
    if (!isKnown) return;
    const beat = () => void heartbeat({ matterId, ...(chatId ? { chatId } : {}) }).catch(() => {}); // The next one counts.
    beat();
    const timer = setInterval(beat, PRESENCE_BEAT_MS);
    return () => clearInterval(timer);
  }, [matterId, chatId, isKnown, heartbeat]);
}

/** Takes back chats that were opened and left without a word. */
function useBlankChatDiscard(matterId: MatterId, chatId: ChatId | undefined): void {
  const discard = useMutation(backend.chats.discardIfBlank);
  const openChat = useRef(chatId);
  useEffect(() => {
    const left = openChat.current;
    openChat.current = chatId;
    if (left && left !== chatId) discard({ chatId: left }).catch(reportOnly("chat-discard-blank", { matterId }));
  }, [matterId, chatId, discard]);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    clearTimeout(leaving.current); // The screen was only built anew.
    return () => {
      leaving.current = setTimeout(() => {
        const left = openChat.current;
        if (left) discard({ chatId: left }).catch(reportOnly("chat-discard-blank", { matterId }));
      });
    };
  }, [matterId, discard]);
}

const MatterSkeleton = () => (
  <div aria-hidden="true" className="flex flex-1 animate-wait flex-col">
    <div className="flex h-14 items-center px-6">
      <span className="h-5 w-64 rounded-control bg-line" />
    </div>
    <div className="h-10 border-b border-line" />
  </div>
);
