/*
 * A small form that gives a chat its title. Saving and skipping both end in beginExit, which
 * starts the closing; onClose is left to useModalExit.
 */
import { useEffect, useState } from "react";
import { focusComposer } from "../../chat/compose/matter-compose";
import type { ChatId } from "../../chat/turn/turn-writers";
import { useRenameChat } from "../../chat/turn/use-rename-chat";
import {
  BaseModal,
  ModalCancelButton,
  PrimaryButton,
  SteadyLabel,
  TextField,
  tellFailure,
  useModalExit,
} from "../../kit";

/** Asks for a name right after a chat was begun. The first words behind it land in the message box. */
export function NameThreadModal({ chatId, onClose }: { chatId: ChatId; onClose: () => void }) {
  const rename = useRenameChat();
  const { isExiting, beginExit } = useModalExit(onClose);
  const [name, setName] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  // Focus moves when the closing starts, not after it, so typing can go on at once.
  useEffect(() => {
    if (isExiting) focusComposer();
  }, [isExiting]);
  const title = name.trim();
  const save = async () => {
    // Blank names and a second submit during a running rename end here.
    if (!title || isBusy) return;
    setIsBusy(true);
    // The catch turns a failure into a message, so the await does not reject and the dialog closes
    // either way. That is why isBusy is never set back.
    await rename({ chatId, title }).catch(tellFailure("chat-rename", { chatId }));
    beginExit();
  };
  return (
    <BaseModal
      eyebrow="Chats"
      title="Name this chat"
      description="A short label for what you're working on — you can rename it anytime."
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself and reloading the page.
        event.preventDefault();
        void save();
      }}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy}>
            Skip
          </ModalCancelButton>
          <PrimaryButton type="submit" disabled={isBusy || !title}>
            <SteadyLabel show={isBusy ? "Saving…" : "Save name"} labels={["Save name", "Saving…"]} />
          </PrimaryButton>
        </>
      }
    >
      <TextField label="Name" autoFocus placeholder="e.g. Motion to dismiss research" value={name} onChange={setName} />
    </BaseModal>
  );
}
