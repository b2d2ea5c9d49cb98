/**
 * The assistant's tool that keeps a lesson for later: on the user, on the matter, or for the firm, where an admin
 * has to accept it.
 */
import { z } from "zod";
import { MEMORY_CATEGORIES } from "../../../shared/record-words";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "./saved";

/** Each tier with the name under which the backend keeps it. */
const TIER_TO_SCOPE = { personal: "user", firm: "organization", matter: "matter" } as const;

/**
 * Goes back to the model as part of the result, so the instruction arrives just when the proposal
 * has been made. With "Admin" it reads "accepts it in Admin under Playbook".
 */
const proposedNote = (acceptedIn: string) =>
  `NOT saved. Proposed only, not yet in force: an owner or admin accepts it in ${acceptedIn} under Playbook. Before any other step (another tool call or a question), tell the attorney exactly that in one sentence. Do not say it was saved.`;

const PROMPT = `Keep a lasting lesson for later sessions, in one of three tiers:
- personal: how this user works (style, preferences, corrections that recur). Craft travels, facts don't: a note here never identifies a client, a party, a case or a fact of a matter.
- firm: the firm's shared playbook (house style, standard structures). The same rule holds, and only members of the firm can use it. You can't save a firm note, only propose one; it takes effect when an owner or admin of the firm accepts it. So never tell the attorney that you saved or will save something for the firm. Say that you will propose it, and after the call say in one sentence that it is proposed and where it is accepted, as the answer tells you, before you go on.
- matter: the facts, the story and the strategy of this matter. The only tier for anything that identifies parties or the case.
What the user didn't say themselves waits for their approval, so keep it when the work is done.
Use it sparingly, for what will count next time: a preference the user stated, a correction, an important settled fact. Not for the details of a task. In doubt, choose matter.`;

/** Without a matter there is nothing else to keep, and nobody else to tell. */
const PERSONAL_PROMPT = `Keep a lasting lesson about how this user works, for later sessions: style, preferences, corrections that recur. A note never identifies a client, a party, a case or a fact of a matter. Notes for the firm or for a matter can be kept only where a matter is open.
Use it sparingly, for what will count next time, and not for the details of a task.`;

/**
 * The schema accepts "firm" from anybody; whether the user may write there is decided in `call`,
 * which knows the actor.
 */
const input = z.object({
  tier: z
    .enum(["personal", "firm", "matter"])
    .describe(
      "personal = user craft (no case facts) · firm = shared playbook (members only) · matter = stays in this matter",
    ),
  category: z.enum(MEMORY_CATEGORIES),
  content: z.string().min(8).max(1500).describe("One self-contained learning, plainly stated."),
});

/**
 * Replaces the choice of tiers by the single value "personal", so a call for the firm or a matter
 * already fails on its input.
 */
const personalInput = input.extend({ tier: z.literal("personal") });

/**
 * What the backend gets: the scope takes the place of the tier, so "personal" arrives as "user"
 * and "firm" as "organization".
 */
type Note = Pick<z.output<typeof input>, "category" | "content"> & {
  scope: (typeof TIER_TO_SCOPE)[keyof typeof TIER_TO_SCOPE];
};

export type MemoryDeps = {
  actor: { isFirmMember: boolean };
  /** Only notes on the user can be kept here. */
  isPersonal?: true;
  /**
   * Three outcomes share this type: a saved note, a proposed one, which may say where it is
   * accepted, and a refusal.
   */
  save(note: Note): Promise<{ saved?: true; proposed?: true; memoryId?: string; acceptedIn?: string } | Refusal>;
};

export const createRememberTool = ({
  actor,
  isPersonal,
  save,
  reportCaught,
}: MemoryDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "remember",
    userFacingName: () => "Remembering",
    isReadOnly: false,
    isConcurrencySafe: false,
    neverSkillGated: true,
    // The prompt and the schema below depend on the same flag and have to agree, or the model
    // would be told of tiers that its input rejects.
    prompt: () => (isPersonal ? PERSONAL_PROMPT : PROMPT),
    inputSchema: () => (isPersonal ? personalInput : input),
    async *call({ tier, category, content }) {
      // Comes before the progress event and before `save`, so a guest's attempt leaves no trace in
      // either. The message names the tiers that are still open, so that the model can try again.
      if (tier === "firm" && !actor.isFirmMember) {
        throw new Error(
          "Not permitted: matter guests cannot write firm memory. Use the matter tier (or personal for your own craft).",
        );
      }
      yield { type: "memory", stage: "saving", tier };
      // A refusal is reported under this tool's name and thrown, so the lines below deal with a
      // saved or a proposed note.
      const answer = requireSaved(
        await save({ scope: TIER_TO_SCOPE[tier], category, content }),
        "remember",
        reportCaught,
      );
      // The branch depends on `proposed` alone; `saved` in the answer is not read.
      if (!answer.proposed) return { saved: true, tier };
      // Without a place in the answer the note still names one: "accepts it in Firm admin under
      // Playbook".
      const { memoryId, acceptedIn = "Firm admin" } = answer;
      // `saved: false` is stated outright so that a proposal can't be taken for a saved note.
      // `memoryId` is left out when the backend gave none.
      return { saved: false, proposed: true, ...(memoryId && { memoryId }), tier, note: proposedNote(acceptedIn) };
    },
  });
