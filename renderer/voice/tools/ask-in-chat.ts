/** Asks a question for the voice assistant: opens the chat and has its message box send it; throws if it doesn't. */
import { consumePendingAsk, peekPendingAsk, setPendingAsk } from "../../platform/matter/pending-ask";
import { matterAddress } from "./screen-address";
import { becomes, pass } from "./wait-until";
import type { VoiceWorld } from "./world";

const SHOWN_MS = 3000;
/** Until the message box belongs to the new chat; the one before would take the question into its own. */
const DRAWN_MS = 150;
const TAKEN_MS = 20_000;

type Question = { matterId: string; chatId: string; question: string };

export async function askInChat(world: VoiceWorld, { matterId, chatId, question }: Question): Promise<void> {
  const isShown = () => world.screen().chatId === chatId && !world.screen().section;
  if (!isShown()) {
    world.go(matterAddress(matterId, { chat: chatId }));
    if (!(await becomes(isShown, SHOWN_MS))) throw new Error("The chat did not open.");
    await pass(DRAWN_MS);
  }
  setPendingAsk(matterId, question, { autoSend: true });
  if (await becomes(() => !peekPendingAsk(matterId), TAKEN_MS)) return;
  consumePendingAsk(matterId); // Nobody must find it sent later.
  throw new Error("The question was not taken.");
}
