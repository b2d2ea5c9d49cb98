/** Hands longer work to a chat: of a matter, or of nobody's when no matter fits. The user agrees to the place first. */
import { cutText } from "../../../shared/text/cut-text";
import { chatName } from "../../platform/matter/chat-name";
import { setPendingDeskAsk } from "../../platform/matter/pending-ask";
import { askVoiceConfirm } from "../confirmation/pending";
import type { Finder } from "./find-client-or-matter";
import { launchWork } from "./launch-work";
import { endSentence } from "./records";
import type { Handlers, ToolAnswer } from "./tool-list";
import { hasSaid, type VoiceWorld } from "./world";

/**
 * The matter is settled first, then the chat within it, and the pair is put to the user as a
 * question; work starts only in the `run` callback of that question. When the words and the screen
 * give no matter, the same question is asked for the Quick Desk instead. If the user wants another
 * place, `start_work` is called again and goes through all the steps anew.
 */
const SHOWN_CHARS = 220;
/**
 * Matches "new", "a fresh chat" or "another one". The word boundary keeps a title such as "Newton
 * lease" out, which is then searched as a name.
 */
const WANTS_NEW_CHAT = /^(?:a\s+)?(?:new|fresh|another)\b/i;

export function createWorkTool(world: VoiceWorld, finder: Finder): Handlers<"start_work"> {
  const { screen, go } = world;
  const { records, findMatter, findChat, refuse } = finder;
  /** What the user hasn't said they must be able to read to its end. */
  const shown = (request: string): string =>
    `“${request.length > SHOWN_CHARS && hasSaid(world, request) ? `${cutText(request, SHOWN_CHARS)}…` : request}”`;

  const offerDesk = (request: string, organizationId: string): ToolAnswer => {
    askVoiceConfirm({
      tone: "primary",
      title: "Ask on your Quick Desk?",
      body: `${shown(request)} isn’t tied to a matter, so it goes to your Quick Desk. To put it on a matter, say which one.`,
      confirmLabel: "Start",
      doneLine: "On it. The answer will appear on your Quick Desk.",
      async run() {
        // The request is stored before the page changes, so that it is already waiting when the
        // desk opens.
        setPendingDeskAsk(organizationId, request);
        go("/desk");
      },
    });
    return {
      ok: true,
      awaiting: "confirm",
      where: "Quick Desk",
      note: "A confirm is on screen: this work would go to the Quick Desk. Ask in one short sentence whether to start it there; when they answer, call confirm. If they name a matter, call start_work again with it.",
    };
  };

  return {
    async start_work({ request, matter: heard, chat: chatHeard }) {
      const organizationId = world.organizationId();
      if (!request) return { ok: false, message: "No request was given." };
      if (!organizationId) return { ok: false, message: "No firm is open." };
      // With no matter named and neither a matter nor a client on the screen, there is nothing to
      // search for, and the work is offered to the desk directly.
      const isAboutMatter = heard !== "" || screen().matterId !== undefined || screen().clientId !== undefined;
      const match = isAboutMatter ? await findMatter(heard) : undefined;
      // Only a tie is asked back. A name that fits no matter falls through to the desk offer,
      // whose text invites the user to say a matter.
      if (match?.kind === "tie") return refuse(match, "matter", heard);
      if (match?.kind !== "one") return offerDesk(request, organizationId);

      const { _id: matterId, name } = match.row;
      const chats = await records.chats(matterId);
      // A chat that was named but not found ends the call with a refusal; it doesn't turn into a
      // new chat. Words for a new chat skip the search.
      const named = chatHeard && !WANTS_NEW_CHAT.test(chatHeard) ? await findChat(chatHeard, chats, "use") : undefined;
      if (named && !("chat" in named)) return named.refusal;
      // The open chat is taken only if no chat was mentioned and it belongs to the chosen matter.
      // Otherwise `chat` stays undefined, which means a new one.
      const open = chatHeard ? undefined : chats.find(({ _id }) => _id === screen().chatId);
      const chat = named?.chat ?? open;
      const others = chats
        .filter((other) => other !== chat)
        .slice(0, 3)
        .map(chatName);
      const where = chat ? `the “${chatName(chat)}” chat` : "a new chat";
      // With a chat chosen and two others, this reads "A, B, or a new chat". Without one, a new
      // chat is already the offer, so only "A, B" is listed.
      const names = others.join(", ") + (chat ? ", or a new chat" : "");
      const hint = endSentence(`To use another, say its name: ${names}`);
      askVoiceConfirm({
        tone: "primary",
        title: chat ? `Ask in “${chatName(chat)}”?` : `Ask in a new chat on ${name}?`,
        body: `${shown(request)} goes to ${where} on ${name}.${others.length > 0 ? ` ${hint}` : ""}`,
        confirmLabel: "Start",
        doneLine: `On it. The answer will appear in ${where}.`,
        async run() {
          // The launch isn't awaited, so `run` ends at once and the spoken line need not wait for
          // the work.
          void launchWork(world, { matterId, matterName: name, request, chatId: chat?._id });
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        matter: name,
        chat: chat ? chatName(chat) : "a new chat",
        otherChats: others,
        note: "A confirm is on screen showing the matter and chat this work will go into. Ask in one short sentence whether to start it there; when they answer, call confirm. If they want another matter or chat, call start_work again with it.",
      };
    },
  };
}
