/** The assistant's tool that gives a chat another title, only when the user asks for it. */
import { z } from "zod";
import { buildTool } from "../../agent/tool";

const PROMPT = `Give this chat a new title, the one in its header and in the list of chats. Only when the user asks for it: use the title they gave, without a full stop at its end, then say in a few words that it is done.`;

export type RenameChatDeps = { rename(title: string): Promise<void> };

export const createRenameChatTool = ({ rename }: RenameChatDeps) =>
  buildTool({
    name: "renameChat",
    userFacingName: () => "Renaming chat",
    isReadOnly: false,
    isConcurrencySafe: false,
    timeout: 15_000,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        title: z.string().trim().min(1, "A title is needed.").max(200, "Keep the title under 200 characters."),
      }),
    // The schema trims before it measures, so "  Lease  " arrives as "Lease" and a title of blanks
    // alone fails `min(1)`.
    async *call({ title }) {
      yield { type: "chat_rename", stage: "saving" };
      // Awaited, so that a rename that rejects ends the call here and the model reads `renamed:
      // true` only once the host is done. There is no refusal to unpack: `rename` resolves to
      // nothing.
      await rename(title);
      return { renamed: true, title };
    },
  });
