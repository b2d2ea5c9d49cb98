/**
 * Logs who changes what the firm's papers say of it, and what Tolvo follows on all of its matters. After a move the
 * firm's letterhead is looked at: its address is a part of the uploaded file.
 */
import { addressText } from "../../../shared/text/address-text";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { audit } from "../writeAudit";
import { findLetterhead } from "./letterheads";
import { listOffices } from "./offices";

export const logFirmChange = (
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  what: "playbook" | "letterhead" | "offices" | "name" | "fax number" | "e-mail address",
  former?: string,
): Promise<void> =>
  audit(ctx, { action: "firm.change", organizationId, metadata: { what, former: former || undefined } });

/** Makes a change of the offices, and logs it if they have other addresses or telephones since, or another main one. */
export async function changeOffices<Result>(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  change: () => Promise<Result>,
): Promise<Result> {
  const before = await listOffices(ctx, organizationId);
  const result = await change();
  const after = await listOffices(ctx, organizationId);
  const former = contactsOf(before);
  if (contactsOf(after) !== former) await logFirmChange(ctx, organizationId, "offices", former);
  await compareLetterhead(ctx, organizationId, linesOf(before), linesOf(after));
  return result;
}

const linesOf = (offices: readonly Doc<"firmLocations">[]): string[] =>
  offices.flatMap(({ line1, line2 }) => [line1, line2]).filter((line) => line !== undefined);

async function compareLetterhead(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  before: readonly string[],
  after: readonly string[],
): Promise<void> {
  const letterhead = await findLetterhead(ctx, organizationId);
  if (!letterhead) return;
  const { _id, storageKey, oldAddress } = letterhead;
  if (oldAddress !== undefined && after.includes(oldAddress)) await ctx.db.patch(_id, { oldAddress: undefined });
  const gone = before.filter((line) => !after.includes(line));
  if (gone.length > 0) await ctx.scheduler.runAfter(0, internal.letterheadNode.findOldAddress, { storageKey, gone });
}

/** The main office comes first. */
function contactsOf(offices: readonly Doc<"firmLocations">[]): string {
  const lines = offices.map((office) => [addressText(office).replaceAll("\n", ", "), office.phone]);
  return lines.map((line) => line.filter(Boolean).join(", ")).join("; ");
}
