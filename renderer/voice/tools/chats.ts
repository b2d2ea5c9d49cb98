/** Opens, names and deletes the chats of a matter. */
import { api as backend } from "../../../backend/_generated/api";
import { chatTitle } from "../../../shared/chats/chat-title";
import { cutText } from "../../../shared/text/cut-text";
import { splitAttachedTail } from "../../chat/message/attached-files";
import { plainText } from "../../chat/message/message-text";
import { chatName } from "../../platform/matter/chat-name";
import { askVoiceConfirm } from "../confirmation/pending";
import { askInChat } from "./ask-in-chat";
import type { Finder } from "./find-client-or-matter";
import { matterAddress } from "./screen-address";
import type { Handlers, ToolAnswer } from "./tool-list";
import { hasSaid, type VoiceWorld } from "./world";

/**
 * Handlers turn spoken names into ids through the finder and answer with an object whose message
 * or note tells the model what to say next. A refusal from the finder is passed on as it is,
 * before anything is changed. Creating and renaming reach the server at once, while the two
 * deletions only put a question on the screen and leave the server call to the `run` callback
 * handed to `askVoiceConfirm`. Where no chat is named for renaming or deleting, the one on the
 * screen is meant.
 */
type ChatTools = "start_new_chat" | "rename_chat" | "delete_chat" | "delete_last_exchange";

const SHOWN_QUESTION_CHARS = 120;
/**
 * The read that finds the question and the read that checks it again use the same limit, so both
 * look at the same stretch of the chat's end.
 */
const LATEST_MESSAGES = 20;
const NOT_LAST = "Something else was asked in this chat since, so nothing was deleted.";
const NO_CHAT = { ok: false, message: "No chat is open. Ask which chat." };

