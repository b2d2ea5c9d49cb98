/** The address from which a document of a matter is shown or played, asked for anew after a lost connection. */
import { useAction } from "convex/react";
import { useEffect, useState } from "react";
import { api } from "../../backend/_generated/api";
import { errKind, reportCaught, useLatest } from "../kit";
import { usePlatform } from "../platform/platform";
import { onReconnect } from "../platform/session/connection-health";
import type { DocumentId } from "./document-record";

type DownloadUrl = {
  /** Undefined while it is on its way, null when there is none. */
  url: string | null | undefined;
  /** When a signed address stops working; fetched bytes never do. */
  expiresAt?: number;
};

/**
 * An address to show a document from. "materialize" fetches the whole file into the window, "stream" hands out the
 * signed address itself; a new `refreshEpoch` asks for a fresh one. What a lost connection kept away comes with the next.
 */
export function useDownloadUrl(
  documentId: DocumentId,
  rendition = false,
  refreshEpoch = 0,
  mode: "materialize" | "stream" = "materialize",
): DownloadUrl {
  const requestOriginal = useAction(api.storage.requestDownloadUrl);
  const requestRendition = useAction(api.storage.requestRenditionUrl);
  const { resolveFileUrl } = usePlatform();
  const tools = useLatest({ requestOriginal, requestRendition, resolveFileUrl });
  const [found, setFound] = useState<DownloadUrl>({ url: undefined });
  const [attempt, setAttempt] = useState(0);
  const isMissing = found.url === null;
  useEffect(() => (isMissing ? onReconnect(() => setAttempt((count) => count + 1)) : undefined), [isMissing]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new epoch or attempt asks for a fresh address
  useEffect(() => {
    let isStale = false;
    let local: string | undefined;
    setFound({ url: undefined });
    const load = async (): Promise<DownloadUrl> => {
      const { requestOriginal, requestRendition, resolveFileUrl } = tools.current;
      const answer: { downloadUrl?: string; expiresInSeconds?: number } = rendition
        ? await requestRendition({ documentId, soft: true })
        : await requestOriginal({ documentId });
      if (!answer.downloadUrl) return { url: null };
      if (mode === "stream") {
        const { expiresInSeconds } = answer;
        const expiresAt = expiresInSeconds === undefined ? {} : { expiresAt: Date.now() + expiresInSeconds * 1000 };
        return { url: answer.downloadUrl, ...expiresAt };
      }
      if (isStale) return { url: null };
      local = await resolveFileUrl(answer.downloadUrl);
      if (isStale) URL.revokeObjectURL(local);
      return { url: local };
    };
    load().then(
      (next) => isStale || setFound(next),
      (error) => {
        if (isStale) return;
        reportCaught("file-url", errKind(error), { documentId });
        setFound({ url: null });
      },
    );
    return () => {
      isStale = true;
      if (local) URL.revokeObjectURL(local);
    };
  }, [documentId, rendition, refreshEpoch, attempt, mode, tools]);
  return found;
}
