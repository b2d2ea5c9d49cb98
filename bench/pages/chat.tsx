/**
 * A chat with plain data instead of a backend: 2,000 messages and a reply that grows. `?plain` draws the same reply as
 * most applications would, whole at every piece.
 */
import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { getFunctionName } from "convex/server";
import { useSyncExternalStore } from "react";
import { createRoot } from "react-dom/client";
import Markdown from "react-markdown";
import { HashRouter } from "react-router";
import remarkGfm from "remark-gfm";
import { ChatCenter } from "../../renderer/chat/thread/chat-center";
import type { ChatId } from "../../renderer/chat/turn/turn-writers";
import type { MatterId } from "../../renderer/chat/turn/use-matter-send";
import { DesktopPlatformProvider } from "../../renderer/platform/desktop-platform";
import "./chat.css";

const MESSAGES = 2000;
const WORDS_A_PIECE = 38; // 50 tokens, four times a second
const PIECE_MS = 250;

const sentence = (at: number) =>
  `Notice ${at} reached the landlord in time, and only receipt counts [Lease ${at % 20}.pdf p. ${at % 90}].`;
const table = (at: number) =>
  `| Date | What happened |\n|---|---|\n| March ${at} | ${sentence(at)} |\n| April ${at} | The term ended |`;

/** About 10,000 words with tables and 200 citations. */
const REPLY = Array.from({ length: 150 }, (_, at) => {
  const filler = "The tenant may renew when the notice is given by courier or certified mail. ".repeat(4);
  return at % 15 === 0
    ? `### Part ${at}\n${sentence(at)}\n\n${table(at)}`
    : `${filler}${sentence(at)} *Poe v. Doe*, ${at + 1} F.3d 9 (1993).`;
}).join("\n\n");

const old = Array.from({ length: MESSAGES }, (_, at) => ({
  _id: `m${at}`,
  _creationTime: at,
  createdAt: at,
  chatId: "chat",
  status: "complete",
  updatedAt: at,
  ...(at % 2 === 0
    ? { role: "user", content: `Question ${at}?`, authorUserId: "me" }
    : { role: "assistant", content: [{ type: "text", text: `${sentence(at)}\n\n${table(at)}` }] }),
}));

let reply = { id: 0, text: "", isStreaming: false };
const listeners = new Set<() => void>();
const show = (next: Partial<typeof reply>) => {
  reply = { ...reply, ...next };
  page = undefined;
  for (const listener of listeners) listener();
};
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

let page: { page: unknown[]; isDone: true; continueCursor: "" } | undefined;
function messages() {
  const now = Date.now();
  const growing = {
    _id: `reply${reply.id}`,
    _creationTime: now,
    createdAt: now,
    chatId: "chat",
    role: "assistant",
    updatedAt: now,
    status: reply.isStreaming ? "streaming" : "complete",
    content: [{ type: "text", text: reply.text }],
  };
  page ??= { page: [growing, ...old.toReversed()], isDone: true, continueCursor: "" };
  return page;
}

const documents = Array.from({ length: 20 }, (_, at) => ({
  _id: `doc${at}`,
  filename: `Lease ${at}.pdf`,
  status: "ready",
}));
const library = { page: documents, isDone: true, continueCursor: "" };
const chats = [{ _id: "chat", title: "Lease", updatedAt: 0 }];
const me = { _id: "me" };
let tail: { of: unknown; messages: unknown[] } | undefined;
const answers: Record<string, () => unknown> = {
  "chats:listMessagesPage": messages,
  "chats:tail": () => {
    const all = messages();
    if (tail?.of !== all) tail = { of: all, messages: all.page.slice(0, 12).toReversed() };
    return tail.messages;
  },
  "chats:listChats": () => chats,
  "documents:listLite": () => library,
  "users:me": () => me,
  "threadDriverLock:getForChat": () => null,
};

const client = {
  watchQuery: (query: Parameters<typeof getFunctionName>[0]) => ({
    onUpdate: subscribe,
    localQueryResult: () => answers[getFunctionName(query)]?.(),
    journal: () => undefined,
  }),
  mutation: () => new Promise(() => {}),
  action: () => new Promise(() => {}),
  logger: console,
} as unknown as ConvexReactClient;

/** Every call of the bridge is left without an answer, every listener unheard. */
const silent: unknown = new Proxy(() => {}, {
  get: (_, name) => (String(name).startsWith("on") ? () => () => {} : name === "then" ? undefined : silent),
  apply: () => new Promise(() => {}),
});
Object.assign(globalThis, { api: silent });

function PlainReply() {
  const text = useSyncExternalStore(subscribe, () => reply.text);
  return <Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>;
}

const root = document.getElementById("root");
if (!root) throw new Error("The page has no place for the chat.");
createRoot(root).render(
  location.search === "?plain" ? (
    <PlainReply />
  ) : (
    <HashRouter>
      <DesktopPlatformProvider header={{ HeaderAsk: () => null, TalkToTolvo: () => null }}>
        <ConvexProvider client={client}>
          <div className="flex h-dvh">
            <ChatCenter
              matter={{}}
              matterId={"matter" as MatterId}
              activeChatId={"chat" as ChatId}
              onActiveChat={() => {}}
              onOpenDocument={() => {}}
              hideChatTitle
            />
          </div>
        </ConvexProvider>
      </DesktopPlatformProvider>
    </HashRouter>
  ),
);

/** Streams the end of the reply, at the pace of a fast model or as quickly as it can be drawn. */
async function stream({ seconds, pieceMs = PIECE_MS }: { seconds: number; pieceMs?: number }): Promise<number[]> {
  const words = REPLY.split(/(?<=\s)/);
  const pieces = Math.round((seconds * 1000) / PIECE_MS);
  let shown = Math.max(0, words.length - pieces * WORDS_A_PIECE);
  show({ id: reply.id + 1, text: words.slice(0, shown).join(""), isStreaming: true });
  const frames: number[] = [];
  let last = performance.now();
  let isRunning = true;
  const onFrame = (now: number) => {
    frames.push(now - last);
    last = now;
    if (isRunning) requestAnimationFrame(onFrame);
  };
  // The text that was there before is drawn first, and not counted.
  await new Promise((done) => setTimeout(done, 1500));
  requestAnimationFrame((now) => {
    last = now;
    requestAnimationFrame(onFrame);
  });
  while (shown < words.length) {
    await new Promise((done) => setTimeout(done, pieceMs));
    shown += WORDS_A_PIECE;
    show({ text: words.slice(0, shown).join("") });
  }
  isRunning = false;
  show({ isStreaming: false });
  return frames;
}

/** From a key's press until its letter has been painted. */
const keyTimes: number[] = [];
addEventListener(
  "keydown",
  (press) => requestAnimationFrame(() => setTimeout(() => keyTimes.push(performance.now() - press.timeStamp))),
  true,
);

Object.assign(globalThis, { bench: { stream, keyTimes } });
