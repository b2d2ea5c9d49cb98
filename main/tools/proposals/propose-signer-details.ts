/**
 * The assistant's tool that notes the signature block of a filed paper, so that the attorney can keep the bar number
 * and the firm's address.
 */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "../records/saved";

const PROMPT = `Note the signature block of a paper that this firm filed, so that the attorney can keep the bar number and the firm's address without being asked for them. Call it once, right after you have read such a paper (viewDocument or readDocument) that an attorney of the user's own firm signed. Not for the block of opposing counsel, a court, a witness or a notary, and not when you are unsure whose it is.
Copy every value exactly as printed. Don't complete, correct or guess a single digit; leave out what you can't read with certainty. The call saves nothing and needs no word in your reply: never tell the user that their details were saved.`;

/**
 * Trimming runs before the length checks, so a value of blanks alone fails. An optional field that
 * can't be read must therefore be left out, not sent as an empty string.
 */
const line = (max: number) => z.string().trim().min(1).max(max);
/**
 * Checks the shape and nothing more: "fl" passes as well as "FL" and stays in lower case, and two
 * letters that name no state pass too.
 */
const stateCode = z.string().regex(/^[A-Za-z]{2}$/, "two letters");

const input = z.object({
  blockLines: z
    .array(z.string().max(200))
    .min(2)
    .max(16)
    .describe("The lines of the block in the filed order, as printed"),
  signerName: line(120).describe("The name on the signature line"),
  nameAsSigned: line(120).optional().describe('The name after "/s/", when the paper is signed that way'),
  barState: stateCode.optional().describe('The state of the bar: "Florida Bar No." is "FL"'),
  barNumber: line(30).optional(),
  email: z
    .string()
    .trim()
    .max(120)
    .regex(/^[^\s@]+@[^\s@]+\.[^\s@]+$/, "an e-mail address")
    .optional()
    .describe("The e-mail for service that the block prints"),
  line1: line(120).optional().describe("Street address of the firm"),
  line2: line(120).optional().describe("Suite or floor"),
  city: line(80).optional(),
  state: stateCode.optional(),
  postalCode: line(12).optional(),
  phone: line(30).optional(),
  fax: line(30).optional(),
});

/**
 * Receives the parsed details, in which an optional field that the model left out is undefined.
 */
export type ProposeSignerDetails = (details: z.output<typeof input>) => Promise<object | Refusal>;

export const createProposeSignerDetailsTool = ({
  propose,
  reportCaught,
}: {
  propose: ProposeSignerDetails;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "proposeSignerDetails",
    userFacingName: () => "Noting the signature block",
    isReadOnly: false,
    isConcurrencySafe: false,
    neverSkillGated: true,
    prompt: () => PROMPT,
    inputSchema: () => input,
    // biome-ignore lint/correctness/useYield: one short call, with nothing to tell on its way
    async *call(details) {
      // Awaited before the answer, so that noted: true is never returned while the outcome is
      // still open. The value itself isn't used; requireSaved is called for the case of a refusal.
      requireSaved(await propose(details), "proposeSignerDetails", reportCaught);
      return { noted: true };
    },
  });
