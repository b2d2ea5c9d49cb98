/** The screen of one matter: its pages, its chats, and beside them the document that is being read. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useCallback, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import { ChatCenter } from "../chat/thread/chat-center";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";
import { DropOnMatter } from "../files/uploads/drop-on-matter";
import { Bones, notify, Spinner, tellFailure, useLasting, useLatest, useShown, WithViewer } from "../kit";
import { WebCaptureViewer } from "../knowledge/capture/web-capture-viewer";
import { CorpusLiteProvider } from "../platform/matter/lite-docs";
import type { MatterRecord } from "../platform/matter/matter-record";
import { mayAsk } from "../platform/matter/matter-rights";
import {
  goChat,
  goSection,
  type Section,
  type SectionPageProps,
  sectionFromParams,
} from "../platform/matter/matter-view";
import { usePlatform } from "../platform/platform";
import { useQuietMoment } from "../platform/typing-pause";
import { DocumentViewer } from "../viewer/document-viewer";
import { ChatVoice } from "../voice/reading/chat-voice";
import { useBlankChatDiscard } from "./chats/discard-blank-chats";
import { NameThreadModal } from "./chats/name-chat-modal";
import { DraftSwitchModal } from "./drafts/following/draft-switch-modal";
import { useDraftFollowing } from "./drafts/following/use-draft-following";
import { FilingFormHost } from "./filing-form/filing-form-host";
import { useLeaveGoneMatter } from "./gone-matter";
import { MatterTabBar } from "./matter-tab-bar";
import { MatterOverview } from "./overview/matter-overview";
import { SectionView } from "./section-view";
import { useMaterializeMatter } from "./sync/use-local-folder";
import { useSyncWorkProduct } from "./sync/use-send-papers";
import { useCitedPlace, useFormerAddress, useWebPage } from "./use-cited-place";
import { type AskFromPage, useHandedQuestions } from "./use-handed-questions";
import { usePresence } from "./use-presence";

/**
 * How long the grey bones stand alone before a message joins them.
 */
const SLOW_MS = 2500;

/**
 * The chrome is the header, which stands above the tabs also while the matter loads.
 */
type MatterWorkspaceProps = { matterId: MatterId; chrome: ReactNode };

/** Everything about the open matter starts afresh when the address moves to another one. */
export const MatterWorkspace = (props: MatterWorkspaceProps) => (
  <CorpusLiteProvider key={props.matterId} matterId={props.matterId}>
    <OpenMatter {...props} />
  </CorpusLiteProvider>
);

/**
 * The address says which section, chat and document are open; this component reads it and asks the
 * backend for the rest. The hooks run from the first render, before anything has loaded, so each
 * is told through its arguments whether it may act yet.
 */
function OpenMatter({ matterId, chrome }: MatterWorkspaceProps) {
  const platform = usePlatform();
  const { searchParams } = platform;
  // The address may hold a section and a chat together. The section is then the page shown, and
  // the chat stays known to the hooks below.
  const section = sectionFromParams(searchParams);
  const chatId = (searchParams.get("chat") as ChatId | null) ?? undefined;

  const user = useQuery(backend.users.me, {});
  const matter = useQuery(backend.projects.get, { matterId });
  const chats = useQuery(backend.chats.listChats, { matterId });
  const drafts = useQuery(backend.documents.listGenerated, { matterId });
  // Undefined means no answer yet, null means there is none. The drafts are not waited for, so the
  // page may open before they are known.
  const isReady = user !== undefined && matter !== undefined && chats !== undefined;
  // A matter of null is enough by itself. A user of null counts only once the matter and the chats
  // have answered too.
  const isGone = matter === null || (isReady && user === null);
  // Read through a ref, so that onActiveChat keeps its identity when the platform changes and
  // still uses the newest one.
  const latestPlatform = useLatest(platform);
  useLeaveGoneMatter(matterId, isGone, Boolean(user));

  const isShown = useShown();
  const onActiveChat = useCallback(
    (id?: ChatId) => {
      // This may be called late, after a chat was created or a question sent. The check is made at
      // that moment, so that a late answer doesn't move the address of somebody who has left.
      if (isShown.current) goChat(latestPlatform.current, id);
    },
    [latestPlatform, isShown],
  );
  const viewer = useCitedPlace();
  // It gets the viewer because documents and web pages share the one place beside the matter.
  // Where both are set, the document is shown.
  const webPage = useWebPage(viewer);
  const openId = viewer.place?.documentId;
  // What comes back is used twice: the notice goes into the open document, the question into a
  // modal.
  const following = useDraftFollowing({ drafts, userId: user?._id, chatId, openId, onOpen: viewer.open });
  // The question about switching drafts interrupts, so it is held back until the typing has
  // paused.
  const mayAskNow = useQuietMoment(following.question !== undefined);
  // Questions handed over from other pages need a matter that is loaded and still there, hence
  // both conditions.
  const askTolvo = useHandedQuestions({
    matterId,
    isReady: isReady && !isGone,
    place: section ?? chatId,
    activeChatId: chatId,
    firstChatId: chats?.[0]?._id,
    isComposerShown: !section && chatId !== undefined,
    onActiveChat,
  });
  // The new chat whose name is being asked for. Only onCreatedThread sets it, and closing the
  // modal clears it.
  const [namedChat, setNamedChat] = useState<ChatId>();
  useFormerAddress();
  // Presence is off while the matter loads and when it is gone.
  usePresence(matterId, chatId, Boolean(matter));
  useMaterializeMatter(matterId);
  useSyncWorkProduct(matterId);
  useBlankChatDiscard(matterId, chatId);

  // Opens the chat first, so that the modal for its name stands over the chat it is about.
  const onCreatedThread = (created: ChatId) => {
    onActiveChat(created);
    setNamedChat(created);
  };
  // Header and tabs don't depend on the loading: only the part below them changes from Waiting to
  // the page. The forms and the drop area need the matter itself, so they come later.
  return (
    <>
      <WithViewer
        viewer={
          viewer.place ? (
            <DocumentViewer {...viewer.place} {...following.notice} onClose={viewer.close} onOpenCite={viewer.open} />
          ) : (
            webPage.id && (
              <WebCaptureViewer
                key={webPage.id}
                resultId={webPage.id}
                onClose={webPage.close}
                onOpenDocument={viewer.open}
              />
            )
          )
        }
      >
        {chrome}
        <MatterTabBar matterId={matterId} section={section} chatOpen={chatId !== undefined} />
        {isReady && matter && user ? (
          <MatterMain
            matter={matter}
            section={section}
            chatId={chatId}
            onActiveChat={onActiveChat}
            onCreatedThread={onCreatedThread}
            onOpenDocument={viewer.open}
            onOpenWebResult={webPage.open}
            webResultId={webPage.id}
            onAskTolvo={askTolvo}
          />
        ) : (
          <Waiting />
        )}
      </WithViewer>
      {following.question && mayAskNow && <DraftSwitchModal {...following.question} />}
      {namedChat && <NameThreadModal chatId={namedChat} onClose={() => setNamedChat(undefined)} />}
      {matter && <FilingFormHost matterId={matterId} />}
      {/* These two take dropped files themselves, the one for the case file, the other as edited drafts. */}
      {matter && section !== "documents" && section !== "work-product" && (
        <DropOnMatter matterId={matterId} onTaken={() => goSection(platform, "documents")} />
      )}
    </>
  );
}

