import { useCallback, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import type { Id } from "../../../backend/_generated/dataModel";
import type { ChatId } from "../../chat/turn/turn-writers";
import { reportOnly, useShown } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { DeskCenter } from "./desk-center";
import { FileToMatterModal } from "./file-to-matter-modal";
import type { DeskChat } from "./research-home";
import { useDraftsSync } from "./use-drafts-sync";

/** Research that belongs to no matter; the address names its open chat. */
export function DeskScreen() {
  const { activeOrg } = useUser();
  return activeOrg && <Desk key={activeOrg._id} organizationId={activeOrg._id} />;
}

function Desk({ organizationId }: { organizationId: Id<"organizations"> }) {
  const { searchParams } = usePlatform();
  const navigate = useNavigate();
  const { key } = useLocation();
  // Choosing "Research" again leads back to the list.
  const [composingAt, setComposingAt] = useState<string>();
  const [moving, setMoving] = useState<DeskChat>();
  const drafts = useDraftsSync(organizationId);
  const isShown = useShown();
  const openChat = useCallback(
    (chatId?: ChatId) => {
      if (!isShown.current) return;
      setComposingAt(undefined);
      // Replaced, so that Back leaves the desk and does not go through its chats.
      navigate(chatId ? `/desk?chat=${chatId}` : "/desk", { replace: true });
    },
    [navigate, isShown],
  );
  const compose = useCallback(() => setComposingAt(key), [key]);
  return (
    <>
      <DeskCenter
        organizationId={organizationId}
        activeChatId={(searchParams.get("chat") as ChatId | null) ?? undefined}
        onActiveChat={openChat}
        isComposing={composingAt === key}
        onCompose={compose}
        onMove={setMoving}
      />
      {moving && (
        <FileToMatterModal
          organizationId={organizationId}
          chat={moving}
          finishUploads={drafts.finish}
          onFiled={async ({ matterId, chatId }) => {
            await drafts.follow().catch(reportOnly("desk-file-to-matter", { matterId, chatId }));
            // Until the matter's page is there, the desk still misses its chat: it must not lead back to the list.
            isShown.current = false;
            navigate(`/matters/${matterId}?chat=${chatId}`);
          }}
          onClose={() => setMoving(undefined)}
        />
      )}
    </>
  );
}
