/** The assistant's tool that shows the user what it keeps about how they work, and drops a note that they are done with. */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "./saved";

const PROMPT = `Show the user's personal notes, which you read on every matter, or remove one for good, when the user asks for it. Without a note, or with words that no note has, it answers with all of them. To remove one, pass its whole text as it stands there. Notes of a matter the user removes on the matter's Knowledge page.`;

export type ForgetDeps = {
  /**
   * `notes` comes with either outcome, so one answer serves both for showing the notes and for
   * confirming a removal.
   */
  forget(content: string): Promise<{ isForgotten: boolean; notes: string[] } | Refusal>;
};

export const createForgetTool = ({ forget, reportCaught }: ForgetDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "forget",
    userFacingName: () => "Looking through your notes",
    isReadOnly: false,
    isConcurrencySafe: false,
    neverSkillGated: true,
    prompt: () => PROMPT,
    // The limit equals that on `content` in the remember tool, so the whole text of a note kept
    // there fits.
    inputSchema: () => z.object({ note: z.string().max(1500).optional() }),
    // A call without a note hands `forget` an empty string, never `undefined`.
    async *call({ note = "" }) {
      yield { type: "memory", stage: "forgetting" };
      // A refusal ends the call here. `isForgotten: false` is no refusal: it is returned as
      // `removed: false` together with the notes.
      const { isForgotten, notes } = requireSaved(await forget(note), "forget", reportCaught);
      return { removed: isForgotten, notes };
    },
  });
