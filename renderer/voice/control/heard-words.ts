/** The words on their way to a chat, as far as they were heard, and the chat that they were begun in. */
import { feedbackFormOpen } from "../../chat/feedback/feedback-store";
import { voiceConfirmOpen } from "../confirmation/pending";
import { type ChatInbox, chatSpeaker } from "../reading/read-aloud";

/** The words belong to what is asked on the screen, not to the chat behind it. */
export const voiceTakesWords = (): boolean => voiceConfirmOpen() || feedbackFormOpen();

export function createHeardWords() {
  /** `isTorn` when the end of it was never heard. */
  let heard: { text: string; turnId: string; isTorn?: true }[] = [];
  /** What is still being said, and since when. */
  let partial = "";
  let begun: { turnId: string; at: number; chat?: ChatInbox | undefined } = { turnId: "", at: 0 };
  let begunIn: ChatInbox | undefined;

  /** Words stay with the chat in which they were begun: the next one may be another client's. */
  const inbox = (): ChatInbox | undefined => {
    const now = chatSpeaker.inbox();
    return begunIn?.chatId && begunIn.chatId !== now?.chatId ? begunIn : now;
  };
  /** The chat in which the turn was begun, when the user has begun to talk elsewhere before its words were there. */
  const leftChat = (turnId: string): ChatInbox | undefined => {
    const { chat } = begun;
    return turnId === begun.turnId && chat?.chatId && chat.chatId !== inbox()?.chatId ? chat : undefined;
  };
  /** Nobody finishes what was being said: the next words follow it instead of taking its place. */
  const tear = () => {
    const left = leftChat(begun.turnId);
    if (partial && left) left.keep(partial);
    else if (partial && inbox() && !voiceTakesWords())
      heard.push({ text: partial, turnId: begun.turnId, isTorn: true });
    partial = "";
  };
  const text = () => heard.map((words) => words.text).join(" ");
  const forget = () => {
    heard = [];
    partial = "";
  };

  return {
    inbox,
    leftChat,
    text,
    textSoFar: () => `${text()} ${partial}`,
    count: () => heard.length,
    isUnfinished: () => partial !== "",
    /** What is said from now on is meant for the chat on the screen. */
    beginHere(): void {
      begunIn = chatSpeaker.inbox();
    },
    hearPartial(words: string, turnId: string): void {
      if (begun.turnId !== turnId) {
        tear();
        begun = { turnId, at: Date.now(), chat: inbox() };
      }
      partial = words;
    },
    /** The turn is heard to its end. Answers with when it was begun. */
    finish(turnId: string): number {
      if (begun.turnId !== turnId) tear();
      partial = "";
      return begun.turnId === turnId ? begun.at : Date.now();
    },
    add: (words: string, turnId: string) => void heard.push({ text: words, turnId }),
    tear,
    forget,
    take() {
      const taken = {
        text: text(),
        turnIds: heard.map(({ turnId }) => turnId),
        isWhole: heard.every(({ isTorn }) => !isTorn),
      };
      forget();
      return taken;
    },
  };
}
