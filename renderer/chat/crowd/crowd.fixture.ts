/** Two people who write into one chat, one of them in two windows, while connections are cut and windows freeze. */
import { cleanup } from "@testing-library/react";
import type { FunctionReturnType } from "convex/server";
import { api } from "../../../backend/_generated/api";
import type { Chance } from "../../../shared/testing/chance";
import type { ChatId } from "../turn/turn-writers";
import { answerTo, startComputer } from "./computer.fixture";
import { startServer } from "./server.fixture";
import { letTimePass } from "./time.fixture";
import { loadWindowCode, openWindow, type Window, type WindowCode } from "./window.fixture";

const MOST_STEPS = 10;
const LOOK_EVERY_MS = 5000;
/**
 * With 5000 ms between looks, the crowd is given up to 500 seconds of the test's own time to come
 * to rest.
 */
const MOST_LOOKS = 100;

type Codes = [lead: WindowCode, lead: WindowCode, paralegal: WindowCode];

/**
 * The order has to match openCrowd, which gives the first two to the lead's computer and the third
 * to the paralegal's.
 */
export const loadCodes = async (): Promise<Codes> => [
  await loadWindowCode("lead"),
  await loadWindowCode("lead"),
  await loadWindowCode("paralegal"),
];

export async function openCrowd(codes: Codes, chance: Chance) {
  const server = await startServer();
  const { matterId } = server;
  const chatId = (await server.change("lead", api.chats.createChat, { matterId })) as ChatId;
  const lead = startComputer(server, "lead", chance);
  const paralegal = startComputer(server, "paralegal", chance);
  const windows = [
    openWindow(codes[0], server, lead, chance),
    openWindow(codes[1], server, lead, chance),
    openWindow(codes[2], server, paralegal, chance),
  ];
  for (const window of windows) window.show(chatId);
  await letTimePass(500);

  // Counted across all windows and rounds and never set back, so each number stands for one
  // question, and findFaults can go through them from 1 to this count.
  let questions = 0;
  /** Or sends again what could not be sent. Nobody writes on, in whichever window, before their last message has gone. */
  const write = ({ computer, canWrite, unsent, send }: Window) => {
    // The check covers all windows of the same computer: while one of the lead's windows is
    // sending, the other does not write either, but the paralegal may.
    if (!canWrite() || windows.some((window) => window.computer === computer && window.isSending())) return;
    // A text that failed to go out is taken first and keeps its old number. The count goes up only
    // when there is none: after question 4 the next new text is "#5# Why?".
    send(unsent.shift() ?? `#${++questions}# Why?`);
  };
  const troubles: ((window: Window) => unknown)[] = [
    (window) => window.cutOff(chance.below(6000)),
    (window) => window.freeze(chance.below(3000)),
    ({ computer }) => {
      // Drawn once, so that all windows of the computer freeze for the same time.
      const ms = chance.below(3000);
      for (const window of windows) if (window.computer === computer) window.freeze(ms);
    },
    async (window) => {
      window.leaveChat();
      await letTimePass(chance.below(500));
      window.show(chatId);
    },
  ];

  const readChat = async () => {
    const [messages] = await server.ask("lead", [{ reference: api.chats.listMessages, args: { chatId } }]);
    return messages as Messages;
  };
  // The windows and computers are asked first; the chat is read from the server only when none of
  // them has anything left to do.
  const isBusy = async () =>
    windows.some(({ computer, unsent, isSending }) => computer.hasTurn(chatId) || unsent.length > 0 || isSending()) ||
    (await readChat()).some(isUnfinished);

  return {
    async writeTogether(): Promise<void> {
      for (const { network } of windows) network.slowestMs = chance.pick([5, 50, 400]);
      // Counts down to 0 inclusive, so a draw of 4 makes five steps and a draw of 0 still makes
      // one.
      for (let step = chance.below(MOST_STEPS); step >= 0; step--) {
        const window = chance.pick(windows);
        if (chance.once(6)) await chance.pick(troubles)(window);
        else if (chance.once(8)) windows.forEach(write);
        else write(window);
        await letTimePass(chance.below(chance.pick([50, 500, 900])));
      }
    },

    async comeToRest(): Promise<void> {
      for (let look = 0; look < MOST_LOOKS; look++) {
        await letTimePass(LOOK_EVERY_MS);
        if (!(await isBusy())) return;
        // Without the check for unsent texts, write would make up a new question here, and the
        // chat would be kept busy by the very wait for its rest. When the looks run out this
        // returns as well, and findFaults reports any message still unfinished.
        for (const window of windows) if (window.unsent.length > 0) write(window);
      }
    },

    async look() {
      const messages = await readChat();
      return { faults: findFaults(messages, questions), chat: messages.map(describe).join("\n") };
    },

    close(): void {
      for (const window of windows) window.close();
      cleanup();
    },
  };
}

type Messages = FunctionReturnType<typeof api.chats.listMessages>;
type Message = Messages[number];

const isUnfinished = ({ status, queued }: Message) => queued || status === "streaming";
const textOf = ({ content }: Message) =>
  typeof content === "string" ? content : content.map((block) => (block.type === "text" ? block.text : "")).join("");
const describe = (message: Message) =>
  `${message.authorName ?? "Tolvo"}: ${textOf(message)} ${message.stopReason ?? ""}`;

/**
 * Works on places in the list of messages, so the messages must come in the order of the chat. For
 * each question it looks for the question itself and for the exact words of its answer.
 */
function findFaults(messages: Messages, questions: number): string[] {
  const placesOf = (role: Message["role"], words: string) =>
    messages.flatMap((message, place) => (message.role === role && textOf(message).includes(words) ? place : []));
  const faults = Array.from({ length: questions }, (_, place) => place + 1).flatMap((question) => {
    const [asked = 0, ...again] = placesOf("user", `#${question}#`);
    const answers = placesOf("assistant", answerTo(question));
    // A turn that the chat has left behind may answer it as well, further up, and so may a colleague's while the window
    // that asked is frozen.
    const answeredBy = answers.filter((place) => place > asked).map((place) => messages[place]?.authorUserId);
    // Two answers below the question count as a fault only when they share an author. With the
    // question at 3, answers at 4 and 5 by the lead give one author for two answers, which is a
    // fault; one by the lead and one by the paralegal give two for two, which is not.
    return [
      again.length > 0 && `question ${question} stands there twice`,
      answers.length === 0 && `question ${question} is unanswered`,
      new Set(answeredBy).size < answeredBy.length && `question ${question} is answered twice`,
    ].filter((fault) => fault !== false);
  });
  if (placesOf("assistant", "Finished after losing contact").length > 0) faults.push("a running reply was closed");
  if (messages.some(isUnfinished)) faults.push("the chat never came to rest");
  return faults;
}
