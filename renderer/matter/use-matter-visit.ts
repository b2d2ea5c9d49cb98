/** What goes on while a matter is open: the document beside it, the user's presence, and chats left blank. */
import { useMutation } from "convex/react";
import { useCallback, useEffect, useRef, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";
import { reportOnly, useLatest } from "../kit";
import { sectionFromParams } from "../platform/matter-view";
import type { OpenDocument } from "../platform/open-document";
import { usePlatform } from "../platform/platform";

const PRESENCE_BEAT_MS = 10_000;

/** Older links name the section by another parameter. */
export function useFormerAddress(): void {
  const platform = usePlatform();
  const { searchParams } = platform;
  const former = searchParams.get("drawer");
  const latest = useLatest(() => {
    const section = sectionFromParams(searchParams) ?? null;
    platform.setSearchParamsBatch({ section, drawer: null }, { replace: true });
  });
  useEffect(() => {
    if (former) latest.current();
  }, [former, latest]);
}

/** The document beside the chat; the address can ask for one once. */
export function useCitedPlace() {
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

/** The captured web page beside the matter's page. One thing is read at a time, so a document takes its place. */
export function useWebPage(document: ReturnType<typeof useCitedPlace>) {
  const [id, setId] = useState<Id<"investigationResults">>();
  if (document.place && id) setId(undefined);
  const open = (resultId: Id<"investigationResults">) => {
    document.close();
    setId(resultId);
  };
  return { id, open, close: () => setId(undefined) };
}

export function usePresence(matterId: MatterId, chatId: ChatId | undefined, isKnown: boolean): void {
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
export function useBlankChatDiscard(matterId: MatterId, chatId: ChatId | undefined): void {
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
