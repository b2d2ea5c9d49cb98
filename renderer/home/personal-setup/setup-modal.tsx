/** The interview about how somebody works: a chat in a dialog, in which the assistant asks. */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { ChatBody } from "../../chat/thread/chat-body";
import { usePendingQuestion } from "../../chat/thread/use-pending-question";
import { useTurns } from "../../chat/turn/use-turns";
import {
  BaseModal,
  Bones,
  ConfirmModal,
  errName,
  extractError,
  FieldNote,
  guardAction,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  reportCaught,
  useModalExit,
} from "../../kit";
import { usePlatform } from "../../platform/platform";

type PersonalSetupModalProps = {
  organizationId: Id<"organizations">;
  /** Begins the chat, in the user's name. */
  initialMessage: string;
  onClose: () => void;
};

/**
 * Kept outside the component so that every render hands the chat the same empty map instead of a
 * new object.
 */
const NO_DOCUMENTS = new Map();

/**
 * Runs the interview in a dialog. `useInterview` creates the chat and sends the first message;
 * once there is a `chatId`, the queries for messages and questions start and `ChatBody` takes the
 * place of the placeholder. Closing goes through `beginExit`, never straight through `onClose`.
 * The footer follows the messages: Stop while a reply is being written, the way to the profile
 * after a finished one.
 */
export function PersonalSetupModal({ organizationId, initialMessage, onClose }: PersonalSetupModalProps) {
  const { navigate } = usePlatform();
  const { isExiting, beginExit } = useModalExit(onClose);
  const { chatId, error, unsent, send, stop } = useInterview(organizationId, initialMessage);
  const { question, respond } = usePendingQuestion(`personal:${organizationId}`, chatId);
  // "skip" holds the query back until the chat exists. While it loads the list is empty, so
  // neither Stop nor the profile button shows.
  const messages = useQuery(backend.chats.tail, chatId ? { chatId, limit: 40 } : "skip") ?? [];
  const newest = messages.at(-1);
  // Only the newest message counts: once the user's own message is the last one, this is false
  // until the assistant's reply has been added and is streaming.
  const isWriting = newest?.role === "assistant" && newest.status === "streaming";
  const hasAnswered = messages.some(({ role, status }) => role === "assistant" && status === "complete");
  const [isEnding, setIsEnding] = useState(false);
  // Serves both the dialog's own close request and the Close button. During a reply it only opens
  // the confirmation; otherwise nothing would be cut off and the dialog leaves at once.
  const close = () => (isWriting ? setIsEnding(true) : beginExit());
  const openProfile = () => {
    beginExit();
    navigate("/settings?tab=profile");
  };
  return (
    <>
      <BaseModal
        eyebrow="Setup"
        title="Personal setup interview"
        description="Tolvo asks a few structured questions, then writes your profile. About 10 minutes — answers save as you go."
        maxWidth="max-w-3xl"
        height="70dvh"
        // The chat brings the distance to its edges with it.
        bodyClassName={chatId && !error ? "mt-4 border-t border-line [--thread:45rem]" : undefined}
        isExiting={isExiting}
        onRequestClose={close}
        footer={
          <>
            {unsent && (
              <span className="mr-auto min-w-0 text-left">
                <FieldNote error={unsent} />
              </span>
            )}
            <ModalCancelButton onClick={close}>Close</ModalCancelButton>
            {isWriting && <ModalCancelButton onClick={stop}>Stop</ModalCancelButton>}
            {!isWriting && hasAnswered && <PrimaryButton onClick={openProfile}>View your profile</PrimaryButton>}
          </>
        }
      >
        {error ? (
          <ModalError>{error}</ModalError>
        ) : chatId ? (
          <ChatBody
            chatId={chatId}
            filenameToDocId={NO_DOCUMENTS}
            onOpenDocument={() => {}}
            pendingQuestion={question}
            onRespondQuestion={respond}
            onResend={send}
          />
        ) : (
          <div className="grid gap-4 py-6">
            <p className="text-muted">Starting your interview…</p>
            <Bones widths={[70, 90, 40]} />
          </div>
        )}
      </BaseModal>
      <ConfirmModal
        open={isEnding}
        title="End the setup interview?"
        body="Tolvo is mid-interview. Closing stops it — answers already confirmed are saved, and you can re-run the interview from Settings → Instructions anytime."
        confirmLabel="End interview"
        tone="danger"
        onConfirm={() => {
          // The reply is stopped first, while the dialog and its chat id are still there; leaving
          // alone would not call `stop`.
          stop();
          beginExit();
        }}
        onClose={() => setIsEnding(false)}
      />
    </>
  );
}

/** Begins a chat of its own and asks for the interview in it, once. */
function useInterview(organizationId: Id<"organizations">, initialMessage: string) {
  const createChat = useMutation(backend.chats.createPersonalChat);
  const turns = useTurns();
  const [chatId, setChatId] = useState<Id<"chats">>();
  const [error, setError] = useState<string>();
  const [unsent, setUnsent] = useState<string>();
  // A ref rather than state, since it must hold at once and needs no render. It is set before the
  // first await, so when the effect runs again, for a changed dependency or under React's Strict
  // Mode in development, no second chat is created.
  const isBegun = useRef(false);
  useEffect(() => {
    if (isBegun.current) return;
    isBegun.current = true;
    const begin = async () => {
      const created = await createChat({ organizationId, title: "Personal setup" });
      // Set before the first turn starts, so the chat is on screen while that call is still
      // pending. If the turn then fails, `error` wins over `chatId` in the dialog and the message
      // replaces the chat.
      setChatId(created);
      await turns.start({ chatId: created, organizationId, message: initialMessage, effort: "normal" });
    };
    // Catches a failure of either step. `isBegun` stays true, so nothing is retried here; a new
    // attempt needs the dialog to be closed and opened again.
    begin().catch((failure) => {
      reportCaught("onboarding", errName(failure));
      setError(extractError(failure) ?? "Could not start the interview");
    });
  }, [createChat, turns, organizationId, initialMessage]);
  return {
    chatId,
    error,
    /** Why a later message didn't go out, or the assistant didn't stop. */
    unsent,
    send(message: string) {
      if (!chatId) return;
      // A failure here lands in `unsent`, which the footer shows beside the buttons, so the chat
      // stays in view. Only a failed beginning sets `error`.
      void guardAction(() => turns.start({ chatId, organizationId, message, effort: "normal" }), {
        area: "onboarding",
        onStart: () => setUnsent(undefined),
        onError: setUnsent,
      });
    },
    stop() {
      if (chatId) void turns.stop(chatId, setUnsent);
    },
  };
}
