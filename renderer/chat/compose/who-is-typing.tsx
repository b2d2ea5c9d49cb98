/** Which colleagues are typing in this chat, and how they learn that the user is. */
import { useMutation, useQuery } from "convex/react";
import { useRef } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { ChatId } from "../turn/turn-writers";
import type { MatterId } from "../turn/use-matter-send";

export function TypingLine({ matterId, chatId }: { matterId: MatterId; chatId?: ChatId }) {
  const present = useQuery(backend.matterPresence.list, { matterId });
  // The user's own entry is left out, and without a chat id nobody matches, not even a person
  // whose typingInChatId is undefined as well.
  const names = (present ?? [])
    .filter((person) => !person.isSelf && chatId && person.typingInChatId === chatId)
    .map((person) => person.displayName);
  if (names.length === 0) return null;
  return (
    <p className="animate-wait pb-1.5 text-small text-muted">
      {names.join(", ")} {names.length === 1 ? "is" : "are"} typing…
    </p>
  );
}

const TYPING_BEAT_MS = 2000;

export function useTypingBeat(matterId: MatterId, chatId: ChatId | undefined): () => void {
  const beat = useMutation(backend.matterPresence.heartbeat);
  const lastAt = useRef(0);
  return () => {
    if (!chatId || Date.now() - lastAt.current < TYPING_BEAT_MS) return;
    // Noted before the call is answered, so keys pressed meanwhile send no second beat, and a
    // failed beat is not repeated at once. After a beat at 10,000 a key at 11,900 is passed over
    // and one at 12,000 sends the next.
    lastAt.current = Date.now();
    beat({ matterId, chatId, typingInChatId: chatId }).catch(() => {}); // Others just don't see the typing.
  };
}
