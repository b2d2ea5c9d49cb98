/*
 * Works out the banner's state from the matter's documents, its active uploads and the running
 * reply, and offers a way to go ahead without waiting for imports. The agent keeps that choice for
 * each chat and is asked for it again when the chat changes or a reply starts or ends. A copy is
 * held here, so that the banner follows a click before the agent has answered.
 */
import { useEffect, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { isActive } from "../../files/uploads";
import { useUploads } from "../../files/uploads/use-uploads";
import { reportOnly, tellFailure } from "../../kit";
import { useCorpusLite } from "../../platform/matter/lite-docs";
import { usePlatform } from "../../platform/platform";
import { type ImportBanner, importBannerState } from "./import-banner";
import type { LiveChat } from "./use-live-chat";

/** The banner over the composer, and the way to start without what is still being read. */
export function useImportBanner(
  matterId: Id<"projects">,
  { chatId, streaming }: LiveChat,
): { banner: ImportBanner | undefined; proceed: () => void } {
  const { agent } = usePlatform();
  const { rows: documents } = useCorpusLite(matterId);
  // The id of the chat the choice was made in, not a flag: after a switch from chat A to chat B it
  // no longer matches, so A's choice does not count in B while the agent is being asked.
  const [overridden, setOverridden] = useState<string>();
  const uploading = useUploads(matterId).filter(isActive).length;
  const isStreaming = streaming !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn that ends may have taken the choice back
  useEffect(() => {
    if (!chatId) return;
    // An answer that arrives after the chat or the streaming state has changed is dropped, or it
    // could overwrite the newer one.
    let isCurrent = true;
    agent
      .importOverrideActive(chatId)
      .then(
        (isActive) => isCurrent && setOverridden(isActive ? chatId : undefined),
        reportOnly("import-override", { chatId }),
      );
    return () => {
      isCurrent = false;
    };
  }, [agent, chatId, isStreaming]);
  const banner = importBannerState({
    documents,
    streaming: isStreaming,
    streamingContent: streaming?.content,
    canProceed: chatId !== undefined,
    uploading,
    overrideActive: chatId !== undefined && overridden === chatId,
  });
  const proceed = () => {
    if (!chatId) return;
    setOverridden(chatId);
    agent.proceedWithImports(chatId).catch((error) => {
      setOverridden(undefined);
      tellFailure("import-proceed", { chatId })(error);
    });
  };
  return { banner, proceed };
}
