/** Whether a person may talk with the assistant, and what they are told when they may not. */
import { query } from "./_generated/server";
import { currentUser } from "./access";
import { platformSettings } from "./lib/platformSettings";

export const myVoiceAccess = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const { voice } = await platformSettings(ctx);
    const message = user?.voiceBlockedMessage;
    return { conversation: user !== null && voice && !user.voiceOff, ...(message && { blocked: { message } }) };
  },
});
