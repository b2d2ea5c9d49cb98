/**
 * The assistant's tool that records where a reviewed clause departs from the firm's position, for the firm's weekly
 * review.
 */
import { z } from "zod";
import { DEVIATION_BASES, DEVIATION_DIRECTIONS } from "../../../shared/record-words";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { type Refusal, requireSaved } from "./saved";

const PROMPT = `Record that a clause departs from the firm's position on it (your instructions list the positions, when the firm has any): when a review ends with a final or accepted text that differs from the standard, one call for each clause that does. Never record a match: silence means that the playbook holds.
The firm's weekly review gathers these records, and enough of the same kind become a proposal to an admin. Choose the closest basis, or "other". Set excludeFromPatterns when the user calls the deal a one-off.`;

/**
 * `clauseKey` must be 3 to 60 lower-case letters, digits or underscores: "limitation_of_liability"
 * passes with 23 characters, "Limitation of Liability" fails on its capitals and spaces. The
 * second argument of `regex` is the message for such a failure.
 */
const input = z.object({
  clauseKey: z.string().regex(/^[a-z0-9_]{3,60}$/, "snake_case slug, e.g. limitation_of_liability"),
  direction: z.enum(DEVIATION_DIRECTIONS),
  basis: z.enum(DEVIATION_BASES),
  excludeFromPatterns: z.boolean().optional().describe("True for a one-off that must not shape the playbook"),
  detail: z
    .string()
    .max(1200)
    .optional()
    .describe("Matter-bound context for the evidence view (what was accepted, where)."),
});

/**
 * `log` receives the parsed input as it is, so a field added to the schema reaches it without a
 * change to `call`.
 */
export type DeviationDeps = { log(deviation: z.output<typeof input>): Promise<{ logged: true } | Refusal> };

/**
 * Flagged as fit for concurrent use, unlike the tools for notes and the contact card: a call
 * carries one clause and shares no state here with the others.
 */
export const createLogDeviationTool = ({ log, reportCaught }: DeviationDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "logDeviation",
    userFacingName: () => "Logging playbook deviation",
    isReadOnly: false,
    isConcurrencySafe: true,
    neverSkillGated: true,
    timeout: 20_000,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call(deviation) {
      const { clauseKey } = deviation;
      // The event goes out before `log` is awaited, so it announces an attempt; the returned
      // `logged: true` is what confirms it.
      yield { type: "deviation", stage: "logging", clauseKey };
      // The value is dropped because a success carries nothing more. The call matters for its
      // failure: a refusal throws, and the line below is not reached.
      requireSaved(await log(deviation), "logDeviation", reportCaught);
      return { logged: true, clauseKey };
    },
  });