type MatterMainProps = Pick<
  SectionPageProps,
  "onActiveChat" | "onCreatedThread" | "onOpenDocument" | "onOpenWebResult" | "webResultId"
> & {
  matter: MatterRecord;
  section?: Section;
  chatId?: ChatId;
  onAskTolvo: AskFromPage;
};

/** A page of the matter, a chat, or neither: then the overview. */
function MatterMain(props: MatterMainProps) {
  // Only onActiveChat and onOpenDocument remain in the shared props, which all three pages get.
  // The others are passed by name where they are wanted.
  const { matter, section, chatId, onAskTolvo, onCreatedThread, onOpenWebResult, webResultId, ...shared } = props;
  const platform = usePlatform();
  const matterId = matter._id;
  const access = useQuery(backend.projects.myAccess, { matterId });
  const createChat = useMutation(backend.chats.createChat);
  // A section has no draft that must move to the new chat, so the callback does nothing. A problem
  // comes back as a value and is shown as a notice.
  const askFromSection = async (question: string) => {
    const problem = await onAskTolvo(question, () => {});
    if (problem) notify(problem, { tone: "bad" });
  };
  // The section is tested before the chat, in the same order as in tabForView; otherwise the
  // marked tab and the page could differ.
  if (section) {
    // The key gives each section a new element, so that neither its scroll position nor its state
    // carries over to the next one.
    return (
      <main key={section} className="page-scroll min-h-0 flex-1">
        <SectionView
          {...shared}
          section={section}
          matterId={matterId}
          onCreatedThread={onCreatedThread}
          onOpenWebResult={onOpenWebResult}
          webResultId={webResultId}
          onAskTolvo={askFromSection}
        />
      </main>
    );
  }
  if (chatId) {
    return (
      <ChatCenter
        {...shared}
        matter={matter}
        matterId={matterId}
        activeChatId={chatId}
        onAddDocuments={() => goSection(platform, "documents")}
        hideChatTitle
        Voice={ChatVoice}
      />
    );
  }
  // The failure handler is the second argument of then, so it hears only of a chat that could not
  // be created, not of an error while opening it.
  const begin = () => void createChat({ matterId }).then(onCreatedThread, tellFailure("chat-create", { matterId }));
  return (
    <MatterOverview {...shared} matter={matter} mayAsk={mayAsk(access)} onAskTolvo={onAskTolvo} onNewThread={begin} />
  );
}

/** The matter's name and tabs stand above it already; soon it says what it waits for. */
function Waiting() {
  // The value is true from the start, so the time runs from when this component appears, and
  // afresh each time it comes back.
  const isSlow = useLasting(true, SLOW_MS);
  return (
    <main className="grid flex-1 content-start gap-6 p-6">
      <Bones widths={[30, 60, 45]} />
      {isSlow && (
        <p role="status" className="flex animate-fade-in items-center gap-2 text-ui text-muted">
          <Spinner size="xs" />
          Tolvo’s servers take longer than usual. This matter opens as soon as they answer.
        </p>
      )}
    </main>
  );
}
