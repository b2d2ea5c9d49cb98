/** Which facts of a matter the log speaks of when they change: those that move deadlines, and what its papers are headed. */
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { audit } from "../writeAudit";

const LOGGED = {
  name: "name",
  incidentDate: "incident date",
  jurisdiction: "jurisdiction",
  matterType: "type",
  caseNumber: "case number",
  court: "court",
} as const;

type Facts = Pick<Doc<"projects">, keyof typeof LOGGED>;

/** `change` may leave out what stays. */
export async function logFacts(ctx: MutationCtx, matter: Doc<"projects">, change: Partial<Facts>): Promise<void> {
  for (const [field, what] of Object.entries(LOGGED) as [keyof Facts, string][]) {
    if (!(field in change) || change[field] === matter[field]) continue;
    const metadata = { what, former: matter[field] };
    await audit(ctx, { action: "matter.fact_change", matterId: matter._id, metadata });
  }
}
