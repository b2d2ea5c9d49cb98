/** Holds somebody back from a side that clashes with theirs on other matters, until there is a reason on record. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { areOpposed, type PartyRole } from "./clashingRoles";
import { nameForCheck, opponentsNamed, type RoleClash, roleConflicts } from "./conflictHits";

const MIN_REASON_LENGTH = 3;

export async function refuseRoleConflict(
  ctx: QueryCtx,
  party: Doc<"parties">,
  role: PartyRole,
  matterId: Id<"projects">,
  reason = "",
): Promise<void> {
  if (!isReason(reason)) await refuseClashes(ctx, party, await roleConflicts(ctx, party, role, matterId));
}

/** Nobody sues themselves, unless in another capacity. `others` are the matter's other people. */
export function refuseBothSides(
  party: Doc<"parties">,
  role: PartyRole,
  others: readonly Pick<Doc<"matterParties">, "partyId" | "role">[],
  reason = "",
): void {
  const isOpposed = others.some((link) => link.partyId === party._id && areOpposed(link.role, role));
  if (!isOpposed || isReason(reason)) return;
  const message = `${party.name} is on the other side of this very matter already. Say why that is right here.`;
  refuse("ROLE_CONFLICT", message, { conflicts: [] });
}

/** Another name for a client may be the name of somebody whom the firm is against. */
export async function refuseOpponentsName(
  ctx: QueryCtx,
  client: Doc<"parties">,
  name: string,
  reason = "",
): Promise<void> {
  if (!isReason(reason)) await refuseClashes(ctx, { ...client, name }, await opponentsNamed(ctx, client, name));
}

const isReason = (text: string) => text.trim().length >= MIN_REASON_LENGTH;
const isOurs = (role: PartyRole) => role === "client" || role === "co_counsel";

async function refuseClashes(ctx: QueryCtx, party: Doc<"parties">, found: readonly RoleClash[]): Promise<void> {
  const [first] = found;
  if (!first) return;
  const conflicts = await Promise.all(
    found.map(async (clash) => ({
      matterId: clash.matter?._id ?? "",
      matterName: [
        ...(clash.party._id === party._id ? [] : [clash.party.name]),
        clash.matter ? await nameForCheck(ctx, clash.matter) : "no matter yet",
      ].join(" in "),
      role: clash.role,
    })),
  );
  const isItself = found.some((clash) => clash.party._id === party._id);
  const who = isItself ? party.name : `${party.name} may be ${first.party.name}, who`;
  const place = !isOurs(first.role)
    ? "is on the other side of another matter of this firm"
    : first.matter
      ? "stands on this firm's side of another matter"
      : "is a client of this firm";
  refuse("ROLE_CONFLICT", `${who} ${place}. Say why that is right here.`, { conflicts });
}
