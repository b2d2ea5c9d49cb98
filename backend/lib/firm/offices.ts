/** A firm's offices, which its records call locations. One of them is the main office. */
import { addressText } from "../../../shared/text/address-text";
import { formatPhone } from "../../../shared/text/phone-number";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { findMembership } from "../people";

export async function listOffices(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"firmLocations">[]> {
  const offices = await ctx.db
    .query("firmLocations")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .collect();
  return offices.map(asShown).sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
}

/** Numbers were once stored as they were typed. */
const asShown = (office: Doc<"firmLocations">): Doc<"firmLocations"> =>
  office.phone ? { ...office, phone: formatPhone(office.phone) } : office;

/** The office whose address stands for the firm everywhere. */
export async function findPrimaryOffice(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
): Promise<Doc<"firmLocations"> | undefined> {
  return (await listOffices(ctx, organizationId)).find((office) => office.isPrimary);
}

export async function makePrimary(ctx: MutationCtx, { _id, organizationId }: Doc<"firmLocations">): Promise<void> {
  for (const office of await listOffices(ctx, organizationId)) {
    const isPrimary = office._id === _id;
    if (office.isPrimary !== isPrimary) await ctx.db.patch(office._id, { isPrimary });
  }
}

/** When the main office goes, the next one takes its place. */
export async function removeOffice(ctx: MutationCtx, { _id, organizationId, isPrimary }: Doc<"firmLocations">) {
  await ctx.db.delete(_id);
  const [next] = await listOffices(ctx, organizationId);
  if (isPrimary && next) await ctx.db.patch(next._id, { isPrimary: true });
}

/** What letters and filings of a colleague say of the place they come from. A legal department is at its company. */
export async function findSendersAddress(
  ctx: QueryCtx,
  { _id, edition, companyPartyId }: Doc<"organizations">,
  userId: Id<"users">,
): Promise<{ label?: string; address?: string; phone?: string }> {
  const office = await findOfficeOf(ctx, _id, userId);
  const address = office && addressText(office);
  const company = !address && edition === "in_house" && companyPartyId ? await ctx.db.get(companyPartyId) : undefined;
  const main = company?.addresses?.find(({ preferred }) => preferred) ?? company?.addresses?.[0];
  return { label: office?.label, address: address || main?.value, phone: office?.phone };
}

/** From where somebody signs letters and filings. */
export async function findOfficeOf(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<Doc<"firmLocations"> | undefined> {
  const officeId = (await findMembership(ctx, organizationId, userId))?.officeId;
  const office = officeId && (await ctx.db.get(officeId));
  return office ? asShown(office) : findPrimaryOffice(ctx, organizationId);
}
