/** Lets the assistant's tools act only on words that are meant for the application, not for the chat on screen. */
import { setSquelch } from "../audio/when-silenced";
import { chatSpeaker } from "../reading/read-aloud";
import type { VoiceTool } from "../session/tools";
import { vlog } from "../voice-log";
import { removesAPart, removesLastExchange } from "../words/requests-to-the-app";
import type { WordRouting } from "./word-routing";

/**
 * These four don't count as the application acting. Called in a chat, they leave `hasMovedApp`
 * false, so the spoken words can still become the chat's message.
 */
const NO_APP_TOOLS = new Set(["whats_on_screen", "look_up", "start_work", "note_missing_feature"]);
/** Somebody who says "delete that paragraph" does not mean these. */
const WHOLE_RECORD_TOOLS = new Set(["delete_chat", "delete_client"]);
const OPENING_TOOLS = new Set(["go_to", "start_new_chat"]);

const OWN_VOICE = "That was your own voice coming back through the mic, not the user. Do nothing and say nothing.";
const DONE_HERE = "Already done on screen. Say nothing.";
const FOR_THE_CHAT = "The user's words go into the open chat as their message. Say nothing.";

export function routeTools(tools: readonly VoiceTool[], routing: WordRouting): VoiceTool[] {
  const { press, heardText } = routing;

  // The checks run in order and the first that holds decides: an echo is refused, a removal of the
  // last exchange is redirected, a press answered on screen is only confirmed, and words for the
  // chat are refused. Only a call that passes them all reaches its own handler.
  const call = async (tool: VoiceTool, ...args: Parameters<VoiceTool["handler"]>): Promise<unknown> => {
    if (press.isEcho) return { ok: false, note: OWN_VOICE };
    const isInChat = chatSpeaker.inbox() !== undefined;
    const words = heardText();
    if (isInChat && tool.name === "delete_chat" && removesLastExchange(words)) {
      routing.appActs();
      return tools.find(({ name }) => name === "delete_last_exchange")?.handler(...args);
    }
    // Such a call is not counted as the application acting. Unless an earlier tool of the same
    // press has acted, it then falls through to the refusal for the chat, and the record stays.
    const isOnlyPart = isInChat && WHOLE_RECORD_TOOLS.has(tool.name) && removesAPart(words);
    // `appActs` runs before the handler, because the handler may navigate away from the chat whose
    // box still holds the words.
    if (isInChat && !NO_APP_TOOLS.has(tool.name) && !press.wentToChat && !isOnlyPart) {
      routing.appActs();
      if (press.isDraft) {
        // A draft made with the key keeps the assistant silenced. The words have turned out to be
        // for the application, so its answer must be audible again.
        press.isDraft = false;
        setSquelch(false);
      }
    }
    if (press.isAnswered) return { ok: true, note: DONE_HERE };
    const isForChat =
      press.wentToChat || (isInChat && words !== "" && !press.hasMovedApp && tool.name !== "whats_on_screen");
    if (isForChat && !routing.isAboutScreen()) return { ok: false, note: FOR_THE_CHAT };
    const result = await tool.handler(...args);
    routing.appActed();
    // What was opened must not lie under the palette that took the words.
    if (OPENING_TOOLS.has(tool.name) && !press.byKeys && hasOpened(result)) routing.decide();
    return result;
  };

  return tools.map((tool) => ({
    ...tool,
    async handler(input, context) {
      const startedAt = performance.now();
      const result = await call(tool, input, context);
      const ms = Math.round(performance.now() - startedAt);
      vlog("tool", { name: tool.name, ms }, { input: JSON.stringify(input), result: JSON.stringify(result) });
      return result;
    },
  }));
}

/**
 * `Object(...)` turns null or undefined into an empty object, so a handler that returns nothing
 * counts as not opened instead of throwing.
 */
const hasOpened = (result: unknown): boolean => (Object(result) as { ok?: unknown }).ok === true;
