/**
 * For how many replies the assistant keeps the page images that it has looked at; older ones go, and it can look
 * again.
 */
import type { EngineMessage, ToolResultBlock } from "../conversation";
import { countImages } from "./estimate";

/** So many replies may follow before an image goes. */
const KEPT_FOR_REPLIES = 2;

/** Tells of a result how many images it loses, by the place of its message. */
export function countOldImages(messages: readonly EngineMessage[], keptForReplies = KEPT_FOR_REPLIES) {
  const ages = messageTurnAges(messages);
  return (place: number, result: ToolResultBlock) => ((ages[place] ?? 0) >= keptForReplies ? countImages(result) : 0);
}

/** For each message, how many replies of the assistant came after it. */
function messageTurnAges(messages: readonly EngineMessage[]): number[] {
  const ages = new Array<number>(messages.length);
  let age = 0;
  for (let index = messages.length - 1; index >= 0; index--) {
    ages[index] = age;
    if (messages[index]?.role === "assistant") age++;
  }
  return ages;
}

export const droppedImagesLine = (tool: string, images: number) =>
  `[Compacted] ${images} page image${images === 1 ? "" : "s"} from ${tool} dropped to free context — call ${tool} again on the same pages to see them.`;
