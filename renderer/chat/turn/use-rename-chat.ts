import type { OptimisticLocalStore } from "convex/browser";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";

/** Gives a chat another name. It shows at once, on a slow connection too, and goes again when it is refused. */
export const useRenameChat = () => useMutation(backend.chats.renameChat).withOptimisticUpdate(showAtOnce);

function showAtOnce(
  store: OptimisticLocalStore,
  { chatId, title }: FunctionArgs<typeof backend.chats.renameChat>,
): void {
  const chat = store.getQuery(backend.chats.getChat, { chatId });
  if (chat) store.setQuery(backend.chats.getChat, { chatId }, { ...chat, title });
  for (const list of [backend.chats.listChats, backend.chats.listDeskChats]) {
    for (const { args, value } of store.getAllQueries(list)) {
      const renamed = value?.map((row) => (row._id === chatId ? { ...row, title } : row));
      if (renamed) store.setQuery(list, args, renamed as typeof value);
    }
  }
}
