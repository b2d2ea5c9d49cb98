/** Lets the others on a matter see that this person has it open, and which chat. */
import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";

const PRESENCE_BEAT_MS = 10_000;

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
