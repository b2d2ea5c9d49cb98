/** Logs who changes what the firm's papers say of it, and what Tolvo follows on all of its matters. */
import { addressText } from "../../shared/address-text";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { listOffices } from "./offices";
import { audit } from "./writeAudit";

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
  const former = await contactsOf(ctx, organizationId);
  const result = await change();
  if ((await contactsOf(ctx, organizationId)) !== former) await logFirmChange(ctx, organizationId, "offices", former);
  return result;
}

/** The main office comes first. */
async function contactsOf(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<string> {
  const offices = await listOffices(ctx, organizationId);
  const lines = offices.map((office) => [addressText(office).replaceAll("\n", ", "), office.phone]);
  return lines.map((line) => line.filter(Boolean).join(", ")).join("; ");
}
