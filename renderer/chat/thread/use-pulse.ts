/** When users are asked to rate Tolvo: after they saw the answer to their question finish, once a window at most. */
import { useMutation } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { reportOnly } from "../../kit";
import type { ChatMessage } from "../message/message-text";
import type { ChatId } from "../turn/turn-writers";
import { watchedReply } from "./running-reply";

/** Once a window, whatever the backend would say. */
let pulseAskedThisSession = false;

/** What the backend wants back with the rating; it is there while the user is asked how the answer was. */
export type Pulse = { trigger?: string };

export function usePulse(
  chatId: ChatId,
  messages: ChatMessage[] | undefined,
  viewerId: string | undefined,
): { pulse: Pulse | undefined; close: () => void } {
  const noteTurn = useMutation(backend.pulse.noteTurn);
  const [pulse, setPulse] = useState<Pulse>();
  const seen = useRef<Pick<ChatMessage, "_id" | "status">>(undefined);
  useEffect(() => {
    const before = seen.current;
    const newest = watchedReply(messages, before);
    seen.current = newest;
    const hasFinished = newest?.role === "assistant" && newest.status === "complete";
    if (!hasFinished || before?._id !== newest._id || before.status !== "streaming") return;
    if (pulseAskedThisSession || !viewerId) return;
    if (messages?.findLast((message) => message.role === "user")?.authorUserId !== viewerId) return;
    const { content } = newest;
    const producedDocument = Array.isArray(content) && content.some((block) => block.type === "document");
    noteTurn({ chatId, producedDocument }).then(
      ({ ask, trigger }) => {
        if (!ask) return;
        pulseAskedThisSession = true;
        setPulse({ trigger });
      },
      reportOnly("pulse-note", { chatId }),
    );
  }, [chatId, messages, viewerId, noteTurn]);
  // Whoever goes on asking has no mind for a rating.
  const question = messages?.findLast(({ role }) => role === "user")?._id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new question takes it away
  useEffect(() => setPulse(undefined), [question]);
  return { pulse, close: () => setPulse(undefined) };
}
