/**
 * When a reply counts as cut off: after 3 minutes without a sign of life, or 15 while it waits for somebody's answer.
 */
import type { Doc } from "../../_generated/dataModel";

type Message = Doc<"chatMessages">;

/** How long a reply may show no sign of life before it counts as dead; an open question may wait for longer. */
export const SILENCE_MS = 3 * 60_000;
const SILENCE_WHILE_ASKING_MS = 15 * 60_000;

export const silenceEndsAt = (message: Message) =>
  (message.liveAt ?? message._creationTime) + (message.awaitingUser ? SILENCE_WHILE_ASKING_MS : SILENCE_MS);

export const isLive = (message: Message, now = Date.now()) =>
  message.status === "streaming" && silenceEndsAt(message) > now;
