/**
 * The assistant's tool that notes the caption, signature block and footer of a filed paper, for the attorney to
 * confirm as the matter's form.
 */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "../records/saved";

const PROMPT = `Report the form of a paper that this firm filed in this case, so that the attorney confirms it once and every later paper of the matter follows it. Call it once, right after you have looked (viewDocument) at the first and last pages of the firm's most recent filed paper and copied its form. Only a paper that the user's own firm filed and signed counts: not opposing counsel's, not an order, not a draft, and none whose author you are unsure of. When your instructions already state "THIS MATTER'S FILING FORM", call it only for a later paper of the firm's in another form.
Copy what is printed, exactly:
- captionLeft is the parties' column and captionRight the case-number column, one entry per row, level with each other by index. An empty string is an empty row. Leave out the closing "____/" line, the court's name above the caption, and what is that paper's own: its title, a jury demand, a hearing's date.
- signatureLines holds every line of the block in the filed order, the "/s/" line too. signatureIndentIn is its distance from the left margin in inches, 0 at the margin.
- footerTitle is true when the paper prints its title above the page number. certificateText is the sentence of the certificate of service as filed.
- sourceTitle names the paper and its filing date as the attorney would: "Motion to Compel, filed September 12, 2026".
Nothing is in use by this call and it needs no word in your reply: the attorney is shown the form and decides.`;

/**
 * One range for a row's indent and for that of the signature block: 0 is the margin, and a
 * negative or a value above 4 is rejected.
 */
const inches = z.number().min(0).max(4);
/**
 * There is no minimum on purpose of the form: an empty string stands for an empty row, and a
 * minimum of 1 would reject every caption or block with a gap in it.
 */
const text = z.string().max(200);
/**
 * A plain row can come as "Plaintiff," and a styled one as { text: "Plaintiff,", indentIn: 0.5 }.
 * Whoever takes the parsed form has to handle both, as nothing here turns one into the other.
 */
const row = z
  .union([text, z.object({ text, bold: z.boolean().optional(), indentIn: inches.optional() })])
  .describe("A string, or an object where the row is bold or indented");

/**
 * Caption rows pair up by index, so a dropped empty row would shift everything below it against
 * the other column. The columns may differ in length: 8 rows on the left and 3 on the right pass.
 * The title is trimmed before its length is checked, so one of blanks alone fails.
 */
const input = z.object({
  sourceTitle: z.string().trim().min(1).max(200),
  captionLeft: z.array(row).min(2).max(24),
  captionRight: z.array(row).min(1).max(24),
  footerTitle: z.boolean().optional(),
  signatureLines: z.array(text).min(2).max(20),
  signatureIndentIn: inches.optional(),
  certificateText: z.string().max(1200).optional(),
});

/**
 * Takes the form as parsed, with the title already trimmed. Of the outcome, only whether it is a
 * refusal matters to the tool.
 */
export type ProposeFilingForm = (form: z.output<typeof input>) => Promise<object | Refusal>;

export const createProposeFilingFormTool = ({
  propose,
  reportCaught,
}: {
  propose: ProposeFilingForm;
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "proposeFilingForm",
    userFacingName: () => "Noting the form of the filed paper",
    isReadOnly: false,
    isConcurrencySafe: false,
    neverSkillGated: true,
    prompt: () => PROMPT,
    inputSchema: () => input,
    // biome-ignore lint/correctness/useYield: one short call, with nothing to tell on its way
    async *call(form) {
      // The value is dropped: the call is there to stop a refusal from being answered with noted:
      // true. The form still waits for the attorney, so the model gets no detail that it could
      // report as settled.
      requireSaved(await propose(form), "proposeFilingForm", reportCaught);
      return { noted: true };
    },
  });
