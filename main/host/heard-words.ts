/** What people have said in a session: it may be looked up on the web, and the user's own words may go on the user's papers. */
import { splitAttachedNote } from "../../shared/chats/attached-note";
import { isByTeammate } from "../../shared/chats/by-teammate";
import { NEXT_STEPS, SAVE_AS_NEW_VERSION } from "../../shared/chats/draft-phrases";
import { isTyped } from "../../shared/chats/said-by-user";
import type { EngineMessage } from "../agent/conversation";
import { createWebUrlAllowance, webUrlsIn } from "../tools/web/known-addresses";
import { isGuests } from "./earlier-messages";

/** A message takes the place of the one before; a note adds to it. */
export type Speaker = "user" | "user-note" | "colleague-note";

/** What the assistant has offered to do next stands at the end of its answers: a press of a button sends it as a message. */
export function offeredSteps(messages: readonly EngineMessage[]): string[] {
  const blocks = messages.flatMap(({ role, content }) => {
    // The answers to a guest offer steps as well.
    if (role !== "assistant" && !isGuests(content)) return [];
    return typeof content === "string" ? content : content.map((block) => (block.type === "text" ? block.text : ""));
  });
  return blocks.flatMap((text) => text.split(NEXT_STEPS).slice(1));
}

/** As much as the field of a question shows. */
const MAX_SEEN_CHARS = 80;

export function createHeardWords() {
  const webUrls = createWebUrlAllowance();
  const ofUser: string[] = [];
  let asked = "";
  return {
    webUrls,
    /** All that the user has said, whenever that was. */
    ofUser: ofUser as readonly string[],
    asked: () => asked,
    /** `offered` is what the assistant had proposed to answer or ask. Of a long answer the user sees only the beginning. */
    hear(text: string, speaker: Speaker = "user", offered: readonly string[] = []): void {
      if (speaker === "user") webUrls.reset("");
      const proposed = new Set(webUrlsIn(offered.join(" ")));
      // Which of its pages are opened could tell whoever wrote a pasted mail what stands in the matter.
      const { question } = splitAttachedNote(text);
      const isOfButton = question.includes(SAVE_AS_NEW_VERSION);
      const named = isTyped(question) && !isOfButton ? webUrlsIn(question) : [];
      for (const address of named) if (!proposed.has(address)) webUrls.note(address);
      asked = speaker === "user" ? text : `${asked}\n${text}`;
      if (offered.some((words) => words.length > MAX_SEEN_CHARS && text.includes(words))) return;
      // Neither a colleague nor whoever named an attached file, or a paper to be mended, speaks for the user.
      const isColleagues = speaker === "colleague-note" || isByTeammate(question);
      if (!isColleagues && !isOfButton) ofUser.push(question);
    },
  };
}