export function createChatTools(
  world: VoiceWorld,
  finder: Finder,
  { start_work }: Handlers<"start_work">,
): Handlers<ChatTools> {
  const { server, screen, go } = world;
  const { records, findMatter, findChat, refuse } = finder;

  /** A chat of a matter by their spoken names. */
  const findNamedChat = async (heard: string, matterHeard: string, verb: "delete" | "rename") => {
    // The matter has to be settled first, since a chat is searched only among the chats of that
    // matter. The result holds either `chat` or `refusal`, and callers tell them apart with
    // `"chat" in found`.
    const match = await findMatter(matterHeard);
    if (match.kind !== "one") return { refusal: await refuse(match, "matter", matterHeard) };
    return findChat(heard, await records.chats(match.row._id), verb);
  };

  /** What was agreed to is done, or fails with a sentence that says what the user can do. */
  const orSay = (work: Promise<unknown>, sentence: string) =>
    work.catch((cause: unknown) => {
      // The sentence takes the place of the server's own message, which stays reachable as the
      // cause.
      throw new Error(sentence, { cause });
    });

  return {
    async start_new_chat({ matter: heard, question }, input): Promise<ToolAnswer> {
      // A question that isn't found in the user's own words is not sent right away: `start_work`
      // shows it and waits for a yes. The chat "new" matches its pattern for new chats, so no
      // existing chat is searched under that name.
      if (question && !hasSaid(world, question)) {
        return start_work({ request: question, matter: heard, chat: "new" }, input);
      }
      const match = await findMatter(heard);
      if (match.kind !== "one") return refuse(match, "matter", heard);
      const { _id: matterId, name } = match.row;
      const title = question ? chatTitle(question) : undefined;
      const chatId = await server.mutation(backend.chats.createChat, { matterId, title });
      // Both ways need the id of the chat, so it is created before the question is put or the page
      // is opened.
      if (question) await askInChat(world, { matterId, chatId, question });
      else go(matterAddress(matterId, { chat: chatId }));
      return {
        ok: true,
        matter: name,
        opened: "a new chat",
        ...(question && { asked: question }),
        note: "Say in one short sentence that the chat is open. From now on what they say goes into that chat.",
      };
    },

    async rename_chat({ title: heardTitle, chat, matter }) {
      // Speech is often written down as a sentence: "Lease review." becomes "Lease review". A
      // title of nothing but "?!" ends up empty and is asked for again.
      const title = heardTitle.replace(/[.!?]+$/, "").trim();
      if (!title) return { ok: false, message: "Ask what to call it." };
      const found = chat ? await findNamedChat(chat, matter, "rename") : undefined;
      if (found && !("chat" in found)) return found.refusal;
      // Without a named chat the spoken matter isn't looked up at all, and the chat on the screen
      // is the one renamed.
      const chatId = found?.chat._id ?? screen().chatId;
      if (!chatId) return NO_CHAT;
      await server.mutation(backend.chats.renameChat, { chatId, title });
      return { ok: true, renamed: title, note: "Say in a few words that it's renamed." };
    },

    async delete_chat({ chat: heard, matter }) {
      const match = await findMatter(matter);
      if (match.kind !== "one") return refuse(match, "matter", matter);
      const matterId = match.row._id;
      const chats = await records.chats(matterId);
      const found = heard ? await findChat(heard, chats, "delete") : undefined;
      if (found && !("chat" in found)) return found.refusal;
      // The open chat counts only if it is among the chats of the matter that was found. With a
      // chat of another matter on the screen, the tool asks instead of deleting it.
      const chat = found?.chat ?? chats.find(({ _id }) => _id === screen().chatId);
      if (!chat) return { ok: false, message: "No chat is open. Ask which chat to delete." };
      askVoiceConfirm({
        title: `Delete "${chatName(chat)}"?`,
        body: "This permanently removes the chat and its full conversation for everyone on the matter.",
        confirmLabel: "Delete chat",
        doneLine: "Done. That chat is deleted.",
        async run() {
          // `chat` was fixed when the question was asked, so moving to another page before saying
          // yes doesn't change which chat is deleted.
          const deletion = server.mutation(backend.chats.deleteChat, { chatId: chat._id });
          await orSay(deletion, "Only the chat's creator or a firm admin can delete it.");
          // The screen is read again here, after the deletion, and left only if it still shows the
          // deleted chat. When the deletion fails, `orSay` throws and the page stays.
          if (screen().chatId === chat._id) go(matterAddress(matterId, { section: "chats" }));
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        chat: chatName(chat),
        note: "A confirm is on screen. Ask in one short sentence whether to delete it; when they say yes or no, call confirm.",
      };
    },

    async delete_last_exchange() {
      const { chatId } = screen();
      if (!chatId) return NO_CHAT;
      const messages = await server.query(backend.chats.tail, { chatId, limit: LATEST_MESSAGES });
      // An answer that is still being written would belong to the exchange to be deleted, so one
      // streaming message among those read is enough to refuse.
      if (messages.some(({ status }) => status === "streaming")) {
        return { ok: false, message: "That chat is still working. Say it has to finish or be stopped first." };
      }
      // The exchange begins at the last message of the user. Its id is what `run` compares later
      // and what the server gets.
      const question = messages.findLast(({ role }) => role === "user");
      if (!question) return { ok: false, message: "There's nothing in this chat to delete." };
      const text = splitAttachedTail(plainText(question.content)).body.trim();
      // A question of 120 characters is shown whole; one of 121 is cut and gets an ellipsis. If
      // only attachments were sent, the text is empty and the body leaves out the sentence that
      // quotes it.
      const shown = text.length > SHOWN_QUESTION_CHARS ? `${cutText(text, SHOWN_QUESTION_CHARS)}…` : text;
      askVoiceConfirm({
        title: "Delete the last exchange?",
        body: `This removes your last question and Tolvo's reply from the chat for everyone on the matter, and Tolvo won't remember them. Any documents it made stay on the matter.${shown && ` The question: "${shown}"`}`,
        confirmLabel: "Delete",
        doneLine: "Done. That exchange is gone.",
        async run() {
          // Whatever was asked since would go too, and nobody has agreed to that.
          const now = await server.query(backend.chats.tail, { chatId, limit: LATEST_MESSAGES });
          // Comparing ids also catches the case where the question is gone by now: the lookup then
          // gives another id or undefined, and nothing is deleted.
          if (now.findLast(({ role }) => role === "user")?._id !== question._id) throw new Error(NOT_LAST);
          const deletion = server.mutation(backend.chats.restartFromMessage, { messageId: question._id });
          await orSay(deletion, "That exchange couldn't be deleted.");
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        note: "A confirm is on screen. Ask in one short sentence whether to delete the last question and reply; when they say yes or no, call confirm.",
      };
    },
  };
}
