import { COURT_INDEX } from "../shared/legal/courts/court-index";
import { query } from "./_generated/server";
import { currentUser } from "./access";

/** Every court there is a record of: whoever asks replaces their own list by it. */
export const index = query({
  args: {},
  handler: async (ctx) => ((await currentUser(ctx)) ? [...COURT_INDEX] : []),
});
