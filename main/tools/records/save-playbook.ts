/** The assistant's tool that replaces a playbook: the user's own, or the firm's, which only an admin may change. */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "./saved";

const PROMPT = `Save the whole text of a playbook, in markdown.
- firm: the playbook that the firm shares (practice profile, house style, standard positions, escalation rules, signature blocks). Only for an admin of the firm, from the firm-interview skill or when an admin plainly asks for it.
- personal: how the user works (role, appetite for risk, voice, preferred output), from the personal-interview skill or when asked.
Pass the complete document, for it replaces the one before. Put in no client's name, case number or fact of a matter: playbooks hold standards and craft, and every member of the firm sees the firm's. The user can also edit both by hand on the web; what a person wrote there stands.`;

export type PlaybookDeps = {
  /**
   * Decides about the scope "firm" alone; a personal playbook is saved whatever its value.
   */
  canWriteFirm: boolean;
  /**
   * A refusal arrives as a value, not as a rejection, so the caller must look at the answer before
   * it reports success.
   */
  save(playbook: { scope: "firm" | "personal"; markdown: string }): Promise<{ saved: true } | Refusal>;
};

export const createSavePlaybookTool = ({
  canWriteFirm,
  save,
  reportCaught,
}: PlaybookDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "savePlaybook",
    userFacingName: () => "Saving playbook",
    isReadOnly: false,
    isConcurrencySafe: false,
    timeout: 20_000,
    prompt: () => PROMPT,
    // Nothing is trimmed, so blanks count toward both limits.
    inputSchema: () =>
      z.object({
        scope: z.enum(["firm", "personal"]),
        markdown: z
          .string()
          .min(100, "A playbook should be a real document — at least a few sections.")
          .max(24_000, "Keep the playbook under ~24k characters; distill, don't dump."),
      }),
    async *call({ scope, markdown }) {
      // Stands before the first progress event and before `save`, so a firm playbook that is not
      // permitted neither shows as "saving" nor reaches the host.
      if (scope === "firm" && !canWriteFirm) {
        throw new Error(
          "Not permitted: only active firm members may write the firm playbook (guests never can; the server additionally requires an admin seat).",
        );
      }
      yield { type: "playbook", stage: "saving", scope };
      // The inner `await` matters: `requireSaved` looks for an `error` key, which a pending
      // promise lacks, so a refusal would pass as saved. With the answer in hand it reports the
      // refusal and throws its sentence, and the line below is reached only after a real save.
      requireSaved(await save({ scope, markdown }), "savePlaybook", reportCaught);
      return { saved: true, scope };
    },
  });
