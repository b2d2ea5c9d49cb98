/** The words on their way to a chat, as far as they were heard, and the chat that they were begun in. */
import { feedbackFormOpen } from "../../chat/feedback/feedback-store";
import { notify } from "../../kit";
import { voiceConfirmOpen } from "../confirmation/pending";
import { type ChatInbox, chatSpeaker } from "../reading/read-aloud";

/** The words belong to what is asked on the screen, not to the chat behind it. */
export const voiceTakesWords = (): boolean => voiceConfirmOpen() || feedbackFormOpen();

const hasLeft = ({ chatId }: ChatInbox): boolean => chatId !== undefined && chatId !== chatSpeaker.inbox()?.chatId;
const ELSEWHERE = "Your words wait in the chat in which you began them.";
export const whereWordsWait = (inbox: ChatInbox): string =>
  hasLeft(inbox) ? ELSEWHERE : "Your words wait in the message box.";

/** Puts words into a chat's message box. Whoever has left that chat doesn't see them arrive, and is told. */
export function keepIn(inbox: ChatInbox, words: string): boolean {
  if (hasLeft(inbox)) notify(ELSEWHERE);
  return inbox.keep(words);
}

export function createHeardWords(isAboutScreen: () => boolean) {
  /** `isTorn` when the end of it was never heard. */
  let heard: { text: string; turnId: string; isTorn?: true }[] = [];
  /** What is still being said, and since when its words arrive. */
  let partial = "";
  let begun: { turnId: string; at: number; chat?: ChatInbox | undefined } = { turnId: "", at: 0 };
  /** The same words as a lost connection heard them: they stand until as many have come again. */
  let before = "";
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
  const unfinished = () => (partial.length < before.length ? before : partial);
  const finishPartial = () => {
    partial = "";
    before = "";
  };
  /** Nobody finishes what was being said: the next words follow it instead of taking its place. */
  const tear = () => {
    const words = unfinished();
    const left = leftChat(begun.turnId);
    if (words && left) keepIn(left, words);
    else if (words && inbox() && !isAboutScreen()) heard.push({ text: words, turnId: begun.turnId, isTorn: true });
    finishPartial();
  };
  /** A turn has words for the first time: others than the last one's, or the same again. */
  const beginTurn = (turnId: string) => {
    if (begun.turnId === turnId) return;
    if (before) begun = { ...begun, turnId };
    else {
      tear();
      begun = { turnId, at: Date.now(), chat: inbox() };
    }
  };
  const text = () => heard.map((words) => words.text).join(" ");
  const forget = () => {
    heard = [];
    finishPartial();
  };

  return {
    inbox,
    leftChat,
    text,
    textSoFar: () => `${text()} ${unfinished()}`,
    count: () => heard.length,
    isUnfinished: () => unfinished() !== "",
    /** What is said from now on is meant for the chat on the screen. */
    beginHere(): void {
      begunIn = chatSpeaker.inbox();
      begunIn?.begin?.();
    },
    hearPartial(words: string, turnId: string): void {
      beginTurn(turnId);
      partial = words;
    },
    /** The connection is lost, and the next one hears from its beginning what was being said. */
    comesAgain(): void {
      before = unfinished();
      partial = "";
    },
    /** The turn is heard to its end. Answers with when its first words arrived. */
    finish(turnId: string): number {
      beginTurn(turnId);
      finishPartial();
      return begun.at;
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
