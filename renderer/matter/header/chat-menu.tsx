/** The menu of the open chat: saves its transcript, archives or deletes it, and lets an admin clear it. */
import { useAction, useMutation } from "convex/react";
import { ChevronDown } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { untilDone } from "../../../shared/until-done";
import type { ChatId } from "../../chat/turn/turn-writers";
import {
  ConfirmModal,
  describeMutationError,
  Floating,
  MenuSeparator,
  MenuSurface,
  PlainButton,
  RowMenuItem,
  useShown,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { goSection } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { DeleteChatModal } from "../chats/chat-groups";

/**
 * How long a note stays unless the caller of tell gives its own time.
 */
const NOTE_MS = 6000;
const REFUSAL_MS = 5000;

/** `isFixed` for those who may add to the matter, but not change what the firm asks. */
export function MatterMoreMenu({ chatId, isFixed }: { chatId: ChatId; isFixed: boolean }) {
  const say = useSay();
  const platform = usePlatform();
  // False as well while no user is loaded, so the admin's entry appears only once the role is
  // known.
  const isAdmin = useUser().user?.role === "admin";
  const saveTranscript = useAction(backend.chatExport.saveTranscript);
  const archive = useMutation(backend.chats.setChatArchived);
  const remove = useMutation(backend.chats.deleteChat);
  const clear = useMutation(backend.chats.clearMessages);
  const [isOpen, setIsOpen] = useState(false);
  // Held here and not in the menu, which closes as soon as an entry is chosen: opened again during
  // the save, it still shows the entry as busy and disabled.
  const [isSaving, setIsSaving] = useState(false);
  // One value for both dialogs, so they can never be open together.
  const [asking, setAsking] = useState<"delete" | "clear">();
  const { note, tell } = useNote();
  const isShown = useShown();
  // The ref is read when the call has ended, not when it began. Whoever has gone elsewhere in the
  // meantime is not pulled over to the list of chats.
  const toChats = () => isShown.current && goSection(platform, "chats");

  // Both outcomes end in a note, and as the catch does not throw again, the entry is freed after
  // either.
  const save = async () => {
    setIsSaving(true);
    try {
      const { title } = await saveTranscript({ chatId });
      tell(`Saved to Drafts: ${title}`);
    } catch (error) {
      const fallback = "Couldn't save the transcript. Please try again.";
      tell(describeMutationError("chat-transcript", error, { chatId }, fallback));
    }
    setIsSaving(false);
  };
  // Only a successful archiving leads to the list of chats; after a refusal the chat stays open
  // with a note.
  const putAway = async () => {
    try {
      await archive({ chatId, archived: true });
      toChats();
    } catch (error) {
      // Called for what it does with the error; the text it returns is not used, because the note
      // below has its own wording.
      describeMutationError("chat-archive", error, { chatId });
      tell(say("Only the chat's creator or a firm admin can archive it."), REFUSAL_MS);
    }
  };
  // Makes the click handler of an entry: the menu closes first, then the entry's work begins. The
  // promise is dropped, so whatever is passed in must deal with its own failures, as save and
  // putAway do.
  const choose = (run: () => unknown) => () => {
    setIsOpen(false);
    void run();
  };
  return (
    <span className="relative flex-none">
      <PlainButton
        size="sm"
        aria-label="More actions"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        More
        <ChevronDown aria-hidden="true" size={14} />
      </PlainButton>
      {isOpen && (
        <MenuSurface aria-label="More actions" align="right" onClose={() => setIsOpen(false)}>
          <span data-tip="Save this whole chat as a document in Drafts — print or share it from there">
            <RowMenuItem
              label={isSaving ? "Saving transcript…" : "Save transcript to Drafts"}
              disabled={isSaving}
              onClick={choose(save)}
            />
          </span>
          {!isFixed && <MenuSeparator />}
          {isAdmin && (
            <span data-tip="Admin: clear this chat and its context (testing)">
              <RowMenuItem label="Clear chat (admin)" onClick={choose(() => setAsking("clear"))} />
            </span>
          )}
          {!isFixed && (
            <>
              <RowMenuItem label="Archive chat" onClick={choose(putAway)} />
              <RowMenuItem label="Delete chat" tone="danger" onClick={choose(() => setAsking("delete"))} />
            </>
          )}
        </MenuSurface>
      )}
      {note && (
        <Floating role="status" aria-label="Notice" align="right" className="max-w-72 px-3 py-2">
          {note}
        </Floating>
      )}
      {asking === "delete" && (
        <DeleteChatModal onDelete={() => remove({ chatId }).then(toChats)} onClose={() => setAsking(undefined)} />
      )}
      <ConfirmModal
        open={asking === "clear"}
        tone="danger"
        title="Clear this chat?"
        body="Admin testing tool: removes every message in this chat for everyone. This cannot be undone."
        confirmLabel="Clear chat"
        busyLabel="Clearing…"
        onConfirm={() => untilDone(() => clear({ chatId }))}
        onClose={() => setAsking(undefined)}
      />
    </span>
  );
}

/** A line under the button, for a moment. */
function useNote() {
  const [note, setNote] = useState<string>();
  // A ref and not state: a new timer needs no new render, and tell has to reach the latest one.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops the timer when the menu leaves the screen, so that it does not set state afterwards.
  useEffect(() => () => clearTimeout(timer.current), []);
  const tell = (text: string, shownMs = NOTE_MS) => {
    // Without this, the timer of an earlier note would take the new one away. A note told 4
    // seconds after another would vanish after 2 seconds instead of its full 6.
    clearTimeout(timer.current);
    setNote(text);
    timer.current = setTimeout(() => setNote(undefined), shownMs);
  };
  return { note, tell };
}
