import type { MessageCreateParams } from "@anthropic-ai/sdk/resources/messages";
import type { Step } from "./script";

/** What the offline model does next in this conversation. */
export function answerOffline(_request: MessageCreateParams): Step[] {
  return [{ text: "This is the offline model of a local start. No real model is connected." }];
}
