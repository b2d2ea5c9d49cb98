/*
 * Gathers a matter's chats, their summaries, work states and typing users, and returns them as
 * lookups by chat id along with the actions on a chat. The live list first passes through
 * useGliding, then local stars are laid over it.
 */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { ChatId } from "../../chat/turn/turn-writers";
import type { MatterId } from "../../chat/turn/use-matter-send";
import { useRenameChat } from "../../chat/turn/use-rename-chat";
import { swapView, tellFailure } from "../../kit";
import { mayAsk } from "../../platform/matter/matter-rights";
import type { ChatRow } from "./chat-rules";

export type MatterChats = ReturnType<typeof useMatterChats>;

/** The matter's chats with what is known about each, and what can be done with them. */
export function useMatterChats(matterId: MatterId) {
  const listed = useGliding(useQuery(backend.chats.listChats, { matterId }));
  const summaries = useQuery(backend.chats.listChatSummaries, { matterId });
  const states = useQuery(backend.chats.workbenchStatus, { matterId });
  const present = useQuery(backend.matterPresence.list, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const create = useMutation(backend.chats.createChat);
  const toggle = useMutation(backend.chats.toggleFavorite);
  const rename = useRenameChat();
  const archive = useMutation(backend.chats.setChatArchived);
  const remove = useMutation(backend.chats.deleteChat);

  /** What the user has starred here shows at once, and stays until the backend refuses it. */
  const [starred, setStarred] = useState<Readonly<Record<ChatId, boolean>>>({});
  const star = (chatId: ChatId, isOn: boolean) => swapView(() => setStarred((now) => ({ ...now, [chatId]: isOn })));
  // A local false wins as well, since ?? passes over only null and undefined: a chat starred in
  // the backend but unstarred here shows as unstarred.
  const chats = useMemo(
    () => listed?.map((chat) => ({ ...chat, favorite: starred[chat._id] ?? chat.favorite })),
    [listed, starred],
  );
  return {
    chats,
    hasAccess: access !== undefined,
    mayAsk: mayAsk(access),
    // Undefined means either still loading or no summary for this chat.
    summaryOf: (chatId: ChatId) => summaries?.find((summary) => summary.chatId === chatId),
    workOf: (chatId: ChatId) => states?.find((state) => state.chatId === chatId),
    // The user's own entry is skipped; if several others type in the chat, the last one listed is
    // named.
    typingIn: (chatId: ChatId) =>
      present?.findLast((person) => !person.isSelf && person.typingInChatId === chatId)?.displayName,
    create: (title?: string) => create({ matterId, title }),
    // The row carries the star as it was shown at the press, so a refusal can put exactly that
    // value back.
    toggleFavorite: ({ _id: chatId, favorite }: ChatRow) => {
      star(chatId, !favorite);
      toggle({ chatId }).catch((error) => {
        tellFailure("chat-favorite", { chatId })(error);
        star(chatId, favorite);
      });
    },
    rename: (chatId: ChatId, title: string) =>
      void rename({ chatId, title }).catch(tellFailure("chat-rename", { chatId })),
    setArchived: (chatId: ChatId, archived: boolean) =>
      void archive({ chatId, archived }).catch(tellFailure("chats", { action: "setChatArchived" })),
    // Hands its promise to the caller, who has to deal with a failure; rename and setArchived
    // report theirs themselves.
    remove: (chatId: ChatId) => remove({ chatId }),
  };
}

/** The live list; when a chat leaves it, the others glide together. */
function useGliding(live: ChatRow[] | undefined): ChatRow[] | undefined {
  const [shown, setShown] = useState(live);
  useEffect(() => {
    // From A, B, C to A, C the loss of B goes through swapView; a mere addition is set directly.
    const left = new Set(live?.map(({ _id }) => _id));
    const hasLost = shown?.some(({ _id }) => !left.has(_id));
    // Setting shown runs the effect again, and this ends the round.
    if (live === shown) return;
    if (hasLost) swapView(() => setShown(live));
    else setShown(live);
  }, [live, shown]);
  // On the first load shown is still undefined, so the live list is drawn without waiting for the
  // effect.
  return shown ?? live;
}
