import { useCallback, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import type { ChatId } from "../../chat/turn/turn-writers";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { DeskCenter } from "./desk-center";
import { FileToMatterModal } from "./file-to-matter-modal";
import type { DeskChat } from "./research-home";

/** Research that belongs to no matter; the address names its open chat. */
export function DeskScreen() {
  const { activeOrg } = useUser();
  const { searchParams } = usePlatform();
  const navigate = useNavigate();
  const { key } = useLocation();
  // Choosing "Research" again leads back to the list.
  const [composingAt, setComposingAt] = useState<string>();
  const [moving, setMoving] = useState<DeskChat>();
  const openChat = useCallback(
    (chatId?: ChatId) => {
      setComposingAt(undefined);
      // Replaced, so that Back leaves the desk and does not go through its chats.
      navigate(chatId ? `/desk?chat=${chatId}` : "/desk", { replace: true });
    },
    [navigate],
  );
  if (!activeOrg) return null;
  return (
    <>
      <DeskCenter
        key={activeOrg._id}
        organizationId={activeOrg._id}
        activeChatId={(searchParams.get("chat") as ChatId | null) ?? undefined}
        onActiveChat={openChat}
        isComposing={composingAt === key}
        onCompose={() => setComposingAt(key)}
        onMove={setMoving}
      />
      {moving && (
        <FileToMatterModal organizationId={activeOrg._id} chat={moving} onClose={() => setMoving(undefined)} />
      )}
    </>
  );
}
