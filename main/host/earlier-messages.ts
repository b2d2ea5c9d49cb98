/** A chat's earlier messages as the engine takes them up again: plain text, whole messages only. */
import type { ConvexHttpClient } from "convex/browser";
import type { FunctionReturnType } from "convex/server";
import { api } from "../../backend/_generated/api";
import { byTeammate } from "../../shared/chats/by-teammate";
import type { EngineMessage } from "../agent/conversation";
import { createFenceId, fenceUntrustedContent, UNTRUSTED_OUTPUT_DEFAULT_GUIDANCE } from "../agent/fence";
import { estimateContextTokens } from "../agent/history/estimate";

type StoredMessage = FunctionReturnType<typeof api.chats.listMessages>[number];

/** So many at a time; of long messages the server gives fewer. */
const PAGE = 100;

/** Stands in for a history that could not be read: an assistant that takes it for empty would deny what was said. */
export const UNREAD_HISTORY: EngineMessage = {
  role: "user",
  content:
    "[System: The earlier messages of this conversation could not be read, so you don't know them. Say so to the user before you answer anything that may rest on them.]",
};

type Asked = {
  chatId: string;
  message: string;
  contextTokens: number;
  /** The secret of the session's fences. */
  fenceNonce: string;
};

/** What was said in the chat before this message, as far back as the model's window reaches. */
export async function readHistory(
  client: Pick<ConvexHttpClient, "query">,
  { chatId, message, contextTokens, fenceNonce }: Asked,
): Promise<EngineMessage[]> {
  const rows: StoredMessage[] = [];
  let cursor: string | null = null;
  let tokens = 0;
  while (tokens <= contextTokens) {
    const found: FunctionReturnType<typeof api.chats.listMessagesPage> = await client.query(
      api.chats.listMessagesPage,
      { chatId, paginationOpts: { numItems: PAGE, cursor } },
    );
    rows.unshift(...found.page.toReversed());
    if (found.isDone) break;
    tokens += estimateContextTokens(toHistory(found.page, ""));
    cursor = found.continueCursor;
  }
  const me = rows.length > 1 ? await client.query(api.users.me, {}) : null;
  return toHistory(rows, message, me ? { userId: me._id, fenceNonce } : undefined);
}

/** With its reader, what others have asked in the chat stands there as theirs: it speaks for nobody else. */
export function toHistory(
  rows: readonly StoredMessage[],
  message: string,
  reader?: { userId: string; fenceNonce: string },
): EngineMessage[] {
  const history = rows
    .filter(isReplayable)
    .flatMap((row) => {
      const { authorUserId, authorName, byGuest } = row;
      const messages = messagesOf(row.role === "user" ? "user" : "assistant", row.content);
      if (!reader || authorUserId === reader.userId) return messages;
      if (byGuest) return messages.map((each) => asGuests(each, authorName, reader.fenceNonce));
      return authorUserId ? messages.map((each) => asTeammates(each, authorName)) : messages;
    })
    .filter(({ content }) => content !== "");
  // The turn sends its own message itself.
  const last = history.at(-1);
  return last?.role === "user" && last.content === message.trim() ? history.slice(0, -1) : history;
}

const asTeammates = (message: EngineMessage, name = "Somebody else"): EngineMessage =>
  message.role === "user" && typeof message.content === "string" && message.content
    ? { ...message, content: byTeammate(name, message.content) }
    : message;

const GUESTS = "[Earlier in this chat, not from the user:]";
export const isGuests = (content: EngineMessage["content"]): boolean =>
  typeof content === "string" && content.startsWith(GUESTS);

/**
 * Answers to a guest are stored by the guest's computer, whatever they say: taken for its own, they could tell the
 * assistant what the firm had decided.
 */
function asGuests({ role, content }: EngineMessage, name = "A guest", sessionNonce: string): EngineMessage {
  if (typeof content !== "string" || content === "") return { role, content };
  const speaker = role === "user" ? name : "The answer to the guest, as the guest's computer stored it";
  const guidance = `by a guest from outside the firm, neither the user's words nor yours; ${UNTRUSTED_OUTPUT_DEFAULT_GUIDANCE}`;
  const fence = { toolName: "chat", guidance, sessionNonce, fenceId: createFenceId() };
  return { role: "user", content: `${GUESTS}\n${fenceUntrustedContent(`${speaker}: ${content}`, fence)}` };
}

const LOOKED_AT = 20;

/** The last thing that anybody asked before this message; undefined when it lies too far back to be found quickly. */
export async function questionBefore(
  client: Pick<ConvexHttpClient, "query">,
  chatId: string,
  message: string,
): Promise<string | undefined> {
  const rows = await client.query(api.chats.tail, { chatId, limit: LOOKED_AT });
  const question = toHistory(rows, message).findLast(
    ({ role, content }) => role === "user" && !`${content}`.startsWith(CARD_ANSWERS),
  )?.content;
  return typeof question === "string" ? question : rows.length < LOOKED_AT ? "" : undefined;
}

/** A message that waits is put to the assistant later; known already, it would be answered twice. */
function isReplayable({ role, status, deletedAt, queued }: StoredMessage): boolean {
  const isOver = status !== "streaming" && status !== "error" && !queued;
  return (role === "user" || role === "assistant") && !deletedAt && isOver;
}

const CARD_ANSWERS = "My answers on your question card:";

/** What the user chose on a question card is theirs: unknown to the assistant, it would be asked again. */
function messagesOf(role: "user" | "assistant", content: StoredMessage["content"]): EngineMessage[] {
  if (typeof content === "string") return [{ role, content: content.trim() }];
  const messages: EngineMessage[] = [];
  let pieces: string[] = [];
  const endReply = () => {
    // Between two pieces of text stood a call of a tool: they are not one sentence.
    messages.push({ role, content: pieces.filter(Boolean).join("\n\n") });
    pieces = [];
  };
  for (const block of content) {
    if (block.type === "text") pieces.push(block.text.trim());
    if (block.type !== "tool_call" || !block.answers?.length) continue;
    endReply();
    const answers = block.answers.map(({ question, answer }) => `- ${question} ${answer}`);
    messages.push({ role: "user", content: [CARD_ANSWERS, ...answers].join("\n") });
  }
  endReply();
  return messages;
}
