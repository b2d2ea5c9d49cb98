/** How a matter's chats are grouped, searched and summed up in a list. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { plainLetters } from "../../../shared/text/plain-letters";

export type ChatRow = FunctionReturnType<typeof backend.chats.listChats>[number];
export type ChatSummary = FunctionReturnType<typeof backend.chats.listChatSummaries>[number];
export type Work = FunctionReturnType<typeof backend.chats.workbenchStatus>[number];

/** How many chats stand under the favourites until somebody wants them all. */
export const RECENT = { page: 5, embedded: 10 };
const SHOWN_DRAFTS = 2;

export function groupChats(
  chats: readonly ChatRow[],
  { search, most }: { search: string; most: number },
): { favorites: ChatRow[]; recent: ChatRow[]; hasMore: boolean } {
  const needle = plainLetters(search.trim());
  const found = chats.filter((chat) => plainLetters(chat.title ?? "").includes(needle));
  const recent = found.filter((chat) => !chat.favorite);
  const hasMore = !needle && recent.length > most;
  return {
    favorites: found.filter((chat) => chat.favorite),
    recent: hasMore ? recent.slice(0, most) : recent,
    hasMore,
  };
}

export function workLine(work: Work | undefined): string | undefined {
  if (work?.state === "stopped") return "Stopped with items open";
  if (work?.state !== "working") return undefined;
  return work.part && work.part > 1 ? `Working — part ${work.part}` : "Working…";
}

/** What came out of a chat: a few of its drafts, how many more there are, and what was read for them. */
export function outcome(summary: ChatSummary | undefined) {
  const { drafts = [], draftCount = drafts.length, filesReadCount = 0 } = summary ?? {};
  const shown = drafts.slice(0, SHOWN_DRAFTS);
  return {
    drafts: shown.map((filename) => ({ filename, name: filename.replace(/\.[a-z0-9]{2,5}$/i, "") })),
    facts: [
      ...(draftCount > shown.length ? [`+${draftCount - shown.length} more`] : []),
      ...(filesReadCount > 0 ? [`${counted(filesReadCount, "file")} read`] : []),
    ],
  };
}
