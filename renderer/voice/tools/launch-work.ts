/** Work asked for aloud: a chat does it, and the user hears when it is done, or still runs after four minutes. */
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { chatTitle } from "../../../shared/chats/chat-title";
import { cutText } from "../../../shared/text/cut-text";
import { splitAttachedTail } from "../../chat/message/attached-files";
import { answerText, type ChatMessage, plainText } from "../../chat/message/message-text";
import { errKind, reportCaught } from "../../kit";
import { vlog } from "../voice-log";
import { askInChat } from "./ask-in-chat";
import { turnSettledFor } from "./turn-settled";
import { pass } from "./wait-until";
import type { VoiceWorld } from "./world";

const ASK_WAIT_MS = 240_000;
const ANSWER_CHARS = 1500;
/** The reply is stored a moment after its turn has ended. */
const STORED_MS = 10_000;
const LOOK_MS = 500;
const LATEST_MESSAGES = 20;

export type Work = { matterId: Id<"projects">; matterName: string; request: string; chatId?: Id<"chats"> };

/** Has a matter's chat do the work, and tells the conversation when it is done. Never fails: it says what went wrong. */
export async function launchWork(world: VoiceWorld, work: Work): Promise<void> {
  const { matterId, matterName, request } = work;
  const startedAt = performance.now();
  const leftMs = () => Math.max(0, startedAt + ASK_WAIT_MS - performance.now());
  const tell = (how: string) => world.deliver(`(Your work on "${request}" ${how})`);
  // A short turn may be over before its question is known to have been sent.
  let settled = turnSettledFor(matterId, ASK_WAIT_MS);
  vlog("work-start", { request: request.length, navigated: world.screen().matterId !== matterId });

  let question: AskedQuestion;
  try {
    question = await ask(world, work);
  } catch (error) {
    reportCaught("voice-work", errKind(error));
    return tell("could not be started and nothing was sent. Tell the user.");
  }
  try {
    while (await settled) {
      // Another turn of the matter may have ended.
      settled = turnSettledFor(matterId, leftMs());
      const answer = await findAnswer(world, question);
      if (!answer) continue;
      vlog("work-settled", { done: true, ms: Math.round(performance.now() - startedAt) });
      const text = cutText(answerText(answer.content).trim(), ANSWER_CHARS);
      // The chat on the screen reads its answers aloud: a summary would speak into them.
      const whatToSay =
        world.screen().chatId === question.chatId
          ? "The chat is reading it to the user. Say nothing."
          : "Give the user a short spoken summary, in the first person, and say the full answer is in the chat.";
      return tell(
        text
          ? `is done. The result: ${text}\n\n${whatToSay}`
          : `is done. Tell the user, in the first person, that the answer is in the ${matterName} chat on screen.`,
      );
    }
  } catch (error) {
    reportCaught("voice-work", errKind(error));
    return tell(`is done; the answer is in the ${matterName} chat.`);
  }
  vlog("work-settled", { done: false, ms: Math.round(performance.now() - startedAt) });
  tell(
    `is still running after a few minutes. Tell the user, in the first person, that the answer will appear in the ${matterName} chat.`,
  );
}

type AskedQuestion = { chatId: Id<"chats">; text: string; before: ReadonlySet<string> };

async function ask(world: VoiceWorld, { matterId, request, chatId: chosen }: Work): Promise<AskedQuestion> {
  const title = chatTitle(request);
  const chatId = chosen ?? (await world.server.mutation(backend.chats.createChat, { matterId, title }));
  const earlier = await latestMessages(world, chatId);
  await askInChat(world, { matterId, chatId, question: request });
  return { chatId, text: request, before: new Set(earlier.map(({ _id }) => _id)) };
}

const latestMessages = (world: VoiceWorld, chatId: string): Promise<ChatMessage[]> =>
  world.server.query(backend.chats.tail, { chatId, limit: LATEST_MESSAGES });

/** The finished reply to this very question. */
async function findAnswer(
  world: VoiceWorld,
  { chatId, text, before }: AskedQuestion,
): Promise<ChatMessage | undefined> {
  for (let waited = 0; waited < STORED_MS; waited += LOOK_MS) {
    const messages = (await latestMessages(world, chatId)).filter(({ _id }) => !before.has(_id));
    const asked = messages.findIndex(
      ({ role, content }) => role === "user" && splitAttachedTail(plainText(content)).body.trim() === text,
    );
    const answer = asked < 0 ? undefined : messages.slice(asked).findLast(({ role }) => role === "assistant");
    if (answer && answer.status !== "streaming") return answer;
    await pass(LOOK_MS);
  }
  return undefined;
}
